/*
 * Connects the generic path table to the goal templates by giving it their address, row class and
 * record class. List rows feed the tree and the quick lookups, while full records are loaded and
 * saved through the inherited methods. The aliases at the end give those methods names specific to
 * templates.
 */
import { addAliases, BIT_MANAGE, BITS_READ, BITS_WRITE, type CConfig, type Id } from "#records";
import module from "../module.json";
import { CPartPersonPeTarget } from "./list-rows.ts";
import { PathTable } from "./path-table.ts";
import { CPersonPeTarget } from "./template-record.ts";

/** Predefined goals that can be added to an employee's plan. */
export class CPersonPeTargetMgr extends PathTable<CPartPersonPeTarget, CPersonPeTarget> {
  apiPath = "HR/PE/GoalTmpl";
  rowClass = CPartPersonPeTarget;
  recordClass = CPersonPeTarget;

  /** Returns the templates and their folders as a tree. */
  GetPersonPeTargetInfo = (bIncDeprecated?: boolean, bPastTime?: boolean) =>
    this.makePathTree("bIsPersonPeTarget", bIncDeprecated, bPastTime);
  PersonPeTargetCanManage = () => this.HasPermission("#hr.pe.goaltmpl.", BIT_MANAGE);
  /**
   * Import and export share one permission key and differ in the bits: import needs the write
   * bits, export the read bits.
   */
  CanImport = () => this.HasPermission("#hr.pe.goaltmpl.etl.", BITS_WRITE);
  CanExport = () => this.HasPermission("#hr.pe.goaltmpl.etl.", BITS_READ);

  GetDefaultPersonPeTargetCust = this.loadDefaultOptions(module.name, "goal_tmpl");
  /**
   * Returns the row from the list, whereas GetPersonPeTargetById is an alias of load and gets the
   * full record.
   */
  GetPartEntityById = (id: Id) => this.GetEntityById(id);
  /**
   * Passes on only the tree, so any further arguments of a caller are dropped.
   */
  RefreshPersonPeTargetTbl = (tree: CConfig) => this.refill(tree);
  SetPersonPeTargetPermInfo = this.SetPermInfo;
}

addAliases(CPersonPeTargetMgr, {
  GetPersonPeTargetNameByIdRev: "loadNameAtTime",
  GetPersonPeTargetById: "load",
  GetCurPersonPeTarget: "getCurrent",
  AddPersonPeTarget: "add",
  ResetPersonPeTarget: "save",
  AddOrUpdatePartByCurRecord: "updateListRow",
  RevmoePersonPeTarget: "remove",
  RemovePersonPeTargetEntity: "removeListRow",
  RefreshPersonPeTargetRevTbl: "refillPastList",
  RetrivePersonPeTargetListRev: "loadListAtTime",
  GetPersonPeTargetRev: "loadRevision",
  GetPersonPeTargetRevLst: "listRevisions",
  GetPersonPeTargetDiffBrief: "loadChangeSummary",
});
