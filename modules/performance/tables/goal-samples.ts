import { BIT_MANAGE, type CConfig, type Id } from "#records";
import { CPartGoalModel } from "./list-rows.ts";
import { PathTable } from "./path-table.ts";
import { CGoalModel } from "./sample-record.ts";

/** Examples for employees' plans. Each sample has several goals. */
export class CGoalModelMgr extends PathTable<CPartGoalModel, CGoalModel> {
  path = "HR/PE/EmpSample";
  row = CPartGoalModel;
  record = CGoalModel;

  RefreshGoalModelTbl = (tree: CConfig, bWithContent?: boolean) => this.refill(tree, bWithContent);
  GetGoalModelInfo = (bIncDeprecated?: boolean, bPastTime?: boolean) =>
    this.makeTree("bIsGoalModel", bIncDeprecated, bPastTime); // the samples as a tree
  GoalModelCanManage = () => this.HasPermission("#hr.pe.empsample.", BIT_MANAGE); // may the user manage samples?

  GetById = this.load;
  GetCurGoalModel = (bNew?: boolean) => this.getCurrent(bNew); // the selected sample
  AddGoalModel = this.add; // creates the selected record on the server
  ResetGoalModel = this.save; // saves the selected record
  AddOrUpdateIdx = () => this.updateListRow(); // copies the selected record into its row
  RemoveGoalModel = this.remove;
  RemoveEntity = (id: Id) => this.removeListRow(id);
  RefreshGoalModelRevTbl = (tree: CConfig) => this.refillPastList(tree);
  RetriveGoalModelListRev = this.loadListAtTime;
  GetGoalModelRev = this.loadRevision;
  GetGoalModelRevLst = this.listRevisions;
  GetGoalModelDiffBrief = this.loadChangeSummary;
  GetGoalModelNameByIdRev = this.loadNameAtTime;
}
