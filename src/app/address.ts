/** Where this page's files and its server are. In a browser both are the page's own origin. */
import "./polyfills.ts";
import { versionQuery } from "./version-query.ts";
import { readLocalStorage } from "./web-storage.ts";

export const environment = {
  /** The page runs inside the phone app. */
  isNative: readLocalStorage("bIsNative") === "true",
  serverBase: readLocalStorage("stServerBaseUrl"),
  fendRoot: readLocalStorage("stFendRootDir"),
  /** The server version that the page read at its start; 0 when the host gave no valid answer. */
  version: 0,
  /** A session for a while, from whoever gives the page one; it goes with every request. */
  temporarySession: "",
  /**
   * In the phone app the session belongs to the phone's own requests, not to the page's: what stands before the address
   * of a picture or a sound, so that the phone fetches it.
   */
  mediaProxy: "",
};

/** The address of a request, picture or file of the server. */
export const serverUrl = (path: string): string => (path.includes("://") ? path : environment.serverBase + path);

/** The address under which the page itself may ask for a picture, a sound or a file of the server. */
export function mediaUrl(path: string): string {
  const address = serverUrl(path);
  const isServers = environment.mediaProxy !== "" && address.startsWith(`${environment.serverBase}/`);
  return isServers ? environment.mediaProxy + encodeURIComponent(address) : address;
}

/** Where such an address leads. */
export const unproxiedUrl = (url: string): string =>
  environment.mediaProxy !== "" && url.startsWith(environment.mediaProxy)
    ? decodeURIComponent(url.slice(environment.mediaProxy.length))
    : url;

/** The address of one of the client's own files. */
export const fileUrl = (path: string): string => environment.fendRoot + path;

/** The address of one of the client's own files, which browsers may cache for long. */
export const versionedUrl = (path: string, version: string | number = environment.version): string =>
  `${fileUrl(path)}?${versionQuery(version)}`;

export const attachmentPath = "/KVB/GEN/ATT/Retrive";
export const attachmentUrl = (id: string): string => mediaUrl(`${attachmentPath}?att_id=${encodeURIComponent(id)}`);

export function loginPageUrl(): string {
  return fileUrl("/mobile/login.html") + (environment.isNative ? "?bIsNative=true" : "");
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
