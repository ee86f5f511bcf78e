/** The one way to the server: method, address, headers and body in; status, headers and text out. */

import { inFlight } from "../app/in-flight.ts";
import { fetchText, startIdleTimer, timeouts } from "../app/network.ts";
import { networkErrorReply, type Reply, takePrefetched, timeoutReply } from "../app/reply.ts";
import { unlessUnloading } from "../app/unload.ts";

export { networkErrorReply, type Reply, timeoutReply } from "../app/reply.ts";

export interface Request {
  method: string;
  url: string;
  headers?: Record<string, string>;
  body?: string | Blob | FormData;
  signal?: AbortSignal;
  /** The request outlives the page. */
  keepalive?: boolean;
  /** The server answers when something happens, however long that takes. */
  isLongPoll?: boolean;
  /** How long the server may be silent; without it as long as anything may take. */
  longest?: number;
}

/** Throws only when a request cannot be sent at all, such as with a header that HTTP cannot carry. */
export type Transport = (request: Request) => Promise<Reply>;

const viaFetch: Transport = async ({ url, isLongPoll, longest, signal, ...request }) => {
  const prepared = new globalThis.Request(new URL(url, globalThis.location?.href), {
    ...request,
    credentials: "include",
    cache: "no-store",
  });
  // Firefox ends one with its page, unless it is told here, too
  return fetchText(prepared, { signal, keepalive: request.keepalive }, isLongPoll ? timeouts.waiting : longest);
};

/** Files may take long on their way: only this kind of request tells whether they move. */
const viaXhr: Transport = ({ method, url, headers = {}, body }) =>
  new Promise((resolve) => {
    const request = new XMLHttpRequest();
    request.open(method, url);
    request.withCredentials = true;
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);
    const watch = startIdleTimer(() => request.abort());
    request.upload.onprogress = watch.reset;
    request.onprogress = watch.reset;
    request.onloadend = () => {
      watch.stop();
      const { status, responseText: text } = request;
      const header = (name: string) => request.getResponseHeader(name);
      resolve(
        status !== 0 ? { status, header, text } : unlessUnloading(watch.hasTimedOut ? timeoutReply : networkErrorReply),
      );
    };
    request.send(body);
  });

const viaBrowser: Transport = (request) => {
  const isFile = request.body !== undefined && typeof request.body !== "string";
  return isFile && globalThis.XMLHttpRequest ? viaXhr(request) : viaFetch(request);
};

let transport = viaBrowser;
export const setTransport = (newTransport: Transport | null): void => {
  transport = newTransport ?? viaBrowser;
};

/** Questions are posted, too: their names tell. */
const question = /\/(Calc|Get|Is|Query|\w*Retrive)([A-Z]\w*)?(\?|$)/;

/** What a request waits for belongs to it; reading loses nothing when the page ends. */
export const trackInFlight = <T>({ method, url, isLongPoll }: Request, step: Promise<T>): Promise<T> =>
  method === "GET" || isLongPoll || question.test(url) ? step : inFlight.add(step);

/** Sends without asking whose session it is. */
export const sendAtOnce: Transport = (request) => trackInFlight(request, transport(request));

/** Looks at each request before it goes: what it answers comes in place of the server's answer. */
export type Guard = () => Promise<Reply | null> | null;

let guard: Guard = () => null;
export const setGuard = (newGuard: Guard): void => {
  guard = newGuard;
};

export const send: Transport = async (request) => {
  const early = request.method === "GET" ? takePrefetched(request.url, request.headers?.["X-Locale"]) : undefined;
  if (early) return early;
  const refusal = guard();
  return (refusal && (await refusal)) ?? sendAtOnce(request);
};
