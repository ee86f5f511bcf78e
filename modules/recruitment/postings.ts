/*
 * Loads, searches and changes job postings. List requests fill a page of short rows, while a full
 * posting is loaded as the current record, on which saving, submitting and updating candidates
 * work. Other actions need only a posting's id. The getters at the end turn the page or the
 * current posting into grid rows, choices and names.
 */
import { lpk, lpkList, models, PagedService } from "#client";
import {
  addAliases,
  BIT_MANAGE,
  BITS_READ,
  CConfig,
  dword,
  type Id,
  qword,
  sentIfNonZero,
  text,
  withDefault,
} from "#records";
import { makeHireAllocationRows } from "./allocations.ts";
import { listJobGrades } from "./jobs.ts";
import { CPartJobPos, JobPosting } from "./posting-records.ts";

export class CJobPos extends JobPosting {
  /**
   * Worked out on each read from `gAllocations`, so it follows changes to them. A row with an
   * empty department id gets the text for hires above quota.
   */
  get ggmixJobCountAlloc() {
    return makeHireAllocationRows(this.gAllocations);
  }
}

const departmentColumn = {
  ...withDefault(text("Dpt."), ""),
  // Must follow the spread, as it replaces the column's own `write`. The id "0" is sent as an
  // empty text, just like an omitted one; other ids are sent unchanged.
  write: (tree: CConfig, id = "") => tree.WriteString("", "Dpt.", id === "0" ? "" : id),
};
/**
 * Shared by the actions that take a posting's id. An omitted id is sent as "0".
 */
const postingIdColumns = { nId: withDefault(qword("ID"), "0") };

export class CJobPosMgr extends PagedService<CPartJobPos, CJobPos> {
  apiPath = "HR/STF/SVO/JobPosting";
  rowClass = CPartJobPos;
  recordClass = CJobPos;

  JobPosCanManage = () => this.HasPermission("#hr.stf.jobpost.", BIT_MANAGE);
  JobPosCanQuery = () => this.HasPermission("#hr.stf.jobpost.query.", BITS_READ);

  /**
   * Number filters that are 0 are left out of the request, while the department is written even if
   * it is empty.
   */
  RetriveList = this.defineListRequest({
    stDpt: departmentColumn,
    nGPos: sentIfNonZero(dword("GPos")),
    nStatus: sentIfNonZero(dword("Status")),
    nJPos: sentIfNonZero(dword("JPos")),
  });
  AdvQuery = this.query();
  /** Loads a posting, but doesn't make it the current one. */
  GetJobPosForTempUse = this.loadSeparately("iOutJobPos");

  // ---- actions on postings ----

  SaveDraft = this.defineCurrentRecordRequest("POST SaveDraft", "JobPosting");
  Submit = this.defineCurrentRecordRequest("POST Submit", "JobPosting");
  /**
   * Sends only the id and the candidates, so unsaved changes to the posting's texts aren't
   * included. The function looks up the current posting when the request is made, not when the
   * manager is constructed.
   */
  UpdateCandidates = this.defineRequest("POST UpdateCandidates", () => {
    const [tree, posting] = [new CConfig(), this.getCurrentPosting()];
    tree.WriteQWord("", "ID", posting.nId);
    // `writeCandidates` writes to the root of the tree it is given, so it gets the subkey
    // "Candidates" and not the whole request.
    posting.writeCandidates(tree.GainSubkey("Candidates"));
    return tree;
  });
  /** Adds the user to the candidates. */
  InternalApplyForOnDuty = this.defineRequest("POST InternalApplyForOnDuty", postingIdColumns);
  Close = this.defineRequest("POST Close", postingIdColumns);
  ReOpen = this.defineRequest("POST ReOpen", {
    ...postingIdColumns,
    nNewJobCount: withDefault(dword("NewJobCount"), 0),
  });

  // ---- the latest page, and the current posting ----

  /** Returns the latest page as rows for a grid. */
  GetListInfo = () =>
    this.page.map((row) => [
      row.nId,
      row.nStatus,
      lpk("hr_stf.jp.state_list", null, row.nStatus),
      row.stDepartment,
      row.stDptPath,
      row.nSite,
      row.stSitePath,
      row.nJobPos,
      row.stJobName,
      row.stJobLevel,
      row.nJobGrade,
      listJobGrades()[row.nJobGrade]?.[1] ?? "",
      row.nJobCount,
      row.nHiredCount,
      row.stSubmitTime,
      row.stTimestamp,
      row.nCreator,
      models().GetUserMgr().GetUserNameById(row.nCreator),
      row.stPrecursor,
    ]);
  /**
   * Falls back to a new posting if there is no current one, so callers needn't check for
   * undefined.
   */
  getCurrentPosting = (bNew?: boolean): CJobPos => this.getCurrent(bNew) ?? this.getCurrent(true)!;
  /** Replaces the latest page with the postings in a response. */
  RefreshJobPosTbl = (response: CConfig): void => {
    // Changes only the page in memory and sends no request.
    this.page = this.rowsOf(response);
  };
  GetComboInfo = ({ bAddNone = false } = {}) => this.choices((row) => row.stJobName, bAddNone && "<None>");
  GetNameById = (id: Id) => this.nameOf(id, (row) => row.stJobName);
  /** Returns all states of a candidate as choices. */
  GetCandiState = () => lpkList("hr_stf.jp.candi_state_list", 5);
  /** Returns the candidates for whom an interview can be requested. */
  GetWfeCanUseCandi = (posting = this.getCurrentPosting()) => posting.listCandidatesWithoutInterview();
}

addAliases(CJobPosMgr, {
  RemoveById: "remove",
  RemoveEntityById: "removeListRow",
  AddOrUpdateEntity: "updateListRow",
  GetEntityById: "find",
  GetCurJobPos: "getCurrentPosting",
});
