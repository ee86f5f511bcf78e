/**
 * "Request and Approval": the user's own requests, those that wait for them, and one request in full.
 * Pages of others know all of it as one object; its layers are the lists, the forms, the opened request,
 * and here what can be done with that.
 */
import { confirmed, showFailure } from "../../app/boxes.ts";
import { hooks } from "../../app/hook-registry.ts";
import { lpk, lpkTip } from "../../app/lpk.ts";
import type { CConfig } from "../../core/config.ts";
import { panelComponent } from "../../ui/viewport.ts";
import type { FilledForm, WftFormPanel } from "../forms/form-panel.ts";
import type { LiveForm } from "../forms/live-form.ts";
import { citeRequests } from "../forms/request-picker.ts";
import type { WfeSubmitValue } from "../model/workflow-mgr.ts";
import { acceptsGaps, TypeEvents } from "./before-sending.ts";
import { bringBackRequest, type KeptRequest, keepRequest } from "./kept-request.ts";
import type { OneAction } from "./one-action.ts";
import { RequestPanel } from "./request-panel.ts";
import WorkflowPanel from "./WorkflowPanel.vue";

type Filled = FilledForm<LiveForm>;

export class CWorkFlowPanel extends RequestPanel {
  readonly component = panelComponent(WorkflowPanel);

  private act(run: Parameters<OneAction["run"]>[0]): Promise<void> {
    // a request that was still loading no longer takes the place of this one
    if (!this.state.busy) this.wanted += 1;
    return this.action.run(run);
  }

  private get type(): number {
    return this.iCurWf.nSchemeType || this.mdlWfsMgr.GetTypeById(Number(this.cmbScheme.GetValue()));
  }

  private consent(type: number, event: string): Promise<void> {
    return this.action.consent(hooks.GetEventCb(type, event), this);
  }

  // ---- the applicant ----

  private submitValue(read: () => CConfig, nWfID = this.iCurWf.stId): WfeSubmitValue {
    const cfgFormData = read();
    cfgFormData.WriteString("", "Remarks", this.state.remarks);
    return { nWfID, cfgFormData };
  }
  GetSubmitValue = (): WfeSubmitValue =>
    this.submitValue(this.pnlRequestInfoForm.DoGetFormValueCb, this.mdlWorkFlow.GetCurWf().stId);

  /** The form with all that is computed; null when it could not be built or computed. */
  private async takeFilled(panel: WftFormPanel<LiveForm>): Promise<Filled | null> {
    await this.choosing;
    const filled = panel.take();
    const isComplete = !filled.form || (await filled.form.settled());
    return isComplete ? filled : null;
  }

  private async takeRequestForm(): Promise<Filled | null> {
    const request = this.iCurWf;
    if (!this.hasScheme()) return null;
    const filled = await this.takeFilled(this.pnlRequestInfoForm);
    return filled?.isReadable && request === this.iCurWf ? filled : null;
  }

  private async keepDraft(value: WfeSubmitValue): Promise<boolean> {
    const answer = await this.mdlWorkFlow.SaveFormDraft(value);
    if (!answer.bOk) showFailure("err.wfe.save", answer);
    return answer.bOk;
  }

  SaveRequest(): Promise<void> {
    return this.act(async (isCurrent) => {
      const filled = await this.takeRequestForm();
      if (!filled || (isCurrent() && !(await acceptsGaps(filled.form, () => this.ActiveEdit())))) return;
      if (!(await this.ensureCreated())) return;
      const value = this.submitValue(filled.read);
      if (!(await this.keepDraft(value))) return;
      // the type's hook works on a form that is still open
      if (isCurrent()) await this.consent(this.type, "OnSave");
      else await citeRequests(filled.form?.pickers ?? [], value.nWfID);
      if (isCurrent()) this.finish("EditWorkFlow");
      else void this.OnReloadWorkFlow();
    });
  }

