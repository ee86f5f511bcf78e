/** How a business module hangs itself into the shell. */
import { watchEffect } from "vue";
import { versionedUrl } from "../app/address.ts";
import { ShowToPcProcess, showException } from "../app/boxes.ts";
import {
  type MainListItem,
  RegistInitMainViewCb,
  RegistMainNavListClickCb,
  RegistViewportReadyCb,
} from "../app/context.ts";
import { hooks } from "../app/hook-registry.ts";
import { lpk } from "../app/lpk.ts";
import { mainPage } from "../app/main-page.ts";
import { type Models, models } from "../app/models.ts";
import { RegistNotificationClickCb } from "../app/notifications.ts";
import { startUpQueue } from "../app/start-up.ts";
import { BITS_READ } from "../core/permissions.ts";
import { runSafely } from "../core/rethrow.ts";
import { ModuleView, type Panel } from "./module-view.ts";
import { exposeGlobals } from "./names.ts";
import { loadView, viewLoader } from "./view-loader.ts";

interface MainRow<P = never> {
  id: string;
  title: string;
  /** A class of `ui/style/icons.css`. */
  glyph: string;
  order: number;
  window: string;
  rights?: string[];
  /** Whether the row has a dot; asked again when what it reads of the panel changes. */
  hasNews?(panel: P): boolean;
}

export interface ModuleDeclaration<P extends Panel = Panel> {
  /** Its folder on the server, "BMOD - HR Common". */
  name: string;
  /** By which others know it: "HRCMN". */
  id?: string;
  /** What the page publishes, by the object that holds it: "QXMS.MODEL". */
  names?: Record<string, object>;
  models?(): Partial<ModuleModels>;
  /** Asked at once, all modules side by side; the start-up queue waits for the answers. */
  startUp?: (() => Promise<unknown> | undefined)[];
  mainRow?: MainRow<P>;
  /** A line about a request in the lists, from what the server keeps for it; amounts stand on the right. */
  summary?: { text(type: number, info: string, request: string): string; isAmount?: boolean };
  todos?: Record<number, { title: string; text(id: string): string; open?(id: string, view: ModuleView<P>): void }>;
  messages?: Record<string, (id: string) => string>;
  /** What the server pushes, by its key. */
  events?: Record<string, (payload: string, view: ModuleView<P>) => void>;
  /** Taps on notifications of the phone, by their type; `data` is never empty. */
  notifications?: Record<string, (data: string, view: ModuleView<P>) => void>;
  /** Request types without a phone form. */
  desktopOnly?: number[];
  /** The script that is loaded when the main list shows. */
  view?: string;
}

interface RunningModule {
  view: ModuleView;
  declaration: ModuleDeclaration;
}

export const moduleFolder = (name: string): string => `/DRes/Plugin/${encodeURIComponent(name)}/fend`;

const running = new Map<string, RunningModule>();
export const registeredModules = (): ReadonlySet<string> => new Set(running.keys());

/** Gives the module's view, for whoever opens it from elsewhere. */
export function defineModule<P extends Panel = Panel>(module: ModuleDeclaration<P>): ModuleView<P> {
  const view = new ModuleView<P>();
  const { name, mainRow } = module;
  running.set(name, { view, declaration: module } as unknown as RunningModule);
  const version = models().GetAppMgr().GetBModVerByName(name);
  publishModule(module, version);
  if (module.models) Object.assign(models() as Models, module.models());
  for (const ask of module.startUp ?? []) waitFor(name, ask);
  if (mainRow) addMainRow(mainRow, () => view.open());
  registerHooks(module, view);
  if (module.view) {
    const address = versionedUrl(`${moduleFolder(name)}/mobile/js/view/${module.view}.js`, version);
    viewLoader.views.set(address, view);
    RegistViewportReadyCb(async (queue) => {
      await loadView(address);
      queue.GoNext();
    });
  }
  return view;
}

