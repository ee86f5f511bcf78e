/**
 * The panel "Request and Approval": the user's own requests, those to approve, and one request in full. Third-party code
 * finds all of it in this one object; public/globals/request-operations.ts adds operations that only such code calls.
 */

import { showFailure } from "../../app/boxes.ts";
import { models } from "../../app/models.ts";
import { CancelNotification, NotificationType } from "../../app/notifications.ts";
import { withLoadMask } from "../../app/page-ui.ts";
import { registerAndRestoreInput } from "../../app/unsaved-input.ts";
import { addAliases } from "../../core/aliases.ts";
import { CDiscussEditor } from "../../discussion/discuss-editor.ts";
import { threadCalls } from "../../discussion/thread-calls.ts";
import type { Result } from "../../model/service.ts";
import { runCancellable } from "../../ui/lazy-view.ts";
import type { ChoiceRow } from "../../ui/multi-content-select.ts";
import { cancelNavigation } from "../../ui/pending-navigation.ts";
import { markComponentRaw, type ViewPanel } from "../../ui/viewport.ts";
import type { CWorkflowCtl } from "../controllers.ts";
import type { LiveForm } from "../forms/live-form.ts";
import type { CWorkFlow } from "../model/workflow.ts";
import { confirmRemoval, createSuccessor, removeRequest, saveRequest, submitRequest } from "./applicant-actions.ts";
import { saveDecision, submitDecision } from "./approver-actions.ts";
import { discardInputOfDeletedRequest, wasIgnored } from "./conflicts.ts";
import { OpenRequest } from "./open-request.ts";
import { type OpenRequestOptions, OpenRequests, type PanelPage } from "./open-requests.ts";
import { ensureTypeCanBeShown, involvedPeopleOf } from "./request-info.ts";
import { deletedRequestErrorId, RequestLists } from "./request-lists.ts";
import { openWithUnsavedInput, restoreRequests } from "./restore-requests.ts";
import { collectRequestInput, type UnsavedRequest } from "./unsaved-request.ts";
import WorkflowPanel from "./WorkflowPanel.vue";
import "../../ui/style/parts.css";
import "../forms/default-form.ts";

export class CWorkFlowPanel implements ViewPanel {
  readonly name = "WorkFlowMain";
  readonly component = markComponentRaw(WorkflowPanel);
  readonly requestMgr = models().GetWorkFlowMgr();
  readonly userMgr = models().GetUserMgr();

  readonly requestLists: RequestLists;
  readonly openRequests: OpenRequests;
  /** One editor for all requests: it keeps the unsaved comments of each. */
  readonly discussEditor = new CDiscussEditor({
    owner: this,
    fnGetDefaultAutoCmpData: () => involvedPeopleOf(this.iCurWf),
  });
  /** The request whose discussion is loaded. In an object, because the copies that `copyPanelForRequest` makes share it. */
  private readonly requestWithLoadedDiscussion = { request: null as OpenRequest | null };
  /** The schemes for new requests, loaded when first needed. In an object, because the copies of this panel share it. */
  readonly schemeChoices: { schemes?: readonly ChoiceRow[] } = {};
  readonly workflowController: CWorkflowCtl;

  constructor(controller: CWorkflowCtl, lists = new RequestLists()) {
    this.workflowController = controller;
    this.requestLists = lists;
    this.openRequests = new OpenRequests(this);
    this.openRequests.unopenedRequests.push(
      ...(registerAndRestoreInput("requests", () => this.collectUnsavedInput()) ?? []),
    );
    void controller.requestTypesLoadPromise.then(() => lists.updateDisplayTexts());
  }

  // ---- the request on the screen ----

  get shownRequest(): OpenRequest {
    return this.openRequests.state.shownRequest;
  }

  /** Returns a copy of this panel whose `shownRequest` is always the given request, for that request's view and hooks. */
  copyPanelForRequest(open: OpenRequest): CWorkFlowPanel {
    const { requestMgr } = open;
    return Object.create(this, { shownRequest: { value: open }, requestMgr: { value: requestMgr } });
  }

  get currentPage(): PanelPage {
    return this.openRequests.currentPage;
  }
  get depth(): number {
    return this.openRequests.depth;
  }
  get iCurWf() {
    return this.shownRequest.request;
  }
  get pnlRequestInfoForm() {
    return this.shownRequest.forms.requestFormPanel;
  }
  get pnlApproveInfoForm() {
    return this.shownRequest.forms.approvalFormPanel;
  }
  get cmbScheme() {
    return this.shownRequest.forms.cmbScheme;
  }
  get fnCustEditGoBack() {
    return this.shownRequest.onLeave;
  }
  findField(name: string) {
    return this.shownRequest.forms.findField(name);
  }

  openOrCreateRequest(id = "", options: OpenRequestOptions = {}): Promise<void> {
    return runCancellable((isLatest) => this.loadAndOpenRequest(id, options, isLatest));
  }

  private async loadAndOpenRequest(id: string, options: OpenRequestOptions, isLatest: () => boolean): Promise<void> {
    const unsavedRequest = this.openRequests.findUnsavedOrBusy(id);
    if (unsavedRequest || !id) {
      await openWithUnsavedInput(
        this,
        unsavedRequest ?? new OpenRequest(this, this.requestMgr.GetCurWf(true)),
        options,
      );
      return;
    }
    // load and check first, so that the view changes only if there is something to show
    const loadResult = await this.requestMgr.loadRequestWithRights(id);
    if (!isLatest()) return;
    if (loadResult.bOk) {
      await this.openLoadedRequest(loadResult.value, options, isLatest);
      return;
    }
    // no error if the user had removed the request themselves just before the page was reloaded
    this.requestLists.removeRowIfDeleted(id, loadResult);
    if (loadResult.stErrId !== deletedRequestErrorId || !discardInputOfDeletedRequest(this, id))
      showFailure("err.wfe.load", loadResult);
  }

