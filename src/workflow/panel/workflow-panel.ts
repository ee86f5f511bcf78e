/** "Request and Approval": the user's own requests, those that wait for them, and one request in full. */
import { reactive } from "vue";
import { GetXhrQueryString, serverUrl } from "../../app/address.ts";
import { confirmed, ShowError, showFailure } from "../../app/boxes.ts";
import { SetAddFlag } from "../../app/context.ts";
import { hooks } from "../../app/hook-registry.ts";
import { lpk, lpkTip } from "../../app/lpk.ts";
import { mainPage } from "../../app/main-page.ts";
import { models } from "../../app/models.ts";
import { CancelNotification, NotificationType } from "../../app/notifications.ts";
import { screens } from "../../app/screens.ts";
import type { CConfig } from "../../core/config.ts";
import { AttPanel } from "../../discussion/attachments.ts";
import { CDiscussEditor } from "../../discussion/discuss-editor.ts";
import type { MultiContentSelectField } from "../../ui/multi-content-select.ts";
import type { LoadOptions as PageOptions } from "../../ui/page-list.ts";
import { pageNav } from "../../ui/page-nav.ts";
import { type CardPanel, panelComponent, viewport } from "../../ui/viewport.ts";
import type { CWorkflowCtl } from "../controllers.ts";
import { registerDefaultForm } from "../default-form.ts";
import type { GenerateArgs, LiveForm } from "../forms/engine.ts";
import type { Field, Rows } from "../forms/field.ts";
import { WftFormPanel } from "../forms/form-panel.ts";
import { citeRequests } from "../forms/request-picker.ts";
import { type ApprovalStepRow, CWorkFlow } from "../model/workflow.ts";
import type { WfeSubmitValue } from "../model/workflow-mgr.ts";
import { ctlWidgetCreator } from "../widget-creator.ts";
import { OneAction } from "./one-action.ts";
import { peopleOf, stepsOf } from "./request-facts.ts";
import { type ListName, RequestLists, type RequestRow } from "./request-lists.ts";
import WorkflowPanel from "./WorkflowPanel.vue";

export type Card = "main" | "edit" | "approve";
export type Area = "info" | "approvals" | "diz";

interface EditOptions {
  bIsNeedSetActive?: boolean;
  fnCustEditGoBack?: () => void;
  fnCb?: () => void;
}

type Queue = { GoNext(): void } | null;
type LoadOptions = PageOptions & { fnInvokeCb?: () => void };

const loginUser = (): number => models().GetAppMgr().GetLoginUserId();
const custOf = (request: CWorkFlow): CConfig => request.cfgScheme.ObtainSubkeyIfExist("CUST");

async function masked(wait: Promise<void>): Promise<void> {
  screens.loadMask.Show();
  await wait;
  screens.loadMask.Hide();
}

export class CWorkFlowPanel implements CardPanel {
  readonly name = "WorkFlowMain";
  readonly component = panelComponent(WorkflowPanel);
  readonly lists = new RequestLists();
  readonly state = reactive({
    card: "main" as Card,
    area: "info" as Area,
    remarks: "",
    canEdit: false,
    showsAttachments: true,
    result: null as 0 | 1 | null,
    comments: "",
    /** Where the cursor belongs: what is missing for the next step. */
    missing: "" as "" | "scheme" | "comments",
    /** An action is on its way: a second tap is not a second action. */
    busy: false,
    steps: [] as ApprovalStepRow[],
    /** Grows with every opened request, so that the views show it anew. */
    opened: 0,
  });

  readonly mdlWorkFlow = models().GetWorkFlowMgr();
  readonly m_mdlWorkFlow = this.mdlWorkFlow;
  readonly mdlWfsMgr = models().GetWFSMgr();
  readonly mdlUserMgr = models().GetUserMgr();
  readonly mdlAppMgr = models().GetAppMgr();
  readonly mdlTodoMgr = models().GetTodoMgr();

