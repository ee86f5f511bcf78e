/** The forms of one request as its type builds them, and the choice of the scheme under which a new one is filed. */
import { ShowError, showFailure } from "../../app/boxes.ts";
import { hooks } from "../../app/hook-registry.ts";
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import type { CConfig } from "../../core/config.ts";
import { runSafely } from "../../core/rethrow.ts";
import type { RequestOptions } from "../../model/service.ts";
import type { MultiContentSelectField } from "../../ui/multi-content-select.ts";
import { companyPickers } from "../forms/company-pickers.ts";
import type { Field, Rows } from "../forms/field.ts";
import { type FilledForm, WftFormPanel } from "../forms/form-panel.ts";
import type { LiveForm } from "../forms/live-form.ts";
import type { GenerateArgs } from "../forms/register-workflow.ts";
import type { ApprovalStepRow, CWorkFlow } from "../model/workflow.ts";
import { contentOf } from "./elsewhere.ts";
import type { OpenRequest } from "./open-request.ts";
import { isShowable } from "./request-facts.ts";
import { showFiles } from "./request-files.ts";

const loginUser = (): number => models().GetAppMgr().GetLoginUserId();
/** The user decides on it, alone or for somebody else. */
const waitsForUser = ({ nNextApprover, nNextTruestee }: CWorkFlow): boolean =>
  [nNextApprover, nNextTruestee].includes(loginUser());
const custOf = (request: CWorkFlow): CConfig => request.cfgScheme.ObtainSubkeyIfExist("CUST");

/** Some types have their fields in the scheme's options, and add them to a form that is about to be filled in. */
function completed(type: number, stored: CConfig, cfgCust: CConfig): CConfig {
  const cfgForm = stored.Export();
  hooks.DoEditWfeGetApplicantFormCallback(type, { cfgForm, cfgCust });
  return cfgForm;
}

export class RequestForms {
  readonly request = new WftFormPanel();
  readonly approval = new WftFormPanel(this.request);
  readonly cmbScheme: MultiContentSelectField;
  /** The one whose form stands here or is on its way; while their list is open, the field itself has no value. */
  scheme: number;
  private choosing: Promise<void> = Promise.resolve();
  private readonly open: OpenRequest;

  constructor(open: OpenRequest) {
    this.open = open;
    this.scheme = open.request.nScheme;
    this.cmbScheme = companyPickers.scheme({
      label: lpk("Scheme:"),
      placeHolder: lpk("Search Workflow Schemes"),
      required: true,
      readOnly: open.request.stId !== "",
      fnEveryListTapCb: () => void this.chooseScheme(),
    });
    if (this.scheme !== 0) this.cmbScheme.SetValue({ value: this.scheme });
  }

  /** What is filled in here: the request by its applicant, then the form of the step that waits. */
  private get own(): WftFormPanel {
    return this.open.canEdit ? this.request : this.approval;
  }
  get edited(): LiveForm | undefined {
    return this.own.edited;
  }

  /** A field by its name: the edited form's own comes before those that are only shown. */
  find(name: string): Field | Rows | undefined {
    const forms = [...this.approval.forms, ...this.request.forms];
    const edited = forms.filter((form) => form.editable);
    return [...edited, ...forms].map((form) => form.find(name)).find(Boolean);
  }

  clear(): void {
    this.request.clear();
    this.approval.clear();
    this.request.SetWftModelEntity(null);
  }

  /**
   * What one action sends, with all that is computed; null when it could not be built or computed, which has been told.
   * A draft may lack what the server did not give, what is submitted may not.
   */
  async take(purpose: "draft" | "final"): Promise<FilledForm | null> {
    await this.choosing;
    if (!this.open.hasScheme()) return null;
    const filled = this.own.collect();
    const { form } = filled;
    const isReady = !form || (purpose === "final" ? await form.isReadyToSubmit() : await form.isReadyToSave());
    if (!isReady) return null;
    // a step may ask for nothing; an empty request would replace what the server has
    if (filled.isReadable || this.own === this.approval) return filled;
    ShowError(lpk("Error"), lpk("Unable to accomplish the specified operation"));
    return null;
  }

