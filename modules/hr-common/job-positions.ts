import { gridRow, lpk, lpkList, type RevisionQuery, SettingTable } from "#client";
import {
  addAliases,
  BIT_MANAGE,
  BITS_READ,
  BITS_WRITE,
  type CConfig,
  colourText,
  dword,
  type Id,
  makeSearchTest,
  text,
} from "#records";
import { type JobNode, makePromotionTreeData, makePromotionTreemapChartData } from "./job-structure.ts";
import module from "./module.json";
import { CJobPosition, CPartJobPosition, lowestJobGrade } from "./records.ts";

export class CHRCMNJobPositionMgr extends SettingTable<CPartJobPosition, CJobPosition> {
  apiPath = "HR/JobPos";
  rowClass = CPartJobPosition;
  recordClass = CJobPosition;

  override name({ stTitle, stNumber }: Pick<CPartJobPosition, "stTitle" | "stNumber">): string {
    return `${stTitle} [${stNumber}]`;
  }

  jobTitleOf = (id: Id) => this.nameOf(id, (row) => row.stTitle, "<Invalid>");
  listJobGrades = () => lpkList("hr_cmn.job_grade.list", lowestJobGrade + 1);
  listSalaryTypes = () => lpkList("hr_cmn.user.jobpos.saltype_list", 2);
  /** Returns the types of qualifications. */
  GetQsQuali = () => lpkList("hr_cmn.ejob.list.quali", 8).map(([, title]) => [title]);

  GetJobPositionInfoForCombo() {
    return this.listActiveRows().map((row) => {
      const { nId, stNumber, stCategory, stFunction, stFamily, stLevel, stSp, _nUsers } = row;
      return [nId, stNumber, stCategory, stFunction, stFamily, this.name(row), stLevel, stSp, _nUsers];
    });
  }

  HrcmnJobPositionCanManage = () => this.HasPermission("#hr.jobpos.", BIT_MANAGE);
  HrcmnJobPositionCanQuery = () => this.HasPermission("#hr.jobpos.query.", BITS_READ);
  HrcmnJobPositionBasicCanWrite = () => this.HasPermission("#hr.jobpos.basic.", BITS_WRITE);
  HrcmnJobPositionUserListCanRead = () => this.HasPermission("#hr.jobpos.usrlst.", BITS_READ);
  HrcmnJobPositionCanImport = () => this.HasPermission("#hr.jobpos.etl.", BITS_WRITE);
  HrcmnJobPositionCanExport = () => this.HasPermission("#hr.jobpos.etl.", BITS_READ);

  // ---- single records ----

  GetDefaultJobPositionCust = this.loadDefaultOptions(module.name, "job");

  /** Loads a position, but doesn't make it the current one. */
  GetJobPositionForTempUse = this.loadSeparately("iOutJobPosition");

  /** Loads the ids of the people in a position into the current record. */
  QueryUsersTakeJob = this.defineRequest("POST QueryUsersTakeJob", dword("ID"), (response) => {
    this.getCurrent().st_UidList = response.ReadString("", "UID List");
  });

  // ---- queries and past times ----

  /** Adds found positions to the table if it lacks them, so that their names can be shown. */
  override keepFound(response: CConfig): CPartJobPosition[] {
    const foundPositions = super.keepFound(response);
    for (const row of foundPositions) this.putIfMissing(row);
    return foundPositions;
  }
  /** Returns the result of the last query and clears it. */
  GetQueryData({ bIncDeprecated = false } = {}) {
    return this.takeFoundRows(bIncDeprecated).map((row) => this.makeGridRow(row, row.stTitle));
  }

  GetJobPositionNameByIdRev(
    at: RevisionQuery & {
      bDisplayWithNumber?: boolean;
      bDisplayWithTitle?: boolean;
      stNumber?: string;
      stTitle?: string;
    },
  ): Promise<string> {
    return this.requestNameAtTime(at, (response) => {
      const stNumber = response.ReadString("", "Number");
      const stTitle = response.ReadString("", "Title");
      Object.assign(at, { stNumber, stTitle });
      if (at.bDisplayWithNumber) return stNumber;
      return at.bDisplayWithTitle ? stTitle : this.name({ stTitle, stNumber });
    });
  }

  // ---- grids and charts ----

  private makeGridRow(row: CPartJobPosition, title: string) {
    const { stNumber, stCategory, stFunction, stFamily, stLevel, stSp, _nUsers, nGrade } = row;
    const cellTexts = [stNumber, stCategory, stFunction, stFamily, title, stLevel];
    const gradeTitle = lpk("hr_cmn.job_grade.list", null, nGrade);
    return gridRow(row, [...cellTexts, stSp, _nUsers, nGrade, gradeTitle], [1, 2, 3, 4, 5, 6, 10]);
  }

