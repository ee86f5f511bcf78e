/** Where this page's files and its server are. In a browser both are the page's own origin. */

function stored(key: string): string {
  try {
    return globalThis.localStorage?.getItem(key) ?? "";
  } catch {
    return ""; // web storage can be switched off
  }
}

export const place = {
  /** The page runs inside the phone app. */
  isNative: stored("bIsNative") === "true",
  serverBase: stored("stServerBaseUrl"),
  fendRoot: stored("stFendRootDir"),
  /** The server version that the page read at its start; 0 when the host gave no valid answer. */
  version: 0,
  /** A session for a while, from whoever gives the page one; it goes with every request. */
  temporarySession: "",
};

/** The address of a request, picture or file of the server. */
export const serverUrl = (path: string): string => (path.includes("://") ? path : place.serverBase + path);

/** The address of one of the client's own files. */
export const fileUrl = (path: string): string => place.fendRoot + path;

/** The same, new for every server version. */
export const versionedUrl = (path: string, version: string | number = place.version): string =>
  `${fileUrl(path)}?ver=${version}`;

export const attachmentUrl = (id: string): string => serverUrl(`/KVB/GEN/ATT/Retrive?att_id=${encodeURIComponent(id)}`);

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