  iCurWf = new CWorkFlow();
  readonly pnlRequestInfoForm = new WftFormPanel<LiveForm>();
  readonly pnlApproveInfoForm = new WftFormPanel<LiveForm>(
    this.pnlRequestInfoForm as unknown as WftFormPanel,
  ) as WftFormPanel<LiveForm>;
  readonly cmbScheme: MultiContentSelectField;
  readonly attachments: AttPanel;
  readonly thread: CDiscussEditor;
  private readonly ctlWorkFlow: CWorkflowCtl;
  private fnCustEditGoBack: (() => void) | null = null;
  private hasSchemes = false;
  private hasThread = false;
  private readonly action = new OneAction(this.state);
  /** Each request that somebody asks to see has a number: the last one counts. */
  private wanted = 0;
  private creating: Promise<boolean> | null = null;
  /** The form of the scheme that was just chosen is on its way. */
  private choosing: Promise<void> = Promise.resolve();
  /** Grows whenever the forms of a request leave. */
  private view = 0;

  constructor(ctlWorkFlow: CWorkflowCtl) {
    this.ctlWorkFlow = ctlWorkFlow;
    registerDefaultForm();
    this.cmbScheme = ctlWidgetCreator.GetSchemeEditor({
      label: lpk("Scheme:"),
      placeHolder: lpk("Search Workflow Schemes"),
      required: true,
      fnEveryListTapCb: () => void this.OnSchemeChange(),
    });
    this.attachments = new AttPanel({
      fnBeforeChangeCb: async (upload, queue) => {
        const request = this.iCurWf;
        if (!(await this.ensureCreated())) return;
        upload.SetUrl(`/KVB/GEN/WFE/ATT/AddTo?wf_id=${request.stId}`);
        queue.GoNext();
      },
      fnSendFileSuccess: ({ result, stUrl }) => {
        if (!stUrl.includes(`wf_id=${this.iCurWf.stId}&`)) return; // another request is open by now
        this.mdlWorkFlow.SetAddAttInfo(result.result);
        this.showAttachments(true);
      },
      fnRemoveCb: (id, removed) => void this.removeAttachment(id, removed),
    });
    this.thread = new CDiscussEditor({ owner: this, fnGetDefaultAutoCmpData: () => peopleOf(this.iCurWf) });
  }

  // ---- moving between the views ----

  showLists(): void {
    this.ClearEdit();
    this.state.card = "main";
  }
  ActiveMain(prepage?: string): void {
    this.showLists();
    pageNav().PushState({ title: "WorkFlowMain", query: "WorkFlowMain", prepage });
  }
  ActiveMyRequest = (): void => this.lists.show("requests");
  ActiveMyApproval = (): void => this.lists.show("approvals");
  ActiveEdit(): void {
    this.state.card = "edit";
    this.state.area = "info";
  }
  ActiveEditWfeReqInfo = (): void => this.showArea("info");
  ActiveWfeApprovalInfo = (): void => this.showArea("approvals");
  ActiveApprove(): void {
    this.state.card = "approve";
    // a step of its own: without it the last step back would leave the page
    pageNav().PushState({ title: "ApproveWorkFlow", query: "ApproveWorkFlow" });
  }

  private showArea(area: Area): void {
    this.state.area = area;
  }

  GoBack(): void {
    if (this.state.card === "approve") {
      this.ActiveEdit();
    } else if (this.state.card === "main") {
      mainPage()?.ActiveMain({ stPrePage: "WorkFlowMain" });
    } else if (this.fnCustEditGoBack) {
      const goBack = this.fnCustEditGoBack;
      this.fnCustEditGoBack = null;
      goBack();
    } else {
      this.showLists();
    }
  }

  /** A field by its name: the edited form's own comes before those that are only shown. */
  findField(name: string): Field | Rows | undefined {
    const forms = [...this.pnlApproveInfoForm.forms, ...this.pnlRequestInfoForm.forms];
    const edited = forms.filter((form) => form.editable);
    return [...edited, ...forms].map((form) => form.find(name)).find(Boolean);
  }

