/** A request that the user has opened: its forms, texts, files and running action, whether it is on the screen or not. */
import { reactive } from "vue";
import { ShowInfo, showFailure } from "../../app/boxes.ts";
import { setFlag } from "../../app/context.ts";
import { moduleHooks } from "../../app/hook-registry.ts";
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { timeoutErrorId } from "../../app/reply.ts";
import type { AttPanel } from "../../attachments/attachment-panel.ts";
import { CAttMgr } from "../../attachments/attachments.ts";
import { showUploadError } from "../../attachments/file-upload.ts";
import { LatestOnly } from "../../core/latest-only.ts";
import { rethrowLater } from "../../core/rethrow.ts";
import { escapeHtml } from "../../core/text.ts";
import type { Failure } from "../../model/service.ts";
import { inputToRestoreByRequest } from "../forms/form-input.ts";
import type { FilledForm } from "../forms/form-panel.ts";
import type { CWorkFlow } from "../model/workflow.ts";
import type { CWorkFlowMgr, FormSubmission } from "../model/workflow-mgr.ts";
import { describeUnsentText, fingerprintOf, type KnownVersions, loadedVersionOf } from "./conflicts.ts";
import { createFilesPanel, showFiles } from "./request-files.ts";
import { RequestForms } from "./request-forms.ts";
import { deletedRequestErrorId } from "./request-lists.ts";
import type { CWorkFlowPanel } from "./workflow-panel.ts";

export type RequestTab = "info" | "approvals" | "diz";
export const decisionCodes = { approve: 0, reject: 1 } as const;
/** null: the user hasn't chosen yet. */
export type Decision = (typeof decisionCodes)[keyof typeof decisionCodes] | null;
/** Returns true if it succeeded; otherwise the user has been told the reason. */
export type ActionOnOpenRequest = (open: OpenRequest) => Promise<boolean>;

export class OpenRequest {
  /** Vue key: opening the same request again makes a new view. */
  readonly vueKey = Symbol();
  readonly request: CWorkFlow;
  /** The server didn't have the request when it was opened. */
  readonly isNew: boolean;
  /** A copy of the panel, whose `shownRequest` is always this request. */
  readonly panel: CWorkFlowPanel;
  readonly requestMgr: CWorkFlowMgr;
  readonly canEdit: boolean;
  readonly forms: RequestForms;
  readonly filesPanel: AttPanel;
  readonly state = reactive({
    tab: "info" as RequestTab,
    isDeciding: false,
    remarks: "",
    comments: "",
    decision: null as Decision,
    /** The input that is missing for the action that the user has just tried; it takes the focus. */
    missingInput: "" as "" | "scheme" | "decision" | "comments",
    /** An action is running, so further taps are ignored. */
    isBusy: false,
  });
  onLeave: (() => void) | null = null;
  private areFormsBuilt = false;
  knownRequestVersions: KnownVersions; // of this request
  /** The request was submitted, removed or replaced by the server's version: this copy must not be used any more. */
  isNoLongerUsable = false;
  /** An error to show when the action ends: an upload has failed, or the action has failed in the background. */
  pendingErrorText = "";
  /** The call in flight that creates this request on the server. */
  pendingCreation: Promise<boolean> | null = null;
  /** The call that creates this request got no response, so the request may exist on the server. */
  mayExistOnServer = false;
  runningAction: ActionOnOpenRequest | null = null;
  /** The type's hook that is running. If the user starts another action meanwhile, the hook's result is ignored. */
  readonly latestHookCallTracker = new LatestOnly();

  constructor(panel: CWorkFlowPanel, request: CWorkFlow) {
    this.request = request;
    this.isNew = request.stId === "";
    this.knownRequestVersions = loadedVersionOf(request);
    request.onSent = (text, form) => this.knownRequestVersions.contents.push(fingerprintOf(text, form));
    this.requestMgr = models().GetWorkFlowMgr().copyWithCurrentRequest(request);
    this.panel = panel.copyPanelForRequest(this);
    this.canEdit = request.nApplicant === models().getLoggedInUserMgr().GetLoginUserId() && request.isDraft();
    this.state.remarks = request.stRemarks;
    this.state.comments = this.initialComments;
    this.forms = new RequestForms(this);
    this.filesPanel = createFilesPanel(this);
  }

