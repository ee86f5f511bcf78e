/** Finds the installed business modules and runs their entry scripts in the server's order. */
import { versionedUrl } from "../../app/address.ts";
import { GlobalErrorHandler, ShowNetError } from "../../app/boxes.ts";
import { GetLocale, SetInstallBModName } from "../../app/context.ts";
import { mainPack } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { loadPack } from "../../app/page.ts";
import type { BModInfo } from "../../model/app-mgr.ts";
import { moduleFolder, registeredModules } from "../../public/module.ts";
import { loadScript } from "../boot/loaders.ts";

function preload(href: string): void {
  document.head.append(Object.assign(document.createElement("link"), { rel: "preload", as: "script", href }));
}

async function runEntry({ stBModName }: BModInfo, address: string): Promise<void> {
  SetInstallBModName(stBModName, stBModName);
  let hasThrown = false;
  const notice = () => {
    hasThrown = true;
  };
  window.addEventListener("error", notice);
  try {
    await loadScript(address);
    // a script that threw has been reported by the page, but its load event fires all the same
    if (!hasThrown && !registeredModules().has(stBModName)) throw new Error("The module has not registered");
  } catch (error) {
    GlobalErrorHandler(`${stBModName}: ${error}`, address);
  } finally {
    window.removeEventListener("error", notice);
  }
}

export async function loadModules(): Promise<void> {
  const modules = models().GetAppMgr().GetBModList();
  // all files are asked for at once and take effect one after the other
  const files = modules.map((module) => {
    const folder = moduleFolder(module.stBModName);
    const entry = versionedUrl(`${folder}/mobile/js/entry.js`, module.stVer);
    preload(entry);
    const pack = loadPack(`${folder}/lpk/${GetLocale()}/main.json`, module.stVer).catch(() => null);
    return { module, entry, pack };
  });
  for (const { module, entry, pack } of files) {
    const texts = await pack;
    if (texts) {
      mainPack().Merge(texts.GetJsonValue());
      await runEntry(module, entry);
    } else {
      ShowNetError();
    }
  }
}
