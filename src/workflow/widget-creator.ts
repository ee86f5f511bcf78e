/** The choice fields that request forms of all modules need. */
import { lpk } from "../app/lpk.ts";
import { models } from "../app/models.ts";
import { MultiContentSelectField, type PickConfig, type PickRow } from "../ui/multi-content-select.ts";

interface EditorConfig extends PickConfig {
  fnGetCmbData?(): readonly PickRow[];
  bAddNone?: boolean;
  stSaveValueName?: string;
}

interface JobPositionModule {
  mdlHRCMNMgr?: { GetJobPositionMgr(): { GetMobileJobPositionInfo(): PickRow[] } };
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
    picker(
      config,
      () => (models() as JobPositionModule).mdlHRCMNMgr?.GetJobPositionMgr().GetMobileJobPositionInfo() ?? [],
      simple,
    );
  GetSchemeEditor = (config: EditorConfig = {}): MultiContentSelectField =>
    picker(config, () => [], {
      ...simple,
      fnTransDsiplayValue: (id) => models().GetWFSMgr().GetNameById(Number(id)),
    });
  /** The caller fills it with the rules that it allows. */
  GetSchuleRuleEditor = (config: EditorConfig = {}): MultiContentSelectField => picker(config, () => [], simple);
}

export const ctlWidgetCreator = new CMobileWidgetCreator();
