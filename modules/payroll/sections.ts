/** What the module keeps of people and of sites. No phone screen shows it. */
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
import { byName } from "./tables/records.ts";

// ---- of a user: changes of the pay that count for single days ----

const dailyRecords = "#user.hr.pr.dailyrec.";
const [inForce, pending] = [`${dailyRecords}\\in force`, `${dailyRecords}\\tmp`];
const dailyRecord = { Delta: double("Delta"), Desc: text("Desc"), OccurrenceDay: day("Occurrence Day") };

type DailyRow = [key: string, delta: number | "", text: string, day: string, posted: string, isInForce: boolean];

function dailyRows(tree: CConfig, path: string): DailyRow[] {
  const list = tree.ObtainSubkeyIfExist(path);
  return list.GetAllSubkeys(false).map((key) => {
    const record = list.ObtainSubkey(key);
    const delta = path === inForce || record.IsValueExist("", "Delta") ? record.ReadDouble("", "Delta") : "";
    const posted = record.IsValueExist("", "_Post Time") ? ReadTime(record.ReadQWord("", "_Post Time")) : "";
    return [
      key,
      delta,
      record.ReadString("", "Desc"),
      dailyRecord.OccurrenceDay.read(record, key),
      posted,
      path === inForce,
    ];
  });
}

/** An editor hands over all records that are to remain; they get new numbers. */
function handedOver(path: string): Column<Fields<typeof dailyRecord>[]> {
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
    iSalaryStructure: byName("Salary Structure", double("Value")),
  }),
  /** The newest first, and those that wait before those that count. */
  gDailyrec: computed((tree) => [...dailyRows(tree, inForce), ...dailyRows(tree, pending)].reverse()),
  gDailyrecInforce: handedOver(inForce),
  gDailyrecTmp: handedOver(pending),
};

export class CUserExt extends withRights(extension(userSections), {
  Settings: "#user.hr.pr.settings.",
  Ssob: "#user.hr.pr.ssob.",
  Dailyrec: dailyRecords,
}) {
  override Export(user: RecordExtInfo): void {
    this.cfgPermInfo = user.cfgPermInfo;
    user.cfgExt.RemoveSubkey(dailyRecords);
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

// ---- of a site: what its people have when nobody says otherwise ----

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