  // ---- the lists, as modules of others know them ----

  get bReqAdv(): boolean {
    return this.lists.state.inForce.requests;
  }
  get bApprovalAdv(): boolean {
    return this.lists.state.inForce.approvals;
  }
  ShowReqSearch = (isShown: boolean): void => this.lists.showQuery("requests", isShown);
  ShowApprovalSearch = (isShown: boolean): void => this.lists.showQuery("approvals", isShown);
  CancelMyReqSearch = (): Promise<void> => this.lists.dropQuery("requests");
  CancelMyApprovalSearch = (): Promise<void> => this.lists.dropQuery("approvals");
  LoadMyRequest = (queue: Queue, o?: LoadOptions): Promise<void> => this.loadList("requests", queue, o);
  LoadMyApprove = (queue: Queue, o?: LoadOptions): Promise<void> => this.loadList("approvals", queue, o);
  GetNextOperRender = (row: RequestRow): string => this.lists.GetNextOperRender(row);

  private async loadList(name: ListName, queue: Queue, o?: LoadOptions): Promise<void> {
    if (!(await this.lists[name].load(o))) return;
    queue?.GoNext();
    o?.fnInvokeCb?.();
  }

  OnReloadWorkFlow(): Promise<void> {
    return this.lists.reload();
  }
  UpdateWorkFlow(): void {
    void this.lists.reload({ bShowLoadMask: false });
    CancelNotification(NotificationType.WORKFLOW);
  }

  // ---- opening a request ----

  ClearEdit(): void {
    this.view += 1;
    this.action.drop();
    this.wanted += 1;
    this.pnlRequestInfoForm.clear();
    this.pnlApproveInfoForm.clear();
    this.pnlRequestInfoForm.SetWftModelEntity(null);
  }

  /** The type must be known, and have a form for the phone; an extension has its own on the desktop. */
  private async isShowable(type: number, isExtension = false): Promise<boolean> {
    const title = lpk("Error");
    if (!hooks.IsWftExist(type)) await masked(this.ctlWorkFlow.typesLoaded);
    if (!hooks.IsWftExist(type)) ShowError(title, lpk("err.wft.invalid"));
    else if (isExtension || !hooks.IsSupportWft(type))
      ShowError(title, lpk("Please login the desktop version to continue"));
    else return true;
    return false;
  }

  async OnEditWfe(id?: string, o: EditOptions = {}): Promise<void> {
    if (!id) {
      this.openNew();
      return;
    }
    this.wanted += 1;
    const own = this.wanted;
    // loaded and checked first: what the user sees changes only when there is something to show
    const answer = await this.mdlWorkFlow.LoadForView(id);
    if (own !== this.wanted) return;
    if (!answer.bOk) {
      showFailure("err.wfe.load", answer);
      return;
    }
    if (!(await this.isShowable(answer.value.nSchemeType)) || own !== this.wanted) return;
    this.mdlWorkFlow.SetCurWf(answer.value);
    this.showRequest(answer.value, o);
  }

  private startView(request: CWorkFlow, isNew: boolean, o: EditOptions): void {
    this.ClearEdit();
    this.iCurWf = request;
    this.creating = null;
    SetAddFlag({ name: "bAddWorkFlow", value: isNew });
    this.hasThread = false;
    this.fnCustEditGoBack = o.fnCustEditGoBack ?? null;
    Object.assign(this.state, {
      remarks: request.stRemarks,
      comments: "",
      missing: "",
      steps: [],
      busy: false,
      canEdit: isNew,
    });
    this.state.opened += 1;
    this.ActiveEdit();
    pageNav().PushState({ title: "EditWorkFlow", query: "EditWorkFlow", prepage: "WorkFlowMain" });
  }

