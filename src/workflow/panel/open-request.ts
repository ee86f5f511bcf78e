/** One request that somebody reads, fills in or decides: all that belongs to it, whether it is on the screen or not. */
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
import { restoredInput } from "../forms/form-input.ts";
import type { FilledForm } from "../forms/form-panel.ts";
import type { CWorkFlow } from "../model/workflow.ts";
import type { CWorkFlowMgr, WfeSubmitValue } from "../model/workflow-mgr.ts";
import { type Known, knownOf } from "./elsewhere.ts";
import { filesOf, showFiles } from "./request-files.ts";
import { RequestForms } from "./request-forms.ts";
import { goneRequest } from "./request-lists.ts";
import type { CWorkFlowPanel } from "./workflow-panel.ts";

export type Area = "info" | "approvals" | "diz";
/** Approved, rejected, or nothing chosen yet. */
export type Result = 0 | 1 | null;
/** Says whether it has come to its end; what stopped it has been told. */
export type Action = (open: OpenRequest) => Promise<boolean>;

export class OpenRequest {
  /** Each opening has a view of its own. */
  readonly key = Symbol();
  readonly request: CWorkFlow;
  /** The server didn't have it when it was opened. */
  readonly isNew: boolean;
  /** The panel with this request in it, whatever it shows by now: for the request's view and the hooks of its type. */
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
    /** Where the cursor belongs: what is missing for the next step. */
    missing: "" as "" | "scheme" | "result" | "comments",
    /** An action is on its way: a second tap is not a second action. */
    busy: false,
  });
  fnCustEditGoBack: (() => void) | null = null;
  private isBuilt = false;
  known: Known;
  /** What stands here no longer counts. */
  isOver = false;
  /** What its action's end has yet to tell: why a file didn't arrive, or what stopped it when its user had left. */
  failure = "";
  /** While it gets its place on the server. */
  creating: Promise<boolean> | null = null;
  /** The server may have it, also when no answer has come. */
  mayBeThere = false;
  /** Which one is on its way. */
  action: Action | null = null;
  /** What is asked of its type: it may still agree to what the user no longer wants. */
  readonly questions = new LatestOnly();

  constructor(panel: CWorkFlowPanel, request: CWorkFlow) {
    this.request = request;
    this.isNew = request.stId === "";
    this.known = knownOf(request);
    this.manager = models().GetWorkFlowMgr().forRequest(request);
    this.panel = panel.showing(this);
    this.canEdit = request.nApplicant === models().GetAppMgr().GetLoginUserId() && request.SelectStateIsPreparing();
    this.state.remarks = request.stRemarks;
    this.state.comments = this.presetComments;
    this.forms = new RequestForms(this);
    this.files = filesOf(this);
  }

  /** The user has gone on to something else. */
  get isLeft(): boolean {
    const { isOpen, shown } = this.panel.opened.state;
    return !isOpen || shown !== this;
  }

  get type(): number {
    return this.request.nSchemeType || models().GetWFSMgr().GetTypeById(this.forms.scheme);
  }
  /** The scheme may be newer than the page: its name comes a little later. */
  get name(): string {
    return this.forms.scheme === 0 ? lpk("New Request") : models().GetWFSMgr().GetNameById(this.forms.scheme);
  }

  /** What its approver has stored, or the scheme's own for the step. */
  private get presetComments(): string {
    const { request } = this;
    return request.GetApproveDraftComments() || request.GetSelWorkFlowApproveDefaultsComments(request.nNextStep + 1);
  }
  get words(): string {
    return this.canEdit ? this.state.remarks : this.state.comments;
  }
  get hasInput(): boolean {
    const { canEdit, forms, request, words } = this;
    const hasWords = words !== (canEdit ? request.stRemarks : this.presetComments);
    // a file that is on its way is as new as a word
    const isSending = this.files.upload.state.sending > 0;
    return hasWords || isSending || forms.edited?.isTouched === true || restoredInput.has(request);
  }
  /** An action that is on its way takes along what was typed. */
  get hasUnsavedInput(): boolean {
    return !this.state.busy && this.hasInput;
  }

  build(): void {
    if (this.isBuilt) return;
    this.isBuilt = true;
    const { opened } = this.panel;
    const { stId } = this.request;
    // a stored decision comes back with its choice
    const isStored = opened.results.has(stId) || this.request.GetApproveDraftComments() !== "";
    this.state.result = isStored ? (opened.results.get(stId) ?? null) : opened.lastResult;
    this.forms.build();
    showFiles(this);
  }

  /** The request that is opened next begins with the same. */
  choose(result: Result): void {
    this.state.result = result;
    this.panel.opened.lastResult = result;
  }

  showInfo(): void {
    this.state.isDeciding = false;
    this.state.area = "info";
  }

  // ---- its one action ----

  async run(action: Action): Promise<boolean> {
    this.questions.cancel();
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

  /** Who has left learns at the action's end which request it was. */
  fail(operation: string, answer: Failure): false {
    // whoever was faster has changed its row
    this.panel.lists.renew();
    this.panel.lists.learnRefusal(this.request.stId, answer);
    const isGone = answer.stErrId === goneRequest;
    const isOnlyHere = isGone && this.canEdit && this.hasInput;
    this.isOver = isGone && !isOnlyHere;
    if (isOnlyHere) this.beginAnew();
    const told = isOnlyHere ? { ...answer, stErrId: "err.wfe.removed_elsewhere" } : answer;
    const reason = lpk(told.stErrId);
    if (this.isLeft && this.state.busy)
      this.failure = answer.stErrId === timeoutErrorId ? reason : `${lpk(operation)}\n${reason}`;
    else showFailure(operation, told);
    return false;
  }

  /** A file doesn't arrive. With a request that was removed, or left unsaved, it was given up, too. */
  async failFile(text: string): Promise<void> {
    if (this.state.busy) this.failure = text.replaceAll("<br/>", "\n").trim();
    else if (this.panel.opened.all.includes(this)) await showUploadError(text);
  }

  /**
   * Asks the type whether the action may go on. Exactly false ends it. Who says nothing may agree later; until then the
   * user can begin another action, which then counts.
   */
  consent(event: "OnSave" | "OnSubmit" | "OnApprove" | "OnSaveApprove"): Promise<boolean> {
    const hook = hooks.GetEventCb(this.type, event);
    if (!hook) return Promise.resolve(true);
    const isOpen = this.questions.start();
    return new Promise((goOn) => {
      const end = (mayGoOn: boolean) => {
        if (!isOpen()) return;
        this.questions.cancel();
        this.state.busy = true;
        goOn(mayGoOn);
      };
      const ask = async () => {
        if ((await hook.call(this.panel, () => end(true))) === false) end(false);
        else if (isOpen()) this.state.busy = false;
      };
      ask().catch((error) => {
        end(false);
        rethrowLater(error);
      });
    });
  }

  // ---- its place on the server ----

  /** It was removed there, and its files with it. The next save makes another one of what stands here. */
  private beginAnew(): void {
    Object.assign(this.request, { stId: "", iAttInfo: new CAttMgr() });
    for (const picker of this.forms.request.edited?.pickers ?? []) picker.bNeedSetRefBy = true;
    showFiles(this);
  }

  hasScheme(): boolean {
    this.state.missing = this.forms.scheme === 0 ? "scheme" : "";
    return this.state.missing === "";
  }

  /** A new request gets its place once, also when a file is on its way while the user saves. */
  ensureCreated(): Promise<boolean> {
    if (this.request.stId !== "") return Promise.resolve(true);
    if (!this.hasScheme()) return Promise.resolve(false);
    this.creating ??= this.create().finally(() => {
      this.creating = null;
    });
    return this.creating;
  }

  private async create(): Promise<boolean> {
    const isFirst = !this.mayBeThere;
    this.mayBeThere = true;
    const answer = await this.manager.CreateWorkFlow({ nWfsID: this.forms.scheme });
    this.mayBeThere = !answer.bOk && [timeoutErrorId, "err.network"].includes(answer.stErrId);
    if (!answer.bOk) return this.fail("err.wfe.reset", answer);
    // one that was made by an earlier try may have been changed since
    if (isFirst) this.known = knownOf(this.request);
    this.panel.lists.renew();
    // a request keeps the scheme under which it was created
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
