/**
 * Loads the installed business modules and runs their entry scripts in the server's order. Modules that were built with
 * this client come in one response, and run first. Third-party modules follow, because they expect all globals to be there.
 */
import { buildFileUrl, environment, versionedFileUrl } from "../../app/address.ts";
import { GlobalErrorHandler, pageErrors } from "../../app/boxes.ts";
import { buildInfo, isBuiltLocale } from "../../app/build-files.ts";
import { GetInitMainViewCb, GetMainNavListClickCb, GetViewportReadyCb, SetInstallBModName } from "../../app/context.ts";
import { loadScript, retryLoading, whenScriptsLoaded } from "../../app/lazy-loading.ts";
import { GetLocale } from "../../app/locale.ts";
import { getMainPack, lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { fetchClientText, isNotFound, loadPack } from "../../app/page.ts";
import { phone } from "../../app/phone.ts";
import { offerReload } from "../../app/reload.ts";
import { getStartUpQueue } from "../../app/start-up.ts";
import { userButtons } from "../../app/user-buttons.ts";
import type { LangPackTable } from "../../core/lang-pack.ts";
import type { InstalledModule } from "../../model/app-mgr.ts";
import { listDefinedModules, moduleFolderOf } from "../../public/module.ts";
import { retryFailedViews, viewLoader } from "../../public/view-loader.ts";
import { makeModuleBatchUrl, moduleFilePaths } from "../boot/batch-url.ts";
import { getRunningScriptUrl, scriptErrorOf } from "../boot/loaders.ts";
import { loadSharedLibraries } from "./after-main-list.ts";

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

const isBuiltWithClient = ({ stBModName }: InstalledModule): boolean => stBModName in (buildInfo.modules ?? {});

/** Thrown if a module could not be downloaded. */
class ModuleNotLoaded extends Error {}

/** Address of the script that registers the module. */
const entryOf = (module: InstalledModule): string => {
  const folder = moduleFolderOf(module.stBModName);
  if (isBuiltWithClient(module)) return buildFileUrl(`${folder}/${moduleFilePaths.entry}`);
  return versionedFileUrl(`${folder}/mobile/js/entry.js`, module.stVer);
};

/** Used to keep errors of module entry scripts out of the global error box, because `runEntries` reports them. */
const isModuleEntryScript = (): boolean =>
  /\/GatherFiles\?|\/DRes\/Plugin\/(?!.*\/js\/view\/)/.test(getRunningScriptUrl());

const isLoaded = ({ stBModName }: InstalledModule): boolean => {
  const { texts, run } = loaded.get(stBModName) ?? {};
  return texts !== undefined && run !== undefined;
};

/** Ignores failures, because `loadSeparately` then loads each module. */
async function loadInOneRequest(modules: readonly InstalledModule[]): Promise<void> {
  if (environment.isNative || modules.length === 0) return;
  const names = modules.map(({ stBModName }) => stBModName);
  await loadScript(makeModuleBatchUrl(names, GetLocale())).catch(() => {});
}

/** Ignores failures, because `runEntries` reports them. */
async function loadSeparately(module: InstalledModule): Promise<void> {
  const texts = buildFileUrl(`${moduleFolderOf(module.stBModName)}/${moduleFilePaths.textsFor(GetLocale())}`);
  await Promise.allSettled([texts, entryOf(module)].map((address) => retryLoading(() => loadScript(address))));
}

/** A company that has added a language to the client may also have translated some modules. */
async function loadTranslation({ stBModName, stVer }: InstalledModule): Promise<void> {
  const address = versionedFileUrl(`${moduleFolderOf(stBModName)}/lpk/${GetLocale()}/main.json`, stVer);
  const pack = await loadPack(address).catch(() => null);
  if (pack) mobileModule(stBModName, { texts: { ...loaded.get(stBModName)?.texts, ...pack.GetJsonValue() } });
}

async function loadBuiltModules(modules: readonly InstalledModule[]): Promise<void> {
  await loadInOneRequest(modules);
  await Promise.all(modules.filter((module) => !isLoaded(module)).map(loadSeparately));
  if (!isBuiltLocale(GetLocale())) await Promise.all(modules.map(loadTranslation));
}

async function runBuiltModule(module: InstalledModule): Promise<void> {
  const { texts, run } = loaded.get(module.stBModName) ?? {};
  if (!texts || !run) {
    const error = texts && scriptErrorOf(entryOf(module));
    if (error) throw error;
    if (!environment.isNative) throw new ModuleNotLoaded();
    // the phone app gets the files of a new module with its next update, and files that it has may be damaged
    void phone()?.repairPage?.();
    return;
  }
  getMainPack().Merge(texts);
  run();
  if (!listDefinedModules().has(module.stBModName)) throw new Error("The module has not registered");
}

/** Returns the lists to which entry scripts add callbacks and tasks. */
const registrations = (): unknown[][] => [
  GetInitMainViewCb(),
  GetViewportReadyCb(),
  GetMainNavListClickCb(),
  userButtons,
  getStartUpQueue().m_queTasks,
];

/** Number of different scripts on the page. */
const countScripts = (): number => new Set([...document.scripts].map(({ src }) => src)).size;

/**
 * A third-party entry script may load further scripts, which the next module may need. Many expect them to run
 * synchronously, but here they run later. So if an entry script has failed, it runs again after the scripts that it has
 * requested.
 */
async function runThirdPartyModule(module: InstalledModule, address = entryOf(module)): Promise<void> {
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
async function runEntries(
  modules: readonly InstalledModule[],
  run: (module: InstalledModule) => Promise<void>,
): Promise<string[]> {
  const missing: string[] = [];
  for (const module of modules) {
    const { stBModName } = module;
    SetInstallBModName(stBModName, stBModName);
    await run(module).catch((error) => {
      if (error instanceof ModuleNotLoaded) missing.push(stBModName.replace("BMOD - ", ""));
      else GlobalErrorHandler(`${stBModName}: ${error}`, entryOf(module));
    });
  }
  return missing;
}

/** Calls `loadGlobals`, which creates the globals for third-party code, only if there is a third-party module. */
export async function loadModules(loadGlobals: () => Promise<void>): Promise<void> {
  const modules = models().GetAppMgr().GetBModList();
  const built = modules.filter(isBuiltWithClient);
  const thirdParty = modules.filter((module) => !isBuiltWithClient(module));
  const { isHandledElsewhere } = pageErrors;
  pageErrors.isHandledElsewhere = isModuleEntryScript;
  await loadBuiltModules(built);
  const missing = await runEntries(built, runBuiltModule);
  if (thirdParty.length > 0) {
    const globals = Promise.all([loadGlobals(), loadViews()]).then(retryFailedViews);
    missing.push(...(await runEntries(thirdParty, (module) => globals.then(() => runThirdPartyModule(module)))));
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