  private openNew(): void {
    this.startView(this.mdlWorkFlow.GetCurWf(true), true, {});
    this.cmbScheme.ClearValue();
    this.cmbScheme.SetReadOnly(false);
    this.attachments.LoadAttData([]);
    this.attachments.ShowAddBtn(true);
    this.state.showsAttachments = true;
  }

  private showRequest(request: CWorkFlow, o: EditOptions): void {
    this.startView(request, false, o);
    this.state.canEdit = request.nApplicant === loginUser() && request.SelectStateIsPreparing();
    this.fixScheme();
    this.showAttachments(this.state.canEdit);
    this.StartJudgeAuth();
    this.state.steps = stepsOf(request);
    if (o.bIsNeedSetActive) viewport.show(this);
    o.fnCb?.();
  }

  /** A request keeps the scheme under which it was created. */
  private fixScheme(): void {
    this.cmbScheme.SetValue({ value: this.iCurWf.nScheme });
    this.cmbScheme.SetReadOnly(true);
  }

  private showAttachments(canEdit: boolean): void {
    const rows = this.iCurWf.GetAttInfo();
    this.attachments.LoadAttData(rows);
    this.attachments.ShowAddBtn(canEdit);
    this.attachments.ShowRemoveBtn(canEdit);
    this.state.showsAttachments = canEdit || rows.length > 0;
  }

  // ---- forms ----

  StartJudgeAuth(): void {
    const request = this.iCurWf;
    const { nSchemeType, nApplicant, nNextApprover, nNextTruestee } = request;
    this._GenerateWFTRequestForm(nSchemeType, request.GetRequestFormInfo(), {
      nWft: nSchemeType,
      nGenerateStatus: 0,
      bEditable: this.state.canEdit,
      cfgCust: custOf(request),
    });
    const isOnlyApplicant = nApplicant === loginUser() && ![nNextApprover, nNextTruestee].includes(loginUser());
    const maySee = isOnlyApplicant
      ? !request.SelectStateIsPreparing()
      : request.SelectStateCanManage() || request.SelectStateCanRead();
    if (maySee) this._GenerateWFTApproveForm();
  }

  _GenerateWFTRequestForm(type: number, form: CConfig, args: GenerateArgs): void {
    this.pnlRequestInfoForm.clear();
    this.pnlApproveInfoForm.clear();
    this.pnlRequestInfoForm.SetWftModelEntity(null);
    hooks.GetFormFieldByWfsType(this, type, form, args, this.pnlRequestInfoForm);
  }

  _GenerateWFTApproveForm(): void {
    const request = this.iCurWf;
    const build = (form: ApprovalStepRow[], bEditable: boolean) =>
      hooks.GetFormFieldByWfsType(
        this,
        request.nSchemeType,
        form,
        { nGenerateStatus: 1, bEditable, cfgCust: custOf(request) },
        this.pnlApproveInfoForm,
      );
    this.pnlApproveInfoForm.clear();
    build(request.GetSelWorkFlowFinishApproveForm(), false);
    const isOpen = !request.SelectStateIsApproved() && !request.SelectStateIsRejected();
    if (isOpen && [request.nNextApprover, request.nNextTruestee].includes(loginUser())) {
      build(request.GetSelWorkFlowApproveWfsTypeCol(), true);
    }
    const { nNextStep } = request.iApr;
    this.state.comments =
      request.GetApproveDraftComments() || request.GetSelWorkFlowApproveDefaultsComments(nNextStep + 1);
  }

  async loadSchemes(): Promise<void> {
    if (this.hasSchemes || this.cmbScheme.state.readOnly) return;
    const answer = await this.mdlWfsMgr.RetriveListForApplicant();
    if (!answer.bOk) {
      showFailure("err.wfe.load", answer);
      return;
    }
    this.hasSchemes = true;
    this.cmbScheme.SetListData(this.mdlWfsMgr.GetMobileSelectFieldSchemeInfo(false, hooks.GetCanNotCreateWft()), true);
  }

