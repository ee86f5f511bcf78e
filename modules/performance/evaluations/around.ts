/*
 * Handles feedback on employees from the people around them: creating, drafting, submitting,
 * scoring and searching. Each operation is a request built by a helper of `Evaluations` from a
 * route and the columns to send. Search answers become row records, which are turned into flat
 * cells and handed back in the caller's query object. Names of users, positions, states and
 * periods are added to the cells on the client.
 */
import { models } from "#client";
import { BIT_MANAGE, BITS_READ, dword, sentIfNonZero, qword, text } from "#records";
import { periodName, states, stateTitle } from "../texts.ts";
import { type Cell, Evaluations, reviewers, scores } from "./evaluations.ts";
import { C360Check, CPart360Check, processFilters } from "./records.ts";

const titles = "hr_pe.360.state_list";
/**
 * Drafts and submissions take `st360CheckId`, whereas `Evaluate` takes `st360CheckID`. Callers
 * must match the spelling of each.
 */
const draft = { st360CheckId: qword("ID"), ...reviewers };

/** Employees, evaluated by those who work with them. */
export class C360CheckMgr extends Evaluations<CPart360Check, C360Check> {
  path = "HR/PE/SVO/360";
  row = CPart360Check;
  record = C360Check;

  Trans360CheckInfo(row?: CPart360Check): Cell[] {
    if (!row) return [];
    const { stSeq, stId, nUnderEvaluation, nCreator, nState, stSubmitTime, nPeriod, stTimestamp } = row;
    const { nReviewerCount, nFinalScore, nJobPos } = row;
    const users = models().GetUserMgr();
    // The position's title is "" when the manager that knows the job positions isn't there.
    const position = models().mdlHRCMNMgr?.GetJobPositionMgr().GetTitleWidthNumById(nJobPos) ?? "";
    // Pages rely on the positions of the cells. The first 11 are the record's own values, and the
    // five texts follow at 11 to 15.
    return [
      ...[stSeq, stId, nUnderEvaluation, nCreator, nState, stSubmitTime, nPeriod, stTimestamp],
      ...[nReviewerCount, nFinalScore, nJobPos, users.GetUserNameById(nUnderEvaluation), position],
      ...[users.GetUserNameById(nCreator), stateTitle(titles, nState), periodName(nPeriod)],
    ];
  }
  protected shown = this.Trans360CheckInfo;
  GetState = (bWithAny?: boolean) => states(titles, 3, bWithAny);

  RetriveList = this.finding(
    this.request("POST RetriveList", { ...processFilters, nUID: sentIfNonZero(dword("UID")) }, (answer, asked) =>
      this.give(this.rowsOf(answer), asked),
    ),
  );

  /**
   * These fields copy members of the base class, which are in place before this class's fields are
   * set.
   */
  Get360CheckById = this.GetById;
  Get360ForTempUse = this.loadSeparately("iOut360", "stId");
  GetCur360Check = (bNew?: boolean) => this.current(bNew);

  Create360Check = this.creating((takeId) =>
    this.request("POST Create", { nUID: dword("UID"), nJobId: dword("JobPos"), ...reviewers }, takeId),
  );
  SaveDraft = this.request("POST SaveDraft", draft);
  Submit = this.request("POST Submit", draft);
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
