/*
 * Manages the table of training institutions: the permission to manage it, its choices and its
 * grid rows. Loading, saving and past lists come from the base class, and the aliases at the end
 * give those inherited methods further names.
 */
import { gridRow, SettingTable } from "#client";
import { addAliases, BIT_MANAGE, type CConfig } from "#records";
import { CPartTrnOrg, CTrnOrg } from "./institution-records.ts";
import module from "./module.json";

/** The table of training institutions. They provide external teachers. */
export class CTrnOrgMgr extends SettingTable<CPartTrnOrg, CTrnOrg> {
  apiPath = "HR/TRN/TrnIns";
  rowClass = CPartTrnOrg;
  recordClass = CTrnOrg;

  TrnOrgCanManage = () => this.HasPermission("#hr.trn.trnins.", BIT_MANAGE);

  /**
   * An option that is off passes `false` instead of a label. Without an argument, both are off.
   */
  listInstitutionChoices = ({ bAddNone = false, bAddAny = false } = {}) =>
    this.choices(bAddNone && "<None>", bAddAny && "<Any>");
  /** Returns the institutions as rows for a grid. */
  GetListInfo = (bIncDeprecated?: boolean, bRev?: boolean) => {
    const makeGridCells = (row: CPartTrnOrg) => [row.stName, row.stURL, row.nScore, row.stCategory, row._stSp];
    // Counted from 1, the numbers cover the name, URL, score and category, but not `_stSp`, the
    // fifth cell.
    return this.makeGridRows((row) => gridRow(row, makeGridCells(row), [1, 2, 3, 4]), bIncDeprecated, bRev);
  };

  GetDefaultCust = this.loadDefaultOptions(module.name, "training_provider");
  RefreshTrnOrgTbl = (tree: CConfig) => this.refill(tree);
}

// The values are member names as strings, so renaming a member means changing them here, too.
addAliases(CTrnOrgMgr, {
  GetTrnOrgNameByIdRev: "loadNameAtTime",
  RefreshTrnOrgRevTbl: "refillPastList",
  GetById: "load",
  GetCurTrnOrg: "getCurrent",
  RemoveById: "remove",
  RemoveEntityById: "removeListRow",
  AddOrUpdateEntity: "updateListRow",
  RetriveTrnOrgListRev: "loadListAtTime",
  GetTrnOrgRev: "loadRevision",
  GetTrnOrgRevLst: "listRevisions",
  GetTrnOrgDiffBrief: "loadChangeSummary",
  Add: "add",
  Reset: "save",
  GetCmbInfo: "listInstitutionChoices",
});
