/**
 * The names by which desktop pages and business modules of others reach the client on the main page.
 * Nothing here does anything: our own code imports what stands behind the names.
 */
import { GetQueryStringByName, GetXhrQueryString, loginPageUrl, place } from "../app/address.ts";
import * as boxes from "../app/boxes.ts";
import * as context from "../app/context.ts";
import { CBModeWindowMgrCtl } from "../app/hook-registry.ts";
import * as localData from "../app/local-data.ts";
import { mainPack } from "../app/lpk.ts";
import { BASE_MSGDISP, CAppCtl, g_rootApiNexus } from "../app/messages.ts";
import * as notifications from "../app/notifications.ts";
import * as page from "../app/page.ts";
import * as pageFiles from "../app/page-files.ts";
import * as phoneTools from "../app/phone-tools.ts";
import { screens } from "../app/screens.ts";
import { CApiNexus } from "../core/api-nexus.ts";
import { CConfig } from "../core/config.ts";
import * as configValues from "../core/config-values.ts";
import { CSV } from "../core/csv.ts";
import * as dates from "../core/date-time.ts";
import { CKeywordTree } from "../core/keyword-tree.ts";
import { CLangPack } from "../core/lang-pack.ts";
import * as library from "../core/library.ts";
import * as numbers from "../core/numbers.ts";
import * as permissions from "../core/permissions.ts";
import * as sha1 from "../core/sha1.ts";
import * as text from "../core/text.ts";
import * as coordinates from "../device/coordinates.ts";
import * as maps from "../device/map/map.ts";
import { GetCurrentAccuracyPosition } from "../device/position.ts";
import { AttPanel } from "../discussion/attachments.ts";
import { CDiscuss } from "../discussion/discuss.ts";
import { CDiscussEditor } from "../discussion/discuss-editor.ts";
import { CFileUpload } from "../discussion/file-upload.ts";
import { CMarkDownEditor } from "../discussion/markdown-editor.ts";
import { mimeTypesByExtension } from "../discussion/mime-types.ts";
import { ShowAttDetail } from "../discussion/show-attachment.ts";
import * as textEdit from "../discussion/text-edit.ts";
import { CAppMgr } from "../model/app-mgr.ts";
import { CBrowserMgr } from "../model/browser-mgr.ts";
import { CModelMgr } from "../model/model-mgr.ts";
import { CUser } from "../model/records/company.ts";
import { TransRevOperator } from "../model/setting-table.ts";
import * as smallMgrs from "../model/small-mgrs.ts";
import { CUserMgr } from "../model/user-mgr.ts";
import { CBaseModel } from "../net/base-model.ts";
import { CLoginMgr } from "../net/login.ts";
import { CLpWaitMessageMgr } from "../net/long-poll.ts";
import * as sentElsewhere from "../net/sent-elsewhere.ts";
import { Process401RetryIfNeed, RetryAutoLogin } from "../net/session.ts";
import { CTaskQueue, SynAjax } from "../net/task-queue.ts";
import { AutoWrapTextArea } from "../ui/auto-wrap-text-area.ts";
import { ComboBoxField } from "../ui/combo-box.ts";
import { CContainerStatus } from "../ui/container-status.ts";
import * as dragDrop from "../ui/drag-drop.ts";
import { CLoadMask } from "../ui/load-mask.ts";
import { MultiContentSelectField } from "../ui/multi-content-select.ts";
import { PageList } from "../ui/page-list.ts";
import { CPageNav, pageNav } from "../ui/page-nav.ts";
import { CPageTip } from "../ui/page-tip.ts";
import * as pageTools from "../ui/page-tools.ts";
import { CPicViewer, ShowPic } from "../ui/pic-viewer.ts";
import { SlidingPagingStruct } from "../ui/sliding-paging.ts";
import { PlaySound } from "../ui/sound.ts";
import { SuggestSelectField } from "../ui/suggest-select.ts";
import { CWfsCtl, CWorkflowCtl } from "../workflow/controllers.ts";
import { CWftValueReader } from "../workflow/model/value-reader.ts";
import { CWorkFlow } from "../workflow/model/workflow.ts";
import { CTodoTaskCtl } from "../workflow/todo-controller.ts";
import { publish } from "./names.ts";
import { CMobileAppCtl, contextNames } from "./page-context.ts";
import { addOperations } from "./value-operations.ts";

