/** A request that the user has opened: its forms, texts, files and running action, whether it is on the screen or not. */
import { reactive } from "vue";
import { showFailure } from "../../app/boxes.ts";
import { SetAddFlag } from "../../app/context.ts";
import { hooks } from "../../app/hook-registry.ts";
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { timeoutErrorId } from "../../app/reply.ts";
import type { AttPanel } from "../../attachments/attachment-panel.ts";
import { CAttMgr } from "../../attachments/attachments.ts";
import { showUploadError } from "../../attachments/file-upload.ts";
import { LatestOnly } from "../../core/latest-only.ts";
import { rethrowLater } from "../../core/rethrow.ts";
import type { Failure } from "../../model/service.ts";
import { inputToRestore } from "../forms/form-input.ts";
import type { FilledForm } from "../forms/form-panel.ts";
import type { CWorkFlow } from "../model/workflow.ts";
import type { CWorkFlowMgr, WfeSubmitValue } from "../model/workflow-mgr.ts";
import { type Baseline, baselineOf } from "./conflicts.ts";
import { createFilesPanel, showFiles } from "./request-files.ts";
import { RequestForms } from "./request-forms.ts";
import { deletedRequestError } from "./request-lists.ts";
import type { CWorkFlowPanel } from "./workflow-panel.ts";

export type Area = "info" | "approvals" | "diz";
/** 0: approved. 1: rejected. null: the user hasn't chosen yet. */
export type Result = 0 | 1 | null;
/** Returns true if it succeeded; otherwise the user has been told the reason. */
export type Action = (open: OpenRequest) => Promise<boolean>;

export class OpenRequest {
  /** Vue key: opening the same request again makes a new view. */
  readonly key = Symbol();
  readonly request: CWorkFlow;
  /** The server didn't have the request when it was opened. */
  readonly isNew: boolean;
  /** A copy of the panel, whose `shown` is always this request. */
  readonly panel: CWorkFlowPanel;
  readonly manager: CWorkFlowMgr;
  readonly canEdit: boolean;
  readonly forms: RequestForms;
  readonly files: AttPanel;
  readonly state = reactive({
    area: "info" as Area,
    isDeciding: false,
    remarks: "",
    comments: "",
    result: null as Result,
    /** The input that is missing for the action that the user has just tried; it takes the focus. */
    missing: "" as "" | "scheme" | "result" | "comments",
    /** An action is running, so further taps are ignored. */
    busy: false,
  });
  fnCustEditGoBack: (() => void) | null = null;
  private isBuilt = false;
  baseline: Baseline;
  /** The request was submitted, removed or replaced by the server's version: this copy must not be used any more. */
  isObsolete = false;
  /** An error to show when the action ends: an upload has failed, or the action has failed in the background. */
  failure = "";
  /** The call in flight that creates this request on the server. */
  creating: Promise<boolean> | null = null;
  /** The call that creates this request got no response, so the request may exist on the server. */
  mayExistOnServer = false;
  /** The running action. */
  action: Action | null = null;
  /** The type's hook that is running. If the user starts another action meanwhile, the hook's result is ignored. */
  readonly pendingHook = new LatestOnly();

  constructor(panel: CWorkFlowPanel, request: CWorkFlow) {
    this.request = request;
    this.isNew = request.stId === "";
    this.baseline = baselineOf(request);
    this.manager = models().GetWorkFlowMgr().forRequest(request);
    this.panel = panel.withRequest(this);
    this.canEdit = request.nApplicant === models().GetAppMgr().GetLoginUserId() && request.SelectStateIsPreparing();
    this.state.remarks = request.stRemarks;
    this.state.comments = this.presetComments;
    this.forms = new RequestForms(this);
    this.files = createFilesPanel(this);
  }

  /** True if the request isn't on the screen, because the user has opened something else. */
  get isInBackground(): boolean {
    const { isOpen, shown } = this.panel.opened.state;
    return !isOpen || shown !== this;
  }

  get type(): number {
    return this.request.nSchemeType || models().GetWFSMgr().GetTypeById(this.forms.scheme);
  }
  /** The name of the scheme. If the scheme is newer than the page, the name is empty until it has loaded. */
  get name(): string {
    return this.forms.scheme === 0 ? lpk("New Request") : models().GetWFSMgr().GetNameById(this.forms.scheme);
  }

  /** The comments that the approver has saved, or the scheme's default for the step. */
  private get presetComments(): string {
    const { request } = this;
    return request.GetApproveDraftComments() || request.GetSelWorkFlowApproveDefaultsComments(request.nNextStep + 1);
  }
  get remarksOrComments(): string {
    return this.canEdit ? this.state.remarks : this.state.comments;
  }
  get hasInput(): boolean {
    const { canEdit, forms, request, remarksOrComments } = this;
    const hasText = remarksOrComments !== (canEdit ? request.stRemarks : this.presetComments);
    const isUploading = this.files.upload.state.sending > 0;
    return hasText || isUploading || forms.editedForm?.isTouched === true || inputToRestore.has(request);
  }
  /** False while an action runs, because that saves the input. */
  get hasUnsavedInput(): boolean {
    return !this.state.busy && this.hasInput;
  }

