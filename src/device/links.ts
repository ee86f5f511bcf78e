/** Links lead out of the app, into the phone's own browser; those to attachments open the file. */
import { AppLauncher } from "@capacitor/app-launcher";
import { attachmentPath, attachmentUrl, environment } from "../app/address.ts";
import { screens } from "../app/screens.ts";
import { viewFile } from "./files.ts";
import { attempt, hasPlugin } from "./native.ts";

/** Addresses without a host are the server's, also when the page has put its own before them. */
function atServer(address: string): string {
  const home = new URL("/", location.href).href;
  const { href } = new URL(address, home);
  return href.startsWith(home) ? `${environment.serverBase}/${href.slice(home.length)}` : href;
}

/** Anybody may have written such a link. */
async function openAttachment(url: string, fileName: string, isWanted?: () => boolean): Promise<void> {
  const id = new URL(url).searchParams.get("att_id") ?? "";
  if (!/^\d+$/.test(id)) {
    screens.alert(`No attachment: ${id}`);
    return;
  }
  const ending = /\.\w+$/.exec(fileName.trim())?.[0] ?? "";
  await viewFile({ url: attachmentUrl(id), type: "", attId: id, fileName: id + ending }, isWanted);
}

export async function openAddress(address: string, fileName = "", isWanted?: () => boolean): Promise<void> {
  const url = atServer(address);
  // the phone's browser has no session
  if (url.startsWith(environment.serverBase + attachmentPath)) await openAttachment(url, fileName, isWanted);
  else if (hasPlugin("AppLauncher") && (await attempt(() => AppLauncher.openUrl({ url })))) return;
  // the app's bridge sends other hosts to the browser
  else if (/^https?:/i.test(url)) location.href = url;
}

export function followLinks(): void {
  // an app has no other windows
  window.open = (address) => {
    if (address) void openAddress(String(address));
    return null;
  };
  document.addEventListener("click", (event) => {
    const link = (event.target as Element | null)?.closest?.<HTMLAnchorElement>("a[href]");
    if (!link || event.defaultPrevented || !/^https?:/.test(link.href)) return;
    if (new URL(link.href).origin === location.origin) return;
    event.preventDefault();
    void openAddress(link.href, link.textContent ?? "");
  });
}
