/** A field whose value is picked on a searchable page, for long lists: people, departments, places, schemes. */

import { reactive } from "vue";
import { modelsOrNull } from "../app/models.ts";
import { addAliases } from "../core/aliases.ts";
import { IsEmpty } from "../core/text.ts";
import { type CellValue, type ChoiceRow, SelectFieldBase, type SelectFieldConfig } from "./select-field-base.ts";

export type { ChoiceRow } from "./select-field-base.ts";

export interface MultiContentSelectConfig extends SelectFieldConfig {
  ggmixInitData?: readonly ChoiceRow[];
  /** The values are people's ids. */
  isPeople?: boolean;
  nAutoCompleteCount?: number;
  placeHolder?: string;
  bHideOkBtn?: boolean;
  /** false: a tap calls `fnListItemTapCb` instead of `fnSearchListItemTapCb`. */
  bShowSearchList?: boolean;
  nValueFieldIndex?: number;
  /** Called once, after the field has been created. */
  fnCustInit?(field: MultiContentSelectField): void;
  fnRender?(field: MultiContentSelectField): void;
  fnListItemTapCb?(field: MultiContentSelectField): void;
  fnListItemTapCbScope?: unknown;
  fnSearchListItemTapCb?(field: MultiContentSelectField): void;
  fnSearchListItemTapCbScope?: unknown;
  fnEveryListTapCb?(field: MultiContentSelectField): void;
  fnEveryListTapCbScope?: unknown;
  fnOkCb?(field: MultiContentSelectField): void;
  fnOkCbScope?: unknown;
  fnCancelCb?(): void;
  /** Can add choices to the matches. */
  fnFilterCb?(matches: ChoiceRow[]): void;
}

export class MultiContentSelectField extends SelectFieldBase<MultiContentSelectConfig> {
  readonly state = reactive({
    value: "" as CellValue,
    text: "",
    search: "",
    isOpen: false,
    readOnly: false,
    matches: [] as readonly ChoiceRow[],
    /** There are more matches than those that show. */
    hasMore: false,
    /** The rows are still loading, so an empty list doesn't mean that there are none. */
    isLoadingRows: false,
  });
  private rows: Iterable<ChoiceRow>;
  private readonly pathColumnIndex: number;
  private readonly titleColumnIndex: number;
  private valueBeforeOpening: { value: CellValue; text: string } | null = null;

  constructor(config: MultiContentSelectConfig = {}) {
    super(config);
    this.rows = config.ggmixInitData ?? [];
    this.textColumnIndex = config.nDisFieldIndex ?? this.textColumnIndex;
    this.valueColumnIndex = config.nValueFieldIndex ?? this.valueColumnIndex;
    this.pathColumnIndex = this.columnNames.indexOf("parentpath");
    this.titleColumnIndex = this.columnNames.indexOf("rawtext");
    this.state.readOnly = config.readOnly ?? false;
    config.fnCustInit?.(this);
    config.fnRender?.(this);
    if (config.value !== undefined) this.SetValue({ value: config.value });
  }

  /** Returns the text without the path, because the list shows the path separately. */
  titleOf = (row: ChoiceRow): string => String(row[this.titleColumnIndex] ?? "").trim() || this.textOf(row);
  pathOf = (row: ChoiceRow): string => (this.pathColumnIndex < 0 ? "" : String(row[this.pathColumnIndex] ?? ""));

  GetValue = (): CellValue => this.state.value;
  /** Returns the value, despite its name. */
  fnSetValue = this.GetValue;
  getText = (): string => this.state.text;

  SetValue({ value }: { value: CellValue }): void {
    if (IsEmpty(value)) {
      this.ClearValue();
      return;
    }
    Object.assign(this.state, { value, text: this.findTextOf(value, this.rows) });
  }

  ClearValue(): void {
    this.state.value = "";
    this.state.text = "";
  }

  setChoiceRows(rows: Iterable<ChoiceRow>): void {
    this.rows = rows;
  }

  SetListData(rows: readonly ChoiceRow[], bFilter = false): void {
    this.rows = rows;
    if (bFilter) this.updateMatches();
    else this.SetListViewData(rows);
  }

