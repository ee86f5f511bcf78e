/** Links in texts that users have written. */
import { phone } from "../app/phone.ts";
import { runCancellable } from "./lazy-view.ts";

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
