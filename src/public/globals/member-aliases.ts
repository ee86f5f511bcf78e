/**
 * Old names of members that only third-party code uses. Those of the public API, and of managers that `models()`
 * returns, are beside their classes, because business modules may use them before the main list is shown.
 */
import { CBModeWindowMgrCtl } from "../../app/hook-registry.ts";
import { addAliases } from "../../core/aliases.ts";
import { CApiNexus } from "../../core/api-nexus.ts";
import { CKeywordTree } from "../../core/keyword-tree.ts";
import { CLangPack } from "../../core/lang-pack.ts";
import { CLoadMask } from "../../ui/load-mask.ts";
import { CPageNav } from "../../ui/page-nav.ts";
import { CWorkflowCtl } from "../../workflow/controllers.ts";
import { CTodoTaskCtl } from "../../workflow/todo-controller.ts";
import { withFormElements } from "./form-elements.ts";

export function addMemberAliases(): void {
  // In each of these lists, the key is the old name and the value is the name of the current
  // member.
  addAliases(CBModeWindowMgrCtl, {
    AddWfsType: "addRequestType",
    GetWft: "listRequestTypes",
    AddWfsTypeRenderFormCallback: "addFormBuilder",
    IsWftExist: "isRequestTypeRegistered",
    IsSupportWft: "hasPhoneForm",
    AddWftEventCb: "addActionHook",
    GetEventCb: "getActionHook",
    AddEditWfeFromModelCallback: "addFollowUpRequestHook",
    DoEditWfeFromModelCallback: "runFollowUpRequestHook",
    AddEditWfeGetApplicantFormCallBack: "addApplicantFormHook",
    DoEditWfeGetApplicantFormCallback: "runApplicantFormHook",
    AddEditWfeGetApproveFormCallBack: "addApproveFormHook",
    DoEditWfeGetApproveFormCallback: "runApproveFormHook",
    AddCanNotCreateWft: "forbidCreatingRequestsOfType",
    GetCanNotCreateWft: "getRequestTypesUsersCannotCreate",
    AddTodoTypeForShowEditor: "addTodoEditor",
    ShowEditorByTodoType: "openTodoEditor",
    AddTodoTypeForRetrieveCauseBy: "addTodoTextHook",
    GetCauseByWithTodoTaskTypeCallback: "todoTextOf",
    AddIMsgTypeForRetrieveCauseBy: "addMessageTextHook",
    GetCauseByWithIMsgTypeCallback: "messageTextOf",
    GetAllTodoTaskType: "getTodoTitlesByType",
  });
  // The accessor below is on the prototype, which all instances share, so the overrides are stored
  // by instance. The weak keys don't keep an instance in memory.
  const overrides = new WeakMap<CBModeWindowMgrCtl, CBModeWindowMgrCtl["runFormBuilder"]>();
  // A plain alias isn't enough here: code that calls runFormBuilder has to reach an override that
  // was assigned to the old name.
  Object.defineProperty(CBModeWindowMgrCtl.prototype, "GetFormFieldByWfsType", {
    configurable: true,
    enumerable: true,
    get(this: CBModeWindowMgrCtl) {
      // Returns the override as it was assigned, not the wrapper around it. Third-party code reads
      // this before it assigns its own function, and calls the result from there.
      return overrides.get(this) ?? this.runFormBuilder;
    },
    // an override may add elements to the form, such as a button
    set(this: CBModeWindowMgrCtl, override: CBModeWindowMgrCtl["runFormBuilder"]) {
      overrides.set(this, override);
      // The new property of the instance hides the method of the prototype, but a function that
      // was read earlier stays the same, so an override can call it without recursion. With a
      // second override, the wrapper calls the second one, which may call the first.
      this.runFormBuilder = (panel, type, ...args) =>
        withFormElements((...builderArgs) => override.call(this, panel, type, ...builderArgs)).apply(panel, args);
    },
  });
  addAliases(CApiNexus, {
    m_tblApiProc: "registrationsByApiName",
    m_tblBufferQueue: "waitingMessagesByApiName",
    PostCall: "deliverOrQueueMessage",
    RegisterProcessor: "registerMessageProcessor",
  });
  addAliases(CKeywordTree, {
    Match: "valueOfLongestMatch",
  });
  addAliases(CLangPack, {
    GetJsonValue: "getAllEntries",
  });
  addAliases(CLoadMask, {
    EnsureHide: "forceHide",
    nRC: "pendingShowCallCount",
  });
  addAliases(CPageNav, {
    GoPrePage: "closeTopLayerOrGoBack",
  });
  addAliases(CWorkflowCtl, {
    GetContainerStatus: "getRequestPanelLoadingStatus",
    RegistWfeTodoCauseByTrans: "registerRequestTodoType",
    EditWfeByTodoTaskId: "openRequestOfTodo",
    ExeOnFinishedCallBack: "reloadRequestAndRunFinishedHook",
  });
  addAliases(CTodoTaskCtl, {
    TodoRegistUserDetailTopBtn: "addTodoButtonToUserCard",
    AddTask: "onTodoAddedOnServer",
    RemoveTask: "onTodoRemovedOnServer",
  });
}
