/** Offers to reload the page if some of its files can't be loaded. Unsaved input survives the reload. */
import { escapeHtml } from "../core/text.ts";
import { environment } from "./address.ts";
import { buildInfo } from "./build-files.ts";
import { reloadPage } from "./leave-page.ts";
import { lpk } from "./lpk.ts";
import { fetchText } from "./network.ts";
import { isNotFound } from "./page.ts";
import { pageUi } from "./page-ui.ts";

export function offerReload(title: string, message: string, done?: () => void): void {
  const buttons = [
    { id: "cancel", text: lpk("mob.Later") },
    { id: "reload", text: lpk("Refresh") },
  ];
  const handleChoice = (id: string) => (id === "reload" ? reloadPage() : done?.());
  pageUi.showBox({ title, markup: escapeHtml(message), buttons, done: handleChoice, dismissed: done });
}

/**
 * True if a file couldn't be loaded because the server has a new build, without the files of the old one. The server
 * must already have the new page: during an update it may have none, and a reload would then lose the old page.
 */
export async function isPageOutdated(error: unknown): Promise<boolean> {
  if (environment.isNative || !isNotFound(error)) return false;
  const { status, text } = await fetchText(location.href, { cache: "no-store" });
  const pageScript = document.querySelector<HTMLScriptElement>("script[type=module]")!;
  const isSameBuild = text.includes(pageScript.src.split("/").at(-1)!) && text.includes(`${buildInfo.id}`);
  return status === 200 && !isSameBuild;
}

/** Returns true if it has offered a reload. */
export async function offerReloadIfOutdated(error: unknown, done?: () => void): Promise<boolean> {
  const isOutdated = await isPageOutdated(error);
  if (isOutdated) offerReload(lpk("Message"), lpk("mob.There is a new version"), done);
  return isOutdated;
}
