import { BIT_MANAGE, BITS_READ, BITS_WRITE, type CConfig, type Id } from "#records";
import module from "../module.json";
import { CPartPersonPeTarget } from "./list-rows.ts";
import { PathTable } from "./path-table.ts";
import { CPersonPeTarget } from "./template-record.ts";

/** Predefined goals that can be added to an employee's plan. */
export class CPersonPeTargetMgr extends PathTable<CPartPersonPeTarget, CPersonPeTarget> {
  path = "HR/PE/GoalTmpl";
  row = CPartPersonPeTarget;
  record = CPersonPeTarget;

  RefreshPersonPeTargetTbl = (tree: CConfig) => this.refill(tree);
  GetPersonPeTargetInfo = (bIncDeprecated?: boolean, bPastTime?: boolean) =>
    this.makeTree("bIsPersonPeTarget", bIncDeprecated, bPastTime);
  GetPartEntityById = (id: Id) => this.GetEntityById(id);
  SetPersonPeTargetPermInfo = this.SetPermInfo;
  PersonPeTargetCanManage = () => this.HasPermission("#hr.pe.goaltmpl.", BIT_MANAGE);
  CanImport = () => this.HasPermission("#hr.pe.goaltmpl.etl.", BITS_WRITE);
  CanExport = () => this.HasPermission("#hr.pe.goaltmpl.etl.", BITS_READ);

  GetPersonPeTargetById = this.load;
  GetCurPersonPeTarget = (bNew?: boolean) => this.getCurrent(bNew);
  AddPersonPeTarget = this.add;
  ResetPersonPeTarget = this.save;
  AddOrUpdatePartByCurRecord = () => this.updateListRow();
  RevmoePersonPeTarget = this.remove;
  RemovePersonPeTargetEntity = (id: Id) => this.removeListRow(id);
  GetDefaultPersonPeTargetCust = this.loadDefaultOptions(module.name, "goal_tmpl");
  RefreshPersonPeTargetRevTbl = (tree: CConfig) => this.refillPastList(tree);
  RetrivePersonPeTargetListRev = this.loadListAtTime;
  GetPersonPeTargetRev = this.loadRevision;
  GetPersonPeTargetRevLst = this.listRevisions;
  GetPersonPeTargetDiffBrief = this.loadChangeSummary;
  GetPersonPeTargetNameByIdRev = this.loadNameAtTime;
}