type Members = Record<string, unknown>;

/** Values that change while the page lives are read anew each time. */
function live(target: object, getters: Record<string, () => unknown>): void {
  // Each function becomes the getter itself instead of being called here, so `target` holds no
  // value of its own. The work is done at the moment somebody reads the name.
  for (const [name, get] of Object.entries(getters)) {
    // Without a setter, assigning to such a name throws in strict code and is silently ignored in
    // sloppy code. `configurable` lets a later `defineProperty` replace the getter.
    Object.defineProperty(target, name, { get, configurable: true, enumerable: true });
  }
}

/**
 * Taken out by name because `TOLM.CRYPTO` sorts them into `HASH` and `MAC`.
 */
const { HexSha1, BlobSha1, Sha1UnitTest_, HexHmacSha1, BlobHmacSha1 } = sha1;

/**
 * Where two spread modules share a name, the later one wins, so in `STR` a function of `page`
 * hides one of `library`. A spread copies the exports as they are when this line runs. `EVT` and
 * `IO` are the module namespaces themselves: they follow later changes of an export, but nobody
 * can assign to their members.
 */
const TOLM = {
  CConfig,
  CTaskQueue,
  CApiNexus,
  CKeywordTree,
  CLangPack,
  CSV,
  STR: { ...library, ...page },
  MOB: { ...page, ...dragDrop },
  EVT: page,
  IO: pageFiles,
  PLAT: {
    Swap16: library.Swap16,
    Swap32: library.Swap32,
    SetScaledBackground: pageTools.SetScaledBackground,
    // The answer is yes on every device; nothing is tested.
    HasLongPollingSupport: () => true,
    // Does nothing, but the name has to exist, or a call to it would throw.
    HookHostAppEnv() {},
  },
  CRYPTO: { HASH: { HexSha1, BlobSha1, Sha1UnitTest_ }, MAC: { HexHmacSha1, BlobHmacSha1 } },
  // Looks for one own property of the global object and doesn't split the name at dots, so "QXMS"
  // is found once it is published, while "QXMS.MODEL" is looked up as a single name. Anything but
  // a string gives false.
  HasNS: (name: unknown): boolean => typeof name === "string" && Object.hasOwn(globalThis, name),
  stRootOfLibtolm: "libtolm",
};

/** The queue's own request object, made when somebody first wants it. */
function GetXhrByTqTask(queue: CTaskQueue): XMLHttpRequest {
  // One queue keeps one request object: the first call makes it and stores it under "xhr", and
  // later calls for the same queue get that same object back.
  const xhr = queue.GetVar<XMLHttpRequest>("xhr") ?? pageFiles.NewXhr();
  queue.SetVar("xhr", xhr);
  return xhr;
}

/** A text that the list lacks becomes an entry of its own; a number is an entry's place in the language pack. */
function SetCmbValueByLpkIndexOrString(field: SuggestSelectField, value: string | number): void {
  // Values are compared as text, so a row whose value is the number 5 counts as known for "5". A
  // `value` that is itself a number never matches here, which does no harm, because the next line
  // adds only strings.
  const isKnown = field.rows.some((row) => String(field.valueOf(row)) === value);
  // With the rows a and b, the value "c" gives the field three rows, the last being ["c", "c",
  // "c"]. An empty string adds no row. The field gets a new array, and its old one isn't changed.
  if (typeof value === "string" && value !== "" && !isKnown) field.setData([...field.rows, [value, value, value]]);
  // This has to come after `setData`, so that a text that was just added already has its row when
  // it is selected.
  field.setValue(value);
}

