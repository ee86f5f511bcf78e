/** Finds the installed business modules and runs their entries in the server's order. */
import { place, versionedUrl } from "../../app/address.ts";
import { GlobalErrorHandler, pageErrors, ShowNetError } from "../../app/boxes.ts";
import { GetLocale, SetInstallBModName } from "../../app/context.ts";
import { mainPack } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { loadPack } from "../../app/page.ts";
import type { LangPackTable } from "../../core/lang-pack.ts";
import type { BModInfo } from "../../model/app-mgr.ts";
import { moduleFolder, registeredModules } from "../../public/module.ts";
import { gathered, loadScript } from "../boot/loaders.ts";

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

const entryPath = "mobile/js/entry.js";
const entryOf = ({ stBModName, stVer }: BModInfo): string =>
  versionedUrl(`${moduleFolder(stBModName)}/${entryPath}`, stVer);

/** A script that fails while it loads is told once, when its module's turn comes. */
const complaints = new Map<string, string>();
function noteComplaint({ filename, message }: ErrorEvent): boolean {
  complaints.set(filename, message);
  return /\/GatherFiles\?|\/DRes\/Plugin\//.test(filename);
}

/** All texts and entries in one answer. If it fails, the single files will tell whose fault it is. */
async function loadTogether(modules: readonly BModInfo[]): Promise<void> {
  if (place.isNative || modules.length === 0) return;
  const files = [`lpk/${GetLocale()}/main.js`, entryPath];
  const paths = modules.flatMap(({ stBModName }) => files.map((file) => `/DRes/Plugin/${stBModName}/fend/${file}`));
  await loadScript(gathered(paths, modules.map(({ stVer }) => stVer).join("-"))).catch(() => {});
}

/** The parts of a module that have not come with the others. */
function loadMissing(module: BModInfo) {
  const { texts, run } = parts.get(module.stBModName) ?? {};
  const path = `${moduleFolder(module.stBModName)}/lpk/${GetLocale()}/main.json`;
  const pack = async () => (await loadPack(path, module.stVer)).GetJsonValue();
  return {
    texts: texts ?? pack().catch(() => null),
    // what fails here is missed when its turn comes
    entry: run ? null : loadScript(entryOf(module)).catch(() => {}),
  };
}

function runEntry(module: BModInfo): void {
  const { stBModName } = module;
  const address = entryOf(module);
  SetInstallBModName(stBModName, stBModName);
  try {
    const run = parts.get(stBModName)?.run;
    const complaint = complaints.get(new URL(address, location.href).href);
    if (!run) throw complaint ?? new Error("The module's entry could not be loaded");
    run();
    if (!registeredModules().has(stBModName)) throw new Error("The module has not registered");
  } catch (error) {
    GlobalErrorHandler(`${stBModName}: ${error}`, address);
  }
}

export async function loadModules(): Promise<void> {
  const modules = models().GetAppMgr().GetBModList();
  const { take } = pageErrors;
  pageErrors.take = noteComplaint;
  await loadTogether(modules);
  const files = modules.map((module) => ({ module, ...loadMissing(module) }));
  for (const { module, texts, entry } of files) {
    const pack = await texts;
    if (pack) {
      mainPack().Merge(pack);
      await entry;
      runEntry(module);
    } else if (!place.isNative) {
      // the phone app gets a new module's files with its next update
      ShowNetError();
    }
  }
  pageErrors.take = take;
}
