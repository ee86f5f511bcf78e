/** Handles the messages by which third-party modules register callbacks, request types and menu items. */
import { type ThirdPartyMessage, thirdPartyMessenger } from "../../app/messages.ts";
import { CApiNexus, type MessageProcessor } from "../../core/api-nexus.ts";
import { thirdPartyHooks as hooks, makeItemLists } from "./desktop-hooks.ts";
import { withFormElements } from "./form-elements.ts";

// biome-ignore lint/suspicious/noExplicitAny: third-party code passes any values
type RegisterFunction = (this: any, ...args: any[]) => unknown;

/**
 * Appends to the very list that GetBModSelfMgrCb returns, so that must be the stored list and not
 * a copy. `items` may be one item or an array: `[items].flat()` makes a list with one entry from
 * both `a` and `[a]`.
 */
const addGeneralFunctionsMenuItems = (name: string, items: unknown): unknown =>
  hooks.GetBModSelfMgrCb(name).push(...[items].flat());

/**
 * Without a callback the type is still registered, with null as its builder: it is then known but
 * has no form.
 */
const addFormBuilder = (type: number, buildForm?: Parameters<typeof withFormElements>[0]): void =>
  hooks.addFormBuilder(type, buildForm ? withFormElements(buildForm) : null);

/** For a message `name`, `store` is called with the values in `args`, unless a value in `needs` is missing. */
const hookRegistrations: readonly [name: string, needs: string, store: RegisterFunction, args: string][] = [
  ["Desktop/BeforeShortcutLoaded", "bInnerExt", hooks.AddBModDesktopShortcutItems, "iconInfo"],
  ["Desktop/BeforeShortcutLoaded", "bInnerExt", hooks.AddDeskTopShortcutClick, "fnIconClick"],
  ["StartMenu/BeforeLoaded", "mixMenuItem", hooks.AddBModStartMenuItem, "mixMenuItem"],
  ["StartGeneralFunctionsMenu/BeforeLoaded", "bInnerExt", addGeneralFunctionsMenuItems, "type mixMenuItem"],
  ["PanelHideQuery", "bInnerExt", hooks.AddHideQueryCbs, "fnCb"],
  ["GetDirty", "bInnerExt", hooks.AddGetDirtyCbs, "fnCb"],
  ["WFS/AddWft", "iOption", hooks.addRequestType, "iOption"],
  ["WFS/AddWftFormDef", "bInnerExt", addFormBuilder, "nWft callback"],
  ["WFS/AddWftTransExtInfo", "bInnerExt", hooks.addSummaryFormatter, "options"],
  ["WFS/AddCanNotCreateWft", "nWft", hooks.forbidCreatingRequestsOfType, "nWft"],
  ["WFS/AddCanNotRefuseWft", "nWft", hooks.AddCanNotRefuseWft, "nWft"],
  ["WFS/AddCanNotOkWftOnceTime", "nWft", hooks.AddCanNotOkOnceTimeWft, "nWft"],
  ["WFS/AddCanNotRefuseWftOnceTime", "nWft", hooks.AddCanNotRefuseOnceTimeWft, "nWft"],
  ["WFS/AddWftTreeDef", "bInnerExt", hooks.AddWfsTypeTreeDef, "callback"],
  ["WorkFlow/AddWftEvent", "callback", hooks.addActionHook, "nWft stEventName callback"],
  ["WorkFlow/WftCreateFromModel", "callback", hooks.addFollowUpRequestHook, "nWft callback"],
  [
    "WorkFlow/WftCreateFromModelOnlyCopyData",
    "callback",
    hooks.AddEditWfeFromModelOnlyCopyDataCallback,
    "nWft callback",
  ],
  ["WorkFlow/AddButtons", "mixButtons", hooks.AddEditWfeExtButtons, "mixButtons"],
  ["WorkFlow/GetApplicantForm", "nWftType", hooks.addApplicantFormHook, "nWftType callback"],
  ["WorkFlow/GetApproveForm", "nWftType", hooks.addApproveFormHook, "nWftType callback"],
  ["User/EditWinBeforeLoaded", "callback", hooks.AddBeforeEditWorkFlowCallBack, "callback"],
  ["User/EditWinBeforeLoaded", "gLoadJsUrls", hooks.AddEditWorkFlowLoadBModJs, "gLoadJsUrls"],
  ["Todo/TodoListShow", "nType callback", hooks.addTodoTextHook, "nType callback"],
  ["Todo/TodoListItemClick", "nType callback", hooks.addTodoEditor, "nType callback stTitle"],
  ["IMsg/IMsgShow", "stType callback", hooks.addMessageTextHook, "stType callback"],
  ["IMsg/IMsgItemClick", "stType callback", hooks.AddIMsgTypeForShowEditor, "stType callback"],
];

