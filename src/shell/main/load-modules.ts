/**
 * Finds the installed business modules and runs their entries in the server's order. Modules that were built here hand
 * their parts over, so that all come in one answer, and go first: an entry of others runs as it is, and finds all names.
 */
import { place, versionedUrl } from "../../app/address.ts";
import { chosen, GlobalErrorHandler, pageErrors } from "../../app/boxes.ts";
import { GetInitMainViewCb, GetMainNavListClickCb, GetViewportReadyCb, SetInstallBModName } from "../../app/context.ts";
import { loadScript, whenScriptsLoaded } from "../../app/lazy-loading.ts";
import { GetLocale } from "../../app/locale.ts";
import { lpk, mainPack } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { inNearest, isMissing, loadPack, textAt } from "../../app/page.ts";
import { phone } from "../../app/phone.ts";
import { leaveBy } from "../../app/screens.ts";
import { startUpQueue } from "../../app/start-up.ts";
import { userButtons } from "../../app/user-parts.ts";
import type { LangPackTable } from "../../core/lang-pack.ts";
import type { BModInfo } from "../../model/app-mgr.ts";
import { moduleFolder, registeredModules } from "../../public/module.ts";
import { loadLostViews, viewLoader } from "../../public/view-loader.ts";
import { moduleBatchUrl, moduleEntryFile } from "../boot/batch-url.ts";
import { complaintAbout, runningScript, surely } from "../boot/loaders.ts";
import { shareWithViews } from "./after-main-list.ts";

declare global {
  /** Stands in the page: the modules that were built with the client. */
  var ownModules: Record<string, string> | undefined;
}

interface Parts {
  texts?: LangPackTable;
  run?(): void;
}

const parts = new Map<string, Parts>();

/** What the scripts of modules call: they hand their parts over, and nothing runs before its turn. */
const mobileModule = (name: string, part: Parts): void => {
  parts.set(name, { ...parts.get(name), ...part });
};
Object.assign(globalThis, { mobileModule });

/** Built with the client. */
const isKnown = ({ stBModName }: BModInfo): boolean => stBModName in (globalThis.ownModules ?? {});

/** Nothing is wrong with the module: it has not come. */
class Lost extends Error {}

const entryOfOthers = "mobile/js/entry.js";
const addressOf = ({ stBModName, stVer }: BModInfo, file: string): string =>
  versionedUrl(`${moduleFolder(stBModName)}/${file}`, stVer);

/** A script that fails while it loads is told once, when its module's turn comes; those of views are told at once. */
const hasTurn = (): boolean => /\/GatherFiles\?|\/DRes\/Plugin\/(?!.*\/js\/view\/)/.test(runningScript());

/** All texts and entries in one answer. If it fails, the single files will tell whose fault it is. */
async function loadTogether(modules: readonly BModInfo[]): Promise<void> {
  if (place.isNative || modules.length === 0) return;
  await loadScript(moduleBatchUrl(modules, GetLocale())).catch(() => {});
}

/** What fails here is missed when its turn comes. */
async function loadAlone(module: BModInfo): Promise<void> {
  // modules of others have no such script
  const load = () => loadScript(addressOf(module, moduleEntryFile));
  if (!parts.get(module.stBModName)?.run) await (isKnown(module) ? surely(load) : load()).catch(() => {});
}

async function textsOf({ stBModName, stVer }: BModInfo): Promise<LangPackTable | undefined> {
  const { texts } = parts.get(stBModName) ?? {};
  if (texts) return texts;
  // a language that a company has added may have texts for the client alone
  const load = (locale: string) => loadPack(`${moduleFolder(stBModName)}/lpk/${locale}/main.json`, stVer);
  const pack = await inNearest(load).catch(() => undefined);
  return pack?.GetJsonValue();
}

async function runOwn(module: BModInfo): Promise<void> {
  const texts = await textsOf(module);
  if (!texts) {
    // the phone app gets a new module's files with its next update; those that it has may be damaged
    if (!place.isNative) throw new Lost();
    void phone()?.mendPage?.();
    return;
  }
  mainPack().Merge(texts);
  const run = parts.get(module.stBModName)?.run;
  if (!run) throw complaintAbout(addressOf(module, moduleEntryFile)) ?? new Lost();
  run();
  if (!registeredModules().has(module.stBModName)) throw new Error("The module has not registered");
}

