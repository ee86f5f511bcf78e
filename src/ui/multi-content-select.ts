/** The searchable picker for long lists: people, departments, places, schemes. */
import { reactive } from "vue";
import { modelsIfAny } from "../app/models.ts";
import { IsEmpty } from "../core/text.ts";
import { type Cell, type PickRow, type SelectConfig, SelectFieldBase } from "./select-field-base.ts";

export type { PickRow } from "./select-field-base.ts";

export interface PickConfig extends SelectConfig {
  ggmixInitData?: readonly PickRow[];
  /** The values are people's ids. */
  isPeople?: boolean;
  nAutoCompleteCount?: number;
  placeHolder?: string;
  bHideOkBtn?: boolean;
  /** false: matches take the place of the rows, and their taps count as taps in the full list. */
  bShowSearchList?: boolean;
  nValueFieldIndex?: number;
  /** Once, when the field stands. */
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
  /** May add to them. */
  fnFilterCb?(matches: PickRow[]): void;
}

export class MultiContentSelectField extends SelectFieldBase<PickConfig> {
  readonly state = reactive({
    value: "" as Cell,
    text: "",
    search: "",
    isOpen: false,
    readOnly: false,
    matches: [] as readonly PickRow[],
    /** There are more than these. */
    hasMore: false,
    /** Rows are on their way: that there are none would not be true yet. */
    awaitsRows: false,
  });
  private rows: Iterable<PickRow>;
  private readonly path: number;
  private readonly raw: number;
  private before: { value: Cell; text: string } | null = null;

  constructor(config: PickConfig = {}) {
    super(config);
    this.rows = config.ggmixInitData ?? [];
    this.display = config.nDisFieldIndex ?? this.display;
    this.valueAt = config.nValueFieldIndex ?? this.valueAt;
    this.path = this.columns.indexOf("parentpath");
    this.raw = this.columns.indexOf("rawtext");
    this.state.readOnly = config.readOnly ?? false;
    config.fnCustInit?.(this);
    config.fnRender?.(this);
    if (config.value !== undefined) this.SetValue({ value: config.value });
  }

  /** In the list, where the path stands below. */
  titleOf = (row: PickRow): string => String(row[this.raw] ?? "").trim() || this.textOf(row);
  pathOf = (row: PickRow): string => (this.path < 0 ? "" : String(row[this.path] ?? ""));

  GetValue = (): Cell => this.state.value;
  fnSetValue = this.GetValue;
  fnSetRawValue = (): string => this.state.text;

  SetValue({ value }: { value: Cell }): void {
    if (IsEmpty(value)) {
      this.ClearValue();
      return;
    }
    Object.assign(this.state, { value, text: this.textFor(value, this.rows) });
  }

  ClearValue(): void {
    this.state.value = "";
    this.state.text = "";
  }

  InitData(rows: Iterable<PickRow>): void {
    this.rows = rows;
  }

  SetListData(rows: readonly PickRow[], bFilter = false): void {
    this.rows = rows;
    if (bFilter) this.filter();
    else this.SetListViewData(rows);
  }

  /** More is known of its rows: the matches that show stay where they are, and others come below. */
  Renew(): void {
    const before = this.state.matches.filter(this.rule(this.state.search));
    this.filter();
    const rows = new Map([...before, ...this.state.matches].map((row) => [this.valueOf(row), row]));
    this.state.matches = [...rows.values()];
  }

  /** Only what is shown now; the next search has the field's own rows again. */
  SetListViewData(rows: readonly PickRow[]): void {
    this.state.matches = rows;
    this.state.hasMore = false;
  }
  SetSearchListData = this.SetListViewData;

  /** What forms of others read of a picker, without knowing it. */
  GetTxt = () => ({
    stSaveValueName: this.config.stSaveValueName,
    SetValue: (record: { value: Cell }) => this.SetValue(record),
    GetValue: this.GetValue,
    SetRawValue: (text: string) => {
      this.state.text = text;
    },
    GetRawValue: this.fnSetRawValue,
    fnSetValue: this.fnSetValue,
    fnSetRawValue: this.fnSetRawValue,
    GetOwner: () => this,
  });
  GetSearchRawValue = (): string => this.state.search;
  /** The search box of the open page. */
  GetSearchTxt = () => ({
    getValue: this.GetSearchRawValue,
    setValue: (text: string) => {
      this.state.search = text;
      this.StartFilter();
    },
  });
  DisabledTxt(isDisabled: boolean): void {
    this.SetReadOnly(isDisabled);
  }
  Focus(): void {
    this.open();
  }

  SetReadOnly(readOnly: boolean): void {
    this.state.readOnly = readOnly;
  }

  /** An open page has no value: backing out gives the old one back, a choice replaces it. */
  open(rows?: Promise<unknown>): void {
    if (this.state.readOnly || this.state.isOpen) return;
    this.state.awaitsRows = rows !== undefined;
    void rows?.then(() => Object.assign(this.state, { awaitsRows: false }));
    const { value, text } = this.state;
    this.before = { value, text };
    this.ClearValue();
    Object.assign(this.state, { isOpen: true, search: text });
    this.filter();
  }

  ClearFilter(): void {
    this.stopFilter();
    this.state.search = "";
    this.filter();
  }

  private get most(): number {
    return this.config.nAutoCompleteCount || modelsIfAny()?.GetBrowserMgr().GetMaxAutoComplete() || 30;
  }

  protected filter(most = this.most): void {
    const isWanted = this.rule(this.state.search);
    const found: PickRow[] = [];
    for (const row of this.rows) {
      if (found.length > most) break;
      if (isWanted(row)) found.push(row);
    }
    this.state.hasMore = found.length > most;
    this.state.matches = found.slice(0, most);
    this.config.fnFilterCb?.(this.state.matches as PickRow[]);
  }
  showMore = (): void => this.filter(this.state.matches.length + this.most);

  choose(row: PickRow): void {
    this.state.value = this.valueOf(row);
    this.state.text = this.textOf(row);
    this.close();
    this.tell(this.config.bShowSearchList === false ? "fnListItemTapCb" : "fnSearchListItemTapCb");
    this.tell("fnEveryListTapCb");
  }

  private tell(name: "fnListItemTapCb" | "fnSearchListItemTapCb" | "fnEveryListTapCb" | "fnOkCb"): void {
    this.config[name]?.call(this.config[`${name}Scope`] ?? this, this);
  }

  /** Without a choice, which a tap on its row makes: the field stays empty. */
  OnOk(): void {
    if (this.config.required) return;
    this.tell("fnOkCb");
    this.close();
  }

  OnCancel(restore = true): void {
    if (restore && this.before) Object.assign(this.state, this.before);
    this.close();
  }
  GoBack = (): void => this.OnCancel();

  private close(): void {
    this.stopFilter();
    this.before = null;
    this.state.isOpen = false;
    this.config.fnCancelCb?.();
  }
}
