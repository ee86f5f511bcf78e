/** Addresses in texts from the desktop version. They are relative to the server, but this client's pages may come from a phone. */
import { attachmentPath, environment, mediaUrl, serverUrl } from "../app/address.ts";

/** Addresses with a scheme, such as "https:" or "data:", and places in the text itself. */
const completeAddressPattern = /^([a-z][a-z\d+.-]*:|#|$)/i;

/**
 * Returns the full address of a link. In the phone app, attachments get the server's address that the phone uses, because
 * the text may have the one that works only inside the company.
 */
export function completeAddress(address: string): string {
  const attachmentStart = environment.isNative ? address.indexOf(attachmentPath) : -1;
  if (attachmentStart >= 0) return serverUrl(address.slice(attachmentStart));
  const serverRoot = new URL(serverUrl("/"), location.href);
  const isComplete = completeAddressPattern.test(address) || !URL.canParse(address, serverRoot.href);
  return isComplete ? address : new URL(address, serverRoot).href;
}

/** Returns the address from which the page loads a picture or other media. */
export const completeMediaAddress = (address: string): string => mediaUrl(completeAddress(address));

/** One entry of `srcset`: an address and its size. Addresses can contain commas, but not at the beginning or end. */
const sourceSetEntryPattern = /([^\s,](?:\S*[^\s,])?)(\s+[^\s,]+)?\s*(?:,|$)/g;
/** The regular expression takes too long for longer lists: its time grows faster than their length. */
const maxSourceSetLength = 1000;

function completeSourceSet(list: string): string {
  if (list.length > maxSourceSetLength) return "";
  return [...list.matchAll(sourceSetEntryPattern)]
    .map(([, address = "", size = ""]) => completeMediaAddress(address) + size)
    .join(", ");
}

const completeByAttribute: Record<string, (value: string) => string> = {
  href: completeAddress,
  src: completeMediaAddress,
  srcset: completeSourceSet,
  poster: completeMediaAddress,
  background: completeMediaAddress,
};

export function completeAddresses(body: HTMLElement): void {
  for (const [name, complete] of Object.entries(completeByAttribute)) {
    for (const element of body.querySelectorAll(`[${name}]`)) {
      element.setAttribute(name, complete(element.getAttribute(name)!));
    }
  }
}
