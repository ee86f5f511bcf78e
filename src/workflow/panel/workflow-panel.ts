/**
 * "Request and Approval": the user's own requests, those that wait for them, and one request in full.
 * What is done here belongs to the lists or to the request that shows. Pages of others know all of it as this one object,
 * with more operations of their own (public/globals/request-panel.ts).
 */

import { showFailure } from "../../app/boxes.ts";
import { models } from "../../app/models.ts";
import { CancelNotification, NotificationType } from "../../app/notifications.ts";
import { withLoadMask } from "../../app/screens.ts";
import { registerUnsavedInput } from "../../app/unsaved-input.ts";
import { CDiscussEditor } from "../../discussion/discuss-editor.ts";
import { threadCalls } from "../../discussion/thread-calls.ts";
import type { Result } from "../../model/service.ts";
import { runCancellable } from "../../ui/lazy-view.ts";
import type { PickRow } from "../../ui/multi-content-select.ts";
import { cancelNavigation } from "../../ui/pending-navigation.ts";
import { type CardPanel, panelComponent } from "../../ui/viewport.ts";
import type { CWorkflowCtl } from "../controllers.ts";
import type { LiveForm } from "../forms/live-form.ts";
import type { CWorkFlow } from "../model/workflow.ts";
import { type KeptRequest, keepRequest } from "./begun-request.ts";
import { decide, storeDecision } from "./deciding.ts";
import { mayRemove, remove, renew, save, submit } from "./filing.ts";
import { OpenRequest } from "./open-request.ts";
import { type Card, type EditOptions, OpenRequests } from "./open-requests.ts";
import { openAgain, showWithInput } from "./reopening.ts";
import { isShowable, peopleOf } from "./request-facts.ts";
import { goneRequest, RequestLists } from "./request-lists.ts";
import WorkflowPanel from "./WorkflowPanel.vue";
import "../../ui/style/parts.css";
import "../forms/default-form.ts";

export class CWorkFlowPanel implements CardPanel {
  readonly name = "WorkFlowMain";
  readonly component = panelComponent(WorkflowPanel);
  readonly mdlWorkFlow = models().GetWorkFlowMgr();
  readonly mdlUserMgr = models().GetUserMgr();

  readonly lists: RequestLists;
  readonly opened: OpenRequests;
  /** One for all requests: it keeps the replies that were begun. */
  readonly thread = new CDiscussEditor({ owner: this, fnGetDefaultAutoCmpData: () => peopleOf(this.iCurWf) });
  private readonly talk = { about: null as OpenRequest | null };
  /** The schemes under which the user may file requests, once somebody has asked. */
  readonly offered: { schemes?: readonly PickRow[] } = {};
  readonly ctlWorkFlow: CWorkflowCtl;

  constructor(ctlWorkFlow: CWorkflowCtl, lists = new RequestLists()) {
    this.ctlWorkFlow = ctlWorkFlow;
    this.lists = lists;
    this.opened = new OpenRequests(this);
    this.opened.waiting.push(...(registerUnsavedInput("requests", () => this.keepInput()) ?? []));
    void ctlWorkFlow.typesLoaded.then(() => lists.describeTypes());
  }

  // ---- the request that shows ----

  get shown(): OpenRequest {
    return this.opened.state.shown;
  }

  /** This panel for whoever belongs to one request: it holds that one, also when another shows by then. */
  showing(open: OpenRequest): CWorkFlowPanel {
    const { manager } = open;
    return Object.create(this, { shown: { value: open }, mdlWorkFlow: { value: manager } });
  }

  get card(): Card {
    return this.opened.card;
  }
  get depth(): number {
    return this.opened.depth;
  }
  get iCurWf() {
    return this.shown.request;
  }
  get pnlRequestInfoForm() {
    return this.shown.forms.request;
  }
  get pnlApproveInfoForm() {
    return this.shown.forms.approval;
  }
  get cmbScheme() {
    return this.shown.forms.cmbScheme;
  }
  get fnCustEditGoBack() {
    return this.shown.fnCustEditGoBack;
  }
  findField(name: string) {
    return this.shown.forms.find(name);
  }

  OnEditWfe(id = "", o: EditOptions = {}): Promise<void> {
    return runCancellable((isWanted) => this.edit(id, o, isWanted));
  }

