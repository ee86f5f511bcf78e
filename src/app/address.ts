/** Where this page's files and its server are. In a browser both are the page's own origin. */
import "./older-phones.ts";
import { readInPage } from "./page-store.ts";
import { versionQuery } from "./version-query.ts";

export const place = {
  /** The page runs inside the phone app. */
  isNative: readInPage("bIsNative") === "true",
  serverBase: readInPage("stServerBaseUrl"),
  fendRoot: readInPage("stFendRootDir"),
  /** The server version that the page read at its start; 0 when the host gave no valid answer. */
  version: 0,
  /** A session for a while, from whoever gives the page one; it goes with every request. */
  temporarySession: "",
  /**
   * In the phone app the session belongs to the phone's own requests, not to the page's: what stands before the address
   * of a picture or a sound, so that the phone fetches it.
   */
  carrier: "",
};

/** The address of a request, picture or file of the server. */
export const serverUrl = (path: string): string => (path.includes("://") ? path : place.serverBase + path);

/** The address under which the page itself may ask for a picture, a sound or a file of the server. */
export function mediaUrl(path: string): string {
  const address = serverUrl(path);
  const isServers = place.carrier !== "" && address.startsWith(`${place.serverBase}/`);
  return isServers ? place.carrier + encodeURIComponent(address) : address;
}

/** Where such an address leads. */
export const addressBehind = (url: string): string =>
  place.carrier !== "" && url.startsWith(place.carrier) ? decodeURIComponent(url.slice(place.carrier.length)) : url;

/** The address of one of the client's own files. */
export const fileUrl = (path: string): string => place.fendRoot + path;

/** The address of one of the client's own files, which browsers may cache for long. */
export const versionedUrl = (path: string, version: string | number = place.version): string =>
  `${fileUrl(path)}?${versionQuery(version)}`;

export const attachmentPath = "/KVB/GEN/ATT/Retrive";
export const attachmentUrl = (id: string): string => mediaUrl(`${attachmentPath}?att_id=${encodeURIComponent(id)}`);

export function loginPageUrl(): string {
  return fileUrl("/mobile/login.html") + (place.isNative ? "?bIsNative=true" : "");
}

let requestCount = Math.random();

/** No cache answers an address that ends with this. */
export function GetXhrQueryString(): string {
  const query = `?cp=${requestCount}`;
  requestCount += 1;
  return query;
}

export function GetQueryStringByName(name: string, query = globalThis.location?.search ?? ""): string {
  const escaped = name.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&");
  return new RegExp(`[?&]${escaped}=([^&]+)`, "i").exec(query)?.[1] ?? "";
}
