/** Base class of the fields whose value is one of many rows. */
import { lpk } from "../app/lpk.ts";
import { searchRule } from "../core/library.ts";

export type Cell = string | number;
/** A choice: its cells have the order of `gstFields`. */
export type PickRow = readonly Cell[];

const simpleColumnNames = ["value", "text", "sp"];
const allColumnNames = [...simpleColumnNames, "rawtext", "parentpath", "path"];
/** Time in ms after the last key before the search starts. */
const searchDelayMs = 200;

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
  protected readonly columnNames: readonly string[];
  protected textColumnIndex: number;
  protected valueColumnIndex: number;
  private searchTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(config: C) {
    this.config = config;
    this.columnNames = config.gstFields ?? (config.bUseSimpleFields ? simpleColumnNames : allColumnNames);
    this.textColumnIndex = this.columnNames.indexOf(config.displayField ?? "text");
    this.valueColumnIndex = this.columnNames.indexOf(config.valueField ?? "value");
  }

  textOf = (row: PickRow): string => String(row[this.textColumnIndex] ?? "");
  valueOf = (row: PickRow): Cell => row[this.valueColumnIndex] ?? "";

  protected findTextOf(value: Cell, rows: Iterable<PickRow>): string {
    const row = [...rows].find((one) => String(this.valueOf(one)) === String(value));
    return row ? this.textOf(row) : (this.config.fnTransDsiplayValue?.(value) ?? lpk("<Invalid>"));
  }

  /** Returns a function that searches a row's text and its other spelling, such as Pinyin. */
  protected makeMatcher(search: string, textIndex = this.textColumnIndex): (row: PickRow) => boolean {
    const [matches, phraseIndex] = [searchRule(search), this.config.nSpFieldIndex ?? 2];
    return (row) => [textIndex, phraseIndex].some((index) => matches(String(row[index] ?? "")));
  }

  protected abstract updateMatches(): void;
  StartFilter(): void {
    this.stopSearchTimer();
    this.searchTimer = setTimeout(() => this.updateMatches(), searchDelayMs);
  }
  protected stopSearchTimer(): void {
    clearTimeout(this.searchTimer);
  }
}