  OnSubmitBtn(): Promise<void> {
    return this.act(async (isCurrent) => {
      const filled = await this.takeRequestForm();
      if (!filled || (isCurrent() && filled.form?.check() === false)) return;
      const request = this.iCurWf;
      await this.attachments.upload.settled();
      if (request !== this.iCurWf || !(await this.ensureCreated())) return;
      const { type } = this;
      const { form } = filled;
      const events = new TypeEvents(this, type, form);
      const value = this.submitValue(filled.read);
      if (isCurrent() && !(await events.allow("BeforeSubmit", value))) return;
      if (!isCurrent()) {
        // who has left finds the request among the uncommitted ones
        if (await this.keepDraft(value)) await citeRequests(form?.pickers ?? [], value.nWfID);
        void this.OnReloadWorkFlow();
        return;
      }
      await this.consent(type, "OnSubmit");
      if (!isCurrent()) return;
      const answer = await this.mdlWorkFlow.SubmitWorkFlow(value);
      if (!answer.bOk) {
        showFailure("err.wfe.reset", answer);
        return;
      }
      events.tell("OnAfterSubmit");
      void this.ctlWorkFlow.ExeOnFinishedCallBack(value.nWfID, type, form);
      if (isCurrent()) this.finish("EditWorkFlow");
      else void this.OnReloadWorkFlow();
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
      const successor = this.mdlWorkFlow.GetCurWf();
      this.showRequest(successor, {});
      await this.pnlRequestInfoForm.edited?.settled();
      if (successor === this.iCurWf) hooks.DoEditWfeFromModelCallback(this, nSchemeType, from);
    });
  }

  // ---- the approver ----

  GetCurApproveFormInfo = (): CConfig => this.pnlApproveInfoForm.DoGetFormValueCb();

  OnApproveWfe(): Promise<void> {
    return this.act(async (isCurrent) => {
      const { result, comments } = this.state;
      if (result === null) {
        this.state.missing = "result";
        return;
      }
      this.state.missing = result === 1 && comments === "" ? "comments" : "";
      const filled = this.state.missing ? null : await this.takeFilled(this.pnlApproveInfoForm);
      if (!filled || !isCurrent()) return;
      if (filled.form?.check() === false) {
        this.ActiveEdit();
        return;
      }
      const { stId, nSchemeType, iApr } = this.iCurWf;
      // a step may ask for nothing of its own
      const form = filled.form ?? this.pnlRequestInfoForm.forms.at(-1);
      const events = new TypeEvents(this, nSchemeType, form);
      await this.consent(nSchemeType, "OnApprove");
      if (!isCurrent()) return;
      const bIsApprove = result === 0;
      const value = { cfgFormData: filled.read(), bIsApprove };
      if (!(await events.allow("OnBeforeApprove", value)) || !isCurrent()) return;
      const { cfgFormData } = value;
      const record = { nId: stId, nResult: result, nStep: iApr.nNextStep, stComments: comments, cfgFormData };
      const answer = await this.mdlWorkFlow.Approve(record);
      if (!answer.bOk) {
        showFailure("err.wfe.reset", answer);
        return;
      }
      events.tell("OnAfterApproved", { bIsApprove });
      void this.ctlWorkFlow.ExeOnFinishedCallBack(stId, nSchemeType, form);
      this.lists.approvals.remove(stId);
      if (isCurrent()) this.leave();
      this.UpdateWorkFlow();
    });
  }

  OnSaveWfeApproveInfo(): Promise<void> {
    return this.act(async (isCurrent) => {
      const { stId, nSchemeType, iApr } = this.iCurWf;
      const filled = await this.takeFilled(this.pnlApproveInfoForm);
      if (!filled || !isCurrent() || !(await acceptsGaps(filled.form, () => this.ActiveEdit()))) return;
      const record = {
        nId: stId,
        nStep: iApr.nNextStep,
        stComments: this.state.comments,
        cfgFormData: filled.read(),
      };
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

  // ---- afterwards ----

  keepInput = (): KeptRequest | null => keepRequest(this);
  bringBack = (kept: KeptRequest): Promise<boolean> => bringBackRequest(this, kept);

  /** Going back with something unsaved: the user wants it kept. */
  protected saveInput(): Promise<void> {
    return this.state.canEdit ? this.SaveRequest() : this.OnSaveWfeApproveInfo();
  }

  private leave(prepage?: string): void {
    this.state.busy = false;
    this.ActiveMain(prepage);
  }

  private finish(prepage?: string): void {
    this.leave(prepage);
    void this.OnReloadWorkFlow();
  }
}
