/** The forms of the request that is shown, and the choice of the scheme under which a new one is filed. */
import { reactive } from "vue";
import { ShowError, showFailure } from "../../app/boxes.ts";
import { hooks } from "../../app/hook-registry.ts";
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { screens } from "../../app/screens.ts";
import type { CConfig } from "../../core/config.ts";
import type { MultiContentSelectField } from "../../ui/multi-content-select.ts";
import type { CWorkflowCtl } from "../controllers.ts";
import { registerDefaultForm } from "../default-form.ts";
import type { Field, Rows } from "../forms/field.ts";
import { WftFormPanel } from "../forms/form-panel.ts";
import type { LiveForm } from "../forms/live-form.ts";
import type { GenerateArgs } from "../forms/register-workflow.ts";
import { type ApprovalStepRow, CWorkFlow } from "../model/workflow.ts";
import { ctlWidgetCreator } from "../widget-creator.ts";
import { ListsPanel } from "./lists-panel.ts";
import type { RequestLists } from "./request-lists.ts";

export type Card = "main" | "edit" | "approve";
export type Area = "info" | "approvals" | "diz";

export const loginUser = (): number => models().GetAppMgr().GetLoginUserId();
/** The user decides on it, alone or for somebody else. */
const waitsForUser = ({ nNextApprover, nNextTruestee }: CWorkFlow): boolean =>
  [nNextApprover, nNextTruestee].includes(loginUser());
const custOf = (request: CWorkFlow): CConfig => request.cfgScheme.ObtainSubkeyIfExist("CUST");

async function masked(wait: Promise<void>): Promise<void> {
  screens.loadMask.Show();
  await wait;
  screens.loadMask.Hide();
}

export class FormsPanel extends ListsPanel {
  readonly state = reactive({
    card: "main" as Card,
    area: "info" as Area,
    remarks: "",
    canEdit: false,
    showsAttachments: true,
    result: null as 0 | 1 | null,
    comments: "",
    /** Where the cursor belongs: what is missing for the next step. */
    missing: "" as "" | "scheme" | "result" | "comments",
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
  protected readonly ctlWorkFlow: CWorkflowCtl;
  /** The form of the scheme that was just chosen is on its way. */
  protected choosing: Promise<void> = Promise.resolve();
  private hasSchemes = false;
  private presetComments = "";
  /** Grows whenever the forms of a request leave. */
  private view = 0;

  constructor(ctlWorkFlow: CWorkflowCtl, lists?: RequestLists) {
    super(lists);
    this.ctlWorkFlow = ctlWorkFlow;
    void ctlWorkFlow.typesLoaded.then(() => this.lists.describeTypes());
    registerDefaultForm();
    this.cmbScheme = ctlWidgetCreator.GetSchemeEditor({
      label: lpk("Scheme:"),
      placeHolder: lpk("Search Workflow Schemes"),
      required: true,
      fnEveryListTapCb: () => void this.OnSchemeChange(),
    });
  }

  /** A field by its name: the edited form's own comes before those that are only shown. */
  findField(name: string): Field | Rows | undefined {
    const forms = [...this.pnlApproveInfoForm.forms, ...this.pnlRequestInfoForm.forms];
    const edited = forms.filter((form) => form.editable);
    return [...edited, ...forms].map((form) => form.find(name)).find(Boolean);
  }

  ClearEdit(): void {
    this.view += 1;
    this.presetComments = "";
    this.clearForms();
  }

  private clearForms(): void {
    this.pnlRequestInfoForm.clear();
    this.pnlApproveInfoForm.clear();
    this.pnlRequestInfoForm.SetWftModelEntity(null);
  }

  /** An action that is on its way takes along what was typed. */
  protected get hasUnsavedInput(): boolean {
    return !this.state.busy && this.hasInput;
  }

  get hasInput(): boolean {
    const { canEdit, remarks, comments } = this.state;
    if (canEdit) return this.pnlRequestInfoForm.edited?.isTouched === true || remarks !== this.iCurWf.stRemarks;
    return this.pnlApproveInfoForm.edited?.isTouched === true || comments !== this.presetComments;
  }

  /** The type must be known, and have a form for the phone; an extension has its own on the desktop. */
  protected async isShowable(type: number, isExtension = false): Promise<boolean> {
    const title = lpk("Error");
    if (!hooks.IsWftExist(type)) await masked(this.ctlWorkFlow.typesLoaded);
    if (!hooks.IsWftExist(type)) ShowError(title, lpk("err.wft.invalid"));
    else if (isExtension || !hooks.IsSupportWft(type))
      ShowError(title, lpk("Please login the desktop version to continue"));
    else return true;
    return false;
  }

  StartJudgeAuth(): void {
    const request = this.iCurWf;
    const { nSchemeType, nApplicant } = request;
    const cfgCust = custOf(request);
    const { canEdit: bEditable } = this.state;
    const stored = request.GetRequestFormInfo();
    const form = bEditable ? this.completed(nSchemeType, stored, cfgCust) : stored;
    this._GenerateWFTRequestForm(nSchemeType, form, { nWft: nSchemeType, nGenerateStatus: 0, bEditable, cfgCust });
    const isOnlyApplicant = nApplicant === loginUser() && !waitsForUser(request);
    const maySee = isOnlyApplicant
      ? !request.SelectStateIsPreparing()
      : request.SelectStateCanManage() || request.SelectStateCanRead();
    if (maySee) this._GenerateWFTApproveForm();
  }

  /** Some types have their fields in the scheme's options, and add them to a form that is about to be filled in. */
  private completed(type: number, stored: CConfig, cfgCust: CConfig): CConfig {
    const cfgForm = stored.Export();
    hooks.DoEditWfeGetApplicantFormCallback(type, { cfgForm, cfgCust });
    return cfgForm;
  }

  _GenerateWFTRequestForm(type: number, form: CConfig, args: GenerateArgs): void {
    this.clearForms();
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
    if (isOpen && waitsForUser(request)) build(request.GetSelWorkFlowApproveWfsTypeCol(), true);
    const { nNextStep } = request.iApr;
    this.presetComments =
      request.GetApproveDraftComments() || request.GetSelWorkFlowApproveDefaultsComments(nNextStep + 1);
    this.state.comments = this.presetComments;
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
    this._GenerateWFTRequestForm(nType, this.completed(nType, answer.value.GetColFields(), cfgCust), args);
  }
}
