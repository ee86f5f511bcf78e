/** The one way to the server: method, address, headers and body in; status, headers and text out. */

import { type Reply, takeEarly } from "../app/reply.ts";
import { underWay } from "../app/under-way.ts";
import { patience, watchOver } from "./patience.ts";

export type { Reply } from "../app/reply.ts";

export interface Request {
  method: string;
  url: string;
  headers?: Record<string, string>;
  body?: string | Blob | FormData;
  signal?: AbortSignal;
  /** The request outlives the page. */
  keepalive?: boolean;
  /** The server answers when something happens, however long that takes. */
  isWaiting?: boolean;
}

/** Throws only when a request cannot be sent at all, such as with a header that HTTP cannot carry. */
export type Transport = (request: Request) => Promise<Reply>;

export const noReply: Reply = { status: 0, header: () => null, text: "" };
/** The server took the request and then said nothing: whether it did what was asked is not known. */
export const noAnswer: Reply = { ...noReply };

async function textOf(answer: Response, watch: ReturnType<typeof watchOver>): Promise<string> {
  if (!answer.body) return answer.text();
  const [reader, decoder] = [answer.body.getReader(), new TextDecoder()];
  let text = "";
  for (;;) {
    const { done, value } = await reader.read();
    if (done) return text + decoder.decode();
    watch.moves();
    text += decoder.decode(value, { stream: true });
  }
}

const viaFetch: Transport = async ({ url, isWaiting, signal, ...request }) => {
  const prepared = new globalThis.Request(new URL(url, globalThis.location?.href), {
    ...request,
    credentials: "include",
    cache: "no-store",
  });
  const abort = new AbortController();
  const breakOff = () => abort.abort();
  const watch = watchOver(breakOff, isWaiting ? patience.waiting : patience.milliseconds);
  signal?.addEventListener("abort", breakOff);
  if (signal?.aborted) breakOff();
  try {
    const answer = await fetch(prepared, { signal: abort.signal });
    return { status: answer.status, header: (name) => answer.headers.get(name), text: await textOf(answer, watch) };
  } catch {
    return watch.isOver ? noAnswer : noReply;
  } finally {
    watch.end();
    signal?.removeEventListener("abort", breakOff);
  }
};

/** Files may take long on their way: only this kind of request tells whether they move. */
const viaXhr: Transport = ({ method, url, headers = {}, body }) =>
  new Promise((resolve) => {
    const request = new XMLHttpRequest();
    request.open(method, url);
    request.withCredentials = true;
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);
    const watch = watchOver(() => request.abort());
    request.upload.onprogress = watch.moves;
    request.onprogress = watch.moves;
    request.onloadend = () => {
      watch.end();
      const { status, responseText: text } = request;
      const header = (name: string) => request.getResponseHeader(name);
      resolve(status !== 0 ? { status, header, text } : watch.isOver ? noAnswer : noReply);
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

/** An early answer that doesn't come is asked for once more. */
function earlyOrAgain(early: Promise<Reply>, request: Request): Promise<Reply> {
  return new Promise((resolve, reject) => {
    const watch = watchOver(() => transport(request).then(resolve, reject));
    early.then(resolve, reject).finally(() => watch.end());
  });
}

/** Lists are posted for, too. One record isn't meant: it is often read to be written. */
const list = /\/(Query|\w*Retrive)\w*(\?|$)/;

/** What a request waits for belongs to it; reading loses nothing when the page ends. */
export const partOf = <T>({ method, url, isWaiting }: Request, step: Promise<T>): Promise<T> =>
  method === "GET" || isWaiting || list.test(url) ? step : underWay.add(step);

/** Sends without asking whose session it is. */
export const sendAtOnce: Transport = (request) => partOf(request, transport(request));

/** Looks at each request before it goes: what it answers comes in place of the server's answer. */
export type Guard = () => Promise<Reply | null> | null;

let guard: Guard = () => null;
export const setGuard = (newGuard: Guard): void => {
  guard = newGuard;
};

export const send: Transport = async (request) => {
  const early = request.method === "GET" ? takeEarly(request.url, request.headers?.["X-Locale"]) : undefined;
  if (early) return earlyOrAgain(early, request);
  const refusal = guard();
  return (refusal && (await refusal)) ?? sendAtOnce(request);
};
