/** Links and pictures in what people wrote. */
import { attachmentPath, mediaUrl, place, serverUrl } from "../app/address.ts";
import { phone } from "../app/phone.ts";
import { runCancellable } from "./lazy-view.ts";

/** In the phone app the page is no page of the server: links to attachments must name it. */
export function AddServerUrlPrefixForDomEl(element?: Element | null): void {
  if (!place.isNative || !element) return;
  for (const found of element.querySelectorAll<HTMLAnchorElement | HTMLImageElement>("a[href], img[src]")) {
    const [name, atServer] =
      found instanceof HTMLImageElement ? (["src", mediaUrl] as const) : (["href", serverUrl] as const);
    const address = found.getAttribute(name) ?? "";
    const start = address.indexOf(attachmentPath);
    if (start >= 0) found.setAttribute(name, atServer(address.slice(start)));
  }
}

/** Links lead to pages and phones, never into this page's own scripts. A file's name tells a phone how to open it. */
export function OpenWindow(address: string, target = "_blank", fileName = ""): void {
  const { protocol } = new URL(address, location.href);
  if (["javascript:", "data:", "vbscript:"].includes(protocol)) return;
  const { openAddress } = phone() ?? {};
  if (openAddress) void runCancellable((isWanted) => openAddress(address, fileName, isWanted));
  else window.open(address, target, "noopener");
}

/** For taps on what people wrote: its links lead out of the client. */
export function followLink(event: Event): void {
  const link = (event.target as Element).closest("a, area");
  if (!link) return;
  event.preventDefault();
  const address = link.getAttribute("href");
  // many are typed by hand: "http:// example.com" leads nowhere
  if (address && URL.canParse(address, location.href)) {
    OpenWindow(new URL(address, location.href).href, "_blank", link.textContent);
  }
}
