/** Base class of the fields whose value is one of many rows. */
import { lpk } from "../app/lpk.ts";
import { searchRule } from "../core/library.ts";

export type Cell = string | number;
/** A choice: its cells have the order of `gstFields`. */
export type PickRow = readonly Cell[];

const simpleFields = ["value", "text", "sp"];
const fullFields = [...simpleFields, "rawtext", "parentpath", "path"];
/** Time in ms after the last key before the search starts. */
const searchDelay = 200;

export interface SelectConfig {
  gstFields?: readonly string[];
  bUseSimpleFields?: boolean;
  displayField?: string;
  valueField?: string;
  nDisFieldIndex?: number;
  nSpFieldIndex?: number;
  label?: string;
  readOnly?: boolean;
  required?: boolean;
  value?: Cell;
  /** The key under which forms store the shown text beside the value. */
  stSaveValueName?: string;
  /** Returns the text of a value that isn't among the rows. */
  fnTransDsiplayValue?(value: Cell): string;
}

export abstract class SelectFieldBase<C extends SelectConfig> {
  readonly config: C;
  protected readonly columns: readonly string[];
  protected textColumn: number;
  protected valueColumn: number;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(config: C) {
    this.config = config;
    this.columns = config.gstFields ?? (config.bUseSimpleFields ? simpleFields : fullFields);
    this.textColumn = this.columns.indexOf(config.displayField ?? "text");
    this.valueColumn = this.columns.indexOf(config.valueField ?? "value");
  }

  textOf = (row: PickRow): string => String(row[this.textColumn] ?? "");
  valueOf = (row: PickRow): Cell => row[this.valueColumn] ?? "";

  protected textFor(value: Cell, rows: Iterable<PickRow>): string {
    const row = [...rows].find((one) => String(this.valueOf(one)) === String(value));
    return row ? this.textOf(row) : (this.config.fnTransDsiplayValue?.(value) ?? lpk("<Invalid>"));
  }

  /** Returns a function that searches a row's text and its other spelling, such as Pinyin. */
  protected matcher(search: string, display = this.textColumn): (row: PickRow) => boolean {
    const [matches, phrase] = [searchRule(search), this.config.nSpFieldIndex ?? 2];
    return (row) => [display, phrase].some((at) => matches(String(row[at] ?? "")));
  }

  protected abstract filter(): void;
  StartFilter(): void {
    this.stopFilter();
    this.timer = setTimeout(() => this.filter(), searchDelay);
  }
  protected stopFilter(): void {
    clearTimeout(this.timer);
  }
}
