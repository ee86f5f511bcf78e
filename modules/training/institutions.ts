import { gridRow, type RevisionQuery, SettingTable } from "#client";
import { BIT_MANAGE, type CConfig, type Id } from "#records";
import { CPartTrnOrg, CTrnOrg } from "./institution-records.ts";
import module from "./module.json";

/** The table of training institutions. They provide external teachers. */
export class CTrnOrgMgr extends SettingTable<CPartTrnOrg, CTrnOrg> {
  path = "HR/TRN/TrnIns";
  row = CPartTrnOrg;
  record = CTrnOrg;

  TrnOrgCanManage = () => this.HasPermission("#hr.trn.trnins.", BIT_MANAGE);
  RefreshTrnOrgTbl = (tree: CConfig) => this.refill(tree);
  RefreshTrnOrgRevTbl = (tree: CConfig) => this.refillPastList(tree);

  GetCmbInfo = ({ bAddNone = false, bAddAny = false } = {}) => this.choices(bAddNone && "<None>", bAddAny && "<Any>");
  GetListInfo = (bIncDeprecated?: boolean, bRev?: boolean) => {
    const makeGridCells = (row: CPartTrnOrg) => [row.stName, row.stURL, row.nScore, row.stCategory, row._stSp];
    return this.makeGridRows((row) => gridRow(row, makeGridCells(row), [1, 2, 3, 4]), bIncDeprecated, bRev);
  };

  GetById = this.load;
  GetCurTrnOrg = (bNew?: boolean) => this.getCurrent(bNew);
  Add = this.add;
  Reset = this.save;
  RemoveById = this.remove;
  RemoveEntityById = (id: Id) => this.removeListRow(id);
  AddOrUpdateEntity = () => this.updateListRow();
  GetDefaultCust = this.loadDefaultOptions(module.name, "training_provider");

  RetriveTrnOrgListRev = this.loadListAtTime;
  GetTrnOrgRev = this.loadRevision;
  GetTrnOrgRevLst = this.listRevisions;
  GetTrnOrgDiffBrief = this.loadChangeSummary;
  GetTrnOrgNameByIdRev = (at: RevisionQuery) => this.loadNameAtTime(at);
}
