/** The forms of one request, built by its type, and the choice of the scheme of a new request. */
import { ShowError, showFailure } from "../../app/boxes.ts";
import { moduleHooks } from "../../app/hook-registry.ts";
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import type { CConfig } from "../../core/config.ts";
import { runSafely } from "../../core/rethrow.ts";
import type { RequestOptions } from "../../model/service.ts";
import type { MultiContentSelectField } from "../../ui/multi-content-select.ts";
import { companyPickerFactories } from "../forms/company-pickers.ts";
import type { Field, Rows } from "../forms/field.ts";
import { type FilledForm, RequestFormPanel } from "../forms/form-panel.ts";
import type { LiveForm } from "../forms/live-form.ts";
import type { FormBuilderOptions } from "../forms/register-workflow.ts";
import type { ApprovalStepRow, CWorkFlow } from "../model/workflow.ts";
import { fingerprintOf } from "./conflicts.ts";
import type { OpenRequest } from "./open-request.ts";
import { showFiles } from "./request-files.ts";
import { ensureTypeCanBeShown } from "./request-info.ts";

const getLoginUserId = (): number => models().getLoggedInUserMgr().GetLoginUserId();
/** True if the user is the next approver, or the approver's deputy. */
const isWaitingForUser = ({ nNextApprover, nNextTruestee }: CWorkFlow): boolean =>
  [nNextApprover, nNextTruestee].includes(getLoginUserId());
const schemeOptionsOf = (request: CWorkFlow): CConfig => request.cfgScheme.getSubkeyOrEmpty("CUST");

/** Some types define their fields in the scheme's options: adds these fields to the form. */
function addFieldsOfSchemeOptions(type: number, storedForm: CConfig, schemeOptions: CConfig): CConfig {
  const cfgForm = storedForm.copySubtree();
  moduleHooks.runApplicantFormHook(type, { cfgForm, cfgCust: schemeOptions });
  return cfgForm;
}

export class RequestForms {
  readonly requestFormPanel = new RequestFormPanel();
  readonly approvalFormPanel = new RequestFormPanel(this.requestFormPanel);
  readonly cmbScheme: MultiContentSelectField; // the choice of the scheme
  /** The scheme whose form is shown or loading. `cmbScheme` has no value while its list is open. */
  schemeId: number;
  private pendingFormLoad: Promise<void> = Promise.resolve();
  private readonly openRequest: OpenRequest;

  constructor(open: OpenRequest) {
    this.openRequest = open;
    this.schemeId = open.request.nScheme;
    this.cmbScheme = companyPickerFactories.scheme({
      label: lpk("Scheme:"),
      placeHolder: lpk("Search Workflow Schemes"),
      required: true,
      readOnly: open.request.stId !== "",
      fnEveryListTapCb: () => void this.applyChosenScheme(),
    });
    if (this.schemeId !== 0) this.cmbScheme.SetValue({ value: this.schemeId });
  }

  /** The panel that the user can edit: the request for its applicant, else the form of the pending approval step. */
  private get editedFormPanel(): RequestFormPanel {
    return this.openRequest.canEdit ? this.requestFormPanel : this.approvalFormPanel;
  }
  get editedForm(): LiveForm | undefined {
    return this.editedFormPanel.editedForm;
  }

  /** Finds a field by its name, in the editable form first. */
  findField(name: string): Field | Rows | undefined {
    const forms = [...this.approvalFormPanel.forms, ...this.requestFormPanel.forms];
    const editableForms = forms.filter((form) => form.editable);
    return [...editableForms, ...forms].map((form) => form.findField(name)).find(Boolean);
  }

  clearForms(): void {
    this.requestFormPanel.clearForms();
    this.approvalFormPanel.clearForms();
    this.requestFormPanel.setFormModel(null);
  }

  /**
   * The form with all computed values, for saving ("draft") or submitting ("final"). Returns null if it isn't complete; the
   * user has been told. A draft may lack data that could not be loaded.
   */
  async collectEditedForm(purpose: "draft" | "final"): Promise<FilledForm | null> {
    await this.pendingFormLoad;
    if (!this.openRequest.checkSchemeIsChosen()) return null;
    const filledForm = this.editedFormPanel.getFilledForm();
    const { form } = filledForm;
    const isFormReadyToSend =
      !form || (purpose === "final" ? await form.isReadyToSubmit() : await form.isReadyToSave());
    if (!isFormReadyToSend) return null;
    // an approval step may have no fields, but an empty request would overwrite the saved one
    if (filledForm.isReadable || this.editedFormPanel === this.approvalFormPanel) return filledForm;
    ShowError(lpk("Error"), lpk("Unable to accomplish the specified operation"));
    return null;
  }

  // ---- existing requests ----

