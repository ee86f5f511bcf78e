/**
 * Old names of members that only third-party code uses. Those of the public API are beside its classes, because business
 * modules may use them before the main list is shown.
 */
import { CBModeWindowMgrCtl } from "../../app/hook-registry.ts";
import { addAliases } from "../../core/aliases.ts";
import { CApiNexus } from "../../core/api-nexus.ts";
import { CKeywordTree } from "../../core/keyword-tree.ts";
import { CLangPack } from "../../core/lang-pack.ts";
import { CTaskQueue } from "../../core/task-queue.ts";
import { CBrowserMgr } from "../../model/browser-mgr.ts";
import { CCostCenterMgr, CRacePartyMgr, CSiteGeoMgr } from "../../model/small-mgrs.ts";
import { CBaseModel } from "../../net/base-model.ts";
import { CLpWaitMessageMgr } from "../../net/long-poll.ts";
import { CContainerStatus } from "../../ui/container-status.ts";
import { CLoadMask } from "../../ui/load-mask.ts";
import { CPageNav } from "../../ui/page-nav.ts";
import { CWorkflowCtl } from "../../workflow/controllers.ts";
import { CTodoMgr } from "../../workflow/model/todo-mgr.ts";
import { CWfs, CWfsMgr } from "../../workflow/model/wfs-mgr.ts";
import { CWorkFlow } from "../../workflow/model/workflow.ts";
import { CWorkFlowMgr } from "../../workflow/model/workflow-mgr.ts";
import { CTodoTaskCtl } from "../../workflow/todo-controller.ts";

