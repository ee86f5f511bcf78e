/** The two lists of the panel, each with its query. */
import { reactive } from "vue";
import { showFailure } from "../../app/boxes.ts";
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { renewal } from "../../app/persist.ts";
import { Wishes } from "../../core/wishes.ts";
import type { Failure } from "../../model/service.ts";
import { PageList } from "../../ui/page-list.ts";
import { type CWorkFlow, requestState } from "../model/workflow.ts";
import { type RequestRow, typeColumns, type WorkflowListQuery } from "../model/workflow-mgr.ts";

export const goneRequest = "err.wfe.not_exist";

export type ListName = "requests" | "approvals";

/** null: nothing is chosen. */
export interface Query {
  type: number | null;
  scheme: number | null;
  state: number | null;
  category: number;
}
const noQuery = (name: ListName): Query => {
  const state = name === "approvals" ? 0 : null;
  return { type: null, scheme: null, state, category: 0 };
};

export class RequestLists {
  readonly state = reactive({
    shown: "requests" as ListName,
    /** A query is in force. */
    inForce: { requests: false, approvals: false },
    formShown: { requests: false, approvals: false },
    query: { requests: noQuery("requests"), approvals: noQuery("approvals") },
  });
  /** Rows may have come by choices that nobody has confirmed: those of a list that is renewed or scrolled meanwhile. */
  private readonly isNarrowed = { requests: false, approvals: false };
  /** What each list was asked for, with a query or without one. */
  private readonly wishes = { requests: new Wishes(), approvals: new Wishes() };
  readonly requests = this.makeList("requests");
  readonly approvals = this.makeList("approvals");

  private makeList(name: ListName): PageList<RequestRow> {
    return new PageList<RequestRow>({
      load: async (page) => {
        if (JSON.stringify(this.state.query[name]) !== JSON.stringify(noQuery(name))) this.isNarrowed[name] = true;
        const query: WorkflowListQuery = { ...this.queryOf(name), ...page, iTransObj: this };
        const answer = await models().GetWorkFlowMgr().RetriveList(query);
        if (!answer.bOk) return answer;
        return { bOk: true, value: await this.describe(answer.value) };
      },
      id: (row) => row.IdDisplayValue,
      failed: (answer) => showFailure("err.wfe.load", answer),
    });
  }

  private queryOf(name: ListName): WorkflowListQuery {
    const { type, scheme, state, category } = this.state.query[name];
    const [nWfType, nWfScheme, nState] = [type ?? 0, scheme ?? 0, state ?? 0];
    if (name === "requests") return { nWfType, nWfScheme, nState, nExportFor: category };
    return { nWfType, nWfScheme, nState, nExportFor: nState === 0 ? 1 : 2 };
  }

  /** Names that the tables lack are fetched before the rows show. */
  private async describe(rows: readonly RequestRow[]): Promise<RequestRow[]> {
    const users = models().GetUserMgr();
    const ids = new Set(rows.flatMap((row) => [row.TargetUID, row.Applicant, row.NextApprover, row.NextTruestee]));
    await Promise.all([...ids].map((id) => users.fetchName(id)));
    return rows.map((row) => ({
      ...row,
      ApplicantDisValue: users.GetUserNameById(row.Applicant),
      TargetUIDDisValue: users.GetUserNameById(row.TargetUID),
      StateDisValue: lpk("list.wfe.wf_state", null, row.State),
      NextOperDisavlue: this.GetNextOperRender(row),
    }));
  }

  /** Lists that came before the types of requests learn what these say about them. */
  describeTypes(): void {
    const describe = (row: RequestRow) => ({ ...row, ...typeColumns(row) });
    for (const list of [this.requests, this.approvals]) list.change(describe);
  }

