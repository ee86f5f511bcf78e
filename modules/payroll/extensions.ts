/** The module's sections of users and sites. Only third-party code uses them: no screen of this client shows them. */
import { ExtensionMgr, extension, type RecordExtInfo } from "#client";
import {
  type CConfig,
  type Column,
  computed,
  day,
  double,
  dword,
  type Fields,
  nested,
  ReadTime,
  rows,
  section,
  sentIf,
  text,
  withRights,
} from "#records";
import { mapOfSubkeys } from "./tables/records.ts";

// ---- users: settings, salary structure, and daily records, which change the pay of single days ----

const dailySection = "#user.hr.pr.dailyrec.";
const [inForcePath, pendingPath] = [`${dailySection}\\in force`, `${dailySection}\\tmp`];
const dailyRecord = { Delta: double("Delta"), Desc: text("Desc"), OccurrenceDay: day("Occurrence Day") };

type DailyRow = [key: string, delta: number | "", text: string, day: string, posted: string, isInForce: boolean];

function dailyRows(tree: CConfig, path: string): DailyRow[] {
  const list = tree.ObtainSubkeyIfExist(path);
  return list.GetAllSubkeys(false).map((key) => {
    const record = list.ObtainSubkey(key);
    const delta = path === inForcePath || record.IsValueExist("", "Delta") ? record.ReadDouble("", "Delta") : "";
    const posted = record.IsValueExist("", "_Post Time") ? ReadTime(record.ReadQWord("", "_Post Time")) : "";
    return [
      key,
      delta,
      record.ReadString("", "Desc"),
      dailyRecord.OccurrenceDay.read(record, key),
      posted,
      path === inForcePath,
    ];
  });
}

/** A column that is only sent: a third-party editor sets the whole list of daily records. They get consecutive keys. */
function sentRows(path: string): Column<Fields<typeof dailyRecord>[]> {
  return { ...sentIf(rows(path, dailyRecord, 5), (list) => list.length > 0), read: () => [] };
}

const userSections = {
  iHrPrSettings: section("#user.hr.pr.settings.", {
    nPayrollPeriod: dword("Payroll Period"),
    nSocialSecurity: dword("Social Security"),
    nCCenter: dword("CCenter"),
    stTaxOU: text("Tax OU"),
  }),
  iHrPrSsob: nested("#user.hr.pr.ssob.", {
    nSSoB: dword("SSoB"),
    iSalaryStructure: mapOfSubkeys("Salary Structure", double("Value")),
  }),
  /** Pending records come first, each list from the newest to the oldest. */
  gDailyrec: computed((tree) => [...dailyRows(tree, inForcePath), ...dailyRows(tree, pendingPath)].reverse()),
  gDailyrecInforce: sentRows(inForcePath),
  gDailyrecTmp: sentRows(pendingPath),
};

export class CUserExt extends withRights(extension(userSections), {
  Settings: "#user.hr.pr.settings.",
  Ssob: "#user.hr.pr.ssob.",
  Dailyrec: dailySection,
}) {
  override Export(user: RecordExtInfo): void {
    this.cfgPermInfo = user.cfgPermInfo;
    user.cfgExt.RemoveSubkey(dailySection);
    super.Export(user);
    this.gDailyrecInforce = [];
    this.gDailyrecTmp = [];
  }

  GetSalaryStructure(): Record<string, number> {
    return { ...this.iHrPrSsob.iSalaryStructure };
  }
}

export class CHRPRUserExtMgr extends ExtensionMgr<CUserExt> {
  record = CUserExt;
  SetCurSelUserExtInfo = this.set;
  GetCurUserExt = this.get;
  CreateTempUseExtUser = this.create;
}

// ---- sites: defaults for their employees ----

const siteSections = {
  iPayroll: section("#site.hr.payroll.", { nDftPrd: dword("DftPrd"), nDftSoSec: dword("DftSoSec") }),
};

export class CExtSite extends withRights(extension(siteSections), {
  Payroll: "#site.hr.payroll.",
}) {}

export class CHRPRSiteExtMgr extends ExtensionMgr<CExtSite> {
  record = CExtSite;
  SetCurSelSiteExtInfo = this.set;
  GetCurSiteExt = this.get;
}
