/**
 * Loads the installed business modules and runs their entry scripts in the server's order. Modules that were built with
 * this client come in one response, and run first. Third-party modules follow, because they expect all globals to be there.
 */
import { environment, versionedUrl } from "../../app/address.ts";
import { GlobalErrorHandler, pageErrors } from "../../app/boxes.ts";
import { GetInitMainViewCb, GetMainNavListClickCb, GetViewportReadyCb, SetInstallBModName } from "../../app/context.ts";
import { loadScript, retryLoading, whenScriptsLoaded } from "../../app/lazy-loading.ts";
import { GetLocale } from "../../app/locale.ts";
import { lpk, mainPack } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { fetchClientText, inNearestLocale, isNotFound, loadPack } from "../../app/page.ts";
import { phone } from "../../app/phone.ts";
import { offerReload } from "../../app/reload.ts";
import { startUpQueue } from "../../app/start-up.ts";
import { userButtons } from "../../app/user-buttons.ts";
import type { LangPackTable } from "../../core/lang-pack.ts";
import type { BModInfo } from "../../model/app-mgr.ts";
import { moduleFolder, registeredModules } from "../../public/module.ts";
import { retryFailedViews, viewLoader } from "../../public/view-loader.ts";
import { moduleBatchUrl, moduleEntryFile } from "../boot/batch-url.ts";
import { runningScript, scriptErrorOf } from "../boot/loaders.ts";
import { loadSharedLibraries } from "./after-main-list.ts";

declare global {
  /** The modules that were built with the client, by name; the inline script of the main page sets it. */
  var ownModules: Record<string, string> | undefined;
}

interface LoadedModule {
  texts?: LangPackTable;
  run?(): void;
}

const loaded = new Map<string, LoadedModule>();

/** Called by the scripts of modules, with their texts and their entry. `runEntries` runs the entries later, in order. */
const mobileModule = (name: string, part: LoadedModule): void => {
  loaded.set(name, { ...loaded.get(name), ...part });
};
Object.assign(globalThis, { mobileModule });

const isBuiltWithClient = ({ stBModName }: BModInfo): boolean => stBModName in (globalThis.ownModules ?? {});

/** Thrown if a module could not be downloaded. */
class ModuleNotLoaded extends Error {}

const thirdPartyEntryFile = "mobile/js/entry.js";
const addressOf = ({ stBModName, stVer }: BModInfo, file: string): string =>
  versionedUrl(`${moduleFolder(stBModName)}/${file}`, stVer);

/** Used to keep errors of module entry scripts out of the global error box, because `runEntries` reports them. */
const isModuleEntryScript = (): boolean => /\/GatherFiles\?|\/DRes\/Plugin\/(?!.*\/js\/view\/)/.test(runningScript());

/** Ignores failures, because `loadModuleSeparately` then loads each module. */
async function loadModulesInOneRequest(modules: readonly BModInfo[]): Promise<void> {
  if (environment.isNative || modules.length === 0) return;
  await loadScript(moduleBatchUrl(modules, GetLocale())).catch(() => {});
}

/** Ignores failures, because `runEntries` reports them. */
async function loadModuleSeparately(module: BModInfo): Promise<void> {
  // third-party modules don't have this file, so a retry would only cost time
  const load = () => loadScript(addressOf(module, moduleEntryFile));
  if (!loaded.get(module.stBModName)?.run)
    await (isBuiltWithClient(module) ? retryLoading(load) : load()).catch(() => {});
}

async function textsOf({ stBModName, stVer }: BModInfo): Promise<LangPackTable | undefined> {
  const { texts } = loaded.get(stBModName) ?? {};
  if (texts) return texts;
  // a company may have translated the client, but not the module
  const load = (locale: string) => loadPack(`${moduleFolder(stBModName)}/lpk/${locale}/main.json`, stVer);
  const pack = await inNearestLocale(load).catch(() => undefined);
  return pack?.GetJsonValue();
}

async function runBuiltModule(module: BModInfo): Promise<void> {
  const texts = await textsOf(module);
  if (!texts) {
    // the phone app gets the files of a new module with its next update, and files that it has may be damaged
    if (!environment.isNative) throw new ModuleNotLoaded();
    void phone()?.repairPage?.();
    return;
  }
  mainPack().Merge(texts);
  const run = loaded.get(module.stBModName)?.run;
  if (!run) throw scriptErrorOf(addressOf(module, moduleEntryFile)) ?? new ModuleNotLoaded();
  run();
  if (!registeredModules().has(module.stBModName)) throw new Error("The module has not registered");
}

