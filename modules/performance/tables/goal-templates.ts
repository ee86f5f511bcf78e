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
    this.makeTree("bIsPersonPeTarget", bIncDeprecated, bPastTime); // the templates as a tree
  GetPartEntityById = (id: Id) => this.GetEntityById(id); // row of a template
  SetPersonPeTargetPermInfo = this.SetPermInfo; // stores the user's rights
  PersonPeTargetCanManage = () => this.HasPermission("#hr.pe.goaltmpl.", BIT_MANAGE); // may the user manage templates?
  CanImport = () => this.HasPermission("#hr.pe.goaltmpl.etl.", BITS_WRITE); // may the user import templates?
  CanExport = () => this.HasPermission("#hr.pe.goaltmpl.etl.", BITS_READ); // may the user export templates?

  GetPersonPeTargetById = this.load; // loads a goal template
  GetCurPersonPeTarget = (bNew?: boolean) => this.getCurrent(bNew); // the selected goal template
  AddPersonPeTarget = this.add; // creates the selected record on the server
  ResetPersonPeTarget = this.save; // saves the selected record
  AddOrUpdatePartByCurRecord = () => this.updateListRow(); // copies the selected record into its row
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