  OnSchemeChange(): Promise<void> {
    this.choosing = this.buildForScheme();
    return this.choosing;
  }

  private async buildForScheme(): Promise<void> {
    const id = Number(this.cmbScheme.GetValue());
    if (!id) return;
    const { view } = this;
    const isLate = () => view !== this.view || Number(this.cmbScheme.GetValue()) !== id;
    // the form that was there belongs to another scheme
    this.pnlRequestInfoForm.clear();
    const answer = await this.mdlWfsMgr.GetWfsById(id);
    if (isLate()) return;
    if (!answer.bOk) {
      this.cmbScheme.ClearValue();
      showFailure("err.wfs.load", answer);
      return;
    }
    const { nType, bExtension, cfgCust } = answer.value;
    const isShowable = await this.isShowable(nType, bExtension);
    if (isLate()) return;
    if (!isShowable) {
      this.cmbScheme.ClearValue();
      return;
    }
    const args = { nWft: nType, nGenerateStatus: 0, bEditable: true, cfgCust };
    this._GenerateWFTRequestForm(nType, answer.value.GetColFields(), args);
  }

  // ---- actions ----

  private act(run: Parameters<OneAction["run"]>[0]): Promise<void> {
    // a request that was still loading no longer takes the place of this one
    if (!this.state.busy) this.wanted += 1;
    return this.action.run(run);
  }

  private consent(type: number, event: string): Promise<void> {
    return this.action.consent(hooks.GetEventCb(type, event), this);
  }

  private get type(): number {
    return this.iCurWf.nSchemeType || this.mdlWfsMgr.GetTypeById(Number(this.cmbScheme.GetValue()));
  }

  private hasScheme(): boolean {
    this.state.missing = this.cmbScheme.GetValue() === "" ? "scheme" : "";
    return this.state.missing === "";
  }

  /** A new request gets its place on the server, once, and carries its scheme from then on. */
  private ensureCreated(): Promise<boolean> {
    if (this.iCurWf.stId !== "") return Promise.resolve(true);
    if (!this.hasScheme()) return Promise.resolve(false);
    // a file may be on its way to the server when the user saves
    const request = this.iCurWf;
    this.creating ??= this.create().finally(() => {
      if (request === this.iCurWf) this.creating = null;
    });
    return this.creating;
  }

  private async create(): Promise<boolean> {
    const request = this.iCurWf;
    const created = await this.mdlWorkFlow.CreateWorkFlow({ nWfsID: Number(this.cmbScheme.GetValue()) });
    // somebody has gone on to another request
    if (request !== this.iCurWf) return false;
    if (!created.bOk) {
      showFailure("err.wfe.reset", created);
      return false;
    }
    SetAddFlag({ name: "bAddWorkFlow", value: false });
    this.cmbScheme.SetReadOnly(true);
    return true;
  }

  GetSubmitValue(): WfeSubmitValue {
    const cfgFormData = this.pnlRequestInfoForm.DoGetFormValueCb();
    cfgFormData.WriteString("", "Remarks", this.state.remarks);
    return { nWfID: this.mdlWorkFlow.GetCurWf().stId, cfgFormData };
  }
  GetCurApproveFormInfo = (): CConfig => this.pnlApproveInfoForm.DoGetFormValueCb();

  /** Waits until all is built and computed; a form that failed is not sent: it would replace a stored one. */
  private async isComplete(panel: WftFormPanel<LiveForm>, isCurrent: () => boolean): Promise<boolean> {
    await this.choosing;
    await this.whenBuilt(panel);
    return isCurrent() && panel.isReady && (await panel.settled()) && isCurrent();
  }

  private async canSend(isCurrent: () => boolean): Promise<boolean> {
    const panel = this.pnlRequestInfoForm;
    return this.hasScheme() && (await this.isComplete(panel, isCurrent)) && panel.forms.length > 0;
  }