/** What entries add to. */
const additions = (): unknown[][] => [
  GetInitMainViewCb(),
  GetViewportReadyCb(),
  GetMainNavListClickCb(),
  userButtons,
  startUpQueue().m_queTasks,
];

/** The same one may stand there more than once. */
const countScripts = (): number => new Set([...document.scripts].map(({ src }) => src)).size;

/**
 * It brings its texts itself, and may ask for further scripts; the next module may rely on them. Most entries do so on the
 * next line, but the page's policy lets only files run, and those come later: one that fails begins anew when they are there.
 */
async function runOther(module: BModInfo, address = addressOf(module, entryOfOthers)): Promise<void> {
  const lengths = additions().map(({ length }) => length);
  const scripts = countScripts();
  try {
    await surely(() => loadScript(address));
  } catch (error) {
    if (place.isNative) return;
    throw isMissing(error) ? new Error("The module's entry could not be loaded") : new Lost();
  }
  await whenScriptsLoaded();
  const complaint = complaintAbout(address);
  if (!complaint) return;
  // nothing but the entry itself has come
  if (countScripts() === scripts + 1) throw complaint;
  for (const [index, list] of additions().entries()) list.length = lengths[index]!;
  await runOther(module, `${address}&`);
}

/** Whoever misses them starts anew. */
async function tellLost(names: readonly string[]): Promise<void> {
  const text = lpk("mob.Not all parts have come: {PARTS}", { PARTS: names.join(", ") });
  const buttons = [
    { id: "cancel", text: lpk("mob.Later") },
    { id: "again", text: lpk("Refresh") },
  ];
  if ((await chosen(lpk("err.network"), text, buttons, false)) === "again") leaveBy(() => location.reload());
}

/** Gives those that have not come. */
async function runEntries(modules: readonly BModInfo[], run: typeof runOwn, file: string): Promise<string[]> {
  const lost: string[] = [];
  for (const module of modules) {
    const { stBModName } = module;
    SetInstallBModName(stBModName, stBModName);
    await run(module).catch((error) => {
      if (error instanceof Lost) lost.push(stBModName.replace("BMOD - ", ""));
      else GlobalErrorHandler(`${stBModName}: ${error}`, addressOf(module, file));
    });
  }
  return lost;
}

/** `publishNames` is called only when a module needs them; views bring the rest of our modules' names. */
export async function loadModules(publishNames: () => Promise<void>): Promise<void> {
  const modules = models().GetAppMgr().GetBModList();
  const { take } = pageErrors;
  pageErrors.take = hasTurn;
  // one file that is missing would cost the whole answer: what may not hand itself over comes alone
  const known = modules.filter(isKnown);
  const together = loadTogether(known).then(() => Promise.all(known.map(loadAlone)));
  await Promise.all([together, ...modules.filter((module) => !isKnown(module)).map(loadAlone)]);
  const isOwn = (module: BModInfo) =>
    // a phone may have been installed before the module
    (isKnown(module) && !place.isNative) ||
    parts.get(module.stBModName)?.run !== undefined ||
    complaintAbout(addressOf(module, moduleEntryFile)) !== undefined;
  const others = modules.filter((module) => !isOwn(module));
  const lost = await runEntries(modules.filter(isOwn), runOwn, moduleEntryFile);
  if (others.length > 0) {
    const names = Promise.all([publishNames(), loadViews()]).then(loadLostViews);
    lost.push(...(await runEntries(others, (module) => names.then(() => runOther(module)), entryOfOthers)));
  }
  if (lost.length > 0) void tellLost(lost);
  pageErrors.take = take;
}

/** They come side by side, and run one after the other, once the page has what they share. Without it all fail at once. */
export async function loadViews(): Promise<void> {
  const sharing = shareWithViews();
  const coming = new Map<string, Promise<unknown>>();
  viewLoader.load = async (address) => {
    const first = coming.get(address);
    coming.delete(address);
    await (first ?? shareWithViews());
    await loadScript(address);
  };
  for (const address of viewLoader.views.keys()) {
    const first = sharing.then(() => surely(() => textAt(address)));
    // told when its turn comes
    first.catch(() => {});
    coming.set(address, first);
  }
  await sharing;
}
