/** How a business module hangs itself into the shell. */
import { versionedUrl } from "../app/address.ts";
import { showException } from "../app/boxes.ts";
import {
  type MainListItem,
  RegistInitMainViewCb,
  RegistMainNavListClickCb,
  RegistViewportReadyCb,
} from "../app/context.ts";
import { ShowToPcProcess } from "../app/desktop-only.ts";
import { lpk } from "../app/lpk.ts";
import { mainPage } from "../app/main-page.ts";
import { post } from "../app/messages.ts";
import { type Models, models } from "../app/models.ts";
import { startUpQueue } from "../app/start-up.ts";
import { BITS_READ } from "../core/permissions.ts";
import { guarded } from "../core/rethrow.ts";
import { CContainerStatus } from "../ui/container-status.ts";
import type { CardPanel } from "../ui/viewport.ts";
import { viewport } from "../ui/viewport.ts";
import { publish } from "./names.ts";

export interface ModuleDeclaration {
  /** Its folder on the server, "BMOD - HR Common". */
  name: string;
  /** By which others know it: "HRCMN". */
  id?: string;
  /** What the page publishes, by the object that holds it: "QXMS.MODEL". */
  names?: Record<string, object>;
  style?: boolean;
  models?(): Partial<ModuleModels>;
  /** Asked at once, all modules side by side; the start-up queue waits for the answers. */
  startUp?: (() => Promise<unknown> | undefined)[];
  mainRow?: {
    id: string;
    title: string;
    icon: string;
    glyph: string;
    order: number;
    window: string;
    rights?: string[];
  };
  todos?: Record<number, { title: string; text(id: string): string; open?(id: string): void }>;
  messages?: Record<string, (id: string) => string>;
  events?: Record<string, (payload: string) => void>;
  /** Request types without a phone form. */
  desktopOnly?: number[];
  /** The script that is loaded when the main list shows. */
  view?: string;
}

/** A module's screen. */
export interface Panel extends CardPanel {
  LoadFirst(): Promise<unknown>;
}

interface ModuleSlot {
  status: CContainerStatus;
  panel?: Panel;
}

export const moduleFolder = (name: string): string => `/DRes/Plugin/${encodeURIComponent(name)}/fend`;

const slots = new Map<string, ModuleSlot>();
export const registeredModules = (): ReadonlySet<string> => new Set(slots.keys());

/** Filled by the shell: loads a module's view script after all that views share. */
export const viewLoader = { load: async (_address: string): Promise<void> => {} };

export function defineModule(module: ModuleDeclaration): { open(): void } {
  const slot: ModuleSlot = { status: new CContainerStatus() };
  const { name, mainRow } = module;
  slots.set(name, slot);
  const version = models().GetAppMgr().GetBModVerByName(name);
  publishModule(module, version);
  if (module.style) addStyle(versionedUrl(`${moduleFolder(name)}/mobile/css/style.css`, version));
  if (module.models) Object.assign(models() as Models, module.models());
  for (const ask of module.startUp ?? []) waitFor(name, ask);
  const open = () => openPanel(slot);
  if (mainRow) addMainRow(mainRow, open);
  registerHooks(module);
  if (module.view) {
    const address = versionedUrl(`${moduleFolder(name)}/mobile/js/view/${module.view}.js`, version);
    RegistViewportReadyCb(async (queue) => {
      await loadView(name, slot, address);
      queue.GoNext();
    });
  }
  return { open };
}

function publishModule({ id, name, names = {} }: ModuleDeclaration, stBModVersion: unknown): void {
  if (id) {
    const stBMODPATH = `/DRes/Plugin/${name}/fend/`;
    publish({ [`QXMS.${id}`]: { stBMODNAME: name, stBMODPATH, stBModVersion }, "app.IMPL.BMOD": { [id]: {} } });
  }
  publish(names);
}

function addStyle(href: string): void {
  document.head.append(Object.assign(document.createElement("link"), { rel: "stylesheet", href }));
}

/** The request leaves now; the queue's task only waits, and moves the queue on whatever comes. */
function waitFor(name: string, ask: () => Promise<unknown> | undefined): void {
  const answer = Promise.resolve(guarded(ask));
  startUpQueue().AppendTask(async (queue) => {
    await answer.catch((error) => showException("err.tq.bmod.model_init", `${name}: ${error}`));
    queue.GoNext();
  });
}

function addMainRow(row: NonNullable<ModuleDeclaration["mainRow"]>, open: () => void): void {
  const { id, title, icon, order, glyph, window, rights } = row;
  RegistInitMainViewCb(({ ggstMainListData }) => {
    const mgr = models().GetAppMgr();
    if (rights && !rights.some((right) => mgr.HasPermission(right, BITS_READ))) return;
    const item: MainListItem = [id, lpk(title), icon, order, glyph, window];
    ggstMainListData.push(item);
  });
  RegistMainNavListClickCb((tapped) => {
    if (tapped === id) open();
  });
}

function registerHooks({ todos = {}, messages = {}, events = {}, desktopOnly = [] }: ModuleDeclaration): void {
  for (const [type, { title, text, open = ShowToPcProcess }] of Object.entries(todos)) {
    const nType = Number(type);
    post({ type: "Todo/TodoListItemClick", callback: open, options: { nType, stTitle: lpk(title) } });
    post({ type: "Todo/TodoListShow", callback: text, options: { nType } });
  }
  for (const [stType, callback] of Object.entries(messages)) {
    post({ type: "IMsg/IMsgShow", callback, options: { stType } });
  }
  for (const [stKey, run] of Object.entries(events)) {
    models()
      .GetLpWaitMessageMgr()
      .RegistLpCallback({ stKey, fnCallback: ([, payload]) => run(payload) });
  }
  for (const nWft of desktopOnly) {
    post({ type: "WFS/AddWftFormDef", callback: null, options: { bInnerExt: true, nWft } });
  }
}

async function loadView(name: string, slot: ModuleSlot, address: string): Promise<void> {
  try {
    await viewLoader.load(address);
    if (!slot.status.IsCompleted()) throw new Error(`${name}: ${address}`);
  } catch (error) {
    const tell = () => showException("Unable to accomplish the specified operation", error);
    slot.status.ChangeStatusToFailed(tell);
  }
}

function openPanel(slot: ModuleSlot): void {
  slot.status.ChangeStatusToWaiting(() => {
    if (!slot.panel) return;
    viewport.show(slot.panel);
    void slot.panel.LoadFirst();
  });
}

/** For `defineView`: the module's view script has run. */
export function completeView(name: string, panel?: Panel): void {
  const slot = slots.get(name);
  if (!slot) throw new Error(`${name} has not been defined`);
  slot.panel = panel;
  if (panel) panel.GoBack ??= () => mainPage()?.ActiveMain();
  slot.status.ChangeStatusToCompleted();
}
