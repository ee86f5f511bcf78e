/** Creates pickers for the company's records and for requests, for third-party forms. */
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { FormatBigId } from "../../core/numbers.ts";
import type { ChoiceRow, MultiContentSelectField } from "../../ui/multi-content-select.ts";
import { type SuggestSelectConfig, SuggestSelectField } from "../../ui/suggest-select.ts";
import {
  companyPickerFactories,
  makeNoneRowIfWanted,
  type PickerConfig,
} from "../../workflow/forms/company-pickers.ts";
import type { PrecursorQuery } from "../../workflow/forms/field.ts";
import {
  earlierRequestList,
  isNoneId,
  jobPostings,
  lessons,
  type PagedList,
  type PageQuery,
} from "../../workflow/forms/paged-lists.ts";
import { loadMoreValue, PagedSelectField, type PagedSelectOptions } from "./paged-select.ts";

const addNoneRow = (config: SuggestSelectConfig & { bAddNone?: boolean }): SuggestSelectConfig => ({
  ...config,
  ggmixData: [...makeNoneRowIfWanted(config), ...(config.ggmixData ?? [])],
});

/** Third-party forms use a searchable picker through its text field. */
type PickerTextBox = ReturnType<MultiContentSelectField["makeTextBoxForThirdParties"]>;

/** Returns true for a valid time of day, including "24:00" for the end of the day. */
export function isTimeOfDay(text: string): boolean {
  const hourAndMinute = text.split(":").filter((part) => part !== "");
  if (hourAndMinute.length !== 2 || !hourAndMinute.every((part) => /^\d+$/.test(part))) return false;
  const [hour = 0, minute = 0] = hourAndMinute.map(Number);
  return (hour < 24 && minute < 60) || (hour === 24 && minute === 0);
}

/** Picks an earlier request to link. */
export class RequestSelectField extends PagedSelectField<PrecursorQuery> {
  /** True if the user has chosen a request, or "<None>", and the server hasn't linked it yet. */
  bNeedSetRefBy = false;

  override choose(row: ChoiceRow): void {
    this.bNeedSetRefBy = this.valueOf(row) !== loadMoreValue;
    super.choose(row);
  }
  /** Loads one more page each time the field gets the focus. */
  async focus(): Promise<void> {
    if (!this.state.readOnly) await this.loadMore();
  }
}

/** Selects a time of day. */
export class TimeSelectField extends SuggestSelectField {
  isValid = (): boolean => isTimeOfDay(this.text);
}

export class CMobileWidgetCreator {
  GetUserEditor = (config?: PickerConfig): PickerTextBox =>
    companyPickerFactories.user(config).makeTextBoxForThirdParties();
  GetDptEditor = (config?: PickerConfig): PickerTextBox =>
    companyPickerFactories.department(config).makeTextBoxForThirdParties();
  GetSiteEditor = (config?: PickerConfig): PickerTextBox =>
    companyPickerFactories.site(config).makeTextBoxForThirdParties();
  GetGeoEditor = (config?: PickerConfig): PickerTextBox =>
    companyPickerFactories.place(config).makeTextBoxForThirdParties();
  GetJobPositionEditor = (config?: PickerConfig): PickerTextBox =>
    companyPickerFactories.jobPosition(config).makeTextBoxForThirdParties();
  GetSchemeEditor = companyPickerFactories.scheme;
  GetCostCenterEditor = (config: SuggestSelectConfig & { bAddNone?: boolean } = {}): SuggestSelectField =>
    new SuggestSelectField(addNoneRow({ ...config, ggmixData: models().GetCostCenterMgr().listCostCenterChoices() }));
  /** Creates a field for a working schedule rule. The caller passes the rules in `ggmixData`. */
  GetSchuleRuleEditor = (config: SuggestSelectConfig = {}): SuggestSelectField =>
    new SuggestSelectField(addNoneRow(config));
  GetTimeEditor = (config: SuggestSelectConfig = {}): TimeSelectField =>
    new TimeSelectField(addNoneRow({ fnTransDsiplayValue: String, ...config }));

  GetWfeEditor(config: PagedSelectOptions<PrecursorQuery> & { bAddNone?: boolean } = {}): RequestSelectField {
    const { value = "" } = config;
    const currentValueRows: ChoiceRow[] = isNoneId(value) ? [] : [[value, FormatBigId(String(value)), String(value)]];
    const defaultOptions = {
      fnTransDsiplayValue: (id: string | number) => (isNoneId(id) ? lpk("<None>") : String(id)),
      ...(currentValueRows.length > 0 ? { readOnly: true, ggmixData: currentValueRows } : {}),
    };
    return new RequestSelectField(addNoneRow({ ...config, ...defaultOptions }), earlierRequestList);
  }

  GetLessonEditor = (config: PagedSelectOptions<PageQuery> = {}): PagedSelectField =>
    this.makePagedField(config, lessons);
  GetJobPostingEditor = (config: PagedSelectOptions<PageQuery> = {}): PagedSelectField =>
    this.makePagedField(config, jobPostings);

  /** Creates a picker and loads its first page at once. */
  private makePagedField(config: PagedSelectOptions<PageQuery>, list: PagedList<PageQuery>): PagedSelectField {
    const formatValue = (id: string | number) => (isNoneId(id) ? "" : FormatBigId(String(id)));
    const field = new PagedSelectField(addNoneRow({ ...config, fnTransDsiplayValue: formatValue }), list);
    void field.loadMore();
    return field;
  }
}

export const ctlWidgetCreator = new CMobileWidgetCreator();
