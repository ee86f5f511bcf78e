import { gridRow, lpk, SettingTable } from "#client";
import { BIT_MANAGE, type CConfig, type Id } from "#records";
import module from "../module.json";
import { CPartPePrd } from "./list-rows.ts";
import { CPePrd } from "./setting-records.ts";

/** Evaluation periods. One is current for employees, one for 360-degree feedback and one for departments. */
export class CPePrdMgr extends SettingTable<CPartPePrd, CPePrd> {
  path = "HR/PE/Period";
  row = CPartPePrd;
  record = CPePrd;
  currentEmployeePeriodId = 0;
  current360PeriodId = 0;
  currentDepartmentPeriodId = 0;

  protected override refill(tree: CConfig, bWithContent = true): void {
    super.refill(tree, bWithContent);
    const contentTree = bWithContent ? tree.ObtainSubkeyIfExist("Content") : tree;
    this.currentEmployeePeriodId = contentTree.ReadDWord("", "_Current");
    this.current360PeriodId = contentTree.ReadDWord("", "_Current360");
    this.currentDepartmentPeriodId = contentTree.ReadDWord("", "_CurrentDpt");
  }

  RefreshPePrdTbl = (tree: CConfig, bWithContent?: boolean) => this.refill(tree, bWithContent);
  GetComboInfo = (bNoAny?: boolean) => this.choices(bNoAny ? undefined : "<Any>");
  SetPePrdPermInfo = this.SetPermInfo; // stores the user's rights
  PePrdCanManage = () => this.HasPermission("#hr.pe.period.", BIT_MANAGE); // may the user manage periods?

  GetPrdState = (state: number) => lpk("hr_pe.set.prd.emp_state_list", null, state); // text of a period's state
  Get360State = (state: number) => lpk("hr_pe.set.prd.span_state_list", null, state); // text of a state
  GetDptState = this.Get360State; // text of a state

  GetCurEmpState = () => this.currentEmployeePeriodId; // a period's id, no state
  GetCur360State = () => this.current360PeriodId; // a period's id, no state
  GetCurDptState = () => this.currentDepartmentPeriodId; // a period's id, no state

  GetLastPeriod(): number {
    // id of the period before the employees' current period, or 0
    const currentPeriod = this.GetEntityById(this.currentEmployeePeriodId);
    let previousPeriod = { nId: 0, stBegin: "" };
    for (const row of currentPeriod ? this.listAllRows() : []) {
      if (row.stBegin > previousPeriod.stBegin && row.stBegin < currentPeriod!.stBegin) previousPeriod = row;
    }
    return previousPeriod.nId;
  }

  private readonly toGridRow = (row: CPartPePrd) => {
    const { stName, stBegin, stEnd, _stState, _st360State, _nDptState, stSp } = row;
    const stateTitles = [this.GetPrdState(_stState), this.GetDptState(_nDptState), this.Get360State(_st360State)];
    const cells = [stName, stBegin, stEnd, _stState, _st360State, _nDptState, stSp, ...stateTitles];
    return gridRow(row, cells, [1, 2, 3, 8, 9, 10]);
  };
  GetPePrdInfo = (bIncDeprecated?: boolean, bRev?: boolean) => this.makeGridRows(this.toGridRow, bIncDeprecated, bRev);
  GetDetailInfoById(id: Id) {
    const row = this.GetEntityById(id);
    return row ? this.toGridRow(row) : [];
  }

  GetPePrdById = this.load;
  GetCurPePrd = (bNew?: boolean) => this.getCurrent(bNew); // the selected period
  AddPePrd = this.add; // creates the selected record on the server
  ResetPePrd = this.save; // saves the selected record
  AddOrUpdatePePrd = () => this.updateListRow(); // copies the selected record into its row
  RevmoePePrd = this.remove;
  RemovePePrdEntity = (id: Id) => this.removeListRow(id);
  GetDefaultPePrdCust = this.loadDefaultOptions(module.name, "pe_prd");
  RefreshPrdRevTbl = (tree: CConfig) => this.refillPastList(tree);
  RetrivePrdListRev = this.loadListAtTime;
  GetPrdRev = this.loadRevision;
  GetPrdRevLst = this.listRevisions;
  GetPrdDiffBrief = this.loadChangeSummary;
  GetPrdNameByIdRev = this.loadNameAtTime;
}