  build(): void {
    if (this.isBuilt) return;
    this.isBuilt = true;
    const { opened } = this.panel;
    const { stId } = this.request;
    // the server keeps only the comments of a saved decision; the choice is kept here
    const isSaved = opened.savedResults.has(stId) || this.request.GetApproveDraftComments() !== "";
    this.state.result = isSaved ? (opened.savedResults.get(stId) ?? null) : opened.lastResult;
    this.forms.build();
    showFiles(this);
  }

  /** Sets the approver's choice, and preselects it for the next request. */
  choose(result: Result): void {
    this.state.result = result;
    this.panel.opened.lastResult = result;
  }

  showInfo(): void {
    this.state.isDeciding = false;
    this.state.area = "info";
  }

  // ---- actions ----

  async run(action: Action): Promise<boolean> {
    this.pendingHook.cancel();
    this.failure = "";
    this.state.busy = true;
    this.action = action;
    try {
      return await action(this);
    } finally {
      this.action = null;
      this.state.busy = false;
    }
  }

  /** Shows the error, or keeps it until the action ends if the request isn't on the screen. */
  fail(operation: string, result: Failure): false {
    // the request was probably changed by somebody else, so its row is outdated
    this.panel.lists.invalidate();
    this.panel.lists.removeDeletedRow(this.request.stId, result);
    const isDeleted = result.stErrId === deletedRequestError;
    const canBeCreatedAgain = isDeleted && this.canEdit && this.hasInput;
    this.isObsolete = isDeleted && !canBeCreatedAgain;
    if (canBeCreatedAgain) this.makeNewAgain();
    const failure = canBeCreatedAgain ? { ...result, stErrId: "err.wfe.removed_elsewhere" } : result;
    const reason = lpk(failure.stErrId);
    if (this.isInBackground && this.state.busy)
      this.failure = result.stErrId === timeoutErrorId ? reason : `${lpk(operation)}\n${reason}`;
    else showFailure(operation, failure);
    return false;
  }

  /** Shows the error of a failed upload, unless the request was closed without saving, or removed. */
  async failFile(text: string): Promise<void> {
    if (this.state.busy) this.failure = text.replaceAll("<br/>", "\n").trim();
    else if (this.panel.opened.all.includes(this)) await showUploadError(text);
  }

  /**
   * Runs the type's hook, which may stop the action by returning exactly false. It lets the action continue by calling its
   * argument, perhaps later; until then the user can start another action, which cancels this one.
   */
  askTypeHook(event: "OnSave" | "OnSubmit" | "OnApprove" | "OnSaveApprove"): Promise<boolean> {
    const hook = hooks.GetEventCb(this.type, event);
    if (!hook) return Promise.resolve(true);
    const isLatest = this.pendingHook.start();
    return new Promise((resolve) => {
      const end = (isAllowed: boolean) => {
        if (!isLatest()) return;
        this.pendingHook.cancel();
        this.state.busy = true;
        resolve(isAllowed);
      };
      const ask = async () => {
        if ((await hook.call(this.panel, () => end(true))) === false) end(false);
        else if (isLatest()) this.state.busy = false;
      };
      ask().catch((error) => {
        end(false);
        rethrowLater(error);
      });
    });
  }

  // ---- creating the request on the server ----

  /** The request and its files were deleted on the server: the next save creates a new one from the input. */
  private makeNewAgain(): void {
    Object.assign(this.request, { stId: "", iAttInfo: new CAttMgr() });
    for (const picker of this.forms.request.editedForm?.requestPickers ?? []) picker.bNeedSetRefBy = true;
    showFiles(this);
  }

  hasScheme(): boolean {
    this.state.missing = this.forms.scheme === 0 ? "scheme" : "";
    return this.state.missing === "";
  }

  /** Creates a new request once, also if an upload and a save need it at the same time. */
  ensureCreated(): Promise<boolean> {
    if (this.request.stId !== "") return Promise.resolve(true);
    if (!this.hasScheme()) return Promise.resolve(false);
    this.creating ??= this.create().finally(() => {
      this.creating = null;
    });
    return this.creating;
  }

  private async create(): Promise<boolean> {
    const isFirst = !this.mayExistOnServer;
    this.mayExistOnServer = true;
    const result = await this.manager.CreateWorkFlow({ nWfsID: this.forms.scheme });
    this.mayExistOnServer = !result.bOk && [timeoutErrorId, "err.network"].includes(result.stErrId);
    if (!result.bOk) return this.fail("err.wfe.reset", result);
    // after a retry the baseline stays: an earlier attempt may have created the request, and somebody may have changed it since
    if (isFirst) this.baseline = baselineOf(this.request);
    this.panel.lists.invalidate();
    // the scheme can't be changed any more
    this.forms.cmbScheme.SetReadOnly(true);
    if (models().GetWorkFlowMgr().GetCurWf() === this.request) SetAddFlag({ name: "bAddWorkFlow", value: false });
    return true;
  }

  submitValue({ read }: Pick<FilledForm, "read">): WfeSubmitValue {
    const cfgFormData = read();
    cfgFormData.WriteString("", "Remarks", this.state.remarks);
    return { nWfID: this.request.stId, cfgFormData };
  }

  close(): void {
    this.forms.clear();
  }
}
