/** The panel's two lists: the user's own requests and those to approve. Each has a filter. */
import { reactive } from "vue";
import { showFailure } from "../../app/boxes.ts";
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { refreshWithRetry } from "../../app/retry.ts";
import { LatestOnly } from "../../core/latest-only.ts";
import type { Failure } from "../../model/service.ts";
import { userNameOf } from "../../model/user-names.ts";
import { PageList } from "../../ui/page-list.ts";
import { type CWorkFlow, formatApprover, requestState } from "../model/workflow.ts";
import { makeDisplayTexts, type RequestRow, type WorkflowListQuery } from "../model/workflow-mgr.ts";

export const deletedRequestErrorId = "err.wfe.not_exist";

export type RequestListName = "requests" | "approvals";

/** The person who must act next. */
export function nextActorNameOf({ State, Applicant, NextApprover, NextTruestee }: RequestRow): string {
  if (State === requestState.uncommitted) return userNameOf(Applicant);
  if (State !== requestState.submitted) return lpk("<None>");
  if (NextApprover === 0) return lpk("err.wf.invalid_approver");
  return NextTruestee === 0 ? userNameOf(NextApprover) : formatApprover(NextTruestee, NextApprover);
}

export type RequestFilter = Pick<WorkflowListQuery, "nWfType" | "nWfScheme" | "nState" | "nExportFor">;
const makeEmptyFilter = (name: RequestListName): RequestFilter =>
  name === "requests" ? { nExportFor: 0 } : { nState: 0 };

export class RequestList extends PageList<RequestRow> {
  readonly name: RequestListName;
  readonly filter: { query: RequestFilter; isActive: boolean; isFormShown: boolean };
  /**
   * The list was loaded with filter values that aren't applied yet, because it refreshed or scrolled while the filter form
   * was open.
   */
  private wasLoadedWithFilterBeingEdited = false;
  private readonly latestQueryTracker = new LatestOnly();

  constructor(name: RequestListName) {
    super({
      load: async (page) => {
        const { query } = this.filter;
        const isUnfiltered = JSON.stringify(query) === JSON.stringify(makeEmptyFilter(name));
        if (!isUnfiltered) this.wasLoadedWithFilterBeingEdited = true;
        const isLatestQuery = this.latestQueryTracker.peek();
        const approvalListFilter = name === "approvals" && { nExportFor: query.nState === 0 ? 1 : 2 };
        const pageResult = await models()
          .GetWorkFlowMgr()
          .RetriveList({ ...query, ...approvalListFilter, ...page });
        // here and not in `clearQuery`, because the full list may have been loaded by a later retry
        if (pageResult.bOk && isUnfiltered && page.nOffset === 0 && isLatestQuery()) {
          this.filter.isActive = false;
          this.wasLoadedWithFilterBeingEdited = false;
        }
        return pageResult;
      },
      id: (row) => row.IdDisplayValue,
      failed: (result) => showFailure("err.wfe.load", result),
    });
    this.name = name;
    this.filter = reactive({ query: makeEmptyFilter(name), isActive: false, isFormShown: false });
  }

  /** Returns true if the list was loaded and no newer search has started meanwhile. */
  private async refreshForLatestQuery(): Promise<boolean> {
    const isLatestQuery = this.latestQueryTracker.start();
    return (await this.refresh()) && isLatestQuery();
  }

  async applyQuery(): Promise<void> {
    if (await this.refreshForLatestQuery()) Object.assign(this.filter, { isActive: true, isFormShown: false });
  }

  async clearQuery(): Promise<void> {
    Object.assign(this.filter, { query: makeEmptyFilter(this.name), isFormShown: false });
    if (this.filter.isActive || this.wasLoadedWithFilterBeingEdited) await this.refreshForLatestQuery();
  }
}

export class RequestLists {
  readonly state = reactive({ shownList: "requests" as RequestListName });
  readonly requests = new RequestList("requests");
  readonly approvals = new RequestList("approvals");
  private readonly requestAndApprovalLists = [this.requests, this.approvals];

  get currentList(): RequestList {
    return this[this.state.shownList];
  }
  showList(name: RequestListName): void {
    this.state.shownList = name;
  }

  /** Loads both lists, also if one of them fails; each shows its own error. */
  async reload({ bShowLoadMask = true } = {}): Promise<void> {
    await Promise.all(this.requestAndApprovalLists.map((list) => list.load({ bShowLoadMask })));
  }
  async refresh(): Promise<void> {
    await Promise.all(this.requestAndApprovalLists.map((list) => list.refresh()));
  }
  /** Called when the user opens the lists. Marks them as stale, except those that are still loading. */
  invalidateLoadedLists(): void {
    for (const list of this.requestAndApprovalLists) if (list.ready || list.failed) list.invalidate();
  }
  /** Marks the lists as stale. They reload at once, or as soon as the user has scrolled back to the top. */
  invalidate(): void {
    for (const list of this.requestAndApprovalLists) list.invalidate();
  }

  /** Computes the type columns again, for lists that were loaded before the modules with the request types. */
  updateDisplayTexts(): void {
    for (const list of this.requestAndApprovalLists) list.updateRows((row) => ({ ...row, ...makeDisplayTexts(row) }));
  }

  /** Updates a request's row from the loaded record. */
  updateRow(request: CWorkFlow): void {
    const { stId, nState, stTimestamp } = request;
    // at step 0 the last change was the submission
    const isWaitingForFirstDecision = nState === requestState.submitted && request.nNextStep === 0;
    const isRowOfRequest = (row: RequestRow) => row.IdDisplayValue === stId;
    for (const list of this.requestAndApprovalLists) {
      const row = list.rows.find(isRowOfRequest);
      // a late response may be older than the list; the state only increases
      if (!row || nState < row.State) continue;
      const updatedRow = {
        ...row,
        State: nState,
        Applicant: request.nApplicant,
        NextApprover: request.nNextApprover,
        NextTruestee: request.nNextTruestee,
        TargetUID: request.nTargetUID,
        Timestamp: stTimestamp,
        SubmitTime: row.SubmitTime || (isWaitingForFirstDecision ? stTimestamp : ""),
        ExtInfo: request.stExtInfo,
        EffectiveDay: request.stEffectiveDay,
      };
      list.updateRows((one) => (isRowOfRequest(one) ? { ...updatedRow, ...makeDisplayTexts(updatedRow) } : one));
    }
  }

  /** Updates a request's row after the user has looked at the request. */
  readonly refreshRow = refreshWithRetry(async (id: string) => {
    const loadResult = await models().GetWorkFlowMgr().LoadEntityById(id, null, null, { bShowLoadMask: false });
    if (loadResult.bOk) this.updateRow(loadResult.value);
    else this.removeRowIfDeleted(id, loadResult);
    return loadResult;
  });

  /** Removes a request's row if the error says that the request was deleted. */
  removeRowIfDeleted(id: string, { stErrId }: Failure): void {
    if (stErrId === deletedRequestErrorId) for (const list of this.requestAndApprovalLists) list.remove(id);
  }
}
