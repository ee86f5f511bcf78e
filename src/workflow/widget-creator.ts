/** Pickers of the company's records and of requests, by the names under which forms of others make them. */
import { lpk } from "../app/lpk.ts";
import { models } from "../app/models.ts";
import { FormatBigId } from "../core/numbers.ts";
import { jobPositions } from "../model/job-positions.ts";
import { MultiContentSelectField, type PickConfig, type PickRow } from "../ui/multi-content-select.ts";
import { type SuggestConfig, SuggestSelectField } from "../ui/suggest-select.ts";
import type { PrecursorQuery } from "./forms/field.ts";
import { isNone, jobPostings, lessons, type PagedList, type PageQuery, requests } from "./paged-lists.ts";
import { more, type PagedConfig, PagedSelectField } from "./paged-select.ts";

/**
 * `fnGetCmbData` takes the place of the picker's usual rows, and `bAddNone` puts a "<None>" row
 * with the id "0" before them.
 */
export interface EditorConfig extends PickConfig {
  fnGetCmbData?(): readonly PickRow[];
  bAddNone?: boolean;
}

/**
 * Gives an empty array when the row isn't wanted, so that callers can spread the result in either
 * case.
 */
const noneOf = ({ bAddNone }: { bAddNone?: boolean }): PickRow[] => (bAddNone ? [["0", lpk("<None>"), ""]] : []);

/**
 * Works on a copy, so the caller's config keeps its own `ggmixData`. Without any rows, the result
 * is an empty list or just the "<None>" row.
 */
const withNone = (config: SuggestConfig & { bAddNone?: boolean }): SuggestConfig => ({
  ...config,
  ggmixData: [...noneOf(config), ...(config.ggmixData ?? [])],
});

/** What forms of others hold of a searchable picker: its text box. */
type PickerText = ReturnType<MultiContentSelectField["GetTxt"]>;

export function searchablePicker(
  config: EditorConfig,
  rows: () => readonly PickRow[],
  own: PickConfig,
): MultiContentSelectField {
  // The rows are read once, when the picker is made. `rows` isn't called at all if the config has
  // its own `fnGetCmbData`.
  const ggmixInitData = [...noneOf(config), ...(config.fnGetCmbData ?? rows)()];
  // The order matters: settings of the caller win over those in `own`, but the rows computed above
  // win over an `ggmixInitData` in either.
  return new MultiContentSelectField({ ...own, ...config, ggmixInitData });
}
const textOf = (config: EditorConfig, rows: () => readonly PickRow[], own: PickConfig): PickerText =>
  searchablePicker(config, rows, own).GetTxt();

/** For rows without a path. */
const simple = { bUseSimpleFields: true, bShowSearchList: false };
const byPath = { displayField: "path" };

/** "24:00" is the end of the day. */
export function isTimeOfDay(text: string): boolean {
  // Empty parts are dropped, so "8:" has one part left and an empty text has none. Both fail the
  // check of the length.
  const parts = text.split(":").filter((part) => part !== "");
  // The check for digits comes before `Number`, which would also accept texts such as "1e1" or
  // "-0".
  if (parts.length !== 2 || !parts.every((part) => /^\d+$/.test(part))) return false;
  const [hour = 0, minute = 0] = parts.map(Number);
  // "23:59" and "24:00" pass, while "24:01" and "23:60" fail.
  return (hour < 24 && minute < 60) || (hour === 24 && minute === 0);
}

/** An earlier request to cite. */
export class RequestSelectField extends PagedSelectField<PrecursorQuery> {
  /** The user has chosen, "<None>" too, and the server hasn't linked it yet. */
  bNeedSetRefBy = false;

  override choose(row: PickRow): void {
    // The row with the value `more` isn't a request, so it doesn't count as a choice. The flag is
    // set first, so code that runs within `super.choose` sees the new value.
    this.bNeedSetRefBy = this.valueOf(row) !== more;
    super.choose(row);
  }
  /** Each time the cursor comes into the field, it loads one more page. */
  async focus(): Promise<void> {
    // A field that GetWfeEditor made for a stored request is read-only, so it loads nothing here.
    if (!this.state.readOnly) await this.loadMore();
  }
}

/** A select over times of day, with the check for them. */
export class TimeSelectField extends SuggestSelectField {
  isValid = (): boolean => isTimeOfDay(this.text);
}