  // ---- a request that exists ----

  build(): void {
    const { request, canEdit } = this.open;
    if (request.stId === "") return;
    const { nSchemeType: nWft, nApplicant } = request;
    const cfgCust = custOf(request);
    const stored = request.GetRequestFormInfo();
    const form = canEdit ? completed(nWft, stored, cfgCust) : stored;
    this.buildRequest(nWft, form, { nWft, nGenerateStatus: 0, bEditable: canEdit, cfgCust });
    const isOnlyApplicant = nApplicant === loginUser() && !waitsForUser(request);
    const maySee = isOnlyApplicant
      ? !request.SelectStateIsPreparing()
      : request.SelectStateCanManage() || request.SelectStateCanRead();
    if (maySee) this.buildApproval();
  }

  buildRequest(type: number, form: CConfig, args: GenerateArgs): void {
    this.clear();
    this.runBuilder(type, form, args, this.request);
  }

  /** One that fails leaves a request that can be read as far as it goes, and not be sent. */
  private runBuilder(type: number, form: CConfig | ApprovalStepRow[], args: GenerateArgs, owner: WftFormPanel): void {
    runSafely(() => hooks.GetFormFieldByWfsType(this.open.panel, type, form, args, owner));
  }

  buildApproval(): void {
    const { request } = this.open;
    const cfgCust = custOf(request);
    const build = (form: ApprovalStepRow[], bEditable: boolean) =>
      this.runBuilder(request.nSchemeType, form, { nGenerateStatus: 1, bEditable, cfgCust }, this.approval);
    this.approval.clear();
    build(request.GetSelWorkFlowFinishApproveForm(), false);
    const isOver = request.SelectStateIsApproved() || request.SelectStateIsRejected();
    if (!isOver && waitsForUser(request)) build(request.GetSelWorkFlowApproveWfsTypeCol(), true);
  }

  // ---- the scheme of a new one ----

  async loadSchemes(): Promise<void> {
    const { offered } = this.open.panel;
    if (!offered.schemes) {
      const schemes = models().GetWFSMgr();
      const answer = await schemes.RetriveListForApplicant();
      if (!answer.bOk) {
        // there is nothing to choose from: their next tap asks again
        showFailure("err.wfe.load", answer, () => this.cmbScheme.GoBack());
        return;
      }
      offered.schemes = schemes.GetMobileSelectFieldSchemeInfo(false, hooks.GetCanNotCreateWft());
    }
    this.cmbScheme.SetListData(offered.schemes, true);
  }

  /** The one that is chosen already leaves its form as it is. */
  chooseScheme(o?: RequestOptions): Promise<void> {
    // the server is just making it under the one that stands there
    if (this.open.creating) this.cmbScheme.SetValue({ value: this.scheme });
    const scheme = Number(this.cmbScheme.GetValue());
    if (scheme !== 0 && scheme !== this.scheme) {
      this.scheme = scheme;
      this.choosing = this.buildFor(scheme, o);
    }
    return this.choosing;
  }

  private async buildFor(scheme: number, o?: RequestOptions): Promise<void> {
    const { panel, known } = this.open;
    // the form that was there belongs to another scheme
    this.request.clear();
    const answer = await models().GetWFSMgr().GetWfsById(scheme, null, null, o);
    if (scheme !== this.scheme) return;
    const canShow = answer.bOk && (await isShowable(panel.ctlWorkFlow, answer.value.nType, answer.value.bExtension));
    if (scheme !== this.scheme) return;
    if (answer.bOk && canShow) {
      const { nType: nWft, cfgCust } = answer.value;
      const asked = answer.value.GetColFields();
      known.contents.push(contentOf("", asked));
      const form = completed(nWft, asked, cfgCust);
      this.buildRequest(nWft, form, { nWft, nGenerateStatus: 0, bEditable: true, cfgCust });
    } else {
      this.scheme = 0;
      this.cmbScheme.ClearValue();
      if (!answer.bOk) showFailure("err.wfs.load", answer);
    }
    showFiles(this.open);
  }
}
