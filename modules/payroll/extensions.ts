/** The module's sections of users and sites. Only third-party code uses them: no screen of this client shows them. */
import { defineExtension, ExtensionMgr, type RecordExtInfo } from "#client";
import {
  addAliases,
  type CConfig,
  type Column,
  computed,
  day,
  double,
  dword,
  formatStoredTime,
  nested,
  qword,
  rows,
  section,
  sentIf,
  text,
  type ValuesOf,
  withRights,
} from "#records";
import { makeValuesBySubkeyColumn } from "./tables/records.ts";

// ---- users: settings, salary structure, and changes of the pay of single days ----

const dailyPayChangesPath = "#user.hr.pr.dailyrec.";
const [recordsInForcePath, pendingRecordsPath] = [`${dailyPayChangesPath}\\in force`, `${dailyPayChangesPath}\\tmp`];
const dailyPayChangeColumns = { Delta: double("Delta"), Desc: text("Desc"), OccurrenceDay: day("Occurrence Day") };

type DailyPayChangeRow = [
  key: string,
  payChange: number | "",
  text: string,
  day: string,
  submitTime: string,
  isInForce: boolean,
];

function readDailyPayChanges(tree: CConfig, path: string): DailyPayChangeRow[] {
  const recordsTree = tree.getSubkeyOrEmpty(path);
  return recordsTree.listSubkeyNames(false).map((key) => {
    const recordTree = recordsTree.ObtainSubkey(key);
    const payChange =
      path === recordsInForcePath || recordTree.IsValueExist("", "Delta")
        ? dailyPayChangeColumns.Delta.read(recordTree, key)
        : "";
    const submitTime = recordTree.IsValueExist("", "_Post Time")
      ? formatStoredTime(qword.readAt(recordTree, "", "_Post Time"))
      : "";
    return [
      key,
      payChange,
      dailyPayChangeColumns.Desc.read(recordTree, key),
      dailyPayChangeColumns.OccurrenceDay.read(recordTree, key),
      submitTime,
      path === recordsInForcePath,
    ];
  });
}

/** A column that is only sent: a third-party editor sets the whole list of daily pay changes. They get consecutive keys. */
function makeSendOnlyPayChangesColumn(path: string): Column<ValuesOf<typeof dailyPayChangeColumns>[]> {
  return { ...sentIf(rows(path, dailyPayChangeColumns, 5), (list) => list.length > 0), read: () => [] };
}

const userSectionColumns = {
  iHrPrSettings: section("#user.hr.pr.settings.", {
    nPayrollPeriod: dword("Payroll Period"),
    nSocialSecurity: dword("Social Security"),
    nCCenter: dword("CCenter"),
    stTaxOU: text("Tax OU"),
  }),
  iHrPrSsob: nested("#user.hr.pr.ssob.", {
    nSSoB: dword("SSoB"),
    iSalaryStructure: makeValuesBySubkeyColumn("Salary Structure", double("Value")),
  }),
  /** Pending records come first, each list from the newest to the oldest. */
  gDailyrec: computed((tree) =>
    [...readDailyPayChanges(tree, recordsInForcePath), ...readDailyPayChanges(tree, pendingRecordsPath)].reverse(),
  ),
  gDailyrecInforce: makeSendOnlyPayChangesColumn(recordsInForcePath),
  gDailyrecTmp: makeSendOnlyPayChangesColumn(pendingRecordsPath),
};

export class CUserExt extends withRights(defineExtension(userSectionColumns), {
  Settings: "#user.hr.pr.settings.",
  Ssob: "#user.hr.pr.ssob.",
  Dailyrec: dailyPayChangesPath,
}) {
  /** Writes the module's sections into the user's record. */
  override Export(user: RecordExtInfo): void {
    this.cfgPermInfo = user.cfgPermInfo;
    user.cfgExt.RemoveSubkey(dailyPayChangesPath);
    super.Export(user);
    this.gDailyrecInforce = [];
    this.gDailyrecTmp = [];
  }

  /** Returns the amount of each salary item. */
  GetSalaryStructure(): Record<string, number> {
    return { ...this.iHrPrSsob.iSalaryStructure };
  }
}

export class CHRPRUserExtMgr extends ExtensionMgr<CUserExt> {
  recordClass = CUserExt;
}

addAliases(CHRPRUserExtMgr, {
  SetCurSelUserExtInfo: "selectExtension",
  GetCurUserExt: "getSelectedExtension",
  CreateTempUseExtUser: "readExtension",
});

// ---- sites: defaults for their employees ----

const siteSectionColumns = {
  iPayroll: section("#site.hr.payroll.", { nDftPrd: dword("DftPrd"), nDftSoSec: dword("DftSoSec") }),
};

export class CExtSite extends withRights(defineExtension(siteSectionColumns), {
  Payroll: "#site.hr.payroll.",
}) {}

export class CHRPRSiteExtMgr extends ExtensionMgr<CExtSite> {
  recordClass = CExtSite;
}

addAliases(CHRPRSiteExtMgr, {
  SetCurSelSiteExtInfo: "selectExtension",
  GetCurSiteExt: "getSelectedExtension",
});
