/** Collects the globals for third-party pages and modules. The functions themselves are in other files. */
import { environment, GetQueryStringByName, loginPageUrl } from "../../app/address.ts";
import * as context from "../../app/context.ts";
import { CBModeWindowMgrCtl } from "../../app/hook-registry.ts";
import { GetLocale, SetLocale } from "../../app/locale.ts";
import { getLanguagePack } from "../../app/lpk.ts";
import { thirdPartyMessenger } from "../../app/messages.ts";
import { pageUi } from "../../app/page-ui.ts";
import { CAttMgr } from "../../attachments/attachments.ts";
import * as configValues from "../../core/config-values.ts";
import * as permissions from "../../core/permissions.ts";
import { departmentPathInBranch } from "../../core/record-paths.ts";
import { extendBuiltInPrototypes } from "../../core/value-operations.ts";
import * as values from "../../core/values.ts";
import { CDiscussEditor } from "../../discussion/discuss-editor.ts";
import { CAppMgr } from "../../model/app-mgr.ts";
import { CBrowserMgr } from "../../model/browser-mgr.ts";
import { CModelMgr } from "../../model/model-mgr.ts";
import { CUser } from "../../model/records/company.ts";
import * as smallMgrs from "../../model/small-mgrs.ts";
import { CUserMgr } from "../../model/user-mgr.ts";
import { CBaseModel } from "../../net/base-model.ts";
import { MIMETYPE } from "../../net/content-types.ts";
import { CLoginMgr } from "../../net/login.ts";
import { CLpWaitMessageMgr } from "../../net/long-poll.ts";
import { ComboBoxField } from "../../ui/combo-box.ts";
import { layers } from "../../ui/layers.ts";
import { MultiContentSelectField } from "../../ui/multi-content-select.ts";
import { SuggestSelectField } from "../../ui/suggest-select.ts";
import { CWorkflowCtl } from "../../workflow/controllers.ts";
import { CBaseWft } from "../../workflow/forms/base-wft.ts";
import { CTodoMgr } from "../../workflow/model/todo-mgr.ts";
import { CWfs, CWfsMgr } from "../../workflow/model/wfs-mgr.ts";
import { CWorkFlow } from "../../workflow/model/workflow.ts";
import { CWorkFlowMgr } from "../../workflow/model/workflow-mgr.ts";
import { CTodoTaskCtl } from "../../workflow/todo-controller.ts";
import { exposeGlobals } from "../expose-globals.ts";
import { AutoWrapTextArea } from "./auto-wrap-text-area.ts";
import { makeCallableWithoutNew } from "./base-classes.ts";
import { addDesktopChoiceMethods } from "./desktop-choices.ts";
import { CMarkDownEditor } from "./markdown-editor.ts";
import { addMemberAliases } from "./member-aliases.ts";
import { CMobileAppCtl, CWfsCtl, makeAppGlobals, notificationGlobals } from "./page-context.ts";
import { addMeasuringElement } from "./page-elements.ts";
import { addThirdPartyManagerMethods } from "./queue-steps.ts";
import { CAppCtl } from "./registrations.ts";
import { addRequestObjectsToManagers } from "./request-objects.ts";
import { addThirdPartyRequestMethods } from "./request-operations.ts";
import { ThirdPartyPageList } from "./sliding-paging.ts";
import { addRequestFunctionsToTaskQueue } from "./task-queue.ts";
import { TOLM, TOOLS } from "./toolkits.ts";
import { AttPanel } from "./uploads.ts";
import { CWftValueReader } from "./value-reader.ts";
import { CMobileWidgetCreator } from "./widget-creator.ts";

type ValuesByName = Record<string, unknown>;

/** Defines getters for values that may change. */
function defineGetters(target: object, values: Record<string, (() => unknown) | PropertyDescriptor>): void {
  for (const [name, value] of Object.entries(values)) {
    const accessors = typeof value === "function" ? { get: value } : value;
    Object.defineProperty(target, name, { ...accessors, configurable: true, enumerable: true });
  }
}

const typesOfMessagesFromThirdParties = {
  BASE_MSGDISP: {
    BASE: "Base",
    DESKTOP_BEFORESHORTCUTLOADED: "Desktop/BeforeShortcutLoaded",
    STARTMENU_BEFORELOADED: "StartMenu/BeforeLoaded",
    STARTMENUGENERAL_BEFORELOADED: "StartGeneralFunctionsMenu/BeforeLoaded",
    PANELHIDEQuery: "PanelHideQuery",
    GETDIRTY: "GetDirty",
  },
  BASE_WFS_MSGDISP: {
    WFSADDWFT: "WFS/AddWft",
    WFSADDWFTFORMDEF: "WFS/AddWftFormDef",
    WFSADDWFTTRANSEXTINFO: "WFS/AddWftTransExtInfo",
    WFSADDCANNOTCREATEWFT: "WFS/AddCanNotCreateWft",
    WFSADDCANNOTREFUSEWFT: "WFS/AddCanNotRefuseWft",
    WFSADDCANNOTOKWFTONCETIME: "WFS/AddCanNotOkWftOnceTime",
    WFSADDCANNOTRefuseWFTONCETIME: "WFS/AddCanNotRefuseWftOnceTime",
    WFSADDWFTTREEDEF: "WFS/AddWftTreeDef",
  },
  BASE_WORKFLOW_MSGDISP: {
    ADDWFTEVENT: "WorkFlow/AddWftEvent",
    WFTCREATEFROMMODEL: "WorkFlow/WftCreateFromModel",
    WFTCREATEFROMMODELONLYCOPYDATA: "WorkFlow/WftCreateFromModelOnlyCopyData",
    EDIT_WIN_ADDBUTTONS: "WorkFlow/AddButtons",
    EDIT_WFE_GET_APPLICANT_FORM: "WorkFlow/GetApplicantForm",
    EDIT_WFE_GET_APPROVE_FORM: "WorkFlow/GetApproveForm",
    EDIT_WIN_BEFORELOADED: "User/EditWinBeforeLoaded",
    EDIT_WIN_PRINT: "WorkFlow/Print",
  },
  BASE_TODO_MSGDISP: { TODOLISTSHOW: "Todo/TodoListShow", TODOLISTITEMCLICK: "Todo/TodoListItemClick" },
  BASE_IMSG_MSGDISP: { IMSGSHOW: "IMsg/IMsgShow", IMSGITEMCLICK: "IMsg/IMsgItemClick" },
};

