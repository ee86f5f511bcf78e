/** The choice fields that request forms of all modules need. */
import { lpk } from "../app/lpk.ts";
import { models } from "../app/models.ts";
import { FormatBigId } from "../core/numbers.ts";
import type { Answer, Failure } from "../model/service.ts";
import { MultiContentSelectField, type PickConfig, type PickRow } from "../ui/multi-content-select.ts";
import { type SuggestConfig, SuggestSelectField } from "../ui/suggest-select.ts";
import type { PrecursorQuery } from "./forms/field.ts";
import { type PagedConfig, PagedSelectField, type PageQuery } from "./paged-select.ts";

interface EditorConfig extends PickConfig {
  fnGetCmbData?(): readonly PickRow[];
  bAddNone?: boolean;
  stSaveValueName?: string;
}

/** A list of a business module, read page by page. */
interface PagedMgr {
  RetriveList(query: PageQuery): Promise<Answer<unknown>>;
  GetListInfo(): (string | number)[][];
}

/** The managers of modules that may be missing. */
interface OtherModules {
  mdlHRCMNMgr?: { GetJobPositionMgr(): { GetMobileJobPositionInfo(): PickRow[] } };
  mdlTrnMgr?: { GetLessonMgr(): PagedMgr; GetCourseMgr(): { GetNameById(id: number): string } };
  mdlStaffingMgr?: { GetJobPostingMgr(): PagedMgr };
}
const modules = (): OtherModules => models() as OtherModules;

const missing: Failure = { bOk: false, stErrId: "", stErrMsg: "" };
const isNone = (id: string | number): boolean => id === "" || String(id) === "0";

async function pageOf(
  manager: PagedMgr | undefined,
  query: PageQuery,
  choice: (row: (string | number)[]) => PickRow,
): Promise<Answer<PickRow[]>> {
  if (!manager) return missing;
  const answer = await manager.RetriveList(query);
  return answer.bOk ? { bOk: true, value: manager.GetListInfo().map(choice) } : answer;
}

function withNone(config: SuggestConfig & { bAddNone?: boolean }): SuggestConfig {
  const none: PickRow[] = config.bAddNone ? [["0", lpk("<None>"), ""]] : [];
  return { ...config, ggmixData: [...none, ...(config.ggmixData ?? [])] };
}

function picker(config: EditorConfig, rows: () => readonly PickRow[], own: PickConfig): MultiContentSelectField {
  const none: PickRow[] = config.bAddNone ? [["0", lpk("<None>"), ""]] : [];
  const ggmixInitData = [...none, ...(config.fnGetCmbData ?? rows)()];
  return new MultiContentSelectField({ ...own, ...config, ggmixInitData });
}

const simple = { bUseSimpleFields: true };
const byPath = { displayField: "path" };

/** "24:00" is the end of the day. */
export function isTimeOfDay(text: string): boolean {
  const parts = text.split(":").filter((part) => part !== "");
  if (parts.length !== 2 || !parts.every((part) => /^\d+$/.test(part))) return false;
  const [hour = 0, minute = 0] = parts.map(Number);
  return (hour < 24 && minute < 60) || (hour === 24 && minute === 0);
}

/** An earlier request to cite. */
export class RequestSelectField extends PagedSelectField<PrecursorQuery> {
  /** Chosen by the user, and not yet linked on the server. */
  bNeedSetRefBy = false;

  override choose(row: PickRow): void {
    this.bNeedSetRefBy = !isNone(this.valueOf(row)) && this.valueOf(row) !== -1;
    super.choose(row);
  }
  /** Each time the cursor comes, another page. */
  focus(): Promise<void> {
    return this.state.readOnly ? Promise.resolve() : this.loadMore();
  }
}

/** A select over times of day, with the check for them. */
export class TimeSelectField extends SuggestSelectField {
  isValid = (): boolean => isTimeOfDay(this.text);
}