  /** True if the request isn't on the screen, because the user has opened something else. */
  get isInBackground(): boolean {
    const { isOpen, shownRequest } = this.panel.openRequests.state;
    return !isOpen || shownRequest !== this;
  }

  get typeId(): number {
    return this.request.nSchemeType || models().GetWFSMgr().GetTypeById(this.forms.schemeId);
  }
  /** The name of the scheme. If the scheme is newer than the page, the name is empty until it has loaded. */
  get schemeName(): string {
    return this.forms.schemeId === 0 ? lpk("New Request") : models().GetWFSMgr().GetNameById(this.forms.schemeId);
  }

  /** The comments that the approver has saved, or the scheme's default for the step. */
  private get initialComments(): string {
    const { request } = this;
    return request.getDraftComments() || request.getDefaultComments(request.nNextStep + 1);
  }
  get remarksOrComments(): string {
    return this.canEdit ? this.state.remarks : this.state.comments;
  }
  get hasInput(): boolean {
    const { canEdit, forms, request, remarksOrComments } = this;
    const hasChangedText = remarksOrComments !== (canEdit ? request.stRemarks : this.initialComments);
    const isUploading = this.filesPanel.upload.state.sending > 0;
    return (
      hasChangedText || isUploading || forms.editedForm?.isTouched === true || inputToRestoreByRequest.has(request)
    );
  }
  /** False while an action runs, because that saves the input. */
  get hasUnsavedInput(): boolean {
    return !this.state.isBusy && this.hasInput;
  }

  buildForms(): void {
    if (this.areFormsBuilt) return;
    this.areFormsBuilt = true;
    const { openRequests } = this.panel;
    const { stId } = this.request;
    // the server keeps only the comments of a saved decision; the choice is kept here
    const hasSavedDecision = openRequests.decisionsSavedAsDraft.has(stId) || this.request.getDraftComments() !== "";
    this.state.decision = hasSavedDecision
      ? (openRequests.decisionsSavedAsDraft.get(stId) ?? null)
      : openRequests.lastDecision;
    this.forms.buildFormsOfSavedRequest();
    showFiles(this);
  }

  /** Sets the approver's choice, and preselects it for the next request. */
  setDecision(result: Decision): void {
    this.state.decision = result;
    this.panel.openRequests.lastDecision = result;
  }

  showInfoTab(): void {
    this.state.isDeciding = false;
    this.state.tab = "info";
  }

  // ---- actions ----

  async runAction(action: ActionOnOpenRequest): Promise<boolean> {
    this.latestHookCallTracker.cancel();
    this.pendingErrorText = "";
    this.state.isBusy = true;
    this.runningAction = action;
    try {
      return await action(this);
    } finally {
      this.runningAction = null;
      this.state.isBusy = false;
    }
  }

  /** Shows the error, or keeps it until the action ends if the request isn't on the screen. */
  reportFailure(operation: string, result: Failure): false {
    // the request was probably changed by somebody else, so its row is outdated
    this.panel.requestLists.invalidate();
    this.panel.requestLists.removeRowIfDeleted(this.request.stId, result);
    const isDeleted = result.stErrId === deletedRequestErrorId;
    const canBeCreatedAgain = isDeleted && this.canEdit && this.hasInput;
    this.isNoLongerUsable = isDeleted && !canBeCreatedAgain;
    if (canBeCreatedAgain) this.resetToNewRequest();
    const shownFailure = canBeCreatedAgain ? { ...result, stErrId: "err.wfe.removed_elsewhere" } : result;
    const unsentText = isDeleted && !this.canEdit && this.hasInput ? describeUnsentText(this.state.comments) : "";
    const reasonText = lpk(shownFailure.stErrId) + unsentText;
    if (this.isInBackground && this.state.isBusy)
      this.pendingErrorText = result.stErrId === timeoutErrorId ? reasonText : `${lpk(operation)}\n${reasonText}`;
    else if (unsentText) ShowInfo(this.schemeName, escapeHtml(reasonText));
    else showFailure(operation, shownFailure);
    return false;
  }

