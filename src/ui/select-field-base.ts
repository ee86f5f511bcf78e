/** Base class of the fields whose value is one of many rows. */
import { lpk } from "../app/lpk.ts";
import { makeSearchTest } from "../core/library.ts";

export type CellValue = string | number;
/** A choice: its cells have the order of `gstFields`. */
export type ChoiceRow = readonly CellValue[];

const basicChoiceColumnNames = ["value", "text", "sp"];
const defaultColumnNames = [...basicChoiceColumnNames, "rawtext", "parentpath", "path"];
/** Time in ms after the last key before the search starts. */
const searchDelayMs = 200;

export interface SelectFieldConfig {
  gstFields?: readonly string[];
  bUseSimpleFields?: boolean;
  displayField?: string;
  valueField?: string;
  nDisFieldIndex?: number;
  nSpFieldIndex?: number;
  label?: string;
  readOnly?: boolean;
  required?: boolean;
  value?: CellValue;
  /** The key under which forms store the shown text beside the value. */
  stSaveValueName?: string;
  /** Returns the text of a value that isn't among the rows. */
  fnTransDsiplayValue?(value: CellValue): string;
}

export abstract class SelectFieldBase<C extends SelectFieldConfig> {
  readonly config: C;
  protected readonly columnNames: readonly string[];
  protected textColumnIndex: number;
  protected valueColumnIndex: number;
  private searchTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(config: C) {
    this.config = config;
    this.columnNames = config.gstFields ?? (config.bUseSimpleFields ? basicChoiceColumnNames : defaultColumnNames);
    this.textColumnIndex = this.columnNames.indexOf(config.displayField ?? "text");
    this.valueColumnIndex = this.columnNames.indexOf(config.valueField ?? "value");
  }

  textOf = (row: ChoiceRow): string => String(row[this.textColumnIndex] ?? "");
  valueOf = (row: ChoiceRow): CellValue => row[this.valueColumnIndex] ?? "";

  protected findTextOf(value: CellValue, rows: Iterable<ChoiceRow>): string {
    const row = [...rows].find((one) => String(this.valueOf(one)) === String(value));
    return row ? this.textOf(row) : (this.config.fnTransDsiplayValue?.(value) ?? lpk("<Invalid>"));
  }

  /** Returns a function that searches a row's text and its other spelling, such as Pinyin. */
  protected makeMatcher(search: string, textIndex = this.textColumnIndex): (row: ChoiceRow) => boolean {
    const [matches, phraseIndex] = [makeSearchTest(search), this.config.nSpFieldIndex ?? 2];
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