  private async edit(id: string, o: EditOptions, isWanted: () => boolean): Promise<void> {
    const begun = this.opened.begun(id);
    if (begun || !id) {
      await showWithInput(this, begun ?? new OpenRequest(this, this.mdlWorkFlow.GetCurWf(true)), o);
      return;
    }
    // loaded and checked first: what the user sees changes only when there is something to show
    const answer = await this.mdlWorkFlow.LoadForView(id);
    if (!isWanted()) return;
    if (answer.bOk) {
      await this.view(answer.value, o, isWanted);
      return;
    }
    // nothing waits for a request that is no more, and whoever was removing it knows
    this.lists.learnRefusal(id, answer);
    if (answer.stErrId !== goneRequest || !this.opened.takeWaiting(id)?.isSent) showFailure("err.wfe.load", answer);
  }

  /** A request that has just been read from the server. */
  async view(request: CWorkFlow, o: EditOptions, isWanted: () => boolean): Promise<void> {
    this.lists.learn(request);
    if (!(await isShowable(this.ctlWorkFlow, request.nSchemeType))) return;
    if (request.SelectStateIsPreparing()) await withLoadMask(this.opened.idsKnown(request.nScheme));
    if (!isWanted()) return;
    // a tap on a switch or a choice may have begun to change the same one meanwhile
    await showWithInput(this, this.opened.begun(request.stId) ?? new OpenRequest(this, request), o);
  }

  OnSchemeChange(): Promise<void> {
    return this.shown.forms.chooseScheme();
  }

  // ---- its views ----

  ActiveEditWfeReqInfo(): void {
    this.shown.state.area = "info";
  }
  ActiveWfeApprovalInfo(): void {
    this.shown.state.area = "approvals";
  }
  ActiveDiz(): void {
    this.shown.state.area = "diz";
    this.talkAbout(this.shown);
  }
  private talkAbout(open: OpenRequest): void {
    if (this.talk.about === open) return;
    this.talk.about = open;
    const { stId: id, iDiz } = open.request;
    const read = () => this.mdlWorkFlow.LoadForView(id, { bShowLoadMask: false });
    this.thread.LoadData(threadCalls({ path: "/KVB/GEN/WFE/DIZ", key: "WfID", query: "wf_id", id, iDiz, read }));
  }
  /** Others may have posted since the request was read. */
  async renewPosts(open: OpenRequest, read: Promise<Result<CWorkFlow>>): Promise<void> {
    this.talkAbout(open);
    await this.thread.refresh(read);
  }
  ActiveApprove(): void {
    this.opened.decide(this.shown);
  }

  // ---- what can be done with it ----

  SaveRequest(): Promise<void> {
    return this.opened.act(this.shown, save);
  }
  OnSubmitBtn(): Promise<void> {
    return this.opened.act(this.shown, submit);
  }
  async RemoveWfe(): Promise<void> {
    const { shown } = this;
    if (await mayRemove(shown)) await this.opened.act(shown, remove);
  }
  OnCreateFromModel(): Promise<void> {
    return this.opened.act(this.shown, renew);
  }
  OnApproveWfe(): Promise<void> {
    return this.opened.act(this.shown, decide);
  }
  OnSaveWfeApproveInfo(): Promise<void> {
    return this.opened.act(this.shown, storeDecision);
  }

  /** The type hears of a request that is at its end, and the lists of whatever has become of it. */
  async tellWhenFinished(id: string, type: number, form?: LiveForm): Promise<void> {
    const request = await this.ctlWorkFlow.ExeOnFinishedCallBack(id, type, form);
    if (request) this.lists.learn(request);
  }

  // ---- the lists ----

  GoBack(): void {
    this.opened.goBack();
  }
  /** Hooks of a request that no longer shows may ask for it, too. */
  ActiveMain(): void {
    if (this.shown !== this.opened.state.shown) return;
    cancelNavigation();
    this.opened.leave();
  }

  OnReloadWorkFlow(): Promise<void> {
    return this.lists.refresh();
  }
  /** The server has changed something. */
  UpdateWorkFlow(): void {
    this.lists.renew();
    CancelNotification(NotificationType.WORKFLOW);
  }

  // ---- a page that ends ----

  /** All that would be lost with this page, as plain JSON. It changes nothing: ask at any time. */
  keepInput(): KeptRequest[] {
    return [...this.opened.waiting, ...this.opened.all.flatMap((open) => keepRequest(open) ?? [])];
  }
  /** `isFree`: its user has begun nothing else since the start. What doesn't open now waits until they open it. */
  openAgain = (isFree: () => boolean): Promise<() => boolean> => openAgain(this, isFree);
}
