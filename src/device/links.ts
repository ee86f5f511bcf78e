/** Links lead out of the app, into the phone's own browser; those to attachments open the file. */
import { AppLauncher } from "@capacitor/app-launcher";
import { place } from "../app/address.ts";
import { viewFile } from "./files.ts";
import { attempt, hasPlugin } from "./native.ts";

const attachment = "/KVB/GEN/ATT/Retrive";

export async function openAddress(url: string): Promise<void> {
  if (hasPlugin("AppLauncher")) await attempt(() => AppLauncher.openUrl({ url }));
  else window.open(url, "_system", "noopener");
}

function openAttachment({ href, textContent }: HTMLAnchorElement): void {
  const id = new URL(href).searchParams.get("att_id") ?? "";
  const ending = /\.\w+$/.exec((textContent ?? "").trim())?.[0] ?? "";
  void viewFile({ url: href, type: "", attId: id, fileName: id + ending });
}

export function followLinks(): void {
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
