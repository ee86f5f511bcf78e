import { gridRow, lpk, SettingTable } from "#client";
import { addAliases, BIT_MANAGE, type CConfig, type Id } from "#records";
import module from "../module.json";
import { CPartPePrd } from "./list-rows.ts";
import { CPePrd } from "./setting-records.ts";

/** Evaluation periods. One is current for employees, one for 360-degree feedback and one for departments. */
export class CPePrdMgr extends SettingTable<CPartPePrd, CPePrd> {
  apiPath = "HR/PE/Period";
  rowClass = CPartPePrd;
  recordClass = CPePrd;
  _nCurrent = 0;
  _nCurrent360 = 0;
  _nCurrentDpt = 0;

  protected override onRefill(rowsTree: CConfig): void {
    this._nCurrent = rowsTree.ReadDWord("", "_Current");
    this._nCurrent360 = rowsTree.ReadDWord("", "_Current360");
    this._nCurrentDpt = rowsTree.ReadDWord("", "_CurrentDpt");
  }

  listPeriodChoices = (bNoAny?: boolean) => this.choices(bNoAny ? undefined : "<Any>");
  PePrdCanManage = () => this.HasPermission("#hr.pe.period.", BIT_MANAGE);

  getEmployeeEvaluationStateTitle = (state: number) => lpk("hr_pe.set.prd.emp_state_list", null, state);
  getFeedbackStateTitle = (state: number) => lpk("hr_pe.set.prd.span_state_list", null, state);
  getDepartmentStateTitle = this.getFeedbackStateTitle;

  /** Returns the id of the employees' current period, not a state. */
  GetCurEmpState = () => this._nCurrent;
  /** Returns the id of the current period for 360-degree feedback. */
  GetCur360State = () => this._nCurrent360;
  /** Returns the id of the departments' current period. */
  GetCurDptState = () => this._nCurrentDpt;

  /** Returns the id of the period before the employees' current one, or 0. */
  GetLastPeriod(): number {
    const currentPeriod = this.GetEntityById(this._nCurrent);
    let previousPeriod = { nId: 0, stBegin: "" };
    for (const row of currentPeriod ? this.listAllRows() : []) {
      if (row.stBegin > previousPeriod.stBegin && row.stBegin < currentPeriod!.stBegin) previousPeriod = row;
    }
    return previousPeriod.nId;
  }

  private readonly toGridRow = (row: CPartPePrd) => {
    const { stName, stBegin, stEnd, _stState, _st360State, _nDptState, stSp } = row;
    const stateTitles = [
      this.getEmployeeEvaluationStateTitle(_stState),
      this.getDepartmentStateTitle(_nDptState),
      this.getFeedbackStateTitle(_st360State),
    ];
    const cells = [stName, stBegin, stEnd, _stState, _st360State, _nDptState, stSp, ...stateTitles];
    return gridRow(row, cells, [1, 2, 3, 8, 9, 10]);
  };
  /** Returns the periods as rows for a grid. */
  GetPePrdInfo = (bIncDeprecated?: boolean, bRev?: boolean) => this.makeGridRows(this.toGridRow, bIncDeprecated, bRev);
  GetDetailInfoById(id: Id) {
    const row = this.GetEntityById(id);
    return row ? this.toGridRow(row) : [];
  }

  GetDefaultPePrdCust = this.loadDefaultOptions(module.name, "pe_prd");
  SetPePrdPermInfo = this.SetPermInfo;
}

addAliases(CPePrdMgr, {
  GetPrdNameByIdRev: "loadNameAtTime",
  GetPrdState: "getEmployeeEvaluationStateTitle",
  Get360State: "getFeedbackStateTitle",
  GetDptState: "getDepartmentStateTitle",
  GetPePrdById: "load",
  GetCurPePrd: "getCurrent",
  AddPePrd: "add",
  ResetPePrd: "save",
  AddOrUpdatePePrd: "updateListRow",
  RevmoePePrd: "remove",
  RemovePePrdEntity: "removeListRow",
  RefreshPrdRevTbl: "refillPastList",
  RetrivePrdListRev: "loadListAtTime",
  GetPrdRev: "loadRevision",
  GetPrdRevLst: "listRevisions",
  GetPrdDiffBrief: "loadChangeSummary",
  RefreshPePrdTbl: "refill",
  GetComboInfo: "listPeriodChoices",
});
