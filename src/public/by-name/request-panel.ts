/** What only others ask of the panel with the requests. */
import { models } from "../../app/models.ts";
import type { CConfig } from "../../core/config.ts";
import type { LoadOptions as PageOptions } from "../../ui/page-list.ts";
import type { GenerateArgs } from "../../workflow/forms/register-workflow.ts";
import type { ListName, RequestRow } from "../../workflow/panel/request-lists.ts";
import { CWorkFlowPanel } from "../../workflow/panel/workflow-panel.ts";

type Queue = { GoNext(): void } | null;
type LoadOptions = PageOptions & { fnInvokeCb?: () => void };

async function load({ lists }: CWorkFlowPanel, name: ListName, queue: Queue, o?: LoadOptions): Promise<void> {
  if (!(await lists[name].load(o))) return;
  queue?.GoNext();
  o?.fnInvokeCb?.();
}

const operations: object & ThisType<CWorkFlowPanel> = {
  get m_mdlWorkFlow() {
    return this.mdlWorkFlow;
  },
  get mdlWfsMgr() {
    return models().GetWFSMgr();
  },
  get mdlAppMgr() {
    return models().GetAppMgr();
  },
  get mdlTodoMgr() {
    return models().GetTodoMgr();
  },

  // ---- the request that shows ----

  ClearEdit(): void {
    this.shown.forms.clear();
  },
  StartJudgeAuth(): void {
    this.shown.forms.build();
  },
  _GenerateWFTRequestForm(type: number, form: CConfig, args: GenerateArgs): void {
    this.shown.forms.buildRequest(type, form, args);
  },
  _GenerateWFTApproveForm(): void {
    this.shown.forms.buildApproval();
  },
  GetSubmitValue() {
    return this.shown.submitValue({ read: this.pnlRequestInfoForm.DoGetFormValueCb });
  },
  GetCurApproveFormInfo(): CConfig {
    return this.pnlApproveInfoForm.DoGetFormValueCb();
  },
  ActiveEdit(): void {
    this.shown.showInfo();
  },

  // ---- the lists ----

  get bReqAdv(): boolean {
    return this.lists.state.inForce.requests;
  },
  get bApprovalAdv(): boolean {
    return this.lists.state.inForce.approvals;
  },
  ActiveMyRequest(): void {
    this.lists.show("requests");
  },
  ActiveMyApproval(): void {
    this.lists.show("approvals");
  },
  ShowReqSearch(isShown: boolean): void {
    this.lists.showQuery("requests", isShown);
  },
  ShowApprovalSearch(isShown: boolean): void {
    this.lists.showQuery("approvals", isShown);
  },
  CancelMyReqSearch(): Promise<void> {
    return this.lists.dropQuery("requests");
  },
  CancelMyApprovalSearch(): Promise<void> {
    return this.lists.dropQuery("approvals");
  },
  LoadMyRequest(queue: Queue, o?: LoadOptions): Promise<void> {
    return load(this, "requests", queue, o);
  },
  LoadMyApprove(queue: Queue, o?: LoadOptions): Promise<void> {
    return load(this, "approvals", queue, o);
  },
  GetNextOperRender(row: RequestRow): string {
    return this.lists.GetNextOperRender(row);
  },
};

export function addPanelOperations(): void {
  Object.defineProperties(CWorkFlowPanel.prototype, Object.getOwnPropertyDescriptors(operations));
}
