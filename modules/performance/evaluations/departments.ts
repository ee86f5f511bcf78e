/*
 * Runs the evaluation of a department from its creation through report and approval to the scores
 * for its targets. A report is submitted, then approved or rejected; after a rejection it can be
 * submitted again, and after an approval the reviewers send scores. The requests are built from
 * shared groups of columns, so a change to one group affects several of them. Search results
 * become rows of cells with the names of department, manager, state and period. Attachments are
 * kept in the list of the current record.
 */
import { models } from "#client";
import { addAliases, BIT_MANAGE, BITS_READ, dword, qword, sentIfNotEmpty, text } from "#records";
import { getStateTitle, listStateChoices, periodNameOf } from "../texts.ts";
import { type GridCell, itemScoresColumn, ReportEvaluationMgr, reviewerColumns } from "./evaluations.ts";
import { CDptCheck, CPartDptCheck, evaluationFilters } from "./records.ts";

const stateTitlesKey = "hr_pe.dpt.state_list";
/**
 * The id is named `stDptCheckId` for reports but `stDptCheckID` in the requests for approval and
 * scoring. Callers must use the spelling of the request.
 */
const reportColumns = { stDptCheckId: qword("ID"), stReport: text("Report") };
/**
 * An empty category is left out of the request rather than sent as an empty text.
 */
const targetAndReviewerColumns = { stTargetCategory: sentIfNotEmpty(text("TargetCategory")), ...reviewerColumns };
const evaluationIdColumns = { stDptCheckID: qword("ID") };
const commentsColumn = text("Comments");

/** Evaluations of departments: reviewers score each of the department's targets. */
export class CDptCheckMgr extends ReportEvaluationMgr<CPartDptCheck, CDptCheck> {
  apiPath = "HR/PE/SVO/Dpt";
  rowClass = CPartDptCheck;
  recordClass = CDptCheck;
  /**
   * Search results go into the member `ggmixResult`, without the final "s" that the 360-degree
   * feedback uses.
   */
  protected override queryMemberForResults = "ggmixResult";

  override makeEvaluationCells(row?: CPartDptCheck): GridCell[] {
    if (!row) return [];
    const { stSeq, stId, stUnderEvaluation, nManager, nState, stSubmitTime, nPeriod, stTimestamp } = row;
    const userMgr = models().GetUserMgr();
    // The order is fixed, since cells are read by position: eight values of the record, then
    // count, score and department name at 8 to 10, then manager, state and period at 11 to 13.
    return [
      ...[stSeq, stId, stUnderEvaluation, nManager, nState, stSubmitTime, nPeriod, stTimestamp],
      ...[row.nReviewerCount, row.nFinalScore, userMgr.GetGroupNameById(stUnderEvaluation)],
      ...[userMgr.GetUserNameById(nManager), getStateTitle(stateTitlesKey, nState), periodNameOf(nPeriod)],
    ];
  }
  /** Returns all states of an evaluation as choices. */
  GetState = (bWithAny?: boolean) => listStateChoices(stateTitlesKey, 4, bWithAny);

  RetriveList = this.withResultsClearedFirst(
    this.defineRequest("POST RetriveList", evaluationFilters, (response, asked) =>
      this.writeResults(this.rowsOf(response), asked),
    ),
  );

  /** Returns the id of the department that is evaluated. */
  GetCurEditDptCheckGroupId = () => this.getCurrent()?.stUnderEvaluation ?? "";

  CreateDptCheck = this.makeEvaluationCreator((takeId) =>
    this.defineRequest("POST Create", { stDptID: text("DptID"), ...targetAndReviewerColumns }, takeId),
  );
  SaveReportDraft = this.defineRequest("PUT SaveReportDraft", reportColumns);
  Submit = this.defineRequest("PUT Submit", reportColumns);
  /**
   * Sends the same columns as `Approve` except for the result, as a draft holds no decision yet.
   */
  SaveApproveDraft = this.defineRequest("POST SaveApproveDraft", {
    ...evaluationIdColumns,
    stComments: commentsColumn,
    ...targetAndReviewerColumns,
  });
  /** Approves or rejects an evaluation. */
  Approve = this.defineRequest("POST Approve", {
    ...evaluationIdColumns,
    nResult: dword("Result"),
    stComments: commentsColumn,
    ...targetAndReviewerColumns,
  });
  /**
   * The scores are pairs of target id and score: [[1, 15]] gives 15 to target 1 and leaves the
   * others as they are.
   */
  Evaluate = this.defineRequest("POST Evaluate", {
    ...evaluationIdColumns,
    stComments: commentsColumn,
    gScore: itemScoresColumn,
  });

  override onAttachmentUploaded(uploadResponse: string): void {
    // The base class handles the response first; only afterwards is `lastUploadRow` read for the
    // record's own list.
    super.onAttachmentUploaded(uploadResponse);
    // Without a current record the upload isn't added to any list.
    this.getCurrent()?.iAttInfo.AddAtt(this.lastUploadRow);
  }
  RemoveTblAtt(id?: string): void {
    // A missing or empty id is ignored.
    if (id) this.getCurrent()?.iAttInfo.RemoveAtt(id);
  }

  PeDptCanQuery = () => this.HasPermission("#hr.pe.dpt.query.", BITS_READ);
  DptCheckCanManage = () => this.HasPermission("#hr.pe.dpt.", BIT_MANAGE);
  GetDptCheckById = this.GetById;
}

addAliases(CDptCheckMgr, {
  TransDptCheckInfo: "makeEvaluationCells",
  GetCurDptCheck: "getCurrent",
  Remove: "remove",
});