  /** Returns the positions as rows for a grid. With `bHideRange`, it leaves out the numbers that the company hides. */
  GetJobPositionInfo(bTitleWithNumber = false, bHideRange = false, { bIncDeprecated = false, bIsRev = false } = {}) {
    const hiddenNumberRange = bHideRange ? text.readAt(this.GetAdvOptInfo(), "", "Hide Range") : "";
    const isHiddenNumber = hiddenNumberRange === "" ? () => false : makeSearchTest(hiddenNumberRange);
    return this.listAllRows(bIsRev)
      .filter((row) => !isHiddenNumber(row.stNumber) && (bIncDeprecated || !row.bIsDeprecated))
      .map((row) => this.makeGridRow(row, bTitleWithNumber ? this.name(row) : row.stTitle));
  }

  GetSelCurJobPositionDetailInfoForGrd = () => this.makeGridRow(this.getCurrent(), this.getCurrent().stTitle);

  GetDetailInfoById(id: Id, bMark = true): Record<string, unknown> {
    const row = this.GetEntityById(id);
    if (!row) return {};
    const { nId, nPayGrd, nGrade, stNumber, stCategory, stFunction, stFamily, stTitle, stLevel } = row;
    const { stCreated, stTimestamp, stDeprecated, stCreatedDisValue, stTimestampDisValue, stDeprecatedDisValue } = row;
    const labelledTexts = {
      Number: stNumber,
      Category: stCategory,
      Function: stFunction,
      Family: stFamily,
      Title: stTitle,
    };
    const times = {
      stCreated,
      stTimestamp,
      stDeprecated,
      stCreatedDisValue,
      stTimestampDisValue,
      stDeprecatedDisValue,
    };
    const detailNamesAndTexts = Object.entries({ ...labelledTexts, Level: stLevel, ...times });
    const markIfFormer = (text: string) => (row.bIsDeprecated && bMark ? colourText(text) : text);
    return {
      ID: nId,
      PayGrd: nPayGrd,
      nGrade,
      ...Object.fromEntries(detailNamesAndTexts.map(([name, text]) => [name, markIfFormer(text)])),
    };
  }

  /** Returns a chart of the positions from which people can be promoted to this one. */
  GetJobPositionSpaceTreeDataById = (id: Id, bIncDeprecated?: boolean): JobNode | object =>
    makePromotionTreeData(this.listAllRows(), Number(id), bIncDeprecated);
  GetRevJobPositionSpaceTreeDataById = (id: Id): JobNode | object =>
    makePromotionTreeData(this.listAllRows(true), Number(id), true, true);
  /** Returns a treemap of the positions from which people can be promoted to this one. */
  GetJobPositionTreeMapDataWidthUserCount = (id: Id, bIncDeprecated?: boolean): JobNode | object =>
    makePromotionTreemapChartData(this.listAllRows(), Number(id), bIncDeprecated);
  GetRevJobPositionTreeMapDataWidthUserCount = (id: Id): JobNode | object =>
    makePromotionTreemapChartData(this.listAllRows(true), Number(id), true, true);
  GetTitleWidthNumById = (id: Id) => this.nameOf(id);
  GetMobileJobPositionInfo = () => this.choices();
  RecalAllJobPositionSp = this.RecalAllSp;
  SetPositionPermInfo = this.SetPermInfo;
  GetCurJp = (bNew?: boolean) => this.getCurrent(bNew);
  ExportCurrentJobPosition = () => this.getCurrent();
}

addAliases(CHRCMNJobPositionMgr, {
  GetJobPositionById: "load",
  AddJobPosition: "add",
  ResetJobPosition: "save",
  RevmoeJobPosition: "remove",
  RemoveJobPositionCConfig: "removeListRow",
  AddOrUpdateJobPositionInfo: "updateListRow",
  QueryJobPosition: "query",
  RetriveJobPositionListRev: "loadListAtTime",
  GetJobPositionRev: "loadRevision",
  GetJobPositionRevLst: "listRevisions",
  GetJobPositionDiffBrief: "loadChangeSummary",
  RefreshJpTbl: "refill",
  QueryRev: "queryRowsAtTime",
  GetTitleById: "jobTitleOf",
  GetGrade: "listJobGrades",
  GetSalaryType: "listSalaryTypes",
});
