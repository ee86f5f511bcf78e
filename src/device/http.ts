/**
 * Sends requests through the phone app, because a page can't send them to another origin. The app has the session's
 * cookie.
 */
import { CapacitorCookies, CapacitorHttp, type HttpOptions } from "@capacitor/core";
import { environment } from "../app/address.ts";
import { timeouts } from "../app/network.ts";
import { isOwnSession } from "../net/page-account.ts";
import { networkErrorReply, type Reply, type Transport, timeoutReply } from "../net/transport.ts";
import { toBase64, withTimeout } from "./native.ts";
import { prepareUpload } from "./upload.ts";

/** Address prefix for pictures and sounds: the app intercepts these requests and sends them with the session. */
export const mediaProxyPath = "/_capacitor_http_interceptor_?u=";

function toReply(status: number, headers: Record<string, string>, data: unknown): Reply {
  const headerValues = new Map(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]));
  // the plugin parses JSON responses, so convert them back to text
  const text = typeof data === "string" ? data : data === null || data === undefined ? "" : JSON.stringify(data);
  return { status, header: (name) => headerValues.get(name.toLowerCase()) ?? null, text };
}

const sessionLostReply: Reply = { status: 401, header: () => null, text: "" };

/** Resolves immediately when the signal aborts, although the plugin can't cancel its request. */
function endOnAbort(reply: Promise<Reply>, signal: AbortSignal): Promise<Reply> {
  return new Promise((resolve, reject) => {
    const endEarly = () => resolve(networkErrorReply);
    // remove the listener, because one signal may be used for many requests
    const removeAbortListener = () => signal.removeEventListener("abort", endEarly);
    signal.addEventListener("abort", endEarly);
    reply.finally(removeAbortListener).then(resolve, reject);
  });
}

export const sendThroughPhone: Transport = async (request) => {
  const { method, url, headers, body: data, signal, isLongPoll, onData } = request;
  if (signal?.aborted) return networkErrorReply;
  // throws for invalid headers, as in a browser
  void new Headers(headers);
  const isText = data === undefined || typeof data === "string";
  const send = isText
    ? (options: HttpOptions) => CapacitorHttp.request({ ...options, data })
    : await prepareUpload(data);
  // preparing a file takes time. If the app has logged in again meanwhile, the session may belong to another user
  if (!isText && !isOwnSession()) return sessionLostReply;
  const timeoutMs = isLongPoll ? timeouts.longPoll : timeouts.idle;
  const startTimeMs = Date.now();
  const reply = send({
    url,
    method,
    headers: { "Accept-Language": navigator.languages.join(","), ...headers },
    responseType: "text",
    readTimeout: timeoutMs,
    // Android's default timeout is several minutes
    connectTimeout: timeoutMs,
  }).then(
    (response) => {
      onData?.();
      return toReply(response.status, response.headers, response.data);
    },
    () => (Date.now() - startTimeMs >= timeoutMs ? timeoutReply : networkErrorReply),
  );
  return signal ? endOnAbort(reply, signal) : reply;
};

/** Downloads a file of the server. Returns its content in base64; null after a failure. */
export async function fetchAsBase64(url: string): Promise<string | null> {
  const proxyUrl = mediaProxyPath + encodeURIComponent(`${url}?cp=${Math.random()}`);
  try {
    const response = await fetch(proxyUrl, { signal: AbortSignal.timeout(timeouts.idle) });
    return response.status === 200 ? await toBase64(await response.blob()) : null;
  } catch {
    return null;
  }
}

/** Sets a cookie for the phone's own requests; "" deletes it. */
export async function setCookie(key: string, value: string): Promise<void> {
  const url = environment.serverBaseUrl;
  await withTimeout(
    value === ""
      ? CapacitorCookies.deleteCookie({ url, key })
      : CapacitorCookies.setCookie({ url, key, value, path: "/" }),
  );
}
