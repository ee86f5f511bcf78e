import { gridRow, type RevisionQuery, SettingTable } from "#client";
import { BIT_MANAGE, type CConfig, type FullRecord, type Id, type ListRow } from "#records";
import module from "./module.json";
import { CExamPro, CPartExamPro, CPartTalPro, CTalPro } from "./provider-records.ts";

/** Base class of the tables of talent providers and exam providers. */
abstract class ProviderMgr<R extends ListRow, F extends FullRecord> extends SettingTable<R, F> {
  GetCmbInfo = ({ bAddNone = false } = {}) => this.choices(bAddNone && "<None>"); // the providers as choices
  GetById = this.load; // loads a provider and makes it current
  Add = this.add; // creates the current provider on the server
  Reset = this.save; // saves the current provider
  RemoveById = this.remove;
  RemoveEntityById = (id: Id) => this.removeListRow(id); // removes the row, but not on the server
  AddOrUpdateEntity = () => this.updateListRow(); // updates the current provider's row
}

export class CTalProMgr extends ProviderMgr<CPartTalPro, CTalPro> {
  path = "HR/STF/TalPro";
  row = CPartTalPro;
  record = CTalPro;

  TalProCanManage = () => this.HasPermission("#hr.stf.talpro.", BIT_MANAGE); // may the user manage talent providers?
  RefreshTalProTbl = (tree: CConfig) => this.refill(tree);
  RefreshTalProRevTbl = (tree: CConfig) => this.refillPastList(tree);
  GetCurTalPro = (bNew?: boolean) => this.getCurrent(bNew); // the talent provider that is shown or edited
  GetDefaultCust = this.loadDefaultOptions(module.name, "talent_provider"); // loads default options

  GetListInfo = (bIncDeprecated?: boolean, bRev?: boolean) =>
    this.makeGridRows(
      (row) => gridRow(row, [row.stName, row.stURL, row.nScore, row._stSp], [1, 2, 3]),
      bIncDeprecated,
      bRev,
    );

  RetriveTalProListRev = this.loadListAtTime; // loads the talent providers of a past time
  GetTalProRev = this.loadRevision; // loads an earlier version of a talent provider
  GetTalProRevLst = this.listRevisions;
  GetTalProDiffBrief = this.loadChangeSummary;
  GetTalProNameByIdRev = (at: RevisionQuery) => this.loadNameAtTime(at);
}

export class CExamProMgr extends ProviderMgr<CPartExamPro, CExamPro> {
  path = "HR/STF/ExamPro";
  row = CPartExamPro;
  record = CExamPro;

  ExamProCanManage = () => this.HasPermission("#hr.stf.exampro.", BIT_MANAGE); // may the user manage exam providers?
  RefreshExamProTbl = (tree: CConfig) => this.refill(tree);
  RefreshExamProRevTbl = (tree: CConfig) => this.refillPastList(tree);
  GetCurExamPro = (bNew?: boolean) => this.getCurrent(bNew);
  GetDefaultCust = this.loadDefaultOptions(module.name, "exam_provider"); // loads default options

  GetListInfo = (bIncDeprecated?: boolean, bRev?: boolean) => {
    const makeGridCells = (row: CPartExamPro) => [row.stName, row.stURL, row.nScore, row.stCategory, row._stSp];
    return this.makeGridRows((row) => gridRow(row, makeGridCells(row), [1, 2, 3, 4]), bIncDeprecated, bRev);
  };

  RetriveExamProListRev = this.loadListAtTime; // loads the exam providers of a past time
  GetExamProRev = this.loadRevision; // loads an earlier version of an exam provider
  GetExamProRevLst = this.listRevisions;
  GetExamProDiffBrief = this.loadChangeSummary;
  GetExamProNameByIdRev = (at: RevisionQuery) => this.loadNameAtTime(at);
}
