/** Adds methods to the requests panel and its managers that only third-party code calls. */
import { models } from "../../app/models.ts";
import type { CConfig } from "../../core/config.ts";
import type { LoadOptions as PageOptions } from "../../ui/page-list.ts";
import { CWorkflowCtl } from "../../workflow/controllers.ts";
import type { FormBuilderOptions } from "../../workflow/forms/register-workflow.ts";
import type { RequestRow } from "../../workflow/model/workflow-mgr.ts";
import { CWorkFlowMgr } from "../../workflow/model/workflow-mgr.ts";
import { nextOperatorNameOf, type RequestListName } from "../../workflow/panel/request-lists.ts";
import { CWorkFlowPanel } from "../../workflow/panel/workflow-panel.ts";
import { addPrototypeGetters, addPrototypeMethods } from "./add-to-prototype.ts";

type Queue = { GoNext(): void } | null;
type LoadOptions = PageOptions & { fnInvokeCb?: () => void };

async function load(
  { requestLists }: CWorkFlowPanel,
  name: RequestListName,
  queue: Queue,
  o?: LoadOptions,
): Promise<void> {
  if (!(await requestLists[name].load(o))) return;
  queue?.GoNext();
  o?.fnInvokeCb?.();
}

type Panel = CWorkFlowPanel;

const revocable = new Map<number, () => boolean>();

export function addRequestOperations(): void {
  addPrototypeGetters(CWorkFlowPanel.prototype, {
    m_mdlWorkFlow: (panel: Panel) => panel.mdlWorkFlow,
    mdlWfsMgr: () => models().GetWFSMgr(),
    mdlAppMgr: () => models().GetAppMgr(),
    mdlTodoMgr: () => models().GetTodoMgr(),
    bReqAdv: ({ requestLists }: Panel) => requestLists.requests.filter.isActive,
    bApprovalAdv: ({ requestLists }: Panel) => requestLists.approvals.filter.isActive,
  });
  addPrototypeMethods(CWorkFlowPanel.prototype, {
    // operations on the visible request
    ClearEdit: ({ shownRequest }: Panel) => shownRequest.forms.clear(),
    StartJudgeAuth: ({ shownRequest }: Panel) => shownRequest.forms.build(),
    _GenerateWFTRequestForm: ({ shownRequest }: Panel, type: number, form: CConfig, args: FormBuilderOptions) =>
      shownRequest.forms.buildRequestForm(type, form, args),
    _GenerateWFTApproveForm: ({ shownRequest }: Panel) => shownRequest.forms.buildApprovalForms(),
    GetSubmitValue: ({ shownRequest, pnlRequestInfoForm }: Panel) =>
      shownRequest.makeSubmission({ read: pnlRequestInfoForm.DoGetFormValueCb }),
    GetCurApproveFormInfo: ({ pnlApproveInfoForm }: Panel) => pnlApproveInfoForm.DoGetFormValueCb(),
    ActiveEdit: ({ shownRequest }: Panel) => shownRequest.showInfo(),
    // operations on the lists
    ActiveMyRequest: ({ requestLists }: Panel) => requestLists.showList("requests"),
    ActiveMyApproval: ({ requestLists }: Panel) => requestLists.showList("approvals"),
    ShowReqSearch: ({ requestLists }: Panel, isShown: boolean) =>
      Object.assign(requestLists.requests.filter, { isFormShown: isShown }),
    ShowApprovalSearch: ({ requestLists }: Panel, isShown: boolean) =>
      Object.assign(requestLists.approvals.filter, { isFormShown: isShown }),
    CancelMyReqSearch: ({ requestLists }: Panel) => requestLists.requests.clearQuery(),
    CancelMyApprovalSearch: ({ requestLists }: Panel) => requestLists.approvals.clearQuery(),
    LoadMyRequest: (panel: Panel, queue: Queue, o?: LoadOptions) => load(panel, "requests", queue, o),
    LoadMyApprove: (panel: Panel, queue: Queue, o?: LoadOptions) => load(panel, "approvals", queue, o),
    GetNextOperRender: (_: Panel, row: RequestRow) => nextOperatorNameOf(row),
  });
  addPrototypeMethods(CWorkflowCtl.prototype, {
    /** Does nothing here. Desktop pages open a window for the request. */
    EditWorkFlow() {},
    RegistWftEntityIsCanRevoke: (_ctl, type: number, test: () => boolean): unknown => revocable.set(type, test),
    GetCurWftEntityIsCanRevoke: () => revocable.get(models().GetWorkFlowMgr().GetCurWf().nSchemeType)?.() ?? true,
  });
  addPrototypeMethods(CWorkFlowMgr.prototype, {
    SaveFormDraftByCopyData: (manager: CWorkFlowMgr, from: { cfgModelForm: CConfig; stWfeId: string }, ...rest: []) =>
      manager.SaveFormDraft({ nWfID: from.stWfeId, cfgFormData: from.cfgModelForm }, ...rest),
  });
}