/**
 * Serves all names in the table and selects the rows by the type of the message. Rows with the
 * same name are tested separately, so one "Desktop/BeforeShortcutLoaded" message can store both
 * its icon and its click function. A message that fits no row is ignored.
 */
function storeThirdPartyHook(message: ThirdPartyMessage): void {
  // Values may be at the top level, in `options` or in `iOption`; where a name occurs twice, the
  // later spread wins. The keys `options` and `iOption` themselves stay readable, which rows that
  // pass a whole object need.
  const messageValues: Record<string, unknown> = { ...message, ...message.options, ...message.iOption };
  // numbers may be passed as strings
  const readArgument = (name: string) => (/^n[A-Z]/.test(name) ? Number(messageValues[name]) : messageValues[name]);
  for (const [name, needs, operation, args] of hookRegistrations) {
    // Tests the values before their conversion: 0, "" and false count as missing, but the text "0"
    // does not.
    const isMatch = name === message.type && needs.split(" ").every((one) => messageValues[one]);
    // The table holds bare method references, so `hooks` must be supplied as `this`. For example,
    // nWft "505" with the arguments "nWft stEventName callback" calls addActionHook(505,
    // "OnSubmit", callback). An absent number that the row doesn't need arrives as NaN, other
    // absent values as undefined.
    if (isMatch) operation.apply(hooks, args.split(" ").map(readArgument));
  }
}

const chartFunctions = makeItemLists([
  ["RegistDeskTopRightTopChartItem", "GetDeskTopRightTopChartItem"],
  ["RegistDeskTopRightCenterLeftChartItem", "GetDeskTopRightCenterLeftChartItem"],
  ["RegistDeskTopRightCenterRightChartItem", "GetDeskTopRightCenterRightChartItem"],
]);

/** Passes each message to the processor that is registered for its type. */
export class CAppCtl {
  readonly m_iApiProc = new CApiNexus();
  /**
   * This field and the four below hold the same function. What a call stores depends on the
   * message's type, not on the field through which it is called.
   */
  BeforeDesktopShortcutLoadedProcessor = storeThirdPartyHook;
  BeforeStartMenuLoadedProcessor = storeThirdPartyHook;
  BeforeStartMenuGeneralFunctionLoadedProcessor = storeThirdPartyHook;
  RegisterHideQueryCbProcessor = storeThirdPartyHook;
  RegisterGetDirtyCbProcessor = storeThirdPartyHook;

  constructor() {
    // The chart functions become properties of the instance, so the class type doesn't show them.
    Object.assign(this, chartFunctions);
  }

  /** Passes a message to the function for its type. */
  BaseMsgProcessor(message: ThirdPartyMessage): void {
    // A type without a processor is no error: the message is kept until RegisterProcessor is
    // called for its type.
    this.m_iApiProc.deliverOrQueueMessage(message.type, message);
  }

  RegisterProcessor(name: string, fnProcessor: MessageProcessor): void {
    this.m_iApiProc.registerMessageProcessor(name, fnProcessor);
  }
}

export const thirdPartyMessageDispatcher = new CAppCtl();

export function acceptThirdPartyHooks(): void {
  // The processors are registered before "Base", so that messages which waited in the messenger
  // find them at once and don't have to wait again in the dispatcher.
  for (const [name] of hookRegistrations) thirdPartyMessageDispatcher.RegisterProcessor(name, storeThirdPartyHook);
  // BaseMsgProcessor reads `this.m_iApiProc` and is passed here as a bare function, so the
  // dispatcher goes along as its `this`.
  thirdPartyMessenger.registerMessageProcessor(
    "Base",
    thirdPartyMessageDispatcher.BaseMsgProcessor,
    thirdPartyMessageDispatcher,
  );
}
