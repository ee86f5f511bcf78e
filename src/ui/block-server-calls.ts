/**
 * Removes addresses that would call the server from markup that others have written. A GET request can change something
 * there: a "picture" with an address below /KVB/Auth/ would log out everybody who sees it. Only attachments are allowed.
 */
import DOMPurify from "dompurify";
import { environment, serverUrl } from "../app/address.ts";

const callFolder = "/kvb/";
const attachments = "/kvb/gen/att/retrive";

/** Returns the path as the server may read it, without the encodings and extra slashes that could hide it. */
function plainPath(path: string): string {
  let plain = path;
  for (let round = 0; round < 3; round += 1) {
    try {
      plain = decodeURIComponent(plain);
    } catch {
      // the path has a "%" that isn't part of a valid encoding
    }
    plain = new URL(plain.replace(/[\\/]+/g, "/").replace(/[?#]/g, "_"), "http://host/").pathname;
  }
  return plain.toLowerCase();
}

/** Returns the addresses that the phone app's media proxy would request, with the user's session. */
const proxiedAddresses = ({ searchParams }: URL, path: string): string[] =>
  environment.mediaProxy !== "" && path.startsWith(environment.mediaProxy.split("?")[0]!)
    ? searchParams.getAll("u")
    : [];

function isForbidden(address: string): boolean {
  const bases = [location.href, new URL(serverUrl("/"), location.href).href];
  // ignore the ports, because browsers send cookies to all ports of a host
  const hosts = bases.map((base) => new URL(base).hostname);
  return bases.some((base) => {
    if (!URL.canParse(address, base)) return false;
    const url = new URL(address, base);
    const { hostname, pathname } = url;
    const path = plainPath(pathname);
    if (proxiedAddresses(url, path).some(isForbidden)) return true;
    return hosts.includes(hostname) && path.startsWith(callFolder) && path !== attachments;
  });
}

const mediaAttributes = ["src", "srcset", "poster", "background"];
const isLink = (element: Element): boolean => /^(a|area)$/i.test(element.tagName);

// false without a window, as in Node
if (DOMPurify.isSupported) {
  DOMPurify.addHook("uponSanitizeAttribute", (element, attribute) => {
    const { attrName, attrValue } = attribute;
    const isLoaded = mediaAttributes.includes(attrName) || (/^(xlink:)?href$/.test(attrName) && !isLink(element));
    const addresses = attrName === "srcset" ? attrValue.split(/[\s,]+/) : [attrValue];
    if (isLoaded && addresses.some(isForbidden)) attribute.keepAttr = false;
  });
}
