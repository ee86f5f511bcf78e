/**
 * Reading an address of the server can do something there: a "picture" from /KVB/Auth/ ends the session of everybody
 * who sees it. So of the server's calls only attachments show in markup from elsewhere.
 */
import DOMPurify from "dompurify";
import { place, serverUrl } from "../app/address.ts";

const callFolder = "/kvb/";
const attachments = "/kvb/gen/att/retrive";

/** The path as a server may understand it, whatever has been done to hide it. */
function plainPath(path: string): string {
  let plain = path;
  for (let round = 0; round < 3; round += 1) {
    try {
      plain = decodeURIComponent(plain);
    } catch {
      // what is no encoding stands for itself
    }
    plain = new URL(plain.replace(/[\\/]+/g, "/").replace(/[?#]/g, "_"), "http://host/").pathname;
  }
  return plain.toLowerCase();
}

/** In the phone app such an address makes the phone ask another one, with the session. */
const carried = ({ searchParams }: URL, path: string): string[] =>
  place.carrier !== "" && path.startsWith(place.carrier.split("?")[0]!) ? searchParams.getAll("u") : [];

function isForbidden(address: string): boolean {
  const bases = [location.href, new URL(serverUrl("/"), location.href).href];
  // a cookie belongs to a host, whatever the port
  const hosts = bases.map((base) => new URL(base).hostname);
  return bases.some((base) => {
    if (!URL.canParse(address, base)) return false;
    const url = new URL(address, base);
    const { hostname, pathname } = url;
    const path = plainPath(pathname);
    if (carried(url, path).some(isForbidden)) return true;
    return hosts.includes(hostname) && path.startsWith(callFolder) && path !== attachments;
  });
}

const loading = ["src", "srcset", "poster", "background"];
const isLink = (element: Element): boolean => /^(a|area)$/i.test(element.tagName);

// without a window there is nothing to clean
if (DOMPurify.isSupported) {
  DOMPurify.addHook("uponSanitizeAttribute", (element, attribute) => {
    const { attrName, attrValue } = attribute;
    const isLoaded = loading.includes(attrName) || (/^(xlink:)?href$/.test(attrName) && !isLink(element));
    const addresses = attrName === "srcset" ? attrValue.split(/[\s,]+/) : [attrValue];
    if (isLoaded && addresses.some(isForbidden)) attribute.keepAttr = false;
  });
}
