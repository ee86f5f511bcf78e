/** Functions by which business modules register parts for the desktop client. This client only stores them. */
import { HookTable, moduleHooks } from "../../app/hook-registry.ts";
import { pageUi } from "../../app/page-ui.ts";
import { doNothing } from "./do-nothing.ts";

type Callback = (this: unknown, arg?: unknown) => unknown;

/**
 * The functions use the enclosing array and not `this`, so they can be stored under other names
 * and called from any object.
 */
function makeCallbackList() {
  const callbacks: Callback[] = [];
  return {
    callbacks,
    add(callback?: Callback | null): void {
      // A missing callback is ignored, but duplicates aren't: a callback that is added twice runs
      // twice.
      if (callback) callbacks.push(callback);
    },
    run(scope?: unknown, arg?: unknown): void {
      // Runs in the order of registration and drops the return values. If a callback throws, the
      // later ones don't run and the caller gets the error.
      for (const callback of callbacks) callback.call(scope, arg);
    },
  };
}

/** Creates a list for each pair of names: the first function adds an item or several, the second returns the list. */
export function makeItemLists(names: readonly (readonly [add: string, get: string])[]): Record<string, unknown> {
  const functionsByName: Record<string, unknown> = {};
  for (const [add, get] of names) {
    // Each pair has its own array, which its two functions share.
    const items: unknown[] = [];
    // null and undefined add nothing, while 0 and "" are kept. An array is unpacked by one level:
    // [1, 2] adds two items, but [[1, 2]] adds the single item [1, 2].
    functionsByName[add] = (item?: unknown) => items.push(...[item ?? []].flat());
    // This is the list itself and not a copy, so a caller that keeps it sees later additions, and
    // its changes affect everyone.
    functionsByName[get] = () => items;
  }
  return functionsByName;
}

/**
 * Builds an object type from a list of name pairs. N selects the name in each pair: for
 * ["AddRoleUCLData", "DoRoleUCLData"], 0 gives the key "AddRoleUCLData" and 1 gives
 * "DoRoleUCLData".
 */
type FunctionsByName<T extends readonly (readonly [string, string])[], N extends 0 | 1, F> = {
  [P in T[number] as P[N]]: F;
};

/**
 * A new pair here is enough to create both functions and their types. The adding name must come
 * first. `as const` keeps the literal names, without which the types would accept any string as a
 * key.
 */
const namesOfAddAndRunFunctions = [
  ["AddRoleEditWindowCallback", "DoRoleEditWindowCallback"],
  ["AddDelegationPanelCallback", "DoDelegationPanelCallback"],
  ["AddWfsTypeTreeDef", "DoWfsWindowCallback"],
  ["AddBeforeEditWorkFlowCallBack", "DoBeforeCreateEditWorkFlowPanelCallBack"],
  ["AddEditUserPersonalCallBack", "DoEditUserPersonalCallBack"],
  ["AddShowEditUserWinCallBack", "DoShowEditUserWinCallBack"],
  ["AddShowEditUserNEIWinCallBack", "DoShowEditUserNEIWinCallBack"],
  ["AddEditUserOnOkExportValueCallBack", "DoEditUserOnOkExportValueCallBack"],
  ["AddBeforeShowUserAdvCb", "DoBeforeShowUserAdvCb"],
  ["AddEditSiteWinAfterrenderCb", "DoEditSiteWinAfterrenderCb"],
  ["AddShowEditSiteWinCb", "DoShowEditSiteWinCb"],
  ["AddEditSiteWinOnOkExportValueCb", "DoEditSiteWinOnOkExportValueCb"],
  ["AddEditGroupWinAfterrenderCb", "DoEditGroupWinAfterrenderCb"],
  ["AddShowEditGroupWinCb", "DoShowEditGroupWinCb"],
  ["AddEditGroupWinOnOkExportValueCb", "DoEditGroupWinOnOkExportValueCb"],
  ["AddRoleUCLData", "DoRoleUCLData"],
] as const;

const namesOfAddAndGetFunctions = [
  ["AddEditWorkFlowLoadBModJs", "GetEditWorkFlowLoadBModJs"],
  ["AddEditUserPersonalLoadBModJs", "GetEditUserPersonalLoadBModJs"],
  ["AddEditSiteWinAfterCreateLoadBModJs", "GetEditSiteWinAfterCreateLoadBModJs"],
  ["AddEditGroupWinAfterCreateLoadBModJs", "GetEditGroupWinAfterCreateLoadBModJs"],
  ["AddEditWfeExtButtons", "GetEditWfeExtButtons"],
  ["AddCanNotRefuseWft", "GetCanNotRefuseWft"],
  ["AddBModStartMenuItem", "GetBModStartMenuItem"],
  ["AddRoleACEAftereditEntityScope", "GetRoleACEAftereditEntityScope"],
  ["AddRoleACEOnlyDptGeoAnyScope", "GetRoleACEOnlyDptGeoAnyScope"],
  ["AddRoleIgnoreScope", "GetRoleIgnoreScope"],
  ["AddUserOpBModMenu", "GetUserOpBModMenu"],
  ["AddBModEditUserWestPanleIcon", "GetBModEditUserWestPanleIcon"],
] as const;

/**
 * The index 0 or 1 must match the position that the name has in its pair, because the cast in
 * `makeHookFunctionPairs` hides a mismatch from the compiler.
 */
type HookFunctionPairs = FunctionsByName<typeof namesOfAddAndRunFunctions, 0, (callback?: Callback | null) => void> &
  FunctionsByName<typeof namesOfAddAndRunFunctions, 1, (scope?: unknown, arg?: unknown) => void> &
  FunctionsByName<typeof namesOfAddAndGetFunctions, 0, (item: unknown) => void> &
  FunctionsByName<typeof namesOfAddAndGetFunctions, 1, () => unknown[]>;