  /** Who must act next. */
  GetNextOperRender({ State, Applicant, NextApprover, NextTruestee }: RequestRow): string {
    const nameOf = (id: number) => models().GetUserMgr().GetUserNameById(id);
    if (State === requestState.uncommitted) return nameOf(Applicant);
    if (State !== requestState.submitted) return lpk("<None>");
    if (NextApprover === 0) return lpk("err.wf.invalid_approver");
    if (NextTruestee === 0) return nameOf(NextApprover);
    return `${nameOf(NextTruestee)} (${lpk("As a delegation of:")}${nameOf(NextApprover)})`;
  }

  show(name: ListName): void {
    this.state.shown = name;
  }

  get current(): PageList<RequestRow> {
    return this[this.state.shown];
  }

  /** A list that fails has said so; the other one is asked all the same. */
  async reload({ bShowLoadMask = true } = {}): Promise<void> {
    await Promise.all([this.requests.load({ bShowLoadMask }), this.approvals.load({ bShowLoadMask })]);
  }

  /** For whoever asks for the newest rows. */
  async refresh(): Promise<void> {
    await Promise.all([this.requests.refresh(), this.approvals.refresh()]);
  }

  /** Something has changed on the server: who reads further down keeps rows and place. */
  renew(): void {
    this.requests.renew();
    this.approvals.renew();
  }

  /** A request was read from the server: its row tells the same. */
  async learn(request: CWorkFlow): Promise<void> {
    const { stId, nState, nApplicant, nNextApprover, nNextTruestee, nTargetUID, stTimestamp, stExtInfo } = request;
    // nobody has decided yet: the last change was its submission
    const isJustSubmitted = nState === requestState.submitted && request.iApr.nNextStep === 0;
    const isMeant = (row: RequestRow) => row.IdDisplayValue === stId;
    for (const list of [this.requests, this.approvals]) {
      const row = list.rows.find(isMeant);
      // what comes late may be older than the list
      if (!row || nState < row.State) continue;
      const now = {
        ...row,
        State: nState,
        Applicant: nApplicant,
        NextApprover: nNextApprover,
        NextTruestee: nNextTruestee,
        TargetUID: nTargetUID,
        Timestamp: stTimestamp,
        SubmitTime: row.SubmitTime || (isJustSubmitted ? stTimestamp : ""),
        ExtInfo: stExtInfo,
        EffectiveDay: request.stEffectiveDay,
      };
      const [learnt] = await this.describe([{ ...now, ...typeColumns(now) }]);
      list.change((one) => (isMeant(one) ? learnt! : one));
    }
  }

  /** Its reader comes back from it to a row that tells what was true when they tapped it. */
  readonly lookAt = renewal(async (id: string) => {
    const answer = await models().GetWorkFlowMgr().LoadEntityById(id, null, null, { bShowLoadMask: false });
    if (answer.bOk) await this.learn(answer.value);
    else this.learnRefusal(id, answer);
    return answer;
  });

  /** The server has said why it gives nothing about a request: one that is no more has no row. */
  learnRefusal(id: string, { stErrId }: Failure): void {
    if (stErrId !== goneRequest) return;
    for (const list of [this.requests, this.approvals]) list.remove(id);
  }

  showQuery(name: ListName, isShown: boolean): void {
    this.state.formShown[name] = isShown;
  }

  /** Whether the list has come for the query as it was at the tap: another one may have overtaken it. */
  private async ask(name: ListName): Promise<boolean> {
    const isNewest = this.wishes[name].wish();
    return (await this[name].refresh()) && isNewest();
  }

  async applyQuery(name = this.state.shown): Promise<void> {
    if (!(await this.ask(name))) return;
    this.state.inForce[name] = true;
    this.showQuery(name, false);
  }

  async dropQuery(name = this.state.shown): Promise<void> {
    this.state.query[name] = noQuery(name);
    this.showQuery(name, false);
    if (!this.state.inForce[name] && !this.isNarrowed[name]) return;
    if (!(await this.ask(name))) return;
    this.state.inForce[name] = false;
    this.isNarrowed[name] = false;
  }
}
