/** Sends all requests to the server: through the browser, or through another transport in the phone app. */
import { workInFlight } from "../app/in-flight.ts";
import { type AttemptOptions, fetchText, retryOnTimeout, startIdleTimer, timeouts } from "../app/network.ts";
import { networkErrorReply, type Reply, takePrefetchedReply, timeoutReply } from "../app/reply.ts";
import { delayFailureWhileUnloading } from "../app/unload.ts";

export { networkErrorReply, type Reply, timeoutReply } from "../app/reply.ts";

export interface ServerRequest extends AttemptOptions {
  method: string;
  url: string;
  headers?: Record<string, string>;
  body?: string | Blob | FormData;
  /** If true, the request continues even if its page is closed. */
  keepalive?: boolean;
  /** The server responds only when there is news, or after 50 seconds. */
  isLongPoll?: boolean;
}

/** Rejects only if a request can't be sent at all, for example because a header has invalid characters. */
export type Transport = (request: ServerRequest) => Promise<Reply>;

const sendByFetch: Transport = async ({ url, isLongPoll, signal, onData, ...request }) => {
  // browsers refuse `keepalive` for more than 64 KB, and a character has up to 3 bytes
  const keepalive = request.keepalive && String(request.body ?? "").length < 20_000;
  const browserRequest = new globalThis.Request(new URL(url, globalThis.location?.href), {
    ...request,
    keepalive,
    credentials: "include",
    cache: "no-store",
  });
  // Firefox ignores `keepalive` on the Request object, so pass it to `fetch` as well
  const options = { signal, onData, keepalive };
  return fetchText(browserRequest, options, isLongPoll ? timeouts.longPoll : timeouts.idle);
};

/** Used for uploads. `fetch` doesn't report their progress, so slow ones would time out. */
const sendByXhr: Transport = ({ method, url, headers = {}, body }) =>
  new Promise((resolve) => {
    const request = new XMLHttpRequest();
    request.open(method, url);
    request.withCredentials = true;
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);
    const idleTimer = startIdleTimer(() => request.abort());
    request.upload.onprogress = idleTimer.reset;
    request.onprogress = idleTimer.reset;
    request.onloadend = () => {
      idleTimer.stop();
      const { status, responseText: text } = request;
      const header = (name: string) => request.getResponseHeader(name);
      resolve(
        status !== 0
          ? { status, header, text }
          : delayFailureWhileUnloading(idleTimer.hasTimedOut ? timeoutReply : networkErrorReply),
      );
    };
    request.send(body);
  });

const sendByBrowser: Transport = (request) => {
  const isUpload = request.body !== undefined && typeof request.body !== "string";
  return isUpload && globalThis.XMLHttpRequest ? sendByXhr(request) : sendByFetch(request);
};

let transport = sendByBrowser;
export const setTransport = (newTransport: Transport | null): void => {
  transport = newTransport ?? sendByBrowser;
};

/** Matches the URLs of POST requests that only read. */
const readOnlyPostPattern = /\/(Calc|Get|Is|Query|\w*Retrive)([A-Z]\w*)?(\?|$)/;

/** Counts a step of a request as in flight, unless the request only reads. */
export const trackInFlight = <T>({ method, url, isLongPoll }: ServerRequest, step: Promise<T>): Promise<T> =>
  method === "GET" || isLongPoll || readOnlyPostPattern.test(url) ? step : workInFlight.add(step);

/** Sends a request without calling the guard that `setRequestBlocker` has set. */
export const sendEvenIfBlocked: Transport = (request) => trackInFlight(request, transport(request));

/** Runs before each request. */
export type RequestBlocker = () => Promise<Reply | null> | null; // a reply is returned to the caller instead of sending

let requestBlocker: RequestBlocker = () => null;
export const setRequestBlocker = (newGuard: RequestBlocker): void => {
  requestBlocker = newGuard;
};

export const send: Transport = async (request) => {
  const refusalReply = requestBlocker();
  return (refusalReply && (await refusalReply)) ?? sendEvenIfBlocked(request);
};

/** Sends a GET request that may be sent twice. If the page's inline script has already sent it, uses that response. */
export const sendWithRetry: Transport = (request) =>
  takePrefetchedReply(request.url, request.headers?.["X-Locale"]) ??
  retryOnTimeout((attempt) => send({ ...request, ...attempt }), request.signal);