  /** Searches again after rows have been added. The matches that already show stay in place, and new ones follow. */
  refreshMatches(): void {
    const earlierMatches = this.state.matches.filter(this.makeMatcher(this.state.search));
    this.updateMatches();
    const rowsByValue = new Map([...earlierMatches, ...this.state.matches].map((row) => [this.valueOf(row), row]));
    this.state.matches = [...rowsByValue.values()];
  }

  /** Replaces the matches that show now. The next search uses the field's own rows again. */
  SetListViewData(rows: readonly ChoiceRow[]): void {
    this.state.matches = rows;
    this.state.hasMore = false;
  }
  SetSearchListData = this.SetListViewData;

  makeTextBoxForThirdParties = () => ({
    stSaveValueName: this.config.stSaveValueName,
    SetValue: (record: { value: CellValue }) => this.SetValue(record),
    GetValue: this.GetValue,
    SetRawValue: (text: string) => {
      this.state.text = text;
    },
    GetRawValue: this.getText,
    fnSetValue: this.fnSetValue,
    fnSetRawValue: this.getText,
    GetOwner: () => this,
  });
  GetSearchRawValue = (): string => this.state.search;
  /** Returns an object with which third-party code reads and sets the search text. */
  GetSearchTxt = () => ({
    getValue: this.GetSearchRawValue,
    setValue: (text: string) => {
      this.state.search = text;
      this.StartFilter();
    },
  });

  SetReadOnly(readOnly: boolean): void {
    this.state.readOnly = readOnly;
  }
  DisabledTxt(isDisabled: boolean): void {
    this.SetReadOnly(isDisabled);
  }

  /** Opens the page. Until the user has chosen, the value is empty; going back restores it. */
  open(rows?: Promise<unknown>): void {
    if (this.state.readOnly || this.state.isOpen) return;
    this.state.isLoadingRows = rows !== undefined;
    void rows?.then(() => Object.assign(this.state, { isLoadingRows: false }));
    const { value, text } = this.state;
    this.valueBeforeOpening = { value, text };
    this.ClearValue();
    Object.assign(this.state, { isOpen: true, search: text });
    this.updateMatches();
  }

  ClearFilter(): void {
    this.stopSearchTimer();
    this.state.search = "";
    this.updateMatches();
  }

  private get pageSize(): number {
    return this.config.nAutoCompleteCount || modelsOrNull()?.getUserSettingsMgr().getMaxSuggestionCount() || 30;
  }

  protected updateMatches(limit = this.pageSize): void {
    const isMatch = this.makeMatcher(this.state.search);
    const matchingRows: ChoiceRow[] = [];
    for (const row of this.rows) {
      if (matchingRows.length > limit) break;
      if (isMatch(row)) matchingRows.push(row);
    }
    this.state.hasMore = matchingRows.length > limit;
    this.state.matches = matchingRows.slice(0, limit);
    this.config.fnFilterCb?.(this.state.matches as ChoiceRow[]);
  }
  showMoreMatches = (): void => this.updateMatches(this.state.matches.length + this.pageSize);

  choose(row: ChoiceRow): void {
    this.state.value = this.valueOf(row);
    this.state.text = this.textOf(row);
    this.close();
    this.runCallback(this.config.bShowSearchList === false ? "fnListItemTapCb" : "fnSearchListItemTapCb");
    this.runCallback("fnEveryListTapCb");
  }

  private runCallback(name: "fnListItemTapCb" | "fnSearchListItemTapCb" | "fnEveryListTapCb" | "fnOkCb"): void {
    this.config[name]?.call(this.config[`${name}Scope`] ?? this, this);
  }

  /** Closes the page without a choice, which leaves the field empty. */
  closeWithoutChoice(): void {
    if (this.config.required) return;
    this.runCallback("fnOkCb");
    this.close();
  }

  OnCancel(restore = true): void {
    if (restore && this.valueBeforeOpening) Object.assign(this.state, this.valueBeforeOpening);
    this.close();
  }

  Focus(): void {
    this.open();
  }
  GoBack = (): void => this.OnCancel();

  private close(): void {
    this.stopSearchTimer();
    this.valueBeforeOpening = null;
    this.state.isOpen = false;
    this.config.fnCancelCb?.();
  }
}

addAliases(MultiContentSelectField, {
  fnSetRawValue: "getText",
  InitData: "setChoiceRows",
  GetTxt: "makeTextBoxForThirdParties",
  OnOk: "closeWithoutChoice",
});
