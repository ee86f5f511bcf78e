/** A select field whose choices can be searched. */
import { shallowReactive } from "vue";
import { type CellValue, type ChoiceRow, SelectFieldBase, type SelectFieldConfig } from "./select-field-base.ts";

export interface SuggestSelectConfig extends SelectFieldConfig {
  name?: string;
  /** The choices, which are read each time the list opens. */
  ggmixData?: readonly ChoiceRow[];
  /** false: the search text doesn't filter the choices. */
  bQuichSearch?: boolean;
  /** Called once, after the field has been created. Third-party forms then add the choices. */
  fnRender?(field: SuggestSelectField): void;
  /** Called after the user has chosen. */
  fnChange?(field: SuggestSelectField): void;
}

export class SuggestSelectField extends SelectFieldBase<SuggestSelectConfig> {
  readonly state = shallowReactive({
    value: "" as CellValue,
    search: "",
    readOnly: false,
    isOpen: false,
    matches: [] as readonly ChoiceRow[],
  });

  constructor(config: SuggestSelectConfig = {}) {
    super(config);
    const { value = "", readOnly = false, fnRender } = config;
    Object.assign(this.state, { value, readOnly, matches: this.rows });
    // wait until the constructors of subclasses have run
    if (fnRender) queueMicrotask(() => config.fnRender!(this));
  }

  get rows(): readonly ChoiceRow[] {
    return this.config.ggmixData ?? [];
  }
  get stSaveValueName(): string | undefined {
    return this.config.stSaveValueName;
  }

  getValue = (): CellValue => this.state.value;
  setValue(value: CellValue): void {
    this.state.value = value;
  }
  setDisabled(isDisabled: boolean): void {
    this.state.readOnly = isDisabled;
  }
  get text(): string {
    const { value } = this.state;
    return value === "" ? "" : this.findTextOf(value, this.rows);
  }

  /** Replaces the choices; the current search applies to them. */
  setChoiceRows(rows: readonly ChoiceRow[]): void {
    this.config.ggmixData = rows;
    this.updateMatches();
  }

  open(): void {
    if (this.state.readOnly) return;
    this.state.search = "";
    this.updateMatches();
    this.state.isOpen = true;
  }
  close(): void {
    this.stopSearchTimer();
    this.state.isOpen = false;
  }

  override StartFilter(): void {
    if (this.config.bQuichSearch !== false) super.StartFilter();
  }
  protected updateMatches(): void {
    this.state.matches = this.rows.filter(this.makeMatcher(this.state.search, this.config.nDisFieldIndex ?? 1));
  }

  choose(row: ChoiceRow): void {
    this.close();
    this.state.value = this.valueOf(row);
    this.config.fnChange?.(this);
  }
}
