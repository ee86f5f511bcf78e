/**
 * Removes addresses that would call the server from markup that others have written. A GET request can change something
 * there: a "picture" with an address below /KVB/Auth/ would log out everybody who sees it. Only attachments are allowed.
 */
import DOMPurify from "dompurify";
import { environment, serverUrl } from "../app/address.ts";

const serverCallPath = "/kvb/";
const allowedAttachmentPath = "/kvb/gen/att/retrive";

/** Returns the path as the server may read it, without the encodings and extra slashes that could hide it. */
function normalizePath(path: string): string {
  let normalizedPath = path;
  for (let decodingRound = 0; decodingRound < 3; decodingRound += 1) {
    try {
      normalizedPath = decodeURIComponent(normalizedPath);
    } catch {
      // the path has a "%" that isn't part of a valid encoding
    }
    normalizedPath = new URL(normalizedPath.replace(/[\\/]+/g, "/").replace(/[?#]/g, "_"), "http://host/").pathname;
  }
  return normalizedPath.toLowerCase();
}

/** Returns the addresses that the phone app's media proxy would request, with the user's session. */
const findProxiedAddresses = ({ searchParams }: URL, path: string): string[] =>
  environment.mediaProxyUrl !== "" && path.startsWith(environment.mediaProxyUrl.split("?")[0]!)
    ? searchParams.getAll("u")
    : [];

function isForbiddenAddress(address: string): boolean {
  // pasted pictures have addresses of several MB, which take seconds to normalize
  if (/^data:/i.test(address)) return false;
  const baseUrls = [location.href, new URL(serverUrl("/"), location.href).href];
  // ignore the ports, because browsers send cookies to all ports of a host
  const hostNames = baseUrls.map((base) => new URL(base).hostname);
  return baseUrls.some((base) => {
    if (!URL.canParse(address, base)) return false;
    const url = new URL(address, base);
    const { hostname, pathname } = url;
    const normalizedPath = normalizePath(pathname);
    if (findProxiedAddresses(url, normalizedPath).some(isForbiddenAddress)) return true;
    return (
      hostNames.includes(hostname) &&
      normalizedPath.startsWith(serverCallPath) &&
      normalizedPath !== allowedAttachmentPath
    );
  });
}

const mediaAttributes = ["src", "srcset", "poster", "background"];
/** Styles load no files. In drawings, where they are also attributes, they may refer to parts of the same drawing. */
const styleAttributePattern = /^(style|fill|stroke|mask|filter|clip-path|cursor|marker.*)$/;
const fileReferencePattern = /\\|image-set|url\((?!["']?#)/i;
const isLink = (element: Element): boolean => /^(a|area)$/i.test(element.tagName);

// false without a window, as in Node
if (DOMPurify.isSupported) {
  DOMPurify.addHook("uponSanitizeAttribute", (element, attribute) => {
    const { attrName, attrValue } = attribute;
    const isLoadedAutomatically =
      mediaAttributes.includes(attrName) || (/^(xlink:)?href$/.test(attrName) && !isLink(element));
    const addresses = attrName === "srcset" ? attrValue.split(/[\s,]+/) : [attrValue];
    if (isLoadedAutomatically && addresses.some(isForbiddenAddress)) attribute.keepAttr = false;
    if (styleAttributePattern.test(attrName) && fileReferencePattern.test(attrValue)) attribute.keepAttr = false;
  });
}
