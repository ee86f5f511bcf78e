import { gridRow, lpk, lpkList, SettingTable } from "#client";
import { addAliases, addTooltip, BIT_MANAGE, CConfig, dword, qword, readDisplayValue, sentIfNonZero } from "#records";
import module from "../module.json";
import { CPartSsob, CPayRollSsob } from "./records.ts";

export const allMonthsBits = 4095; // a bit for each month
const bitOfMonth = (month: number): number => 1 << month;
/** The bit of each month: `nM1` is 1, `nM2` is 2, and so on to `nM12`, which is 2048. */
export const bitByMonth = Object.fromEntries(
  Array.from({ length: 12 }, (_, month) => [`nM${month + 1}`, bitOfMonth(month)]),
);

/** Query object of a trial calculation. The results are written into its last three members. */
interface TrialCalculation {
  nUserId: number;
  nSsobId: number;
  /** 0 for the current month, 1 for the previous one. */
  nSkipMon: number;
  stToPoint?: string;
  nCompDays?: number;
  fNetPay?: number;
  fRemitPay?: number;
  iRulesResult?: Record<string, string>;
}

/** The table of formula sets. Each set has the formulas for calculating a salary. */
export class CPayRollSsobMgr extends SettingTable<CPartSsob, CPayRollSsob> {
  apiPath = "HR/PR/SSoB";
  rowClass = CPartSsob;
  recordClass = CPayRollSsob;

  refillTable = (tree: CConfig, bWithContent?: boolean) => this.refill(tree, bWithContent !== false);
  SsobCanManage = () => this.HasPermission("#hr.pr.ssob.", BIT_MANAGE);
  listFormulaSetChoices = ({ bAddNone = false, bAddAny = false } = {}) =>
    this.choices(bAddNone && "<None>", bAddAny && "<Any>");

  private readonly toGridRow = (row: CPartSsob) => gridRow(row, [row.stName, row.stDesc, row._stSp], [1, 2]);
  /** Returns the formula sets as rows for a grid. */
  GetListInfo = (bIncDeprecated?: boolean, bRev?: boolean) => this.makeGridRows(this.toGridRow, bIncDeprecated, bRev);

  /** Returns a rule's name without its formula set. Payslips have names like "[Formula set]:Rule". */
  ruleNameWithoutFormulaSet = (name?: string): string => /^\[.*?\]:(.+)$/s.exec(name ?? "")?.[1] ?? name ?? "";

  CalcSalary = this.defineRequest(
    "POST CalcSalary",
    {
      nUserId: dword("UID"),
      nSsobId: dword("ID"),
      nSkipMon: dword("SkipMon"),
      stToPoint: sentIfNonZero(qword("To Point")),
      nCompDays: sentIfNonZero(dword("CompDays")),
    },
    (response, trial: TrialCalculation) => {
      trial.fNetPay = response.ReadDouble("", "Net Pay");
      trial.fRemitPay = response.ReadDouble("", "Remit Pay");
      const rulesTree = response.getSubkeyOrEmpty("Rules");
      const ruleNames = rulesTree.listValueNames(false).map(({ stValue }) => stValue);
      if (ruleNames.length > 0)
        trial.iRulesResult = Object.fromEntries(ruleNames.map((name) => [name, formatRuleValue(rulesTree, name)]));
    },
  );

  listMonthChoices = (): [month: string, bit: number][] => [
    ...lpkList("months.list", 12).map(([month, name]): [string, number] => [name, bitOfMonth(month)]),
    [lpk("<Any>"), allMonthsBits],
  ];
  GetActiveMonthsTreeData = () =>
    this.listMonthChoices().map(([text, stId], month) =>
      stId === allMonthsBits
        ? { stId, sorttext: allMonthsBits, text, checked: true, leaf: true }
        : { stId, sorttext: month, text, leaf: true },
    );

  GetDefaultCust = this.loadDefaultOptions(module.name, "ssob");
}

addAliases(CPayRollSsobMgr, {
  GetSsobNameByIdRev: "loadNameAtTime",
  GetById: "load",
  GetCurSsob: "getCurrent",
  AddOrUpdate: "updateListRow",
  RemoveEntity: "removeListRow",
  RetriveSsobListRev: "loadListAtTime",
  RefreshSsobRevTbl: "refillPastList",
  GetSsobRev: "loadRevision",
  GetSsobRevLst: "listRevisions",
  GetSsobDiffBrief: "loadChangeSummary",
  Add: "add",
  Reset: "save",
  Remove: "remove",
  RefreshPayRollSsobTbl: "refillTable",
  GetComboInfo: "listFormulaSetChoices",
  SubstrSsobPrefix: "ruleNameWithoutFormulaSet",
  GetActiveMonths: "listMonthChoices",
});

/** Returns a rule's value as HTML for third-party grids. */
function formatRuleValue(rules: CConfig, name: string): string {
  const ruleDisplayValue = String(readDisplayValue(rules, name));
  return rules.GetValueType("", name) === CConfig.TYPE_DOUBLE ? ruleDisplayValue : addTooltip(ruleDisplayValue);
}