function makeHookFunctionPairs(): HookFunctionPairs {
  const hookFunctionsByName: Record<string, unknown> = {};
  for (const [add, run] of namesOfAddAndRunFunctions) {
    // A new list for each pair keeps the callbacks of one hook from running for another.
    const callbackList = makeCallbackList();
    Object.assign(hookFunctionsByName, { [add]: callbackList.add, [run]: callbackList.run });
  }
  return { ...hookFunctionsByName, ...makeItemLists(namesOfAddAndGetFunctions) } as unknown as HookFunctionPairs;
}

interface ReportEditor {
  stEditorId: string;
  iParams: unknown;
}

/**
 * Creates functions with which third-party modules register parts for the desktop client. This client only stores them.
 */
function makeDesktopHooks() {
  // All this state lives in the closure. The function is called once, when the module loads, so
  // all callers on the page share the same registrations.
  const shortcutClickCallbacks = makeCallbackList();
  const mayHidePanelCallbacks = makeCallbackList();
  const isDirtyCallbacks = makeCallbackList();
  const shortcutsById: Record<string, unknown> = {};
  const parametersByReportEditor: Record<string, unknown> = {};
  const valueSettersByName: Record<string, unknown> = {};
  const menuItemsByName: Record<string, unknown[]> = {};
  // A Map, because a key can be any value here. Objects as keys are compared by identity.
  const callbacksForLinkingNewRequest = new Map<unknown, Callback>();
  const requestCopyCallbacks = new HookTable<number, Callback>();
  const messageEditorCallbacks = new HookTable<string, Callback>();
  // As sets, they ignore a type that is added again. The getters return the sets themselves, so
  // clearing one also empties it for a caller that got it earlier.
  const [approvalBlocks, refusalBlocks] = [new Set<number>(), new Set<number>()];
  return {
    AddEditWfeFromModelOnlyCopyDataCallback: requestCopyCallbacks.add,
    IsCreateFromModelOnlyCopyDataWftExist: requestCopyCallbacks.has,
    DoEditWfeFromModelOnlyCopyDataCallback: requestCopyCallbacks.run,
    AddCanNotOkOnceTimeWft: (type: number): unknown => approvalBlocks.add(type),
    GetCanNotOkOnceTimeWft: () => approvalBlocks,
    ClearCanNotOkOnceTimeWft: () => approvalBlocks.clear(),
    AddCanNotRefuseOnceTimeWft: (type: number): unknown => refusalBlocks.add(type),
    GetCanNotRefuseOnceTimeWft: () => refusalBlocks,
    ClearCanNotRefuseOnceTimeWft: () => refusalBlocks.clear(),
    AddIMsgTypeForShowEditor: messageEditorCallbacks.add,
    // The tip is hidden first, whether or not a callback exists for this type of message.
    ShowEditorByIMsgType(messageType: string, id: string): unknown {
      pageUi.hideInfoTip();
      return messageEditorCallbacks.run(undefined, messageType, id);
    },
    DoWfeQueryWindowCallback: doNothing, // this client has no such window
    AddDeskTopShortcutClick: shortcutClickCallbacks.add,
    DoDeskTopShortcutClick: (arg: unknown): void => shortcutClickCallbacks.run(undefined, arg),
    AddHideQueryCbs: mayHidePanelCallbacks.add,
    // A single callback that returns exactly false prevents hiding, and the ones after it aren't
    // asked. One that returns nothing doesn't object, and without callbacks the result is true.
    ShouldHide: (arg: unknown): boolean => mayHidePanelCallbacks.callbacks.every((query) => query(arg) !== false),
    AddGetDirtyCbs: isDirtyCallbacks.add,
    // Only exactly true counts as dirty, so a truthy value such as 1 doesn't. Without callbacks
    // the result is false.
    IsDirty: (): boolean => isDirtyCallbacks.callbacks.some((query) => query() === true),
    // An item with an id that is already present replaces the earlier one.
    AddBModDesktopShortcutItems(item?: { m_stId: string }): void {
      if (item) shortcutsById[item.m_stId] = item;
    },
    GetBModDesktopShortcutItems: () => shortcutsById,
    // Takes one editor or an array of them. The last registration for an editor id wins.
    AddReportQueryEditorParams(editors: ReportEditor | ReportEditor[]): void {
      for (const { stEditorId, iParams } of [editors].flat()) parametersByReportEditor[stEditorId] = iParams;
    },
    GetReportQueryEditorParams: () => parametersByReportEditor,
    // Merges the setters into one object, so a later setter replaces an earlier one with the same
    // name.
    AddUserAdvRhsValueFnSetValue: (setters: object): unknown => Object.assign(valueSettersByName, setters),
    GetUserAdvRhsValueFnSetValue: () => valueSettersByName,
    // Serves for both reading and registering: the first call for a name creates its array, and
    // later calls return the same one. A module adds menu items by pushing to the result, so it
    // must not become a copy.
    GetBModSelfMgrCb(menuName: string): unknown[] {
      menuItemsByName[menuName] ??= [];
      return menuItemsByName[menuName];
    },
    // Holds one callback for each key, so a second registration replaces the first.
    AddCreateWfeSetRefByCallback: (key: unknown, callback: Callback): unknown =>
      callbacksForLinkingNewRequest.set(key, callback),
    // Returns the callback without running it, or undefined if the key has none. The caller has to
    // call it.
    GetCreateWfeSetRefByCallback: (key: unknown) => callbacksForLinkingNewRequest.get(key),
  };
}

/** All registrations, by the names that third-party code calls. */
export const thirdPartyHooks = Object.assign(moduleHooks, makeHookFunctionPairs(), makeDesktopHooks());
