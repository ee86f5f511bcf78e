/*
 * Connects the generic path table to the goal samples by giving it their address, row class and
 * record class. Loading, saving and listing are inherited, and the tree marks samples with
 * bIsGoalModel. The aliases at the end let callers reach the inherited methods by names specific
 * to samples.
 */
import { addAliases, BIT_MANAGE } from "#records";
import { CPartGoalModel } from "./list-rows.ts";
import { PathTable } from "./path-table.ts";
import { CGoalModel } from "./sample-record.ts";

/** Examples for employees' plans. Each sample has several goals. */
export class CGoalModelMgr extends PathTable<CPartGoalModel, CGoalModel> {
  apiPath = "HR/PE/EmpSample";
  rowClass = CPartGoalModel;
  recordClass = CGoalModel;

  /** Returns the samples and their folders as a tree. */
  GetGoalModelInfo = (bIncDeprecated?: boolean, bPastTime?: boolean) =>
    this.makePathTree("bIsGoalModel", bIncDeprecated, bPastTime);
  GoalModelCanManage = () => this.HasPermission("#hr.pe.empsample.", BIT_MANAGE);
}

// Each value is the name of an inherited method, so renaming that method means changing the string
// here too.
addAliases(CGoalModelMgr, {
  GetGoalModelNameByIdRev: "loadNameAtTime",
  GetById: "load",
  GetCurGoalModel: "getCurrent",
  AddGoalModel: "add",
  ResetGoalModel: "save",
  AddOrUpdateIdx: "updateListRow",
  RemoveGoalModel: "remove",
  RemoveEntity: "removeListRow",
  RefreshGoalModelRevTbl: "refillPastList",
  RetriveGoalModelListRev: "loadListAtTime",
  GetGoalModelRev: "loadRevision",
  GetGoalModelRevLst: "listRevisions",
  GetGoalModelDiffBrief: "loadChangeSummary",
  RefreshGoalModelTbl: "refill",
});
