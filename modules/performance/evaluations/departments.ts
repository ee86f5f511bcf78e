import { models } from "#client";
import { BIT_MANAGE, BITS_READ, dword, qword, sentIfNotEmpty, text } from "#records";
import { periodName, stateChoices, stateTitle } from "../texts.ts";
import { type Cell, ReportEvaluationMgr, reviewers, scores } from "./evaluations.ts";
import { CDptCheck, CPartDptCheck, evaluationFilters } from "./records.ts";

const titles = "hr_pe.dpt.state_list";
const report = { stDptCheckId: qword("ID"), stReport: text("Report") };
const targetsAndReviewers = { stTargetCategory: sentIfNotEmpty(text("TargetCategory")), ...reviewers };
const processKey = { stDptCheckID: qword("ID") };
const stComments = text("Comments");

/** Evaluations of departments: reviewers score each of the department's targets. */
export class CDptCheckMgr extends ReportEvaluationMgr<CPartDptCheck, CDptCheck> {
  path = "HR/PE/SVO/Dpt";
  row = CPartDptCheck;
  record = CDptCheck;
  protected override resultMember = "ggmixResult";

  TransDptCheckInfo(row?: CPartDptCheck): Cell[] {
    if (!row) return [];
    const { stSeq, stId, stUnderEvaluation, nManager, nState, stSubmitTime, nPeriod, stTimestamp } = row;
    const users = models().GetUserMgr();
    return [
      ...[stSeq, stId, stUnderEvaluation, nManager, nState, stSubmitTime, nPeriod, stTimestamp],
      ...[row.nReviewerCount, row.nFinalScore, users.GetGroupNameById(stUnderEvaluation)],
      ...[users.GetUserNameById(nManager), stateTitle(titles, nState), periodName(nPeriod)],
    ];
  }
  protected cellsOf = this.TransDptCheckInfo;
  GetState = (bWithAny?: boolean) => stateChoices(titles, 4, bWithAny);

  RetriveList = this.clearResultsFirst(
    this.request("POST RetriveList", evaluationFilters, (response, asked) =>
      this.setResults(this.rowsOf(response), asked),
    ),
  );

  GetDptCheckById = this.GetById;
  GetCurDptCheck = (bNew?: boolean) => this.getCurrent(bNew);
  GetCurEditDptCheckGroupId = () => this.getCurrent()?.stUnderEvaluation ?? "";

  CreateDptCheck = this.createWith((takeId) =>
    this.request("POST Create", { stDptID: text("DptID"), ...targetsAndReviewers }, takeId),
  );
  SaveReportDraft = this.request("PUT SaveReportDraft", report);
  Submit = this.request("PUT Submit", report);
  SaveApproveDraft = this.request("POST SaveApproveDraft", { ...processKey, stComments, ...targetsAndReviewers });
  Approve = this.request("POST Approve", {
    ...processKey,
    nResult: dword("Result"),
    stComments,
    ...targetsAndReviewers,
  });
  Evaluate = this.request("POST Evaluate", { ...processKey, stComments, gScore: scores });
  Remove = this.remove;

  override SetAddAttInfo(result: string): void {
    super.SetAddAttInfo(result);
    this.getCurrent()?.iAttInfo.AddAtt(this.lastUpload);
  }
  RemoveTblAtt(id?: string): void {
    if (id) this.getCurrent()?.iAttInfo.RemoveAtt(id);
  }

  PeDptCanQuery = () => this.HasPermission("#hr.pe.dpt.query.", BITS_READ);
  DptCheckCanManage = () => this.HasPermission("#hr.pe.dpt.", BIT_MANAGE);
}
