/** Functions by which business modules register parts for the desktop client. This client only stores them. */
import { Hooks, hooks } from "../../app/hook-registry.ts";
import { screens } from "../../app/screens.ts";

type Callback = (this: unknown, arg?: unknown) => unknown;

function callbackList() {
  const callbacks: Callback[] = [];
  return {
    callbacks,
    add(callback?: Callback | null): void {
      if (callback) callbacks.push(callback);
    },
    run(scope?: unknown, arg?: unknown): void {
      for (const callback of callbacks) callback.call(scope, arg);
    },
  };
}

function itemList() {
  const items: unknown[] = [];
  return { add: (item: unknown): unknown => items.push(...[item].flat()), get: (): unknown[] => items };
}

type Names<T extends readonly (readonly [string, string])[], N extends 0 | 1, F> = { [P in T[number] as P[N]]: F };

const callbackNames = [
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

const itemNames = [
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

type Lists = Names<typeof callbackNames, 0, (callback?: Callback | null) => void> &
  Names<typeof callbackNames, 1, (scope?: unknown, arg?: unknown) => void> &
  Names<typeof itemNames, 0, (item: unknown) => void> &
  Names<typeof itemNames, 1, () => unknown[]>;

function makeLists(): Lists {
  const lists: Record<string, unknown> = {};
  for (const [add, run] of callbackNames) {
    const list = callbackList();
    Object.assign(lists, { [add]: list.add, [run]: list.run });
  }
  for (const [add, get] of itemNames) {
    const list = itemList();
    Object.assign(lists, { [add]: list.add, [get]: list.get });
  }
  return lists as unknown as Lists;
}

interface ReportEditor {
  stEditorId: string;
  iParams: unknown;
}

/** Registrations that need code of their own. */
function makeTables() {
  const shortcutClicks = callbackList();
  const hideQueries = callbackList();
  const dirtyQueries = callbackList();
  const shortcuts: Record<string, unknown> = {};
  const reportEditors: Record<string, unknown> = {};
  const userSetters: Record<string, unknown> = {};
  const menus: Record<string, unknown[]> = {};
  const references = new Map<unknown, Callback>();
  const copies = new Hooks<number, Callback>();
  const messageEditors = new Hooks<string, Callback>();
  const [approvedOnce, refusedOnce] = [new Set<number>(), new Set<number>()];
  return {
    AddEditWfeFromModelOnlyCopyDataCallback: copies.add,
    IsCreateFromModelOnlyCopyDataWftExist: copies.has,
    DoEditWfeFromModelOnlyCopyDataCallback: copies.run,
    AddCanNotOkOnceTimeWft: (type: number): unknown => approvedOnce.add(type),
    GetCanNotOkOnceTimeWft: () => approvedOnce,
    ClearCanNotOkOnceTimeWft: () => approvedOnce.clear(),
    AddCanNotRefuseOnceTimeWft: (type: number): unknown => refusedOnce.add(type),
    GetCanNotRefuseOnceTimeWft: () => refusedOnce,
    ClearCanNotRefuseOnceTimeWft: () => refusedOnce.clear(),
    AddIMsgTypeForShowEditor: messageEditors.add,
    ShowEditorByIMsgType(type: string, id: string): unknown {
      screens.hideInfoTip();
      return messageEditors.run(undefined, type, id);
    },
    DoWfeQueryWindowCallback(): void {},
    AddDeskTopShortcutClick: shortcutClicks.add,
    DoDeskTopShortcutClick: (arg: unknown): void => shortcutClicks.run(undefined, arg),
    AddHideQueryCbs: hideQueries.add,
    ShouldHide: (arg: unknown): boolean => hideQueries.callbacks.every((query) => query(arg) !== false),
    AddGetDirtyCbs: dirtyQueries.add,
    IsDirty: (): boolean => dirtyQueries.callbacks.some((query) => query() === true),
    AddBModDesktopShortcutItems(item?: { m_stId: string }): void {
      if (item) shortcuts[item.m_stId] = item;
    },
    GetBModDesktopShortcutItems: () => shortcuts,
    AddReportQueryEditorParams(editors: ReportEditor | ReportEditor[]): void {
      for (const { stEditorId, iParams } of [editors].flat()) reportEditors[stEditorId] = iParams;
    },
    GetReportQueryEditorParams: () => reportEditors,
    AddUserAdvRhsValueFnSetValue: (setters: object): unknown => Object.assign(userSetters, setters),
    GetUserAdvRhsValueFnSetValue: () => userSetters,
    GetBModSelfMgrCb(name: string): unknown[] {
      menus[name] ??= [];
      return menus[name];
    },
    AddCreateWfeSetRefByCallback: (key: unknown, callback: Callback): unknown => references.set(key, callback),
    GetCreateWfeSetRefByCallback: (key: unknown) => references.get(key),
  };
}

/** All registrations, by the names that third-party code calls. */
export const allHooks = Object.assign(hooks, makeLists(), makeTables());