  /** The form as it stands now: who leaves while the request is created takes it away. */
  private takeDraft() {
    const { cfgFormData } = this.GetSubmitValue();
    return { cfgFormData, pickers: this.pnlRequestInfoForm.forms.at(-1)?.pickers ?? [] };
  }

  private async keepDraft(nWfID: string, cfgFormData: CConfig): Promise<boolean> {
    const answer = await this.mdlWorkFlow.SaveFormDraft({ nWfID, cfgFormData });
    if (!answer.bOk) showFailure("err.wfe.save", answer);
    return answer.bOk;
  }

  SaveRequest(): Promise<void> {
    return this.act(async (isCurrent) => {
      if (!(await this.canSend(isCurrent))) return;
      const { cfgFormData, pickers } = this.takeDraft();
      if (!(await this.ensureCreated())) return;
      const { stId } = this.iCurWf;
      if (!(await this.keepDraft(stId, cfgFormData))) return;
      // the type's hook works on a form that is still open
      if (isCurrent()) await this.consent(this.type, "OnSave");
      else await citeRequests(pickers, stId);
      if (isCurrent()) this.finish("EditWorkFlow");
      else void this.OnReloadWorkFlow();
    });
  }

  private leave(prepage?: string): void {
    this.state.busy = false;
    this.ActiveMain(prepage);
  }

  private finish(prepage?: string): void {
    this.leave(prepage);
    void this.OnReloadWorkFlow();
  }

  OnSubmitBtn(): Promise<void> {
    return this.act(async (isCurrent) => {
      if (!(await this.canSend(isCurrent)) || !this.pnlRequestInfoForm.check()) return;
      const request = this.iCurWf;
      const { cfgFormData, pickers } = this.takeDraft();
      await this.attachments.upload.settled();
      if (request !== this.iCurWf || !(await this.ensureCreated())) return;
      if (!isCurrent()) {
        if (await this.keepDraft(request.stId, cfgFormData)) await citeRequests(pickers, request.stId);
        void this.OnReloadWorkFlow();
        return;
      }
      const type = this.type;
      if (hooks.GetEventCb(type, "BeforeSubmit")?.call(this, this.GetSubmitValue()) === false) return;
      await this.consent(type, "OnSubmit");
      if (!isCurrent()) return;
      const value = this.GetSubmitValue();
      const answer = await this.mdlWorkFlow.SubmitWorkFlow(value);
      if (!answer.bOk) {
        showFailure("err.wfe.reset", answer);
        return;
      }
      hooks.GetEventCb(type, "OnAfterSubmit")?.call(this);
      void this.ctlWorkFlow.ExeOnFinishedCallBack(value.nWfID, type);
      if (isCurrent()) this.finish("EditWorkFlow");
      else void this.OnReloadWorkFlow();
    });
  }

  OnApproveWfe(): Promise<void> {
    return this.act(async (isCurrent) => {
      const { result, comments } = this.state;
      if (result === null) return;
      this.state.missing = result === 1 && comments === "" ? "comments" : "";
      if (this.state.missing || !(await this.isComplete(this.pnlApproveInfoForm, isCurrent))) return;
      if (!this.pnlApproveInfoForm.check()) {
        this.ActiveEdit();
        return;
      }
      const { stId, nSchemeType, iApr } = this.iCurWf;
      await this.consent(nSchemeType, "OnApprove");
      if (!isCurrent()) return;
      const bIsApprove = result === 0;
      const cfgFormData = this.GetCurApproveFormInfo();
      if (hooks.GetEventCb(nSchemeType, "OnBeforeApprove")?.call(this, { cfgFormData, bIsApprove }) === false) return;
      const record = { nId: stId, nResult: result, nStep: iApr.nNextStep, stComments: comments, cfgFormData };
      const answer = await this.mdlWorkFlow.Approve(record);
      if (!answer.bOk) {
        showFailure("err.wfe.reset", answer);
        return;
      }
      hooks.GetEventCb(nSchemeType, "OnAfterApproved")?.call(this, { bIsApprove });
      void this.ctlWorkFlow.ExeOnFinishedCallBack(stId, nSchemeType);
      this.lists.approvals.remove(stId);
      if (isCurrent()) this.leave();
      this.UpdateWorkFlow();
    });
  }

