/** A select whose list is narrowed by typing. */
import { shallowReactive } from "vue";
import { lpk } from "../app/lpk.ts";
import { searchRule } from "../core/library.ts";
import type { PickRow } from "./multi-content-select.ts";

type Value = string | number;
const wait = 200;

export interface SuggestConfig {
  name?: string;
  label?: string;
  /** Read anew whenever the list opens. */
  ggmixData?: readonly PickRow[];
  gstFields?: readonly string[];
  displayField?: string;
  valueField?: string;
  nDisFieldIndex?: number;
  nSpFieldIndex?: number;
  /** false: typing does not narrow the list. */
  bQuichSearch?: boolean;
  readOnly?: boolean;
  required?: boolean;
  value?: Value;
  /** Where forms keep the shown text beside the value. */
  stSaveValueName?: string;
  /** The text of a value that no row holds. */
  fnTransDsiplayValue?(value: Value): string;
  /** Once, when the field stands: forms of others then fill its list. */
  fnRender?(field: SuggestSelectField): void;
  /** After the user's choice. */
  fnChange?(field: SuggestSelectField): void;
}

export class SuggestSelectField {
  readonly config: SuggestConfig;
  readonly state = shallowReactive({
    value: "" as Value,
    search: "",
    readOnly: false,
    isOpen: false,
    matches: [] as readonly PickRow[],
  });
  private readonly display: number;
  private readonly valueAt: number;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(config: SuggestConfig = {}) {
    this.config = config;
    const fields = config.gstFields ?? ["value", "text", "sp"];
    this.display = fields.indexOf(config.displayField ?? "text");
    this.valueAt = fields.indexOf(config.valueField ?? "value");
    this.state.readOnly = config.readOnly ?? false;
    this.state.value = config.value ?? "";
    this.state.matches = this.rows;
    // kinds of selects have more to set up
    if (config.fnRender) queueMicrotask(() => config.fnRender!(this));
  }

  get rows(): readonly PickRow[] {
    return this.config.ggmixData ?? [];
  }
  get stSaveValueName(): string | undefined {
    return this.config.stSaveValueName;
  }
  textOf = (row: PickRow): string => String(row[this.display] ?? "");
  valueOf = (row: PickRow): Value => row[this.valueAt] ?? "";

  getValue = (): Value => this.state.value;
  setValue(value: Value): void {
    this.state.value = value;
  }
  setDisabled(isDisabled: boolean): void {
    this.state.readOnly = isDisabled;
  }
  get text(): string {
    const { value } = this.state;
    if (value === "") return "";
    const row = this.rows.find((one) => String(this.valueOf(one)) === String(value));
    return row ? this.textOf(row) : (this.config.fnTransDsiplayValue?.(value) ?? lpk("<Invalid>"));
  }

  /** Other rows; what has been typed narrows them too. */
  setData(rows: readonly PickRow[]): void {
    this.config.ggmixData = rows;
    this.filter();
  }

  open(): void {
    if (this.state.readOnly) return;
    this.state.search = "";
    this.filter();
    this.state.isOpen = true;
  }
  close(): void {
    clearTimeout(this.timer);
    this.state.isOpen = false;
  }

  StartFilter(): void {
    if (this.config.bQuichSearch === false) return;
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.filter(), wait);
  }

  private filter(): void {
    const matches = searchRule(this.state.search);
    const phrase = this.config.nSpFieldIndex ?? 2;
    const display = this.config.nDisFieldIndex ?? 1;
    this.state.matches = this.rows.filter(
      (row) => matches(String(row[display] ?? "")) || matches(String(row[phrase] ?? "")),
    );
  }

  choose(row: PickRow): void {
    this.close();
    this.state.value = this.valueOf(row);
    this.config.fnChange?.(this);
  }
}
