/** The two lists of the panel, each with its query. */
import { reactive } from "vue";
import { showFailure } from "../../app/boxes.ts";
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { refreshWithRetry } from "../../app/retry.ts";
import { LatestOnly } from "../../core/latest-only.ts";
import type { Failure } from "../../model/service.ts";
import { userName } from "../../model/user-names.ts";
import { PageList } from "../../ui/page-list.ts";
import { actorName, type CWorkFlow, requestState } from "../model/workflow.ts";
import { type RequestRow, typeColumns, type WorkflowListQuery } from "../model/workflow-mgr.ts";

export const goneRequest = "err.wfe.not_exist";

export type ListName = "requests" | "approvals";

/** Who must act next. */
export function nextOperator({ State, Applicant, NextApprover, NextTruestee }: RequestRow): string {
  if (State === requestState.uncommitted) return userName(Applicant);
  if (State !== requestState.submitted) return lpk("<None>");
  if (NextApprover === 0) return lpk("err.wf.invalid_approver");
  return NextTruestee === 0 ? userName(NextApprover) : actorName(NextTruestee, NextApprover);
}

export type Query = Pick<WorkflowListQuery, "nWfType" | "nWfScheme" | "nState" | "nExportFor">;
const noQuery = (name: ListName): Query => (name === "requests" ? { nExportFor: 0 } : { nState: 0 });

export class RequestList extends PageList<RequestRow> {
  readonly name: ListName;
  readonly asked: { query: Query; isInForce: boolean; isFormShown: boolean };
  /** Rows may have come by choices that nobody has confirmed: those of a list that is renewed or scrolled meanwhile. */
  private isNarrowed = false;
  private readonly queries = new LatestOnly();

  constructor(name: ListName) {
    super({
      load: async (page) => {
        const { query } = this.asked;
        const isWhole = JSON.stringify(query) === JSON.stringify(noQuery(name));
        if (!isWhole) this.isNarrowed = true;
        const isNewest = this.queries.peek();
        const decided = name === "approvals" && { nExportFor: query.nState === 0 ? 1 : 2 };
        const answer = await models()
          .GetWorkFlowMgr()
          .RetriveList({ ...query, ...decided, ...page });
        // it may have failed first, and come by itself
        if (answer.bOk && isWhole && page.nOffset === 0 && isNewest()) {
          this.asked.isInForce = false;
          this.isNarrowed = false;
        }
        return answer;
      },
      id: (row) => row.IdDisplayValue,
      failed: (answer) => showFailure("err.wfe.load", answer),
    });
    this.name = name;
    this.asked = reactive({ query: noQuery(name), isInForce: false, isFormShown: false });
  }

  /** Whether the list has come for the query as it was at the tap: another one may have overtaken it. */
  private async search(): Promise<boolean> {
    const isNewest = this.queries.start();
    return (await this.refresh()) && isNewest();
  }

  async applyQuery(): Promise<void> {
    if (await this.search()) Object.assign(this.asked, { isInForce: true, isFormShown: false });
  }

  async dropQuery(): Promise<void> {
    Object.assign(this.asked, { query: noQuery(this.name), isFormShown: false });
    if (this.asked.isInForce || this.isNarrowed) await this.search();
  }
}

export class RequestLists {
  readonly state = reactive({ shown: "requests" as ListName });
  readonly requests = new RequestList("requests");
  readonly approvals = new RequestList("approvals");
  private readonly both = [this.requests, this.approvals];

  get current(): RequestList {
    return this[this.state.shown];
  }
  show(name: ListName): void {
    this.state.shown = name;
  }

  /** A list that fails has said so; the other one is asked all the same. */
  async reload({ bShowLoadMask = true } = {}): Promise<void> {
    await Promise.all(this.both.map((list) => list.load({ bShowLoadMask })));
  }
  /** For whoever asks for the newest rows. */
  async refresh(): Promise<void> {
    await Promise.all(this.both.map((list) => list.refresh()));
  }
  /** Somebody comes to them, and others may have decided meanwhile. What is still on its way is new enough. */
  visit(): void {
    for (const list of this.both) if (list.ready || list.failed) list.invalidate();
  }
  /** Something has changed on the server: who reads further down keeps rows and place. */
  renew(): void {
    for (const list of this.both) list.invalidate();
  }

  /** Lists that came before the types of requests learn what these say about them. */
  describeTypes(): void {
    for (const list of this.both) list.change((row) => ({ ...row, ...typeColumns(row) }));
  }

  /** A request was read from the server: its row tells the same. */
  learn(request: CWorkFlow): void {
    const { stId, nState, stTimestamp } = request;
    // nobody has decided yet: the last change was its submission
    const isJustSubmitted = nState === requestState.submitted && request.nNextStep === 0;
    const isMeant = (row: RequestRow) => row.IdDisplayValue === stId;
    for (const list of this.both) {
      const row = list.rows.find(isMeant);
      // what comes late may be older than the list
      if (!row || nState < row.State) continue;
      const now = {
        ...row,
        State: nState,
        Applicant: request.nApplicant,
        NextApprover: request.nNextApprover,
        NextTruestee: request.nNextTruestee,
        TargetUID: request.nTargetUID,
        Timestamp: stTimestamp,
        SubmitTime: row.SubmitTime || (isJustSubmitted ? stTimestamp : ""),
        ExtInfo: request.stExtInfo,
        EffectiveDay: request.stEffectiveDay,
      };
      list.change((one) => (isMeant(one) ? { ...now, ...typeColumns(now) } : one));
    }
  }

  /** Its reader comes back from it to a row that tells what was true when they tapped it. */
  readonly lookAt = refreshWithRetry(async (id: string) => {
    const answer = await models().GetWorkFlowMgr().LoadEntityById(id, null, null, { bShowLoadMask: false });
    if (answer.bOk) this.learn(answer.value);
    else this.learnRefusal(id, answer);
    return answer;
  });

  /** The server has said why it gives nothing about a request: one that is no more has no row. */
  learnRefusal(id: string, { stErrId }: Failure): void {
    if (stErrId === goneRequest) for (const list of this.both) list.remove(id);
  }
}