function publishModule<P extends Panel>({ id, name, names = {} }: ModuleDeclaration<P>, stBModVersion: unknown): void {
  if (id) {
    const stBMODPATH = `/DRes/Plugin/${name}/fend/`;
    exposeGlobals({ [`QXMS.${id}`]: { stBMODNAME: name, stBMODPATH, stBModVersion }, [`app.IMPL.BMOD.${id}`]: {} });
  }
  exposeGlobals(names);
}

/** The request leaves now; the queue's task only waits, and moves the queue on whatever comes. */
function waitFor(name: string, ask: () => Promise<unknown> | undefined): void {
  const answer = Promise.resolve(runSafely(ask));
  startUpQueue().AppendTask(async (queue) => {
    await answer.catch((error) => showException("err.tq.bmod.model_init", `${name}: ${error}`));
    queue.GoNext();
  });
}

const mayUse = ({ rights }: MainRow): boolean =>
  !rights || rights.some((right) => models().GetAppMgr().HasPermission(right, BITS_READ));

function addMainRow(row: MainRow, open: () => void): void {
  const { id, title, order, glyph, window } = row;
  RegistInitMainViewCb(({ ggstMainListData }) => {
    const item: MainListItem = [id, lpk(title), "", order, glyph, window];
    if (mayUse(row)) ggstMainListData.push(item);
  });
  RegistMainNavListClickCb((tapped) => {
    if (tapped === id) open();
  });
}

function registerHooks<P extends Panel>(module: ModuleDeclaration<P>, view: ModuleView<P>): void {
  const { todos = {}, messages = {}, events = {}, notifications = {}, desktopOnly = [], summary } = module;
  for (const [type, { title, text, open = ShowToPcProcess }] of Object.entries(todos)) {
    hooks.AddTodoTypeForShowEditor(Number(type), (id) => open(id, view), lpk(title));
    hooks.AddTodoTypeForRetrieveCauseBy(Number(type), text);
  }
  for (const [type, text] of Object.entries(messages)) hooks.AddIMsgTypeForRetrieveCauseBy(type, text);
  for (const [stKey, run] of Object.entries(events)) {
    const fnCallback = ([, payload = ""]: readonly (string | undefined)[]) => run(payload, view);
    models().GetLpWaitMessageMgr().RegistLpCallback({ stKey, fnCallback });
  }
  for (const [mixType, run] of Object.entries(notifications)) {
    const fnCb = ({ data = "" }) => (data === "" || data === "0" ? undefined : run(data, view));
    RegistNotificationClickCb({ mixType, fnCb });
  }
  for (const type of desktopOnly) hooks.AddWfsTypeRenderFormCallback(type, null);
  if (summary) addSummary(module.name, summary);
}

function addSummary(stCategory: string, { text, isAmount }: NonNullable<ModuleDeclaration["summary"]>): void {
  const fnTransCb = ({ nWftId = 0, stExtInfo = "", stWfeId = "" }) => ({
    stColTitle: "",
    stDesc: nWftId && stExtInfo ? text(nWftId, stExtInfo, stWfeId) : "",
  });
  hooks.AddWftExtInfoTransObj({ stCategory, bAlignRight: isAmount === true, fnTransCb });
}

function moduleOf(name: string): RunningModule {
  const found = running.get(name);
  if (!found) throw new Error(`${name} has not been defined`);
  return found;
}

/** Under which the summaries of a module's requests are found; empty for a module without any. */
export const requestCategory = (name: string): string => (moduleOf(name).declaration.summary ? name : "");

function markRow({ id, hasNews }: MainRow<Panel>, panel: Panel): void {
  watchEffect(() => {
    const isMarked = hasNews!(panel);
    mainPage()?.markRow(id, isMarked);
  });
}

/** For `defineView`: the module's view script has run. */
export function completeView(name: string, panel?: Panel): void {
  const { view, declaration } = moduleOf(name);
  const { mainRow } = declaration;
  const isOffered = mainRow !== undefined && models().GetAppMgr().CanShowWin(mainRow.window) && mayUse(mainRow);
  void view.complete(panel, isOffered);
  if (panel && isOffered && mainRow.hasNews) markRow(mainRow, panel);
}
