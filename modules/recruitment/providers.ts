/*
 * Provides the client tables of talent providers and exam providers. Both share a base class on
 * top of SettingTable and differ in API path, record classes, rights prefix and grid columns. The
 * addAliases calls give the methods further names: the general ones are set on the base class, and
 * those that contain the kind of provider are set on each table.
 */
import { gridRow, SettingTable } from "#client";
import { addAliases, BIT_MANAGE, type CConfig, type FullRecord, type ListRow } from "#records";
import module from "./module.json";
import { CExamPro, CPartExamPro, CPartTalPro, CTalPro } from "./provider-records.ts";

/** Base class of the tables of talent providers and exam providers. */
abstract class ProviderMgr<R extends ListRow, F extends FullRecord> extends SettingTable<R, F> {
  /**
   * Passes false when no empty choice is wanted, otherwise the label for it. Called without
   * arguments, it adds none.
   */
  listProviderChoices = ({ bAddNone = false } = {}) => this.choices(bAddNone && "<None>");
}

addAliases(ProviderMgr, {
  GetById: "load",
  RemoveById: "remove",
  RemoveEntityById: "removeListRow",
  AddOrUpdateEntity: "updateListRow",
  Add: "add",
  Reset: "save",
  GetCmbInfo: "listProviderChoices",
});

export class CTalProMgr extends ProviderMgr<CPartTalPro, CTalPro> {
  apiPath = "HR/STF/TalPro";
  rowClass = CPartTalPro;
  recordClass = CTalPro;

  TalProCanManage = () => this.HasPermission("#hr.stf.talpro.", BIT_MANAGE);
  /**
   * Runs while the table object is being built, so this field holds whatever loadDefaultOptions
   * returns for the talent provider options.
   */
  GetDefaultCust = this.loadDefaultOptions(module.name, "talent_provider");

  /** Returns the providers as rows for a grid. */
  GetListInfo = (bIncDeprecated?: boolean, bRev?: boolean) =>
    this.makeGridRows(
      (row) => gridRow(row, [row.stName, row.stURL, row.nScore, row._stSp], [1, 2, 3]),
      bIncDeprecated,
      bRev,
    );
  /**
   * Hands the received tree to refill under a name of its own; the exam provider table does the
   * same.
   */
  RefreshTalProTbl = (tree: CConfig) => this.refill(tree);
}

addAliases(CTalProMgr, {
  GetTalProNameByIdRev: "loadNameAtTime",
  RefreshTalProRevTbl: "refillPastList",
  GetCurTalPro: "getCurrent",
  RetriveTalProListRev: "loadListAtTime",
  GetTalProRev: "loadRevision",
  GetTalProRevLst: "listRevisions",
  GetTalProDiffBrief: "loadChangeSummary",
});

export class CExamProMgr extends ProviderMgr<CPartExamPro, CExamPro> {
  apiPath = "HR/STF/ExamPro";
  rowClass = CPartExamPro;
  recordClass = CExamPro;

  /**
   * Tests the manage right under the exam provider prefix, so managing talent providers is a
   * separate permission.
   */
  ExamProCanManage = () => this.HasPermission("#hr.stf.exampro.", BIT_MANAGE);
  GetDefaultCust = this.loadDefaultOptions(module.name, "exam_provider");

  /** Returns the providers as rows for a grid. */
  GetListInfo = (bIncDeprecated?: boolean, bRev?: boolean) => {
    // Exam providers show their category as an extra cell before the last one. That makes five
    // cells instead of four, and the index list given to gridRow runs to 4 instead of 3.
    const makeGridCells = (row: CPartExamPro) => [row.stName, row.stURL, row.nScore, row.stCategory, row._stSp];
    return this.makeGridRows((row) => gridRow(row, makeGridCells(row), [1, 2, 3, 4]), bIncDeprecated, bRev);
  };
  RefreshExamProTbl = (tree: CConfig) => this.refill(tree);
}

addAliases(CExamProMgr, {
  GetExamProNameByIdRev: "loadNameAtTime",
  RefreshExamProRevTbl: "refillPastList",
  GetCurExamPro: "getCurrent",
  RetriveExamProListRev: "loadListAtTime",
  GetExamProRev: "loadRevision",
  GetExamProRevLst: "listRevisions",
  GetExamProDiffBrief: "loadChangeSummary",
});