  OnSaveWfeApproveInfo(): Promise<void> {
    return this.act(async (isCurrent) => {
      if (!(await this.isComplete(this.pnlApproveInfoForm, isCurrent))) return;
      const { stId, nSchemeType, iApr } = this.iCurWf;
      const cfgFormData = this.GetCurApproveFormInfo();
      const record = { nId: stId, nStep: iApr.nNextStep, stComments: this.state.comments, cfgFormData };
      await this.consent(nSchemeType, "OnSaveApprove");
      if (!isCurrent()) return;
      const answer = await this.mdlWorkFlow.SaveApproveDraft(record);
      if (!answer.bOk) {
        showFailure("err.wfe.save", answer);
        return;
      }
      if ((await this.lists.approvals.load()) && isCurrent()) this.leave();
    });
  }

  RemoveWfe(): Promise<void> {
    return this.act(async (isCurrent) => {
      const { stId } = this.iCurWf;
      const key = "msg.wfe.remove_confirm";
      if (stId === "" || !(await confirmed(lpk(key), lpkTip(key)))) return;
      const answer = await this.mdlWorkFlow.RemoveWorkFlow(stId);
      if (!answer.bOk) showFailure("err.wfe.reset", answer);
      else if (isCurrent()) this.finish();
    });
  }

  OnCreateFromModel(): Promise<void> {
    return this.act(async (isCurrent) => {
      const { stId, nScheme, nSchemeType, cfgForm } = this.iCurWf;
      const from = { nSchemeType, nModelWfeId: stId, cfgModelForm: cfgForm.Export() };
      const answer = await this.mdlWorkFlow.CreateWorkFlow({ nWfsID: nScheme, nFromTmpl: stId });
      if (!answer.bOk) {
        showFailure("err.wfe.reset", answer);
        return;
      }
      void this.OnReloadWorkFlow();
      if (!isCurrent()) return;
      // the answer holds the new request in full: nothing more can fail before it is shown
      this.showRequest(this.mdlWorkFlow.GetCurWf(), {});
      await this.whenBuilt(this.pnlRequestInfoForm);
      hooks.DoEditWfeFromModelCallback(this, nSchemeType, from);
    });
  }

  /** Forms may load data before their fields stand. */
  private async whenBuilt({ forms }: WftFormPanel<LiveForm>): Promise<void> {
    const isLoading = () => forms.some((form) => form.state === "loading");
    while (isLoading()) await new Promise((resolve) => setTimeout(resolve, 20));
  }

  private async removeAttachment(nAttID: string, removed: () => void): Promise<void> {
    const answer = await this.mdlWorkFlow.DelWorkFlowAtt({ nWfID: this.iCurWf.stId, nAttID });
    if (!answer.bOk) {
      showFailure("err.wfe.reset", answer);
      return;
    }
    this.mdlWorkFlow.RemoveTblAtt(nAttID);
    removed();
  }

  // ---- discussion ----

  ActiveDiz(): void {
    this.showArea("diz");
    if (this.hasThread) return;
    this.hasThread = true;
    const { stId, iDiz } = this.iCurWf;
    const writeKey = (tree: CConfig) => tree.WriteQWord("", "WfID", stId);
    const base = "/KVB/GEN/WFE/DIZ";
    this.thread.LoadData({
      stUrl: `${base}/PostMsg`,
      stAddAttUrl: `${serverUrl(`${base}/AddPendAtt`)}${GetXhrQueryString()}&wf_id=${stId}`,
      stDelAttUrl: `${base}/RemovePendAtt`,
      fnBeforePost: writeKey,
      fnBeforeDelAtt: writeKey,
      iDiz,
    });
  }
}