  /** Shows a request that was just loaded. */
  async openLoadedRequest(request: CWorkFlow, options: OpenRequestOptions, isLatest: () => boolean): Promise<void> {
    this.requestLists.updateRow(request);
    if (!(await ensureTypeCanBeShown(this.workflowController, request.nSchemeType))) return;
    if (request.isDraft()) await withLoadMask(this.openRequests.waitForCreation(request.nScheme));
    if (!isLatest()) return;
    // the same request may be open already, and the user may have changed it while this one was loading
    await openWithUnsavedInput(
      this,
      this.openRequests.findUnsavedOrBusy(request.stId) ?? new OpenRequest(this, request),
      options,
    );
  }

  OnSchemeChange(): Promise<void> {
    return this.shownRequest.forms.applyChosenScheme();
  }

  // ---- pages of the request ----

  showFormTab(): void {
    this.shownRequest.state.tab = "info";
  }
  showApprovalsTab(): void {
    this.shownRequest.state.tab = "approvals";
  }
  showCommentsTab(): void {
    this.shownRequest.state.tab = "diz";
    this.loadDiscussion(this.shownRequest);
  }
  private loadDiscussion(open: OpenRequest): void {
    if (this.requestWithLoadedDiscussion.request === open) return;
    this.requestWithLoadedDiscussion.request = open;
    const { stId: id, iDiz } = open.request;
    const loadRequest = () => this.requestMgr.loadRequestWithRights(id, { bShowLoadMask: false });
    this.discussEditor.showDiscussion(
      threadCalls({ path: "/KVB/GEN/WFE/DIZ", key: "WfID", query: "wf_id", id, iDiz, read: loadRequest }),
    );
  }
  /** Loads comments that others have posted since the request was read. */
  async refreshPosts(open: OpenRequest, read: Promise<Result<CWorkFlow>>): Promise<void> {
    this.loadDiscussion(open);
    await this.discussEditor.refresh(read);
  }
  showDecisionPage(): void {
    this.openRequests.showDecisionPage(this.shownRequest);
  }

  // ---- actions ----

  saveAndCloseRequest(): Promise<void> {
    return this.openRequests.runActionAndClose(this.shownRequest, saveRequest);
  }
  OnSubmitBtn(): Promise<void> {
    return this.openRequests.runActionAndClose(this.shownRequest, submitRequest);
  }
  async RemoveWfe(): Promise<void> {
    const { shownRequest } = this;
    if (await confirmRemoval(shownRequest)) await this.openRequests.runActionAndClose(shownRequest, removeRequest);
  }
  createSuccessorRequest(): Promise<void> {
    return this.openRequests.runActionAndClose(this.shownRequest, createSuccessor);
  }
  submitDecision(): Promise<void> {
    return this.openRequests.runActionAndClose(this.shownRequest, submitDecision);
  }
  saveDecisionDraft(): Promise<void> {
    return this.openRequests.runActionAndClose(this.shownRequest, saveDecision);
  }

  /**
   * Reads a request again that was submitted or decided. Updates its row, and runs the type's "OnFinished" hook if it was
   * approved or rejected.
   */
  async checkResult(open: OpenRequest, form?: LiveForm): Promise<void> {
    const { stId } = open.request;
    const request = await this.workflowController.reloadRequestAndRunFinishedHook(stId, open.typeId, form);
    if (!request) return;
    this.requestLists.updateRow(request);
    if (wasIgnored(request, open)) this.openRequests.reportIgnoredAction(open);
  }

  // ---- the lists ----

  GoBack(): void {
    this.openRequests.goBack();
  }
  /** Closes the request that is shown. */
  ActiveMain(): void {
    // a type's hook may call it for a request that isn't on the screen any more
    if (this.shownRequest !== this.openRequests.state.shownRequest) return;
    cancelNavigation();
    this.openRequests.closeShownRequest();
  }

  refreshRequestLists(): Promise<void> {
    return this.requestLists.refresh();
  }
  onRequestsChangedOnServer(): void {
    this.requestLists.invalidate();
    CancelNotification(NotificationType.WORKFLOW);
  }

  // ---- unsaved input ----

  /** Returns the unsaved input of all requests as plain JSON. The caller stores it. */
  collectUnsavedInput(): UnsavedRequest[] {
    return [
      ...this.openRequests.unopenedRequests,
      ...this.openRequests.all.flatMap((open) => collectRequestInput(open) ?? []),
    ];
  }
  restoreRequests = (isLatest: () => boolean): Promise<() => boolean> => restoreRequests(this, isLatest);
}

addAliases(CWorkFlowPanel, {
  ctlWorkFlow: "workflowController",
  OnEditWfe: "openOrCreateRequest",
  ActiveEditWfeReqInfo: "showFormTab",
  ActiveWfeApprovalInfo: "showApprovalsTab",
  ActiveDiz: "showCommentsTab",
  ActiveApprove: "showDecisionPage",
  OnCreateFromModel: "createSuccessorRequest",
  OnApproveWfe: "submitDecision",
  OnSaveWfeApproveInfo: "saveDecisionDraft",
  OnReloadWorkFlow: "refreshRequestLists",
  UpdateWorkFlow: "onRequestsChangedOnServer",
  SaveRequest: "saveAndCloseRequest",
  mdlWorkFlow: "requestMgr",
  mdlUserMgr: "userMgr",
});
