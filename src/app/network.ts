/** Requests of the browser, with timeouts and retries. */
import { isPageStarting, isValidFile, networkErrorReply, type Reply, timeoutReply } from "./reply.ts";
import { delayFailureWhileUnloading } from "./unload.ts";
import { readLocalStorage } from "./web-storage.ts";

/** In ms. */
export const timeouts = {
  /** Time without data after which a request fails. */
  idle: 60_000,
  /** The server answers a long poll within 50 seconds, with or without news. */
  longPoll: 65_000,
  /** Time without data before a retry. */
  beforeRetry: 6000,
};

/** Calls `abort` if `reset` isn't called for `timeout` ms. */
export function startIdleTimer(abort: () => void, timeout = timeouts.idle) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const idle = {
    hasTimedOut: false,
    stop: () => clearTimeout(timer),
    reset() {
      clearTimeout(timer);
      timer = setTimeout(() => {
        idle.hasTimedOut = true;
        abort();
      }, timeout);
    },
  };
  idle.reset();
  return idle;
}

async function readText(response: Response, onData: () => void): Promise<string> {
  if (!response.body) return response.text();
  const [reader, decoder] = [response.body.getReader(), new TextDecoder()];
  let text = "";
  for (;;) {
    onData();
    const { done, value } = await reader.read();
    if (done) return text + decoder.decode();
    text += decoder.decode(value, { stream: true });
  }
}

/** One of several identical requests that run at the same time. */
export interface Attempt {
  signal?: AbortSignal;
  /** Called whenever a part of the response arrives. */
  onData?: () => void;
}

/** Requests a text. Never rejects: if there is no response, the reply has the status 0. */
export async function fetchText(
  resource: string | Request,
  { signal, onData, ...init }: Omit<RequestInit, "signal"> & Attempt = {},
  timeout?: number,
): Promise<Reply> {
  const controller = new AbortController();
  const abort = () => controller.abort();
  const idle = startIdleTimer(abort, timeout);
  signal?.addEventListener("abort", abort);
  if (signal?.aborted) abort();
  try {
    const response = await fetch(resource, { ...init, signal: controller.signal });
    const text = await readText(response, () => {
      idle.reset();
      onData?.();
    });
    return { status: response.status, header: (name) => response.headers.get(name), text };
  } catch {
    return delayFailureWhileUnloading(idle.hasTimedOut ? timeoutReply : networkErrorReply);
  } finally {
    idle.stop();
    signal?.removeEventListener("abort", abort);
  }
}

declare global {
  /** Shared by the page's inline script and its modules: each has its own copy of this file. */
  var networkState:
    | {
        /** Responses for the client's own files, by address. */
        files: Map<string, Promise<Reply>>;
        /** Requests that have been retried because no data had arrived, and still wait for data. */
        overdue: Set<unknown>;
        /** True if the latest response took longer than `timeouts.beforeRetry`. */
        isSlow: boolean;
      }
    | undefined;
}

globalThis.networkState ??= { files: new Map(), overdue: new Set(), isSlow: false };
const state = globalThis.networkState;

/** Largest number of connections that browsers open to one server over HTTP/1.1. */
const maxConnections = 6;

/** False over HTTP/2, and in the phone app, which sends the requests itself. */
function hasFewConnections(): boolean {
  const [page] = performance.getEntriesByType("navigation") as PerformanceNavigationTiming[];
  return !/^h[23]/.test(page?.nextHopProtocol ?? "") && readLocalStorage("bIsNative") !== "true";
}

/**
 * Makes the browser open new connections. If one connection is dead, the idle ones probably are as well, and retries would
 * use them. An aborted request closes its connection.
 */
function closeIdleConnections(): void {
  const controller = new AbortController();
  const request = { method: "HEAD", cache: "no-store", signal: controller.signal } as const;
  for (let count = 0; count < maxConnections; count += 1) fetch("", request).catch(() => {});
  setTimeout(() => controller.abort(), 200);
}

const maxRetries = 2;

/**
 * For requests that may be sent twice. When a phone changes its network, its old connections are dead, but don't report
 * an error. So if no data arrives, the request is sent again. The first one continues, because it may only be slow. The
 * first response counts, and the other requests are aborted.
 */
export function retryOnTimeout(
  send: (attempt: Attempt, isRetry: boolean) => Promise<Reply>,
  signal?: AbortSignal,
): Promise<Reply> {
  const attempts = new Set<AbortController>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let retries = 0;

  const giveUp = (attempt: AbortController) => {
    attempts.delete(attempt);
    attempt.abort();
  };

  return new Promise((resolve, reject) => {
    const end = () => {
      clearTimeout(timer);
      state.overdue.delete(attempts);
      attempts.forEach(giveUp);
      signal?.removeEventListener("abort", cancel);
    };

    const finish = (reply: Reply) => {
      end();
      resolve(reply);
    };

    const fail = (error: unknown) => {
      end();
      reject(error);
    };

    const cancel = () => finish(networkErrorReply);

    const waitForData = () => {
      clearTimeout(timer);
      if (retries < maxRetries) timer = setTimeout(retry, timeouts.beforeRetry * (state.isSlow ? 3 : 1));
    };

    const start = async () => {
      const attempt = new AbortController();
      const started = performance.now();
      const onData = () => {
        // in the phone app, aborted requests still get a response
        if (!attempts.has(attempt)) return;
        state.overdue.delete(attempts);
        for (const other of attempts) if (other !== attempt) giveUp(other);
        waitForData();
      };
      attempts.add(attempt);
      waitForData();
      const reply = await send({ signal: attempt.signal, onData }, retries > 0);
      if (!attempts.delete(attempt)) return;
      // don't report the failure yet, because the connection may be back before the next retry
      if (reply === networkErrorReply && attempts.size > 0 && retries < maxRetries) return;
      if (reply.status !== 0) state.isSlow = performance.now() - started > timeouts.beforeRetry;
      finish(reply);
    };

    const retry = () => {
      retries += 1;
      if (retries === 1 && hasFewConnections()) {
        state.overdue.add(attempts);
        if (state.overdue.size === 1) closeIdleConnections();
        // all connections are in use, so the browser would hold all retries back
        if (state.overdue.size === maxConnections) attempts.forEach(giveUp);
      }
      start().catch(fail);
    };

    signal?.addEventListener("abort", cancel);
    if (signal?.aborted) cancel();
    else start().catch(fail);
  });
}

async function requestFile(address: string): Promise<Reply> {
  let isCached = false;
  const reply = await retryOnTimeout(async (attempt, isRetry) => {
    // "no-store" for retries, because the browser's cache makes them wait for the first request
    const response = await fetchText(address, { cache: isRetry ? "no-store" : "default", ...attempt });
    if (response.status === 200) isCached = !isRetry;
    return response;
  });
  if (reply.status !== 200 || (isCached && isValidFile(reply))) return reply;
  // the browser has cached nothing, or a proxy's page in place of the file
  return retryOnTimeout((attempt) => fetchText(address, { cache: "reload", ...attempt }));
}

/**
 * Loads one of the client's own files. Concurrent calls share one request. Until the main list is shown, later calls
 * also get its response, because the page's inline script requests files before other scripts need them.
 */
export async function fetchClientFile(address: string): Promise<Reply> {
  const { files } = state;
  const earlier = await files.get(address);
  if (earlier && isValidFile(earlier)) return earlier;
  const request = files.get(address) ?? requestFile(address);
  files.set(address, request);
  void request.then((reply) => {
    if (!isValidFile(reply) || !isPageStarting()) files.delete(address);
  });
  return request;
}
