/** Registers a business module with the shell. */
import { watchEffect } from "vue";
import { builtFileUrl } from "../app/address.ts";
import { showDesktopVersionNeeded, showException } from "../app/boxes.ts";
import {
  type MainListItem,
  RegistInitMainViewCb,
  RegistMainNavListClickCb,
  RegistViewportReadyCb,
} from "../app/context.ts";
import { moduleHooks } from "../app/hook-registry.ts";
import { lpk } from "../app/lpk.ts";
import { mainPage } from "../app/main-page.ts";
import { type Models, models } from "../app/models.ts";
import { RegistNotificationClickCb } from "../app/notifications.ts";
import { getStartUpQueue } from "../app/start-up.ts";
import { BITS_READ } from "../core/permissions.ts";
import { runSafely } from "../core/rethrow.ts";
import { exposeGlobals } from "./expose-globals.ts";
import { ModuleView, type Panel } from "./module-view.ts";
import { loadView, viewLoader } from "./view-loader.ts";

interface MainListRow<P = never> {
  id: string;
  title: string;
  /** A class from `ui/style/icons.css`. */
  icon: string;
  order: number;
  window: string;
  rights?: string[];
  /** Returns true if the row should have a dot. Called again when the panel's reactive state changes. */
  hasNews?(panel: P): boolean;
}

export interface ModuleDeclaration<P extends Panel = Panel> {
  /** Name of the module's folder on the server: "BMOD - HR Common". */
  name: string;
  /** Name for third-party code: "HRCMN". */
  id?: string;
  /** Globals for third-party code, by the object that holds them: "QXMS.MODEL". */
  globals?: Record<string, object>;
  models?(): Partial<ModuleModels>;
  /** Functions that send the first requests. All modules send theirs in parallel. The start-up queue waits for them. */
  startUp?: (() => Promise<unknown> | undefined)[];
  mainRow?: MainListRow<P>;
  /**
   * Makes the summary that the lists show for requests of these types, from a text that the server stores. Amounts are
   * right-aligned.
   */
  summary?: {
    types: readonly number[];
    text(type: number, info: string, request: string): string;
    isAmount?: boolean;
  };
  todos?: Record<number, { title: string; text(id: string): string; open?(id: string, view: ModuleView<P>): void }>;
  messages?: Record<string, (id: string) => string>;
  /** Handlers for pushed events, by the event's key. */
  events?: Record<string, (payload: string, view: ModuleView<P>) => void>;
  /** Handlers for taps on the phone's notifications, by type. `data` is never empty. */
  notifications?: Record<string, (data: string, view: ModuleView<P>) => void>;
  /** Request types without a phone form. */
  desktopOnly?: number[];
  /** File name of the view's script, without ".js". It loads after the main list. */
  view?: string;
}

interface DefinedModule {
  view: ModuleView;
  declaration: ModuleDeclaration;
}

export const moduleFolderOf = (name: string): string => `/DRes/Plugin/${encodeURIComponent(name)}/fend`;

const definedModules = new Map<string, DefinedModule>();
export const listDefinedModules = (): ReadonlySet<string> => new Set(definedModules.keys());

/** Returns the module's view, so that its managers can open it. */
export function defineModule<P extends Panel = Panel>(module: ModuleDeclaration<P>): ModuleView<P> {
  const view = new ModuleView<P>();
  const { name, mainRow } = module;
  definedModules.set(name, { view, declaration: module } as unknown as DefinedModule);
  exposeModuleGlobals(module);
  if (module.models) Object.assign(models() as Models, module.models());
  for (const sendStartUpRequest of module.startUp ?? []) sendAtStartUp(name, sendStartUpRequest);
  if (mainRow) addMainRow(mainRow, () => view.open());
  registerHooks(module, view);
  if (module.view) {
    const address = builtFileUrl(`${moduleFolderOf(name)}/mobile/js/view/${module.view}.js`);
    viewLoader.views.set(address, view);
    RegistViewportReadyCb(async (queue) => {
      await loadView(address);
      queue.GoNext();
    });
  }
  return view;
}

