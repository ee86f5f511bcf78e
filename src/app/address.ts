/** Addresses of the server and of the client's own files. In a browser both have the page's origin. */
import { makeCacheableUrl, withBuildId } from "./build-files.ts";
import "./polyfills.ts";
import { readLocalStorage } from "./web-storage.ts";

export const environment = {
  /** True in the phone app. */
  isNative: readLocalStorage("bIsNative") === "true",
  serverBaseUrl: readLocalStorage("stServerBaseUrl"),
  clientRootUrl: readLocalStorage("stFendRootDir"),
  /** The server's version when the page started; 0 if it isn't known. */
  version: 0,
  /** Id of a temporary session. Third-party code may set it. It is sent with every request. */
  temporarySessionId: "",
  /**
   * URL prefix that makes the phone app load a picture or sound by a native request, which has the session's cookie.
   */
  mediaProxyUrl: "",
};

/** Address of a request, picture or file on the server. An address with a scheme, such as "data:", stays as it is. */
export const serverUrl = (path: string): string =>
  /^[a-z][a-z\d+.-]*:/i.test(path) ? path : environment.serverBaseUrl + path;

/** Address of a picture, sound or file on the server that the page loads itself, for example in an `<img>`. */
export function mediaUrl(path: string): string {
  const address = serverUrl(path);
  const needsProxy = environment.mediaProxyUrl !== "" && address.startsWith(`${environment.serverBaseUrl}/`);
  return needsProxy ? environment.mediaProxyUrl + encodeURIComponent(address) : address;
}

/** Returns the original address of a URL that `mediaUrl` has made. */
export const removeMediaProxy = (url: string): string =>
  environment.mediaProxyUrl !== "" && url.startsWith(environment.mediaProxyUrl)
    ? decodeURIComponent(url.slice(environment.mediaProxyUrl.length))
    : url;

/** Address of one of the client's own files. */
export const clientFileUrl = (path: string): string => environment.clientRootUrl + path;

/** Address of a script of this build outside `mobile/assets/`. */
export const builtFileUrl = (path: string): string => clientFileUrl(makeCacheableUrl(withBuildId(path)));

/**
 * Address of a file of third-party code. It contains the version of the server or of a module, because browsers may cache the
 * file for a year.
 */
export const versionedFileUrl = (path: string, version: string | number = environment.version): string =>
  `${clientFileUrl(path)}?ver=${version}`;

export const attachmentPath = "/KVB/GEN/ATT/Retrive";
export const attachmentUrl = (id: string): string => mediaUrl(`${attachmentPath}?att_id=${encodeURIComponent(id)}`);

export function loginPageUrl(): string {
  return clientFileUrl("/mobile/login.html") + (environment.isNative ? "?bIsNative=true" : "");
}

let cacheBuster = Math.random();

/** Returns a query that makes an address unique, so that no cached response is used. */
export function makeCacheBustingQuery(): string {
  const query = `?cp=${cacheBuster}`;
  cacheBuster += 1;
  return query;
}

/** Returns a parameter of the page's address. */
export function GetQueryStringByName(parameterName: string, query = globalThis.location?.search ?? ""): string {
  const escapedName = parameterName.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&");
  return new RegExp(`[?&]${escapedName}=([^&]+)`, "i").exec(query)?.[1] ?? "";
}