/**
 * The pressed state is the `aria-pressed` attribute, and no CSS class is touched. Any iterable of
 * elements will do, such as a NodeList or an array.
 */
function RemoveSegBtnPressedCls(buttons: Iterable<Element>): void {
  for (const button of buttons) button.ariaPressed = "false";
}

/** Operations on text boxes do nothing when they get none. */
const forTextBoxes = Object.fromEntries(
  Object.entries(textEdit).map(([name, run]) => [
    name,
    (first?: { txt?: unknown } | Element, ...rest: unknown[]) =>
      first instanceof Element || first?.txt ? (run as (...all: unknown[]) => unknown)(first, ...rest) : undefined,
  ]),
);

/**
 * These three are split off so that the spread of `otherBoxes` doesn't put them directly into
 * `TOOLS`; modules find them under `TOOLS.EXT.MSG`.
 */
const { ShowError, ShowInfo, Confirm, ...otherBoxes } = boxes;

/**
 * Order counts here: members written out below the spreads replace spread ones of the same name.
 * The two text area functions stand here unguarded, while their counterparts in `TEXT` return
 * undefined if they get no text box.
 */
const TOOLS = {
  ...dates,
  ...numbers,
  ...text,
  ...localData,
  ...phoneTools,
  ...maps,
  CalcDistanceOnMap: coordinates.CalcDistanceOnMap,
  GPS: { ...coordinates, GetCurrentAccuracyPosition },
  ...pageTools,
  ...otherBoxes,
  ...sentElsewhere,
  // Takes a list even for a single address, because a bare string would be walked through
  // character by character.
  LoadCss(addresses: string[]) {
    for (const address of addresses) pageFiles.LoadCss(address);
  },
  // Returns nothing, so a caller gets no sign from it that the scripts have run.
  LoadJs(addresses: string[]) {
    for (const address of addresses) pageFiles.LoadJsFromOtherSite(address);
  },
  LoadPlgHelpLpkInfo: pageFiles.LoadPlgHelpLpkInfo,
  LoadFile: pageFiles.LoadFile,
  GetXhrQueryString,
  GetXhrByTqTask,
  SynAjax,
  RetryAutoLogin,
  Process401RetryIfNeed,
  SortTable: library.SortTable,
  CONSTANT: { TYPE: { STRING: 1, DWORD: 4, QWORD: 5, DOUBLE: 7, BOOL: 8, SUBKEY: 101 } },
  EXT: {
    MSG: { ShowError, ShowInfo, Confirm },
    SetPopWindowZIndex() {},
    SetCmbValueByLpkIndexOrString,
    RemoveSegBtnPressedCls,
  },
  TransRevOperator,
  TEXT: forTextBoxes,
  TextAreaAutoHeight: textEdit.TextAreaAutoHeight,
  RegistTextAreaAutoHeight: textEdit.RegistTextAreaAutoHeight,
  UI: { CPageTip },
  CContainerStatus,
  CDiscuss,
  CFileUpload,
  CLoadMask,
  CPageNav,
  CPicViewer,
  /** Await it: the converter comes when it is needed. */
  MarkDownMakeHtml: async (o: { stStr: string }) => (await import("../discussion/markdown.ts")).MarkDownMakeHtml(o),
  PlaySound,
  ShowAttDetail,
  ShowPic,
  SlidingPagingStruct,
};

/**
 * Modules use these keys exactly as they are spelled, including the mixed case of
 * `WFSADDCANNOTRefuseWFTONCETIME`, so renaming one breaks them. The prefix of a value doesn't
 * always follow its group: `EDIT_WIN_BEFORELOADED` starts with "User/", its neighbours with
 * "WorkFlow/".
 */
