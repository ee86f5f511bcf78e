/** Links and pictures in texts that users have written. */
import { attachmentPath, environment, mediaUrl, serverUrl } from "../app/address.ts";
import { phone } from "../app/phone.ts";
import { runCancellable } from "./lazy-view.ts";

/** Adds the server's address to attachments, because the phone app's pages don't come from the server. */
export function AddServerUrlPrefixForDomEl(element?: Element | null): void {
  if (!environment.isNative || !element) return;
  for (const linkOrPicture of element.querySelectorAll<HTMLAnchorElement | HTMLImageElement>("a[href], img[src]")) {
    const [name, atServer] =
      linkOrPicture instanceof HTMLImageElement ? (["src", mediaUrl] as const) : (["href", serverUrl] as const);
    const address = linkOrPicture.getAttribute(name) ?? "";
    const attachmentStart = address.indexOf(attachmentPath);
    if (attachmentStart >= 0) linkOrPicture.setAttribute(name, atServer(address.slice(attachmentStart)));
  }
}

/**
 * Opens an address outside the client. Addresses that run scripts are ignored. The phone app chooses the program for a file
 * by `fileName`.
 */
export function OpenWindow(address: string, target = "_blank", fileName = ""): void {
  const { protocol } = new URL(address, location.href);
  if (["javascript:", "data:", "vbscript:"].includes(protocol)) return;
  const { openAddress } = phone() ?? {};
  if (openAddress) void runCancellable((isLatest) => openAddress(address, fileName, isLatest));
  else window.open(address, target, "noopener");
}

/** Handles a tap on a text that users have written: opens the tapped link outside the client. */
export function followLink(event: Event): void {
  const link = (event.target as Element).closest("a, area");
  if (!link) return;
  event.preventDefault();
  const address = link.getAttribute("href");
  // links typed by hand may be invalid, such as "http:// example.com"
  if (address && URL.canParse(address, location.href)) {
    OpenWindow(new URL(address, location.href).href, "_blank", link.textContent);
  }
}