const PostCall = (receiverName: string, message: unknown): boolean =>
  thirdPartyMessenger.deliverOrQueueMessage(receiverName, message);
const QXMS = {
  PostCall,
  ...permissions,
  MIMETYPE,
  ...configValues,
  GetValueByType: configValues.readDisplayValue,
  CalcDptPath: departmentPathInBranch,
  ...values,
  ...typesOfMessagesFromThirdParties,
  CWftValueReader,
  ...notificationGlobals,
};
const managerClasses = {
  ...smallMgrs,
  ...{ CAppMgr, CBrowserMgr, CUserMgr, CModelMgr, CLoginMgr, CLpWaitMessageMgr, CTodoMgr, CWfsMgr, CWorkFlowMgr },
};
const recordClasses = { CUser, CWorkFlow, CWfs, CBaseWft: makeCallableWithoutNew(CBaseWft), CAttMgr };

/** Third-party modules add these functions to `app` if they cover the page with their own layer. */
interface AppGlobal {
  IMPL: object;
  IsShowCustErrorLayer?(): boolean;
  HideCustErrorLayer?(): void;
}

/** `shell` has globals from the files of `src/shell`. `controllers` has functions that return the controllers. */
export function exposeAllGlobals(shell: ValuesByName, controllers: Record<string, () => unknown>): void {
  addMemberAliases();
  addMeasuringElement("labelEl");
  extendBuiltInPrototypes();
  addRequestObjectsToManagers();
  addThirdPartyManagerMethods();
  addDesktopChoiceMethods();
  addThirdPartyRequestMethods();
  addRequestFunctionsToTaskQueue();
  exposeGlobals({
    TOLM,
    TOOLS,
    QXMS,
    BASENS: { MIMETYPE },
    ...makeAppGlobals(controllers),
    "QXMS.MODEL": { ...managerClasses, ...recordClasses, CBaseModel: makeCallableWithoutNew(CBaseModel) },
    "QXMS.CONTROLLER": {
      CAppCtl,
      CBModeWindowMgrCtl,
      CMobileAppCtl,
      CMobileWidgetCreator,
      CTodoTaskCtl,
      CWfsCtl,
      CWorkflowCtl,
    },
    "Vexlib.UI": { CMarkDownEditor },
    "QXMS.UI.MOBILE": {
      AttPanel,
      CDiscussEditor,
      ComboBoxField,
      MultiContentSelectField,
      PageList: ThirdPartyPageList,
      SuggestSelectField,
    },
    UX: { AutoWrapTextArea },
  });
  const g_stBModInitPath = "/DRes/Plugin/{PluginName}/fend/mobile/js/entry.js";
  Object.assign(globalThis, shell, {
    g_rootApiNexus: thirdPartyMessenger,
    g_stBModInitPath,
    GetQueryStringByName,
  });
  defineGetters(globalThis, {
    g_lpkMain: getLanguagePack,
    g_iLoadMask: () => pageUi.loadMask,
    g_bIsNative: () => environment.isNative,
    g_stAppVersion: () => environment.version,
    g_stServerBaseUrl: () => environment.serverBaseUrl,
    g_stFendRootDir: () => environment.clientRootUrl,
  });
  const appGlobal = (globalThis as { app?: AppGlobal }).app!;
  defineGetters(appGlobal, {
    stLoginPageUrl: loginPageUrl,
    iGeoLocation: () => context.geoState.lastPosition,
    gnMaxLocationCount: () => context.geoState.maxRecentCount,
    stXTmpSID: {
      get: () => environment.temporarySessionId,
      set: (id: unknown) => {
        environment.temporarySessionId = String(id ?? "");
      },
    },
  });
  defineGetters(appGlobal.IMPL, {
    stLocale: { get: GetLocale, set: SetLocale },
    stTitle: { get: context.GetTitle, set: context.SetTitle },
  });
  layers.open({
    kind: "third-party",
    name: "CustErrorLayer",
    isOpen: () => appGlobal.IsShowCustErrorLayer?.() ?? false,
    close: () => appGlobal.HideCustErrorLayer?.(),
  });
}