export function addMemberAliases(): void {
  addAliases(CBModeWindowMgrCtl, {
    AddWfsType: "addRequestType",
    GetWft: "listRequestTypes",
    AddWfsTypeRenderFormCallback: "addFormBuilder",
    IsWftExist: "isRequestTypeRegistered",
    IsSupportWft: "hasPhoneForm",
    GetFormFieldByWfsType: "runFormBuilder",
    AddWftEventCb: "addActionHook",
    GetEventCb: "getActionHook",
    AddEditWfeFromModelCallback: "addFollowUpRequestHook",
    DoEditWfeFromModelCallback: "runFollowUpRequestHook",
    AddEditWfeGetApplicantFormCallBack: "addApplicantFormHook",
    DoEditWfeGetApplicantFormCallback: "runApplicantFormHook",
    AddEditWfeGetApproveFormCallBack: "addApproveFormHook",
    DoEditWfeGetApproveFormCallback: "runApproveFormHook",
    AddWftExtInfoTransObj: "addSummaryFormatter",
    GetWftExtInfoTransObj: "getSummaryFormatter",
    AddCanNotCreateWft: "forbidCreatingRequestsOfType",
    GetCanNotCreateWft: "getRequestTypesUsersCannotCreate",
    AddTodoTypeForShowEditor: "addTodoEditor",
    ShowEditorByTodoType: "openTodoEditor",
    AddTodoTypeForRetrieveCauseBy: "addTodoTextHook",
    GetCauseByWithTodoTaskTypeCallback: "todoTextOf",
    IsTodoTypeExist: "getTodoTextHook",
    AddIMsgTypeForRetrieveCauseBy: "addMessageTextHook",
    GetCauseByWithIMsgTypeCallback: "messageTextOf",
    IsIMsgTypeExist: "getMessageTextHook",
    GetAllTodoTaskType: "getTodoTitlesByType",
  });
  addAliases(CApiNexus, {
    m_tblApiProc: "registrationsByApiName",
    m_tblBufferQueue: "waitingMessagesByApiName",
    PostCall: "deliverOrQueueMessage",
    MakeCall: "callApi",
    ClearBufferQueue: "clearWaitingMessages",
    RegisterProcessor: "registerMessageProcessor",
  });
  addAliases(CKeywordTree, {
    Match: "valueOfLongestMatch",
  });
  addAliases(CLangPack, {
    _: "GetTitle",
    $: "GetTip",
    GetData: "readHexData",
    GetJsonValue: "getAllEntries",
    GetLpkEnglishName: "getEnglishLanguageName",
    GetLpkCanonicalNames: "getLocaleNames",
    GetHelp: "getHelpText",
    GetLpkOriginEncode: "getOriginalEncoding",
  });
  addAliases(CTaskQueue, {
    ThrowError: "endWithError",
  });
  addAliases(CBrowserMgr, {
    GetBrowserCfg: "loadUserSettings",
    GetCustKey: "getClientSettings",
    GetCustString: "getClientSettingText",
    GetCustDWord: "getNumericClientSetting",
    GetMaxAutoComplete: "getMaxSuggestionCount",
    GetInfo: "getServerSettings",
    SetBrowserCfg: "saveUserSettings",
  });
  addAliases(CSiteGeoMgr, {
    ExportCurrentSite: "getLastLoadedSite",
    GetCityNameById: "getSiteOrPlaceName",
    GetPathById: "getSiteOrPlacePath",
    GetSiteById: "loadSite",
    GetCurSite: "getLastLoadedSite",
    GetMobileSiteInfo: "listSiteChoices",
    GetMobileSiteGeoComboInfo: "listPlaceChoices",
  });
  addAliases(CCostCenterMgr, {
    GetCostCenterInfoForWfeCombo: "listCostCenterChoices",
  });
  addAliases(CRacePartyMgr, {
    GetRaceForComboInfo: "listEthnicGroupChoices",
    GetPartyForComboInfo: "listPoliticalPartyChoices",
  });
  addAliases(CBaseModel, {
    m_xhrReq: "latestResponse",
  });
  addAliases(CLpWaitMessageMgr, {
    RegistLpCallback: "setEventCallback",
    RegistLpNormalCb: "addResponseListener",
    RegistUpLimitCb: "addLostEventsListener",
    StartLpWaitMsg: "startLongPoll",
    ReStartLpWaitMsg: "restartLongPoll",
  });
  addAliases(CContainerStatus, {
    ChangeStatusToWaiting: "runWhenLoaded",
    IsInit: "isUnopened",
    IsCompleted: "hasLoaded",
  });
  addAliases(CLoadMask, {
    EnsureHide: "forceHide",
    nRC: "pendingShowCallCount",
  });
  addAliases(CPageNav, {
    Push: "ignoreViewRegistration",
    BatchPush: "ignoreViewRegistration",
    GoPrePage: "closeTopLayerOrGoBack",
  });
  addAliases(CWorkflowCtl, {
    GetContainerStatus: "getRequestPanelLoadingStatus",
    RegistWfeTodoCauseByTrans: "registerRequestTodoType",
    EditWfeByTodoTaskId: "openRequestOfTodo",
    ExeOnFinishedCallBack: "reloadRequestAndRunFinishedHook",
  });
  addAliases(CTodoMgr, {
    GetTodoTaskObj: "storeTodoFromServer",
    AddTaskCount: "incrementTodoCount",
    ReduceTaskCount: "decrementTodoCount",
    GetTodoInfo: "listLastLoadedRows",
  });
  addAliases(CWfs, {
    GetApArgsCfgByName: "getApprovalStepArguments",
    GetColFields: "getFormColumns",
  });
  addAliases(CWfsMgr, {
    GetWfsComboInfo: "listSchemeIdsAndNames",
    RetriveListForApplicant: "loadSchemesOfferedToUser",
    GetMobileSelectFieldSchemeInfo: "listSchemeChoices",
    GetWfsById: "loadAsCurrentScheme",
    GetCurWfs: "getCurrentScheme",
    JudgeCustStringSetFieldCanEdit: "allowsOtherValues",
    GetJudgeCustStringSetFieldCanEditFlag: "getOtherValuesAllowedMarker",
    GetWfsAp: "getApproverCodesAndNames",
  });
  addAliases(CWorkFlowMgr, {
    GetById: "loadAsCurrentRequest",
    Approve: "sendDecision",
    SaveApproveDraft: "saveDecisionDraft",
    SetRefBy: "linkRequests",
    GetWorkFlowState: "listStateChoices",
    GetDivideStringById: "formatIdWithHyphens",
    SetAddAttInfo: "addUploadedFile",
    RemoveTblAtt: "removeFileFromList",
  });
  addAliases(CWorkFlow, {
    SelectStateIsPreparing: "isDraft",
    SelectStateIsApproved: "isApproved",
    SelectStateIsRejected: "isRejected",
    SelectStateIsRevoke: "isRevoked",
    SelectStateCanManage: "canUserDecide",
    SelectStateCanRead: "canUserSeeApprovals",
    DizCanEnable: "canBeDiscussed",
    GetRequestFormInfo: "getRequestForm",
    GetSelWorkFlowFinishApproveForm: "getFinishedSteps",
    GetSelWorkFlowApproveWfsTypeCol: "listPendingStepRows",
    GetSelWorkFlowApproveDefaultsComments: "getDefaultComments",
    GetApproveDraftComments: "getDraftComments",
    GetAttInfo: "getAttachmentRows",
    GetSelWorkFlowRequestWfsAdditionalFields: "getAdditionalFieldDefinitions",
    GetSelWorkFlowApproveWfsAdditionalFields: "getFieldDefinitionsOfPendingStep",
  });
  addAliases(CTodoTaskCtl, {
    TodoRegistUserDetailTopBtn: "addTodoButtonToUserCard",
    AddTask: "onTodoAddedOnServer",
    RemoveTask: "onTodoRemovedOnServer",
  });
}
