/** Links lead out of the app, into the phone's own browser; those to attachments open the file. */
import { AppLauncher } from "@capacitor/app-launcher";
import { place, serverUrl } from "../app/address.ts";
import { viewFile } from "./files.ts";
import { attempt, hasPlugin } from "./native.ts";

const attachment = "/KVB/GEN/ATT/Retrive";

/** Addresses without a host are the server's. */
export async function openAddress(address: string): Promise<void> {
  const url = /^[a-z][\w+.-]*:/i.test(address) ? address : serverUrl(address);
  if (hasPlugin("AppLauncher")) await attempt(() => AppLauncher.openUrl({ url }));
  // the app's bridge sends other hosts to the browser
  else if (/^https?:/i.test(url)) location.href = url;
}

function openAttachment({ href, textContent }: HTMLAnchorElement): void {
  const id = new URL(href).searchParams.get("att_id") ?? "";
  const ending = /\.\w+$/.exec((textContent ?? "").trim())?.[0] ?? "";
  void viewFile({ url: href, type: "", attId: id, fileName: id + ending });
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
    const address = new URL(link.href);
    if (address.origin === location.origin) return;
    event.preventDefault();
    if (address.href.startsWith(place.serverBase + attachment)) openAttachment(link);
    else void openAddress(link.href);
  });
}
