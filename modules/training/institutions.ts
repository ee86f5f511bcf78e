import { gridRow, type RevisionQuery, SettingTable } from "#client";
import { BIT_MANAGE, type CConfig, type Id } from "#records";
import { CPartTrnOrg, CTrnOrg } from "./institution-records.ts";
import module from "./module.json";

/** The table of training institutions. They provide external teachers. */
export class CTrnOrgMgr extends SettingTable<CPartTrnOrg, CTrnOrg> {
  path = "HR/TRN/TrnIns";
  row = CPartTrnOrg;
  record = CTrnOrg;

  TrnOrgCanManage = () => this.HasPermission("#hr.trn.trnins.", BIT_MANAGE); // may the user manage institutions?
  RefreshTrnOrgTbl = (tree: CConfig) => this.refill(tree);
  RefreshTrnOrgRevTbl = (tree: CConfig) => this.refillPastList(tree);

  GetCmbInfo = ({ bAddNone = false, bAddAny = false } = {}) => this.choices(bAddNone && "<None>", bAddAny && "<Any>");
  GetListInfo = (bIncDeprecated?: boolean, bRev?: boolean) => {
    const makeGridCells = (row: CPartTrnOrg) => [row.stName, row.stURL, row.nScore, row.stCategory, row._stSp];
    return this.makeGridRows((row) => gridRow(row, makeGridCells(row), [1, 2, 3, 4]), bIncDeprecated, bRev);
  };

  GetById = this.load; // loads a training institution and makes it current
  GetCurTrnOrg = (bNew?: boolean) => this.getCurrent(bNew); // the training institution that is shown or edited
  Add = this.add; // creates the current training institution on the server
  Reset = this.save; // saves the current training institution
  RemoveById = this.remove;
  RemoveEntityById = (id: Id) => this.removeListRow(id); // removes the row, but not on the server
  AddOrUpdateEntity = () => this.updateListRow(); // updates the current training institution's row
  GetDefaultCust = this.loadDefaultOptions(module.name, "training_provider"); // loads default options

  RetriveTrnOrgListRev = this.loadListAtTime; // loads the training institutions of a past time
  GetTrnOrgRev = this.loadRevision; // loads an earlier version of a training institution
  GetTrnOrgRevLst = this.listRevisions;
  GetTrnOrgDiffBrief = this.loadChangeSummary;
  GetTrnOrgNameByIdRev = (at: RevisionQuery) => this.loadNameAtTime(at);
}
