/*
 * Manages 360-degree feedback from creation over drafts and submission to the scores that
 * reviewers give. Lists and queries turn rows into grid cells inside the caller's query object, as
 * the base class prescribes, while `Create360Check` writes the new id into the current record. The
 * other requests take the feedback's id as an argument and don't use the current record for it.
 */
import { models } from "#client";
import { addAliases, BIT_MANAGE, BITS_READ, dword, qword, sentIfNonZero, text } from "#records";
import { getStateTitle, listStateChoices, periodNameOf } from "../texts.ts";
import { EvaluationMgr, type GridCell, itemScoresColumn, reviewerColumns } from "./evaluations.ts";
import { C360Check, CPart360Check, evaluationFilters } from "./records.ts";

const stateTitlesKey = "hr_pe.360.state_list";
/**
 * Reviewers are sent only if given, so a caller can save or submit with the id alone.
 */
const feedbackIdAndReviewerColumns = { st360CheckId: qword("ID"), ...reviewerColumns };

/** 360-degree feedback: employees are evaluated by the people who work with them. */
export class C360CheckMgr extends EvaluationMgr<CPart360Check, C360Check> {
  apiPath = "HR/PE/SVO/360";
  rowClass = CPart360Check;
  recordClass = C360Check;

  /**
   * Returns 16 cells whose order grids depend on. Cells 0 to 10 are raw values, cells 11 to 15 the
   * names and titles for them.
   */
  override makeEvaluationCells(row?: CPart360Check): GridCell[] {
    if (!row) return [];
    const { stSeq, stId, nUnderEvaluation, nCreator, nState, stSubmitTime, nPeriod, stTimestamp } = row;
    const { nReviewerCount, nFinalScore, nJobPos } = row;
    const userMgr = models().GetUserMgr();
    // The model with the job positions can be absent. The title is then "", as it is for a
    // position without a name, and the row still gets all its cells.
    const jobPositionTitle = models().mdlHRCMNMgr?.GetJobPositionMgr().nameOf(nJobPos) ?? "";
    return [
      ...[stSeq, stId, nUnderEvaluation, nCreator, nState, stSubmitTime, nPeriod, stTimestamp],
      ...[nReviewerCount, nFinalScore, nJobPos, userMgr.GetUserNameById(nUnderEvaluation), jobPositionTitle],
      ...[userMgr.GetUserNameById(nCreator), getStateTitle(stateTitlesKey, nState), periodNameOf(nPeriod)],
    ];
  }
  /** Returns all states of an evaluation as choices. */
  GetState = (bWithAny?: boolean) => listStateChoices(stateTitlesKey, 3, bWithAny);

  /**
   * A `nUID` of 0 isn't sent and therefore doesn't restrict the list to a user.
   */
  RetriveList = this.withResultsClearedFirst(
    this.defineRequest(
      "POST RetriveList",
      { ...evaluationFilters, nUID: sentIfNonZero(dword("UID")) },
      (response, asked) => this.writeResults(this.rowsOf(response), asked),
    ),
  );

  /** Loads feedback, but doesn't make it the current one. */
  Get360ForTempUse = this.loadSeparately("iOut360", "stId");

  Create360Check = this.makeEvaluationCreator((takeId) =>
    this.defineRequest("POST Create", { nUID: dword("UID"), nJobId: dword("JobPos"), ...reviewerColumns }, takeId),
  );
  SaveDraft = this.defineRequest("POST SaveDraft", feedbackIdAndReviewerColumns);
  Submit = this.defineRequest("POST Submit", feedbackIdAndReviewerColumns);
  /**
   * `gScore` is a list of pairs: [[12, 4]] stores the value 4 under the name "12" in "Scores". The
   * id argument is spelled `st360CheckID` here, but `st360CheckId` in `SaveDraft` and `Submit`.
   */
  Evaluate = this.defineRequest("POST Evaluate", {
    st360CheckID: qword("ID"),
    stComments: text("Comments"),
    gScore: itemScoresColumn,
  });

  Pe360CanQuery = () => this.HasPermission("#hr.pe.360.query.", BITS_READ);
  Pe360CheckCanManage = () => this.HasPermission("#hr.pe.360.", BIT_MANAGE);
  Get360CheckById = this.GetById;
  Set360CheckPermInfo = this.SetPermInfo;
}

addAliases(C360CheckMgr, {
  Trans360CheckInfo: "makeEvaluationCells",
  GetCur360Check: "getCurrent",
  Remove: "remove",
});