  /** Shows the error of a failed upload, unless the request was closed without saving, or removed. */
  async reportUploadFailure(text: string): Promise<void> {
    if (this.state.isBusy) this.pendingErrorText = text.replaceAll("<br/>", "\n").trim();
    else if (this.panel.openRequests.all.includes(this)) await showUploadError(text);
  }

  /**
   * Runs the type's hook, which may stop the action by returning exactly false. It lets the action continue by calling its
   * argument, perhaps later; until then the user can start another action, which cancels this one.
   */
  runRequestTypeHook(event: "OnSave" | "OnSubmit" | "OnApprove" | "OnSaveApprove"): Promise<boolean> {
    const hook = moduleHooks.getActionHook(this.typeId, event);
    if (!hook) return Promise.resolve(true);
    const isLatestHook = this.latestHookCallTracker.start();
    return new Promise((resolve) => {
      const continueAfterHook = (isAllowed: boolean) => {
        if (!isLatestHook()) return;
        this.latestHookCallTracker.cancel();
        this.state.isBusy = true;
        resolve(isAllowed);
      };
      const runHook = async () => {
        if ((await hook.call(this.panel, () => continueAfterHook(true))) === false) continueAfterHook(false);
        else if (isLatestHook()) this.state.isBusy = false;
      };
      runHook().catch((error) => {
        continueAfterHook(false);
        rethrowLater(error);
      });
    });
  }

  // ---- creating the request on the server ----

  /** The request and its files were deleted on the server: the next save creates a new one from the input. */
  private resetToNewRequest(): void {
    Object.assign(this.request, { stId: "", iAttInfo: new CAttMgr() });
    for (const picker of this.forms.requestFormPanel.editedForm?.requestPickers ?? []) picker.bNeedSetRefBy = true;
    showFiles(this);
  }

  checkSchemeIsChosen(): boolean {
    this.state.missingInput = this.forms.schemeId === 0 ? "scheme" : "";
    return this.state.missingInput === "";
  }

  /**
   * Creates a new request once, also if an upload and a save need it at the same time. Shows no load mask, because the user
   * can go on with the form during an upload.
   */
  ensureCreated(): Promise<boolean> {
    if (this.request.stId !== "") return Promise.resolve(true);
    if (!this.checkSchemeIsChosen()) return Promise.resolve(false);
    this.pendingCreation ??= this.createOnServer().finally(() => {
      this.pendingCreation = null;
    });
    return this.pendingCreation;
  }

  private async createOnServer(): Promise<boolean> {
    const isFirstAttempt = !this.mayExistOnServer;
    this.mayExistOnServer = true;
    const creationResult = await this.requestMgr.CreateWorkFlow({ nWfsID: this.forms.schemeId, bShowLoadMask: false });
    this.mayExistOnServer = !creationResult.bOk && [timeoutErrorId, "err.network"].includes(creationResult.stErrId);
    if (!creationResult.bOk) return this.reportFailure("err.wfe.reset", creationResult);
    // after a retry the known versions stay: an earlier attempt may have created the request, and somebody may have changed it since
    if (isFirstAttempt) this.knownRequestVersions = loadedVersionOf(this.request);
    this.panel.requestLists.invalidate();
    // the scheme can't be changed any more
    this.forms.cmbScheme.SetReadOnly(true);
    if (models().GetWorkFlowMgr().GetCurWf() === this.request) setFlag({ name: "bAddWorkFlow", value: false });
    return true;
  }

  makeSubmission({ read }: Pick<FilledForm, "read">): FormSubmission {
    const cfgFormData = read();
    cfgFormData.WriteString("", "Remarks", this.state.remarks);
    return { nWfID: this.request.stId, cfgFormData };
  }

  clearForms(): void {
    this.forms.clearForms();
  }
}
