/** The one way to the server: method, address, headers and body in; status, headers and text out. */

import { type Reply, takeEarly } from "../app/early.ts";

export type { Reply } from "../app/early.ts";

export interface Request {
  method: string;
  url: string;
  headers?: Record<string, string>;
  body?: string | Blob | FormData;
  signal?: AbortSignal;
  /** The request outlives the page. */
  keepalive?: boolean;
}

/** Throws only when a request cannot be sent at all, such as with a header that HTTP cannot carry. */
export type Transport = (request: Request) => Promise<Reply>;

export const noReply: Reply = { status: 0, header: () => null, text: "" };

const viaFetch: Transport = async ({ url, ...request }) => {
  const prepared = new globalThis.Request(new URL(url, globalThis.location?.href), {
    ...request,
    credentials: "include",
    cache: "no-store",
  });
  try {
    const answer = await fetch(prepared);
    return { status: answer.status, header: (name) => answer.headers.get(name), text: await answer.text() };
  } catch {
    return noReply;
  }
};

let transport = viaFetch;
export const setTransport = (newTransport: Transport | null): void => {
  transport = newTransport ?? viaFetch;
};

export const send: Transport = async (request) =>
  (request.method === "GET" && takeEarly(request.url)) || transport(request);
