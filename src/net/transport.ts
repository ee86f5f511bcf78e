/** The one way to the server: method, address, headers and body in; status, headers and text out. */

export interface Request {
  method: string;
  url: string;
  headers?: Record<string, string>;
  body?: string | Blob | FormData;
  signal?: AbortSignal;
  /** The request outlives the page. */
  keepalive?: boolean;
}

export interface Reply {
  /** 0 when the server was not reached. */
  status: number;
  header(name: string): string | null;
  text: string;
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

declare global {
  /** Answers that the page's first lines asked for while the scripts were loading, by path. */
  var earlyAnswers: Record<string, Promise<Reply> | undefined> | undefined;
}

function takeEarly({ method, url }: Request): Promise<Reply> | undefined {
  const path = url.split("?")[0]!;
  const early = method === "GET" ? globalThis.earlyAnswers?.[path] : undefined;
  if (early) delete globalThis.earlyAnswers![path];
  return early;
}

export const send: Transport = async (request) => takeEarly(request) ?? transport(request);
