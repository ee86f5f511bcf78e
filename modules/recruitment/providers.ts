import { gridRow, type RevisionQuery, SettingTable } from "#client";
import { BIT_MANAGE, type CConfig, type FullRecord, type Id, type ListRow } from "#records";
import module from "./module.json";
import { CExamPro, CPartExamPro, CPartTalPro, CTalPro } from "./provider-records.ts";

/** Base class of the tables of talent providers and exam providers. */
abstract class ProviderMgr<R extends ListRow, F extends FullRecord> extends SettingTable<R, F> {
  GetCmbInfo = ({ bAddNone = false } = {}) => this.choices(bAddNone && "<None>");
  GetById = this.load;
  Add = this.add;
  Reset = this.save;
  RemoveById = this.remove;
  RemoveEntityById = (id: Id) => this.removeListRow(id);
  AddOrUpdateEntity = () => this.updateListRow();
}

export class CTalProMgr extends ProviderMgr<CPartTalPro, CTalPro> {
  path = "HR/STF/TalPro";
  row = CPartTalPro;
  record = CTalPro;

  TalProCanManage = () => this.HasPermission("#hr.stf.talpro.", BIT_MANAGE);
  RefreshTalProTbl = (tree: CConfig) => this.refill(tree);
  RefreshTalProRevTbl = (tree: CConfig) => this.refillPastList(tree);
  GetCurTalPro = (bNew?: boolean) => this.getCurrent(bNew);
  GetDefaultCust = this.loadDefaultOptions(module.name, "talent_provider");

  GetListInfo = (bIncDeprecated?: boolean, bRev?: boolean) =>
    this.makeGridRows(
      (row) => gridRow(row, [row.stName, row.stURL, row.nScore, row._stSp], [1, 2, 3]),
      bIncDeprecated,
      bRev,
    );

  RetriveTalProListRev = this.loadListAtTime;
  GetTalProRev = this.loadRevision;
  GetTalProRevLst = this.listRevisions;
  GetTalProDiffBrief = this.loadChangeSummary;
  GetTalProNameByIdRev = (at: RevisionQuery) => this.loadNameAtTime(at);
}

export class CExamProMgr extends ProviderMgr<CPartExamPro, CExamPro> {
  path = "HR/STF/ExamPro";
  row = CPartExamPro;
  record = CExamPro;

  ExamProCanManage = () => this.HasPermission("#hr.stf.exampro.", BIT_MANAGE);
  RefreshExamProTbl = (tree: CConfig) => this.refill(tree);
  RefreshExamProRevTbl = (tree: CConfig) => this.refillPastList(tree);
  GetCurExamPro = (bNew?: boolean) => this.getCurrent(bNew);
  GetDefaultCust = this.loadDefaultOptions(module.name, "exam_provider");

  GetListInfo = (bIncDeprecated?: boolean, bRev?: boolean) => {
    const makeGridCells = (row: CPartExamPro) => [row.stName, row.stURL, row.nScore, row.stCategory, row._stSp];
    return this.makeGridRows((row) => gridRow(row, makeGridCells(row), [1, 2, 3, 4]), bIncDeprecated, bRev);
  };

  RetriveExamProListRev = this.loadListAtTime;
  GetExamProRev = this.loadRevision;
  GetExamProRevLst = this.listRevisions;
  GetExamProDiffBrief = this.loadChangeSummary;
  GetExamProNameByIdRev = (at: RevisionQuery) => this.loadNameAtTime(at);
}
