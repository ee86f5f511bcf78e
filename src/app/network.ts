/** Requests of the browser, with timeouts and retries. */
import { isStarting, isValidFile, networkErrorReply, type Reply, timeoutReply } from "./reply.ts";
import { unlessUnloading } from "./unload.ts";

/** In ms. */
export const timeouts = {
  /** Time without data after which a request fails. */
  idle: 60_000,
  /** The server answers a long poll within 50 seconds, with or without news. */
  longPoll: 65_000,
  /** Time without data before the first and before the second retry. */
  beforeRetry: [6000, 15_000],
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
    return unlessUnloading(idle.hasTimedOut ? timeoutReply : networkErrorReply);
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
        /** Requests for which no data has arrived yet. */
        silent: Set<unknown>;
        /** The longest time in ms until a response began. */
        slowest: number;
      }
    | undefined;
}

globalThis.networkState ??= {
  files: new Map(),
  silent: new Set(),
  slowest: (performance.getEntriesByType("navigation")[0] as PerformanceNavigationTiming)?.responseStart ?? 0,
};
const state = globalThis.networkState;

/** Largest number of connections that browsers open to one server (HTTP/1.1). */
const maxConnections = 6;

/**
 * For requests that may be sent twice. When a phone changes its network, its old connections are dead, but don't report
 * an error. So if no data arrives, the request is sent again. The first one continues, because it may only be slow. The
 * first response counts, and the other requests are aborted.
 */
export function retryOnTimeout(send: (attempt: Attempt, isRetry: boolean) => Promise<Reply>): Promise<Reply> {
  const attempts = new Set<AbortController>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let retries = 0;

  const abort = (attempt: AbortController) => {
    attempts.delete(attempt);
    attempt.abort();
  };

  const finish = () => {
    state.silent.delete(attempts);
    clearTimeout(timer);
    attempts.forEach(abort);
  };

  return new Promise((resolve, reject) => {
    const fail = (error: unknown) => {
      finish();
      reject(error);
    };

    const waitForData = () => {
      clearTimeout(timer);
      const delay = timeouts.beforeRetry[retries];
      if (delay) timer = setTimeout(retry, delay + 2 * state.slowest);
    };

    const start = async () => {
      const attempt = new AbortController();
      const started = Date.now();
      const onData = () => {
        if (state.silent.delete(attempts)) state.slowest = Math.max(state.slowest, Date.now() - started);
        for (const other of attempts) if (other !== attempt) abort(other);
        waitForData();
      };
      attempts.add(attempt);
      waitForData();
      const reply = await send({ signal: attempt.signal, onData }, retries > 0);
      if (!attempts.delete(attempt)) return;
      // don't report the failure yet, because the connection may be back before the next retry
      if (reply === networkErrorReply && attempts.size > 0 && timeouts.beforeRetry[retries]) return;
      finish();
      resolve(reply);
    };

    const retry = () => {
      retries += 1;
      // if all connections are in use, the browser would hold the retry back, so abort a request that is probably dead
      if (retries > 1 && state.silent.size >= maxConnections) {
        state.silent.delete(attempts);
        abort([...attempts][0]!);
      }
      start().catch(fail);
    };

    state.silent.add(attempts);
    start().catch(fail);
  });
}

async function requestFile(address: string): Promise<Reply> {
  // "no-store" for retries, because the browser's cache makes them wait for the first request
  const cacheFor = (isRetry: boolean) => (isRetry ? "no-store" : "default");
  const reply = await retryOnTimeout((attempt, isRetry) =>
    fetchText(address, { cache: cacheFor(isRetry), ...attempt }),
  );
  // the browser may have cached a proxy's page in place of the file, so request the file without the cache
  return reply.status === 200 && !isValidFile(reply) ? fetchText(address, { cache: "reload" }) : reply;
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
    if (!isValidFile(reply) || !isStarting()) files.delete(address);
  });
  return request;
}