  buildFormsOfSavedRequest(): void {
    const { request, canEdit } = this.openRequest;
    if (request.stId === "") return;
    const { nSchemeType: nWft, nApplicant } = request;
    const schemeOptions = schemeOptionsOf(request);
    const storedForm = request.getRequestForm();
    const form = canEdit ? addFieldsOfSchemeOptions(nWft, storedForm, schemeOptions) : storedForm;
    this.buildRequestForm(nWft, form, { nWft, nGenerateStatus: 0, bEditable: canEdit, cfgCust: schemeOptions });
    const isApplicantButNotApprover = nApplicant === getLoginUserId() && !isWaitingForUser(request);
    const maySeeApprovals = isApplicantButNotApprover
      ? !request.isDraft()
      : request.canUserDecide() || request.canUserSeeApprovals();
    if (maySeeApprovals) this.buildApprovalForms();
  }

  buildRequestForm(type: number, form: CConfig, args: FormBuilderOptions): void {
    this.clearForms();
    this.runFormBuilder(type, form, args, this.requestFormPanel);
  }

  /** Lets the code of the request's type build the form. If that throws, the request still shows, but can't be sent. */
  private runFormBuilder(
    type: number,
    form: CConfig | ApprovalStepRow[],
    args: FormBuilderOptions,
    owner: RequestFormPanel,
  ): void {
    runSafely(() => moduleHooks.runFormBuilder(this.openRequest.panel, type, form, args, owner));
  }

  buildApprovalForms(): void {
    const { request } = this.openRequest;
    const schemeOptions = schemeOptionsOf(request);
    const buildFormsOfSteps = (form: ApprovalStepRow[], bEditable: boolean) =>
      this.runFormBuilder(
        request.nSchemeType,
        form,
        { nGenerateStatus: 1, bEditable, cfgCust: schemeOptions },
        this.approvalFormPanel,
      );
    this.approvalFormPanel.clearForms();
    buildFormsOfSteps(request.getFinishedSteps(), false);
    const isApprovedOrRejected = request.isApproved() || request.isRejected();
    if (!isApprovedOrRejected && isWaitingForUser(request)) buildFormsOfSteps(request.listPendingStepRows(), true);
  }

  // ---- the scheme of a new request ----

  async loadSchemes(): Promise<void> {
    const { schemeChoices } = this.openRequest.panel;
    if (!schemeChoices.schemes) {
      const schemeMgr = models().GetWFSMgr();
      const result = await schemeMgr.loadSchemesOfferedToUser();
      if (!result.bOk) {
        // close the empty list; the next tap loads it again
        showFailure("err.wfe.load", result, () => this.cmbScheme.OnCancel());
        return;
      }
      schemeChoices.schemes = schemeMgr.listSchemeChoices(false, moduleHooks.getRequestTypesUsersCannotCreate());
    }
    this.cmbScheme.SetListData(schemeChoices.schemes, true);
  }

  /** Loads the form of the chosen scheme, unless it is the same scheme as before. */
  applyChosenScheme(options?: RequestOptions): Promise<void> {
    // the request is just being created with the current scheme, so the choice can't be changed any more
    if (this.openRequest.pendingCreation) this.cmbScheme.SetValue({ value: this.schemeId });
    const chosenSchemeId = Number(this.cmbScheme.GetValue());
    if (chosenSchemeId !== 0 && chosenSchemeId !== this.schemeId) {
      this.schemeId = chosenSchemeId;
      this.pendingFormLoad = this.buildFormOfScheme(chosenSchemeId, options);
    }
    return this.pendingFormLoad;
  }

  private async buildFormOfScheme(scheme: number, options?: RequestOptions): Promise<void> {
    const { panel, knownRequestVersions } = this.openRequest;
    this.requestFormPanel.clearForms();
    const schemeResult = await models().GetWFSMgr().loadAsCurrentScheme(scheme, null, null, options);
    if (scheme !== this.schemeId) return;
    const canShowForm =
      schemeResult.bOk &&
      (await ensureTypeCanBeShown(panel.workflowController, schemeResult.value.nType, schemeResult.value.bExtension));
    if (scheme !== this.schemeId) return;
    if (schemeResult.bOk && canShowForm) {
      const { nType: nWft, cfgCust } = schemeResult.value;
      const formColumns = schemeResult.value.getFormColumns();
      knownRequestVersions.contents.push(fingerprintOf("", formColumns));
      const form = addFieldsOfSchemeOptions(nWft, formColumns, cfgCust);
      this.buildRequestForm(nWft, form, { nWft, nGenerateStatus: 0, bEditable: true, cfgCust });
    } else {
      this.schemeId = 0;
      this.cmbScheme.ClearValue();
      if (!schemeResult.bOk) showFailure("err.wfs.load", schemeResult);
    }
    showFiles(this.openRequest);
  }
}
