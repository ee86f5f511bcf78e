import { models } from "#client";
import { BIT_MANAGE, BITS_READ, dword, qword, sentIfNonZero, text } from "#records";
import { periodName, stateChoices, stateTitle } from "../texts.ts";
import { type Cell, EvaluationMgr, reviewers, scores } from "./evaluations.ts";
import { C360Check, CPart360Check, evaluationFilters } from "./records.ts";

const titles = "hr_pe.360.state_list";
const draftColumns = { st360CheckId: qword("ID"), ...reviewers };

/** 360-degree feedback: employees are evaluated by the people who work with them. */
export class C360CheckMgr extends EvaluationMgr<CPart360Check, C360Check> {
  path = "HR/PE/SVO/360";
  row = CPart360Check;
  record = C360Check;

  Trans360CheckInfo(row?: CPart360Check): Cell[] {
    if (!row) return [];
    const { stSeq, stId, nUnderEvaluation, nCreator, nState, stSubmitTime, nPeriod, stTimestamp } = row;
    const { nReviewerCount, nFinalScore, nJobPos } = row;
    const users = models().GetUserMgr();
    const position = models().mdlHRCMNMgr?.GetJobPositionMgr().GetTitleWidthNumById(nJobPos) ?? "";
    return [
      ...[stSeq, stId, nUnderEvaluation, nCreator, nState, stSubmitTime, nPeriod, stTimestamp],
      ...[nReviewerCount, nFinalScore, nJobPos, users.GetUserNameById(nUnderEvaluation), position],
      ...[users.GetUserNameById(nCreator), stateTitle(titles, nState), periodName(nPeriod)],
    ];
  }
  protected cellsOf = this.Trans360CheckInfo;
  GetState = (bWithAny?: boolean) => stateChoices(titles, 3, bWithAny);

  RetriveList = this.clearResultsFirst(
    this.request("POST RetriveList", { ...evaluationFilters, nUID: sentIfNonZero(dword("UID")) }, (response, asked) =>
      this.setResults(this.rowsOf(response), asked),
    ),
  );

  Get360CheckById = this.GetById;
  Get360ForTempUse = this.loadSeparately("iOut360", "stId");
  GetCur360Check = (bNew?: boolean) => this.getCurrent(bNew);

  Create360Check = this.createWith((takeId) =>
    this.request("POST Create", { nUID: dword("UID"), nJobId: dword("JobPos"), ...reviewers }, takeId),
  );
  SaveDraft = this.request("POST SaveDraft", draftColumns);
  Submit = this.request("POST Submit", draftColumns);
  Evaluate = this.request("POST Evaluate", {
    st360CheckID: qword("ID"),
    stComments: text("Comments"),
    gScore: scores,
  });
  Remove = this.remove;

  Set360CheckPermInfo = this.SetPermInfo;
  Pe360CanQuery = () => this.HasPermission("#hr.pe.360.query.", BITS_READ);
  Pe360CheckCanManage = () => this.HasPermission("#hr.pe.360.", BIT_MANAGE);
}
