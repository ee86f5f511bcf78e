/*
 * Keeps the list of payroll periods and turns it into choices, tree nodes and grid rows. A config
 * tree enters through `refillTable`, and the display methods work on the rows that the base class
 * took from it. The aliases at the end make the same methods available under a second set of
 * names.
 */
import { gridRow, lpk, SettingTable } from "#client";
import { addAliases, BIT_MANAGE, type CConfig } from "#records";
import module from "../module.json";
import { CPartPayRollPrd, CPayRollPrd, lastDayOfMonthCode } from "./records.ts";

/**
 * Day 25 becomes "25 th" in English; the code for the last day becomes a text without a number.
 */
const formatSettlementDay = (day: number): string =>
  day === lastDayOfMonthCode ? lpk("hr_pr.eprprd.End of month") : `${day} ${lpk("hr_pr.eprprd.sday_suffix")}`;

/** The table of payroll periods. They define the day of the month on which salaries are settled. */
export class CPayRollPrdMgr extends SettingTable<CPartPayRollPrd, CPayRollPrd> {
  apiPath = "HR/PR/Period";
  rowClass = CPartPayRollPrd;
  recordClass = CPayRollPrd;

  /**
   * Only an explicit false turns the content off; an omitted argument counts as true.
   */
  refillTable = (tree: CConfig, bWithContent?: boolean) => this.refill(tree, bWithContent !== false);
  PrdCanManage = () => this.HasPermission("#hr.pr.period.", BIT_MANAGE);

  listPayrollPeriodChoices = ({ bAddNone = false, bAddAny = false } = {}) =>
    this.choices(bAddNone && "<None>", bAddAny && "<Any>");
  GetTreeData = ({ bAddNone = false } = {}) =>
    this.choices(bAddNone && "<None>").map(([stId, text, stSp]) => ({ stId, text, stSp, leaf: true }));

  private readonly toGridRow = (row: CPartPayRollPrd) => {
    // The settlement day is put into the row twice, as the stored number and, at the end, as
    // words.
    const { stName, stSettlementDay, _stLastSettlementDay, _stSp } = row;
    return gridRow(
      row,
      [stName, stSettlementDay, _stLastSettlementDay, _stSp, formatSettlementDay(stSettlementDay)],
      [1, 2, 3, 5],
    );
  };
  /** Returns the periods as rows for a grid. */
  GetListInfo = (bIncDeprecated?: boolean, bRev?: boolean) => this.makeGridRows(this.toGridRow, bIncDeprecated, bRev);

  GetDefaultCust = this.loadDefaultOptions(module.name, "prprd");
}

addAliases(CPayRollPrdMgr, {
  GetPrdNameByIdRev: "loadNameAtTime",
  GetById: "load",
  GetCurPrd: "getCurrent",
  AddOrUpdate: "updateListRow",
  RemoveEntity: "removeListRow",
  RetrivePrdListRev: "loadListAtTime",
  RefreshPrdRevTbl: "refillPastList",
  GetPrdRev: "loadRevision",
  GetPrdRevLst: "listRevisions",
  GetPrdDiffBrief: "loadChangeSummary",
  Add: "add",
  Reset: "save",
  Remove: "remove",
  RefreshPayRollTbl: "refillTable",
  GetComboInfo: "listPayrollPeriodChoices",
});
