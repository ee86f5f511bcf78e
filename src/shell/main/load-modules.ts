/**
 * Loads the installed business modules and runs their entry scripts in the server's order. Modules that were built with
 * this client come in one response, and run first. Third-party modules follow, because they expect all globals to be there.
 */
import { builtFileUrl, environment, versionedFileUrl } from "../../app/address.ts";
import { errorHandlerOptions, GlobalErrorHandler } from "../../app/boxes.ts";
import { buildInfo, isClientLanguage } from "../../app/build-files.ts";
import { addInstalledModule, GetInitMainViewCb, GetMainNavListClickCb, GetViewportReadyCb } from "../../app/context.ts";
import { loadScript, retryLoading, waitForScripts } from "../../app/lazy-loading.ts";
import { GetLocale } from "../../app/locale.ts";
import { getLanguagePack, joinList, lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { fetchClientText, isNotFound, loadLanguagePack } from "../../app/page.ts";
import { phone } from "../../app/phone.ts";
import { offerReload } from "../../app/reload.ts";
import { getStartUpQueue } from "../../app/start-up.ts";
import { userDetailButtons } from "../../app/user-buttons.ts";
import type { LangPackTable } from "../../core/lang-pack.ts";
import type { InstalledModule } from "../../model/app-mgr.ts";
import { listDefinedModules, moduleFolderOf } from "../../public/module.ts";
import { retryFailedViews, viewLoader } from "../../public/view-loader.ts";
import { makeModuleBatchUrl, moduleFilePaths } from "../boot/batch-url.ts";
import { loadSharedLibraries } from "./after-main-list.ts";
import { getRunningScriptUrl, scriptErrorOf } from "./script-errors.ts";

interface ModuleParts {
  texts?: LangPackTable;
  run?(): void;
}

const loadedModules = new Map<string, ModuleParts>();

/** Called by the scripts of modules, with their texts and their entry. `runModules` runs the entries later, in order. */
const addModuleParts = (name: string, parts: ModuleParts): void => {
  loadedModules.set(name, { ...loadedModules.get(name), ...parts });
};
Object.assign(globalThis, { mobileModule: addModuleParts });

const isBuiltWithClient = ({ stBModName }: InstalledModule): boolean => stBModName in (buildInfo.modules ?? {});

/** Thrown if a module could not be downloaded. */
class ModuleNotLoadedError extends Error {}

/** Address of the script that registers the module. */
const entryUrlOf = (module: InstalledModule): string => {
  const folder = moduleFolderOf(module.stBModName);
  if (isBuiltWithClient(module)) return builtFileUrl(`${folder}/${moduleFilePaths.entry}`);
  return versionedFileUrl(`${folder}/mobile/js/entry.js`, module.stVer);
};

/** Used to keep errors of module entry scripts out of the global error box, because `runModules` reports them. */
const isModuleEntryScriptRunning = (): boolean =>
  /\/GatherFiles\?|\/DRes\/Plugin\/(?!.*\/js\/view\/)/.test(getRunningScriptUrl());

const isLoaded = ({ stBModName }: InstalledModule): boolean => {
  const { texts, run } = loadedModules.get(stBModName) ?? {};
  return texts !== undefined && run !== undefined;
};

/** Ignores failures, because `loadModuleSeparately` then loads each module. */
async function loadInOneRequest(modules: readonly InstalledModule[]): Promise<void> {
  if (environment.isNative || modules.length === 0) return;
  const moduleNames = modules.map(({ stBModName }) => stBModName);
  await loadScript(makeModuleBatchUrl(moduleNames, GetLocale())).catch(() => {});
}

/** Ignores failures, because `runModules` reports them. */
async function loadModuleSeparately(module: InstalledModule): Promise<void> {
  const textsUrl = builtFileUrl(`${moduleFolderOf(module.stBModName)}/${moduleFilePaths.textsFor(GetLocale())}`);
  await Promise.allSettled([textsUrl, entryUrlOf(module)].map((address) => retryLoading(() => loadScript(address))));
}

/** A company that has added a language to the client may also have translated some modules. */
async function loadTranslation({ stBModName, stVer }: InstalledModule): Promise<void> {
  const languagePackUrl = versionedFileUrl(`${moduleFolderOf(stBModName)}/lpk/${GetLocale()}/main.json`, stVer);
  const languagePack = await loadLanguagePack(languagePackUrl).catch(() => null);
  if (languagePack)
    addModuleParts(stBModName, { texts: { ...loadedModules.get(stBModName)?.texts, ...languagePack.getAllEntries() } });
}

async function loadModulesBuiltWithClient(modules: readonly InstalledModule[]): Promise<void> {
  await loadInOneRequest(modules);
  await Promise.all(modules.filter((module) => !isLoaded(module)).map(loadModuleSeparately));
  if (!isClientLanguage(GetLocale())) await Promise.all(modules.map(loadTranslation));
}

async function runBuiltModule(module: InstalledModule): Promise<void> {
  const { texts, run } = loadedModules.get(module.stBModName) ?? {};
  if (!texts || !run) {
    const error = texts && scriptErrorOf(entryUrlOf(module));
    if (error) throw error;
    if (!environment.isNative) throw new ModuleNotLoadedError();
    // the phone app gets the files of a new module with its next update, and files that it has may be damaged
    void phone()?.repairPage?.();
    return;
  }
  getLanguagePack().Merge(texts);
  run();
  if (!listDefinedModules().has(module.stBModName)) throw new Error("The module has not registered");
}

/** Returns the lists to which entry scripts add callbacks and tasks. */
const getModuleCallbackLists = (): unknown[][] => [
  GetInitMainViewCb(),
  GetViewportReadyCb(),
  GetMainNavListClickCb(),
  userDetailButtons,
  getStartUpQueue().m_queTasks,
];

/** Number of different scripts on the page. */
const countScripts = (): number => new Set([...document.scripts].map(({ src }) => src)).size;

/**
 * A third-party entry script may load further scripts, which the next module may need. Many expect them to run at once,
 * which not all companies allow. So if an entry script has failed, it runs again after the scripts that it has requested.
 */
async function runThirdPartyModule(module: InstalledModule, address = entryUrlOf(module)): Promise<void> {
  const callbacksBeforeLoading = getModuleCallbackLists().map((list) => [...list]);
  const scriptCountBeforeLoading = countScripts();
  try {
    await retryLoading(() => loadScript(address));
  } catch (error) {
    if (environment.isNative) return;
    throw isNotFound(error) ? new Error("The module's entry could not be loaded") : new ModuleNotLoadedError();
  }
  await waitForScripts();
  const error = scriptErrorOf(address);
  if (!error) return;
  const hasLoadedMoreScripts = countScripts() > scriptCountBeforeLoading + 1;
  if (!hasLoadedMoreScripts) throw error;
  // undo the registrations of the failed run, because the script runs again
  for (const [index, list] of getModuleCallbackLists().entries()) {
    list.splice(0, list.length, ...callbacksBeforeLoading[index]!);
  }
  // use another address, because the script of an address runs only once
  await runThirdPartyModule(module, `${address}&`);
}

/** Returns the names of the modules that could not be downloaded. */
async function runModules(
  modules: readonly InstalledModule[],
  runModule: (module: InstalledModule) => Promise<void>,
): Promise<string[]> {
  const missingModuleNames: string[] = [];
  for (const module of modules) {
    const { stBModName } = module;
    addInstalledModule(stBModName, stBModName);
    await runModule(module).catch((error) => {
      if (error instanceof ModuleNotLoadedError) missingModuleNames.push(stBModName.replace("BMOD - ", ""));
      else GlobalErrorHandler(`${stBModName}: ${error}`, entryUrlOf(module));
    });
  }
  return missingModuleNames;
}

/** Calls `loadGlobals`, which creates the globals for third-party code, only if there is a third-party module. */
export async function loadModules(loadGlobals: () => Promise<void>): Promise<void> {
  const modules = models().getLoggedInUserMgr().getInstalledModules();
  const modulesBuiltWithClient = modules.filter(isBuiltWithClient);
  const thirdPartyModules = modules.filter((module) => !isBuiltWithClient(module));
  const { isHandledElsewhere } = errorHandlerOptions;
  errorHandlerOptions.isHandledElsewhere = isModuleEntryScriptRunning;
  await loadModulesBuiltWithClient(modulesBuiltWithClient);
  const missingModuleNames = await runModules(modulesBuiltWithClient, runBuiltModule);
  if (thirdPartyModules.length > 0) {
    const globalsPromise = Promise.all([loadGlobals(), loadViews()]).then(retryFailedViews);
    missingModuleNames.push(
      ...(await runModules(thirdPartyModules, (module) => globalsPromise.then(() => runThirdPartyModule(module)))),
    );
  }
  if (missingModuleNames.length > 0)
    offerReload(
      lpk("err.network"),
      lpk("mob.Not all parts have come: {PARTS}", { PARTS: joinList(missingModuleNames) }),
    );
  errorHandlerOptions.isHandledElsewhere = isHandledElsewhere;
}

/** Fetches the scripts of all views in parallel. `viewLoader.load` runs them after the libraries that they share. */
export async function loadViews(): Promise<void> {
  const librariesPromise = loadSharedLibraries();
  const prefetchPromises = new Map<string, Promise<unknown>>();
  viewLoader.load = async (address) => {
    const prefetchPromise = prefetchPromises.get(address);
    prefetchPromises.delete(address);
    await (prefetchPromise ?? loadSharedLibraries());
    await loadScript(address);
  };
  for (const address of viewLoader.views.keys()) {
    const prefetchPromise = librariesPromise.then(() => retryLoading(() => fetchClientText(address)));
    // `viewLoader.load` reports failures
    prefetchPromise.catch(() => {});
    prefetchPromises.set(address, prefetchPromise);
  }
  await librariesPromise;
}