export class CMobileWidgetCreator {
  GetUserEditor(config: EditorConfig = {}): MultiContentSelectField {
    const users = models().GetUserMgr();
    const own = { ...simple, fnTransDsiplayValue: (id: string | number) => users.GetUserNameById(Number(id)) };
    return picker(config, () => users.GetMobileSelectFieldUserInfo(), own);
  }
  GetDptEditor = (config: EditorConfig = {}): MultiContentSelectField =>
    picker(config, () => models().GetUserMgr().GetMobileSelectFieldDptInfo(), byPath);
  GetSiteEditor = (config: EditorConfig = {}): MultiContentSelectField =>
    picker(config, () => models().GetSiteGeoMgr().GetMobileSiteInfo(), byPath);
  GetGeoEditor = (config: EditorConfig = {}): MultiContentSelectField =>
    picker(config, () => models().GetSiteGeoMgr().GetMobileSiteGeoComboInfo(), byPath);
  GetCostCenterEditor = (config: EditorConfig = {}): MultiContentSelectField =>
    picker(config, () => models().GetCostCenterMgr().GetCostCenterInfoForWfeCombo(), simple);
  GetJobPositionEditor = (config: EditorConfig = {}): MultiContentSelectField =>
    picker(config, () => modules().mdlHRCMNMgr?.GetJobPositionMgr().GetMobileJobPositionInfo() ?? [], simple);
  GetSchemeEditor = (config: EditorConfig = {}): MultiContentSelectField =>
    picker(config, () => [], {
      ...simple,
      fnTransDsiplayValue: (id) => models().GetWFSMgr().GetNameById(Number(id)),
    });
  /** The caller fills it with the rules that it allows. */
  GetSchuleRuleEditor = (config: SuggestConfig = {}): SuggestSelectField => new SuggestSelectField(withNone(config));
  GetTimeEditor = (config: SuggestConfig = {}): TimeSelectField => new TimeSelectField(withNone(config));

  GetWfeEditor(config: PagedConfig<PrecursorQuery> & { bAddNone?: boolean } = {}): RequestSelectField {
    const { value = "" } = config;
    const stored: PickRow[] = isNone(value) ? [] : [[value, FormatBigId(String(value)), String(value)]];
    const own = {
      fnTransDsiplayValue: (id: string | number) => (isNone(id) ? lpk("<None>") : String(id)),
      ...(stored.length > 0 ? { readOnly: true, ggmixData: stored } : {}),
    };
    return new RequestSelectField(withNone({ ...config, ...own }), {
      errorKey: "err.wfe.load",
      async load(query) {
        const answer = await models().GetWorkFlowMgr().RetriveList(query);
        const ids = (query.ggmixResults ?? []).map((row) => String(row[1]));
        return answer.bOk ? { bOk: true, value: ids.map((id) => [id, FormatBigId(id), id]) } : answer;
      },
    });
  }

  GetLessonEditor(config: PagedConfig<PageQuery> = {}): PagedSelectField {
    const choice = ([id = "", , course]: (string | number)[]): PickRow => {
      const name = modules().mdlTrnMgr?.GetCourseMgr().GetNameById(Number(course)) ?? "";
      const text = `${name} [${FormatBigId(String(id))}]`;
      return [id, text, text];
    };
    return this.paged(config, "hr_trn.err.les.loadcfg", (query) =>
      pageOf(modules().mdlTrnMgr?.GetLessonMgr(), query, choice),
    );
  }

  GetJobPostingEditor(config: PagedConfig<PageQuery> = {}): PagedSelectField {
    const choice = (row: (string | number)[]): PickRow => [row[0] ?? "", row[8] ?? "", row[8] ?? ""];
    return this.paged(config, "hr_stf.err.jp.loadcfg", (query) =>
      pageOf(modules().mdlStaffingMgr?.GetJobPostingMgr(), query, choice),
    );
  }

  /** Its first page comes at once. */
  private paged(
    config: PagedConfig<PageQuery>,
    errorKey: string,
    load: (query: PageQuery) => Promise<Answer<readonly PickRow[]>>,
  ): PagedSelectField {
    const fnTransDsiplayValue = (id: string | number) => (isNone(id) ? "" : FormatBigId(String(id)));
    const field = new PagedSelectField(withNone({ ...config, fnTransDsiplayValue }), { load, errorKey });
    void field.loadMore();
    return field;
  }
}

export const ctlWidgetCreator = new CMobileWidgetCreator();