const messageNames = {
  BASE_MSGDISP,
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

/**
 * The wrapper calls the method on `g_rootApiNexus`, so it keeps working when a module stores
 * `QXMS.PostCall` in a variable and calls it without its object.
 */
const PostCall = (name: string, message: unknown): boolean => g_rootApiNexus.PostCall(name, message);
const QXMS = {
  PostCall,
  ...permissions,
  ...configValues,
  ...messageNames,
  CWftValueReader,
  ...notifications,
};
const managers = { ...smallMgrs, CAppMgr, CBrowserMgr, CUser, CUserMgr, CModelMgr, CLoginMgr, CLpWaitMessageMgr };

/** What business modules of others hang on `app` when they cover the page with something of their own. */
interface CoveringModule {
  /**
   * A module may lack either method. Without this one, its layer counts as closed.
   */
  IsShowCustErrorLayer?(): boolean;
  HideCustErrorLayer?(): void;
}

/** `shell` has the names of the shell's own scripts, `controllers` the getters of its controllers. */
export function publishPageNames(shell: Members, controllers: Record<string, () => unknown>): void {
  addOperations();
  // `contextNames` is spread between the other groups. If it returned a key that stands above it,
  // such as `TOOLS`, it would replace that whole group instead of adding to it; a key that stands
  // below it would win over its own.
  publish({
    TOLM,
    TOOLS,
    QXMS,
    BASENS: { MIMETYPE: permissions.MIMETYPE },
    ...contextNames(controllers),
    "QXMS.MODEL": { ...managers, CBaseModel, CWorkFlow },
    "QXMS.CONTROLLER": { CAppCtl, CBModeWindowMgrCtl, CMobileAppCtl, CTodoTaskCtl, CWfsCtl, CWorkflowCtl },
    "Vexlib.UI": { CMarkDownEditor },
    "QXMS.UI.MOBILE": {
      AttPanel,
      CDiscussEditor,
      ComboBoxField,
      MultiContentSelectField,
      PageList,
      SuggestSelectField,
    },
    UX: { AutoWrapTextArea },
  });
  // The braces are plain text, not a template: whoever uses this path has to put the module's name
  // in place of `{PluginName}`.
  const g_stBModInitPath = "/DRes/Plugin/{PluginName}/fend/mobile/js/entry.js";
  // These become plain globals without a namespace. The three names at the end win over equal
  // names in `shell`. They are ordinary properties, so a script can overwrite them, unlike the
  // getters that follow.
  Object.assign(globalThis, shell, { g_rootApiNexus, g_stBModInitPath, GetQueryStringByName });
  // Copies of these values would go stale as soon as `place` or `screens` changes.
  live(globalThis, {
    g_lpkMain: mainPack,
    g_iLoadMask: () => screens.loadMask,
    g_bIsNative: () => place.isNative,
    g_stAppVersion: () => place.version,
    g_stServerBaseUrl: () => place.serverBase,
    g_stFendRootDir: () => place.fendRoot,
  });
  // Defined once on the prototype, so every upload object inherits the getter.
  live(CFileUpload.prototype, { imgMimetype: mimeTypesByExtension });
  // Inside this function `page` is the global `app` object and hides the imported module of the
  // same name. `app` must exist by now, because defining properties on undefined throws.
  const page = (globalThis as unknown as { app: CoveringModule }).app;
  live(page, {
    stLoginPageUrl: loginPageUrl,
    iGeoLocation: () => context.geo.last,
    gnMaxLocationCount: () => context.geo.maxCount,
  });
  // Modules may also write this one, so it can't go through `live`. As `configurable` isn't set,
  // it can't be defined again with other functions: a second call of `publishPageNames` with the
  // same `app` would throw here.
  Object.defineProperty(page, "stXTmpSID", {
    get: () => place.temporarySession,
    set: (id: unknown) => {
      // The session is kept as text: null and undefined become "", and the number 12 becomes "12".
      // The value goes to `place`, so code that reads it there sees the change at once.
      place.temporarySession = String(id ?? "");
    },
  });
  // Both functions look the module's methods up at the moment of the call, so a module may add
  // them to `app` long after this registration.
  pageNav().setLayer("module", {
    isOpen: () => page.IsShowCustErrorLayer?.() ?? false,
    close: () => page.HideCustErrorLayer?.(),
  });
}