/**
 * The methods look up the managers at each call. Making the shared instance when the module loads
 * therefore needs no models yet.
 */
export class CMobileWidgetCreator {
  GetUserEditor(config: EditorConfig = {}): PickerText {
    const users = models().GetUserMgr();
    const own = { ...simple, fnTransDsiplayValue: (id: string | number) => users.GetUserNameById(Number(id)) };
    return textOf(config, () => users.GetMobileSelectFieldUserInfo(), own);
  }
  GetDptEditor = (config: EditorConfig = {}): PickerText =>
    textOf(config, () => models().GetUserMgr().GetMobileSelectFieldDptInfo(), byPath);
  GetSiteEditor = (config: EditorConfig = {}): PickerText =>
    textOf(config, () => models().GetSiteGeoMgr().GetMobileSiteInfo(), byPath);
  GetGeoEditor = (config: EditorConfig = {}): PickerText =>
    textOf(config, () => models().GetSiteGeoMgr().GetMobileSiteGeoComboInfo(), byPath);
  /**
   * Without job positions, the picker gets an empty list.
   */
  GetJobPositionEditor = (config: EditorConfig = {}): PickerText =>
    textOf(config, () => jobPositions()?.GetMobileJobPositionInfo() ?? [], simple);
  /**
   * Returns the field itself, not its text box as the methods above do. It has no rows of its own,
   * so they come from `fnGetCmbData`.
   */
  GetSchemeEditor = (config: EditorConfig = {}): MultiContentSelectField =>
    searchablePicker(config, () => [], {
      ...simple,
      fnTransDsiplayValue: (id) => models().GetWFSMgr().GetNameById(Number(id)),
    });
  /**
   * The cost centers come after the caller's config, so they replace any `ggmixData` in it.
   */
  GetCostCenterEditor = (config: SuggestConfig & { bAddNone?: boolean } = {}): SuggestSelectField =>
    new SuggestSelectField(
      withNone({ ...config, ggmixData: models().GetCostCenterMgr().GetCostCenterInfoForWfeCombo() }),
    );
  /** Rules for working schedules: the caller gives those that the employee's site allows. */
  GetSchuleRuleEditor = (config: SuggestConfig = {}): SuggestSelectField => new SuggestSelectField(withNone(config));
  /**
   * `String` is only the default: a `fnTransDsiplayValue` of the caller replaces it.
   */
  GetTimeEditor = (config: SuggestConfig = {}): TimeSelectField =>
    new TimeSelectField(withNone({ fnTransDsiplayValue: String, ...config }));

  /**
   * With a stored request, the field is read-only and its list starts with that request alone.
   * Without one, the user can choose, and the rows come from `requests`.
   */
  GetWfeEditor(config: PagedConfig<PrecursorQuery> & { bAddNone?: boolean } = {}): RequestSelectField {
    const { value = "" } = config;
    const stored: PickRow[] = isNone(value) ? [] : [[value, FormatBigId(String(value)), String(value)]];
    const own = {
      fnTransDsiplayValue: (id: string | number) => (isNone(id) ? lpk("<None>") : String(id)),
      ...(stored.length > 0 ? { readOnly: true, ggmixData: stored } : {}),
    };
    // `own` comes last, so a caller can't replace the display of ids or, for a stored request, the
    // read-only state.
    return new RequestSelectField(withNone({ ...config, ...own }), requests);
  }

  GetLessonEditor = (config: PagedConfig<PageQuery> = {}): PagedSelectField => this.paged(config, lessons);
  GetJobPostingEditor = (config: PagedConfig<PageQuery> = {}): PagedSelectField => this.paged(config, jobPostings);

  /** Its first page comes at once. */
  private paged(config: PagedConfig<PageQuery>, list: PagedList<PageQuery>): PagedSelectField {
    // Here no choice shows as an empty text, unlike in GetWfeEditor, which shows "<None>".
    const fnTransDsiplayValue = (id: string | number) => (isNone(id) ? "" : FormatBigId(String(id)));
    const field = new PagedSelectField(withNone({ ...config, fnTransDsiplayValue }), list);
    // Not awaited: the caller gets the field at once, and the rows follow when the page has
    // loaded.
    void field.loadMore();
    return field;
  }
}

export const ctlWidgetCreator = new CMobileWidgetCreator();