/** Returns the lists to which entry scripts add callbacks and tasks. */
const registrations = (): unknown[][] => [
  GetInitMainViewCb(),
  GetViewportReadyCb(),
  GetMainNavListClickCb(),
  userButtons,
  startUpQueue().m_queTasks,
];

/** Number of different scripts on the page. */
const countScripts = (): number => new Set([...document.scripts].map(({ src }) => src)).size;

/**
 * A third-party entry script may load further scripts, which the next module may need. Many expect them to run
 * synchronously, but here they run later. So if an entry script has failed, it runs again after the scripts that it has
 * requested.
 */
async function runThirdPartyModule(module: BModInfo, address = addressOf(module, thirdPartyEntryFile)): Promise<void> {
  const lengths = registrations().map(({ length }) => length);
  const scripts = countScripts();
  try {
    await retryLoading(() => loadScript(address));
  } catch (error) {
    if (environment.isNative) return;
    throw isNotFound(error) ? new Error("The module's entry could not be loaded") : new ModuleNotLoaded();
  }
  await whenScriptsLoaded();
  const error = scriptErrorOf(address);
  if (!error) return;
  const hasLoadedOthers = countScripts() > scripts + 1;
  if (!hasLoadedOthers) throw error;
  // undo the registrations of the failed run, because the script runs again
  for (const [index, list] of registrations().entries()) list.length = lengths[index]!;
  // use another address, because the script of an address runs only once
  await runThirdPartyModule(module, `${address}&`);
}

/** Returns the names of the modules that could not be downloaded. */
async function runEntries(modules: readonly BModInfo[], run: typeof runBuiltModule, file: string): Promise<string[]> {
  const missing: string[] = [];
  for (const module of modules) {
    const { stBModName } = module;
    SetInstallBModName(stBModName, stBModName);
    await run(module).catch((error) => {
      if (error instanceof ModuleNotLoaded) missing.push(stBModName.replace("BMOD - ", ""));
      else GlobalErrorHandler(`${stBModName}: ${error}`, addressOf(module, file));
    });
  }
  return missing;
}

/** Calls `loadGlobals`, which creates the globals for third-party code, only if there is a third-party module. */
export async function loadModules(loadGlobals: () => Promise<void>): Promise<void> {
  const modules = models().GetAppMgr().GetBModList();
  const { isHandledElsewhere } = pageErrors;
  pageErrors.isHandledElsewhere = isModuleEntryScript;
  // only modules that were built with the client, because one missing file makes the whole request fail
  const inBatch = modules.filter(isBuiltWithClient);
  const batch = loadModulesInOneRequest(inBatch).then(() => Promise.all(inBatch.map(loadModuleSeparately)));
  await Promise.all([batch, ...modules.filter((module) => !isBuiltWithClient(module)).map(loadModuleSeparately)]);
  const isOwn = (module: BModInfo) =>
    // the phone app may not have the module's files yet
    (isBuiltWithClient(module) && !environment.isNative) ||
    loaded.get(module.stBModName)?.run !== undefined ||
    scriptErrorOf(addressOf(module, moduleEntryFile)) !== undefined;
  const thirdParty = modules.filter((module) => !isOwn(module));
  const missing = await runEntries(modules.filter(isOwn), runBuiltModule, moduleEntryFile);
  if (thirdParty.length > 0) {
    const globals = Promise.all([loadGlobals(), loadViews()]).then(retryFailedViews);
    missing.push(
      ...(await runEntries(
        thirdParty,
        (module) => globals.then(() => runThirdPartyModule(module)),
        thirdPartyEntryFile,
      )),
    );
  }
  if (missing.length > 0)
    offerReload(lpk("err.network"), lpk("mob.Not all parts have come: {PARTS}", { PARTS: missing.join(", ") }));
  pageErrors.isHandledElsewhere = isHandledElsewhere;
}

/** Fetches the scripts of all views in parallel. `viewLoader.load` runs them after the libraries that they share. */
export async function loadViews(): Promise<void> {
  const libraries = loadSharedLibraries();
  const fetched = new Map<string, Promise<unknown>>();
  viewLoader.load = async (address) => {
    const firstFetch = fetched.get(address);
    fetched.delete(address);
    await (firstFetch ?? loadSharedLibraries());
    await loadScript(address);
  };
  for (const address of viewLoader.views.keys()) {
    const firstFetch = libraries.then(() => retryLoading(() => fetchClientText(address)));
    // `viewLoader.load` reports failures
    firstFetch.catch(() => {});
    fetched.set(address, firstFetch);
  }
  await libraries;
}
