import { models } from "#client";
import { BIT_MANAGE, BITS_READ, dword, sentIfNotEmpty, qword, text } from "#records";
import { periodName, states, stateTitle } from "../texts.ts";
import { type Cell, ReportedEvaluations, reviewers, scores } from "./evaluations.ts";
import { CDptCheck, CPartDptCheck, processFilters } from "./records.ts";

const titles = "hr_pe.dpt.state_list";
const report = { stDptCheckId: qword("ID"), stReport: text("Report") };
const measures = { stTargetCategory: sentIfNotEmpty(text("TargetCategory")), ...reviewers };
const process = { stDptCheckID: qword("ID") };
const stComments = text("Comments");

/** Departments, evaluated by their targets. */
export class CDptCheckMgr extends ReportedEvaluations<CPartDptCheck, CDptCheck> {
  path = "HR/PE/SVO/Dpt";
  row = CPartDptCheck;
  record = CDptCheck;
  protected override results = "ggmixResult";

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
  protected shown = this.TransDptCheckInfo;
  GetState = (bWithAny?: boolean) => states(titles, 4, bWithAny);

  RetriveList = this.finding(
    this.request("POST RetriveList", processFilters, (answer, asked) => this.give(this.rowsOf(answer), asked)),
  );

  GetDptCheckById = this.GetById;
  GetCurDptCheck = (bNew?: boolean) => this.current(bNew);
  GetCurEditDptCheckGroupId = () => this.current()?.stUnderEvaluation ?? "";

  CreateDptCheck = this.creating((takeId) =>
    this.request("POST Create", { stDptID: text("DptID"), ...measures }, takeId),
  );
  SaveReportDraft = this.request("PUT SaveReportDraft", report);
  Submit = this.request("PUT Submit", report);
  SaveApproveDraft = this.request("POST SaveApproveDraft", { ...process, stComments, ...measures });
  Approve = this.request("POST Approve", { ...process, nResult: dword("Result"), stComments, ...measures });
  Evaluate = this.request("POST Evaluate", { ...process, stComments, gScore: scores });
  Remove = this.remove;

  override SetAddAttInfo(result: string): void {
    super.SetAddAttInfo(result);
    this.current()?.iAttInfo.AddAtt(this.uploaded);
  }
  RemoveTblAtt(id?: string): void {
    if (id) this.current()?.iAttInfo.RemoveAtt(id);
  }

  PeDptCanQuery = () => this.HasPermission("#hr.pe.dpt.query.", BITS_READ);
  DptCheckCanManage = () => this.HasPermission("#hr.pe.dpt.", BIT_MANAGE);
}
