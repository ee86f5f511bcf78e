/**
 * "Request and Approval": the user's own requests, those that wait for them, and one request in full.
 * Pages of others know all of it as one object; its layers are the lists, the forms, the opened request,
 * and here what can be done with that.
 */
import { chosen, confirmed, showFailure } from "../../app/boxes.ts";
import { hooks } from "../../app/hook-registry.ts";
import { fill, lpk, lpkTip } from "../../app/lpk.ts";
import type { CConfig } from "../../core/config.ts";
import { guarded } from "../../core/rethrow.ts";
import { panelComponent } from "../../ui/viewport.ts";
import type { LiveForm } from "../forms/engine.ts";
import type { FilledForm, WftFormPanel } from "../forms/form-panel.ts";
import { citeRequests } from "../forms/request-picker.ts";
import type { WfeSubmitValue } from "../model/workflow-mgr.ts";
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

  // ---- what a type does around the sending; its own form comes behind the arguments that every hook gets ----

  private consent(type: number, event: string): Promise<void> {
    return this.action.consent(hooks.GetEventCb(type, event), this);
  }

  /** Exactly false stops what has not been sent yet. */
  private async mayGo(type: number, event: string, value: object, form: LiveForm | undefined): Promise<boolean> {
    return (await hooks.GetEventCb(type, event)?.call(this, value, form)) !== false;
  }

  /** What has been sent stays sent: an exception is reported, and all else goes on. */
  private tell(type: number, event: string, value: object | undefined, form: LiveForm | undefined): void {
    guarded(() => hooks.GetEventCb(type, event)?.call(this, value, form));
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

  /** Lines with gaps are left out of what is stored: the user agrees to it, or goes to the first of them. */
  private async acceptsGaps(form: LiveForm | undefined): Promise<boolean> {
    const gaps = form?.gaps ?? [];
    if (!form || !gaps[0]) return true;
    const key = "msg.wfe.lines_with_gaps";
    const choice = await chosen(lpk(key), fill(lpkTip(key), { COUNT: gaps.length }), [
      { id: "ok", text: lpk("mob.Fill them in") },
      { id: "cancel", text: lpk("mob.Save without them") },
    ]);
    if (choice === "ok") {
      this.ActiveEdit();
      form.goTo(gaps[0]);
    }
    return choice === "cancel";
  }

  private async keepDraft(value: WfeSubmitValue): Promise<boolean> {
    const answer = await this.mdlWorkFlow.SaveFormDraft(value);
    if (!answer.bOk) showFailure("err.wfe.save", answer);
    return answer.bOk;
  }

  SaveRequest(): Promise<void> {
    return this.act(async (isCurrent) => {
      const filled = await this.takeRequestForm();
      if (!filled || (isCurrent() && !(await this.acceptsGaps(filled.form)))) return;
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
      const value = this.submitValue(filled.read);
      if (isCurrent() && !(await this.mayGo(type, "BeforeSubmit", value, form))) return;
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
      this.tell(type, "OnAfterSubmit", undefined, form);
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
      this.showRequest(this.mdlWorkFlow.GetCurWf(), {});
      await this.pnlRequestInfoForm.edited?.settled();
      hooks.DoEditWfeFromModelCallback(this, nSchemeType, from);
    });
  }

  // ---- the approver ----

  GetCurApproveFormInfo = (): CConfig => this.pnlApproveInfoForm.DoGetFormValueCb();

  OnApproveWfe(): Promise<void> {
    return this.act(async (isCurrent) => {
      const { result, comments } = this.state;
      if (result === null) return;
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
      await this.consent(nSchemeType, "OnApprove");
      if (!isCurrent()) return;
      const bIsApprove = result === 0;
      const value = { cfgFormData: filled.read(), bIsApprove };
      if (!(await this.mayGo(nSchemeType, "OnBeforeApprove", value, form)) || !isCurrent()) return;
      const { cfgFormData } = value;
      const record = { nId: stId, nResult: result, nStep: iApr.nNextStep, stComments: comments, cfgFormData };
      const answer = await this.mdlWorkFlow.Approve(record);
      if (!answer.bOk) {
        showFailure("err.wfe.reset", answer);
        return;
      }
      this.tell(nSchemeType, "OnAfterApproved", { bIsApprove }, form);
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
      if (!filled || !isCurrent() || !(await this.acceptsGaps(filled.form))) return;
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