function exposeModuleGlobals<P extends Panel>({ id, name, globals: names = {} }: ModuleDeclaration<P>): void {
  if (id) {
    const stBModVersion = models().getLoggedInUserMgr().getModuleVersion(name);
    const moduleFolderUrl = `/DRes/Plugin/${name}/fend/`;
    exposeGlobals({
      [`QXMS.${id}`]: { stBMODNAME: name, stBMODPATH: moduleFolderUrl, stBModVersion },
      [`app.IMPL.BMOD.${id}`]: {},
    });
  }
  exposeGlobals(names);
}

/** Sends a request at once. The start-up queue waits for the response, and continues even after a failure. */
function sendAtStartUp(name: string, send: () => Promise<unknown> | undefined): void {
  const response = Promise.resolve(runSafely(send));
  getStartUpQueue().AppendTask(async (queue) => {
    await response.catch((error) => showException("err.tq.bmod.model_init", `${name}: ${error}`));
    queue.GoNext();
  });
}

const mayUseRow = ({ rights }: MainListRow): boolean =>
  !rights || rights.some((right) => models().getLoggedInUserMgr().HasPermission(right, BITS_READ));

function addMainRow(row: MainListRow, open: () => void): void {
  const { id, title, order, icon, window } = row;
  RegistInitMainViewCb(({ ggstMainListData }) => {
    const item: MainListItem = [id, lpk(title), "", order, icon, window];
    if (mayUseRow(row)) ggstMainListData.push(item);
  });
  RegistMainNavListClickCb((tapped) => {
    if (tapped === id) open();
  });
}

function registerHooks<P extends Panel>(module: ModuleDeclaration<P>, view: ModuleView<P>): void {
  const { todos = {}, messages = {}, events = {}, notifications = {}, desktopOnly = [], summary } = module;
  for (const [type, { title, text, open = showDesktopVersionNeeded }] of Object.entries(todos)) {
    moduleHooks.addTodoEditor(Number(type), (id) => open(id, view), lpk(title));
    moduleHooks.addTodoTextHook(Number(type), text);
  }
  for (const [type, text] of Object.entries(messages)) moduleHooks.addMessageTextHook(type, text);
  for (const [stKey, run] of Object.entries(events)) {
    const fnCallback = ([, payload = ""]: readonly (string | undefined)[]) => run(payload, view);
    models().getServerEventMgr().setEventCallback({ stKey, fnCallback });
  }
  for (const [mixType, run] of Object.entries(notifications)) {
    const handleNotificationTap = ({ data = "" }) => (data === "" || data === "0" ? undefined : run(data, view));
    RegistNotificationClickCb({ mixType, fnCb: handleNotificationTap });
  }
  for (const desktopOnlyRequestType of desktopOnly) moduleHooks.addFormBuilder(desktopOnlyRequestType, null);
  if (summary) addSummary(module.name, summary);
}

function addSummary(stCategory: string, { types, text, isAmount }: NonNullable<ModuleDeclaration["summary"]>): void {
  const formatSummary = ({ nWftId = 0, stExtInfo = "", stWfeId = "" }) => ({
    stColTitle: "",
    stDesc: nWftId && stExtInfo ? text(nWftId, stExtInfo, stWfeId) : "",
  });
  moduleHooks.addSummaryFormatter({ stCategory, bAlignRight: isAmount === true, fnTransCb: formatSummary }, types);
}

function moduleOf(name: string): DefinedModule {
  const definedModule = definedModules.get(name);
  if (!definedModule) throw new Error(`${name} has not been defined`);
  return definedModule;
}
export const viewOfModule = (name: string): ModuleView => moduleOf(name).view;

/**
 * Returns the category under which a module's `summary` is registered: the module's name, or "" if it has no summary.
 */
export const requestCategoryOfModule = (moduleName: string): string =>
  moduleOf(moduleName).declaration.summary ? moduleName : "";

function watchForNews({ id, hasNews }: MainListRow<Panel>, panel: Panel): void {
  watchEffect(() => {
    const hasNewsNow = hasNews!(panel);
    mainPage()?.setNewsDot(id, hasNewsNow);
  });
}

/** Called by `defineView` when the module's view script runs. */
export function attachPanelToView(name: string, panel?: Panel): void {
  const { view, declaration } = moduleOf(name);
  const { mainRow } = declaration;
  const isInMainList =
    mainRow !== undefined && models().getLoggedInUserMgr().CanShowWin(mainRow.window) && mayUseRow(mainRow);
  void view.attachPanel(panel, isInMainList);
  if (panel && isInMainList && mainRow.hasNews) watchForNews(mainRow, panel);
}
