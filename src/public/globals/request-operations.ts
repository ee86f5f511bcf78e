/** Adds methods to the requests panel and its managers that only third-party code calls. */
import { models } from "../../app/models.ts";
import { addPrototypeGetters, addPrototypeMethods } from "../../core/add-to-prototype.ts";
import type { CConfig } from "../../core/config.ts";
import type { LoadOptions as PageOptions } from "../../ui/page-list.ts";
import { CWorkflowCtl } from "../../workflow/controllers.ts";
import type { FormBuilderOptions } from "../../workflow/forms/register-workflow.ts";
import type { RequestRow } from "../../workflow/model/workflow-mgr.ts";
import { CWorkFlowMgr } from "../../workflow/model/workflow-mgr.ts";
import { nextActorNameOf, type RequestListName } from "../../workflow/panel/request-lists.ts";
import { CWorkFlowPanel } from "../../workflow/panel/workflow-panel.ts";
import { WftExportAdditionalFieldsValues, WftRenderAdditional } from "./additional-fields.ts";
import { doNothing } from "./do-nothing.ts";

/**
 * Callers that only want the list loaded pass null; `GoNext` is the one method needed here.
 */
type Queue = { GoNext(): void } | null;
type RequestListOptions = PageOptions & { fnInvokeCb?: () => void };

/**
 * Shared by LoadMyRequest and LoadMyApprove. After a load, the queue goes on first and
 * `fnInvokeCb` is called second, so whatever GoNext runs synchronously comes before the callback.
 */
async function loadRequestList(
  { requestLists }: CWorkFlowPanel,
  name: RequestListName,
  queue: Queue,
  options?: RequestListOptions,
): Promise<void> {
  // A falsy result ends the step: the queue stays where it is and the callback isn't called, so
  // later tasks can count on a loaded list.
  if (!(await requestLists[name].load(options))) return;
  queue?.GoNext();
  options?.fnInvokeCb?.();
}

/**
 * Filled by RegistWftEntityIsCanRevoke and read by GetCurWftEntityIsCanRevoke. It holds one test
 * for each request type; a later one replaces the former.
 */
const isRevocableByType = new Map<number, () => boolean>();

/**
 * The functions given here take the object as their first parameter instead of using `this`. A
 * call `panel.LoadMyRequest(queue, options)` thus arrives as `(panel, queue, options)`.
 */
export function addThirdPartyRequestMethods(): void {
  // Getters are evaluated at each access, so the managers are looked up when third-party code
  // reads them, and the two filter flags are current.
  addPrototypeGetters(CWorkFlowPanel.prototype, {
    m_mdlWorkFlow: (panel: CWorkFlowPanel) => panel.requestMgr,
    mdlWfsMgr: () => models().GetWFSMgr(),
    mdlAppMgr: () => models().getLoggedInUserMgr(),
    mdlTodoMgr: () => models().GetTodoMgr(),
    bReqAdv: ({ requestLists }: CWorkFlowPanel) => requestLists.requests.filter.isActive,
    bApprovalAdv: ({ requestLists }: CWorkFlowPanel) => requestLists.approvals.filter.isActive,
  });
  addPrototypeMethods(CWorkFlowPanel.prototype, {
    // operations on the visible request
    ClearEdit: ({ shownRequest }: CWorkFlowPanel) => shownRequest.forms.clearForms(),
    StartJudgeAuth: ({ shownRequest }: CWorkFlowPanel) => shownRequest.forms.buildFormsOfSavedRequest(),
    _GenerateWFTRequestForm: (
      { shownRequest }: CWorkFlowPanel,
      type: number,
      form: CConfig,
      args: FormBuilderOptions,
    ) => shownRequest.forms.buildRequestForm(type, form, args),
    _GenerateWFTApproveForm: ({ shownRequest }: CWorkFlowPanel) => shownRequest.forms.buildApprovalForms(),
    // Hands over the reading function, not the values, so makeSubmission decides when the input is
    // read. The function is detached from its form and must work without it as `this`.
    GetSubmitValue: ({ shownRequest, pnlRequestInfoForm }: CWorkFlowPanel) =>
      shownRequest.makeSubmission({ read: pnlRequestInfoForm.readFormInput }),
    GetCurApproveFormInfo: ({ pnlApproveInfoForm }: CWorkFlowPanel) => pnlApproveInfoForm.readFormInput(),
    ActiveEdit: ({ shownRequest }: CWorkFlowPanel) => shownRequest.showInfoTab(),
    // operations on the lists
    ActiveMyRequest: ({ requestLists }: CWorkFlowPanel) => requestLists.showList("requests"),
    ActiveMyApproval: ({ requestLists }: CWorkFlowPanel) => requestLists.showList("approvals"),
    // Changes one property of the existing filter, so its other state, such as the `isActive` that
    // bReqAdv reads, remains. The call returns the filter itself.
    ShowReqSearch: ({ requestLists }: CWorkFlowPanel, isShown: boolean) =>
      Object.assign(requestLists.requests.filter, { isFormShown: isShown }),
    ShowApprovalSearch: ({ requestLists }: CWorkFlowPanel, isShown: boolean) =>
      Object.assign(requestLists.approvals.filter, { isFormShown: isShown }),
    CancelMyReqSearch: ({ requestLists }: CWorkFlowPanel) => requestLists.requests.clearQuery(),
    CancelMyApprovalSearch: ({ requestLists }: CWorkFlowPanel) => requestLists.approvals.clearQuery(),
    LoadMyRequest: (panel: CWorkFlowPanel, queue: Queue, options?: RequestListOptions) =>
      loadRequestList(panel, "requests", queue, options),
    LoadMyApprove: (panel: CWorkFlowPanel, queue: Queue, options?: RequestListOptions) =>
      loadRequestList(panel, "approvals", queue, options),
    GetNextOperRender: (_: CWorkFlowPanel, row: RequestRow) => nextActorNameOf(row),
  });
  addPrototypeMethods(CWorkflowCtl.prototype, {
    // The controller is dropped, because the shared function takes only the caller's arguments.
    WftRenderAdditional: (_ctl, ...args: Parameters<typeof WftRenderAdditional>) => WftRenderAdditional(...args),
    WftExportAdditionalFieldsValues: (_ctl, ...args: Parameters<typeof WftExportAdditionalFieldsValues>) =>
      WftExportAdditionalFieldsValues(...args),
    EditWorkFlow: doNothing, // only desktop pages open a window for the request
    RegistWftEntityIsCanRevoke: (_ctl, type: number, test: () => boolean): unknown => isRevocableByType.set(type, test),
    // Uses the type of the request that is current at the time of the call. A type without a test
    // gives undefined and thus true. `??` keeps a test's false, which `||` would turn into true.
    GetCurWftEntityIsCanRevoke: () =>
      isRevocableByType.get(models().GetWorkFlowMgr().GetCurWf().nSchemeType)?.() ?? true,
  });
  addPrototypeMethods(CWorkFlowMgr.prototype, {
    // Translates the names: `stWfeId` becomes `nWfID`, and `cfgModelForm` becomes `cfgFormData`.
    // `rest` is typed as empty, but further arguments that untyped callers pass still reach
    // SaveFormDraft.
    SaveFormDraftByCopyData: (manager: CWorkFlowMgr, from: { cfgModelForm: CConfig; stWfeId: string }, ...rest: []) =>
      manager.SaveFormDraft({ nWfID: from.stWfeId, cfgFormData: from.cfgModelForm }, ...rest),
  });
}
