/** Opens links in the phone's browser, and links to attachments as files. */
import { AppLauncher } from "@capacitor/app-launcher";
import { attachmentPath, attachmentUrl, environment } from "../app/address.ts";
import { pageUi } from "../app/page-ui.ts";
import { viewFile } from "./downloads.ts";
import { attempt, hasPlugin } from "./native.ts";

/** Relative addresses mean the server, even if the browser has already resolved them with the page's own origin. */
function resolveUrl(address: string): string {
  const pageOrigin = new URL("/", location.href).href;
  const { href } = new URL(address, pageOrigin);
  return href.startsWith(pageOrigin) ? `${environment.serverBaseUrl}/${href.slice(pageOrigin.length)}` : href;
}

/** The link may come from another user, so its id is checked. */
async function openAttachment(url: string, fileName: string, isLatest?: () => boolean): Promise<void> {
  const attachmentId = new URL(url).searchParams.get("att_id") ?? "";
  if (!/^\d+$/.test(attachmentId)) {
    pageUi.alert(`No attachment: ${attachmentId}`);
    return;
  }
  const extension = /\.\w+$/.exec(fileName.trim())?.[0] ?? "";
  await viewFile(
    { url: attachmentUrl(attachmentId), type: "", attId: attachmentId, fileName: attachmentId + extension },
    isLatest,
  );
}

export async function openAddress(address: string, fileName = "", isLatest?: () => boolean): Promise<void> {
  const url = resolveUrl(address);
  // attachments need the session, which the phone's browser doesn't have
  if (url.startsWith(environment.serverBaseUrl + attachmentPath)) await openAttachment(url, fileName, isLatest);
  else if (hasPlugin("AppLauncher") && (await attempt(() => AppLauncher.openUrl({ url })))) return;
  // the app opens addresses of other hosts in the browser
  else if (/^https?:/i.test(url)) location.href = url;
}

export function interceptLinks(): void {
  // the app can't open windows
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
