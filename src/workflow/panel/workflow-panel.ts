/**
 * The panel "Request and Approval": the user's own requests, those to approve, and one request in full. Third-party code
 * finds all of it in this one object; public/globals/request-operations.ts adds operations that only such code calls.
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
import { confirmRemoval, createSuccessor, removeRequest, saveRequest, submitRequest } from "./applicant-actions.ts";
import { saveDecision, submitDecision } from "./approver-actions.ts";
import { OpenRequest } from "./open-request.ts";
import { type Card, type EditOptions, OpenRequests } from "./open-requests.ts";
import { isShowable, peopleOf } from "./request-info.ts";
import { deletedRequestError, RequestLists } from "./request-lists.ts";
import { openWithUnsavedInput, restoreRequests } from "./restore-requests.ts";
import { saveRequestInput, type UnsavedRequest } from "./unsaved-request.ts";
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
  /** One editor for all requests: it keeps the unsaved comments of each. */
  readonly thread = new CDiscussEditor({ owner: this, fnGetDefaultAutoCmpData: () => peopleOf(this.iCurWf) });
  /** The request whose discussion is loaded. In an object, because the copies that `withRequest` makes share it. */
  private readonly discussed = { request: null as OpenRequest | null };
  /** The schemes for new requests, loaded when first needed. In an object, because the copies of this panel share it. */
  readonly schemeChoices: { schemes?: readonly PickRow[] } = {};
  readonly ctlWorkFlow: CWorkflowCtl;

  constructor(ctlWorkFlow: CWorkflowCtl, lists = new RequestLists()) {
    this.ctlWorkFlow = ctlWorkFlow;
    this.lists = lists;
    this.opened = new OpenRequests(this);
    this.opened.unopened.push(...(registerUnsavedInput("requests", () => this.saveInput()) ?? []));
    void ctlWorkFlow.requestTypesLoaded.then(() => lists.updateTypeColumns());
  }

  // ---- the request on the screen ----

  get shown(): OpenRequest {
    return this.opened.state.shown;
  }

  /** Returns a copy of this panel whose `shown` is always the given request, for that request's view and hooks. */
  withRequest(open: OpenRequest): CWorkFlowPanel {
    const { requestMgr } = open;
    return Object.create(this, { shown: { value: open }, mdlWorkFlow: { value: requestMgr } });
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
    return runCancellable((isLatest) => this.edit(id, o, isLatest));
  }

  private async edit(id: string, o: EditOptions, isLatest: () => boolean): Promise<void> {
    const unsaved = this.opened.findUnsaved(id);
    if (unsaved || !id) {
      await openWithUnsavedInput(this, unsaved ?? new OpenRequest(this, this.mdlWorkFlow.GetCurWf(true)), o);
      return;
    }
    // load and check first, so that the view changes only if there is something to show
    const result = await this.mdlWorkFlow.loadWithRights(id);
    if (!isLatest()) return;
    if (result.bOk) {
      await this.view(result.value, o, isLatest);
      return;
    }
    // no error if the user had removed the request themselves just before the page was reloaded
    this.lists.removeDeletedRow(id, result);
    if (result.stErrId !== deletedRequestError || !this.opened.takeUnopened(id)?.isSent)
      showFailure("err.wfe.load", result);
  }

  /** Shows a request that was just loaded. */
  async view(request: CWorkFlow, o: EditOptions, isLatest: () => boolean): Promise<void> {
    this.lists.updateRow(request);
    if (!(await isShowable(this.ctlWorkFlow, request.nSchemeType))) return;
    if (request.SelectStateIsPreparing()) await withLoadMask(this.opened.whenCreated(request.nScheme));
    if (!isLatest()) return;
    // the same request may be open already, and the user may have changed it while this one was loading
    await openWithUnsavedInput(this, this.opened.findUnsaved(request.stId) ?? new OpenRequest(this, request), o);
  }

  OnSchemeChange(): Promise<void> {
    return this.shown.forms.chooseScheme();
  }

  // ---- pages of the request ----

  ActiveEditWfeReqInfo(): void {
    this.shown.state.tab = "info";
  }
  ActiveWfeApprovalInfo(): void {
    this.shown.state.tab = "approvals";
  }
  ActiveDiz(): void {
    this.shown.state.tab = "diz";
    this.loadDiscussion(this.shown);
  }
  private loadDiscussion(open: OpenRequest): void {
    if (this.discussed.request === open) return;
    this.discussed.request = open;
    const { stId: id, iDiz } = open.request;
    const read = () => this.mdlWorkFlow.loadWithRights(id, { bShowLoadMask: false });
    this.thread.LoadData(threadCalls({ path: "/KVB/GEN/WFE/DIZ", key: "WfID", query: "wf_id", id, iDiz, read }));
  }
  /** Loads comments that others have posted since the request was read. */
  async refreshPosts(open: OpenRequest, read: Promise<Result<CWorkFlow>>): Promise<void> {
    this.loadDiscussion(open);
    await this.thread.refresh(read);
  }
  ActiveApprove(): void {
    this.opened.showDecisionPage(this.shown);
  }

  // ---- actions ----

  SaveRequest(): Promise<void> {
    return this.opened.act(this.shown, saveRequest);
  }
  OnSubmitBtn(): Promise<void> {
    return this.opened.act(this.shown, submitRequest);
  }
  async RemoveWfe(): Promise<void> {
    const { shown } = this;
    if (await confirmRemoval(shown)) await this.opened.act(shown, removeRequest);
  }
  OnCreateFromModel(): Promise<void> {
    return this.opened.act(this.shown, createSuccessor);
  }
  OnApproveWfe(): Promise<void> {
    return this.opened.act(this.shown, submitDecision);
  }
  OnSaveWfeApproveInfo(): Promise<void> {
    return this.opened.act(this.shown, saveDecision);
  }

  /** Reads the request again, updates its row, and runs the type's "OnFinished" hook if it was approved or rejected. */
  async notifyTypeWhenFinished(id: string, type: number, form?: LiveForm): Promise<void> {
    const request = await this.ctlWorkFlow.ExeOnFinishedCallBack(id, type, form);
    if (request) this.lists.updateRow(request);
  }

  // ---- the lists ----

  GoBack(): void {
    this.opened.goBack();
  }
  /** Closes the request on the screen. Does nothing if a type's hook calls it for a request that isn't on the screen any more. */
  ActiveMain(): void {
    if (this.shown !== this.opened.state.shown) return;
    cancelNavigation();
    this.opened.leave();
  }

  OnReloadWorkFlow(): Promise<void> {
    return this.lists.refresh();
  }
  /** Called when the server reports a change. */
  UpdateWorkFlow(): void {
    this.lists.invalidate();
    CancelNotification(NotificationType.WORKFLOW);
  }

  // ---- unsaved input ----

  /** Returns the unsaved input of all requests as plain JSON. The caller stores it. */
  saveInput(): UnsavedRequest[] {
    return [...this.opened.unopened, ...this.opened.all.flatMap((open) => saveRequestInput(open) ?? [])];
  }
  restoreRequests = (isLatest: () => boolean): Promise<() => boolean> => restoreRequests(this, isLatest);
}
