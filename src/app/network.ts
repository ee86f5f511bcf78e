/** Requests of the browser, with timeouts and retries. */
import { isStarting, isValidFile, networkErrorReply, type Reply, timeoutReply } from "./reply.ts";
import { unlessUnloading } from "./unload.ts";

/** In ms. */
export const timeouts = {
  /** For a request in which no data arrives. */
  idle: 60_000,
  /** The server answers a long poll within 50 seconds, with or without news. */
  longPoll: 65_000,
  /** Silence before the first and before the second retry. */
  beforeRetry: [6000, 15_000],
};

/** Calls `abort` when `reset` hasn't been called for that long. */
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

/** One of several equal requests that run side by side. */
export interface Attempt {
  signal?: AbortSignal;
  /** Called whenever a part of the response arrives. */
  onData?: () => void;
}

/** Never rejects. */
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
        /** The client's own files, by address. */
        files: Map<string, Promise<Reply>>;
        /** Requests without any response yet. */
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

/** Browsers open no more connections to a server (HTTP/1.1). */
const mostConnections = 6;

/**
 * For requests that may be sent twice. A phone that changes its network leaves dead connections behind, which never bring a
 * response. So a silent request is sent again beside the first one, which may only be slow; whichever responds first counts,
 * and the others are aborted.
 */
export function retryOnTimeout(send: (attempt: Attempt, isRetry: boolean) => Promise<Reply>): Promise<Reply> {
  const attempts = new Set<AbortController>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let retries = 0;

  const abort = (attempt: AbortController) => {
    attempts.delete(attempt);
    attempt.abort();
  };

  return new Promise((resolve, reject) => {
    const waitForData = () => {
      clearTimeout(timer);
      const silence = timeouts.beforeRetry[retries];
      if (silence) timer = setTimeout(retry, silence + 2 * state.slowest);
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
      // the connection may be back before the next retry
      if (reply === networkErrorReply && attempts.size > 0 && timeouts.beforeRetry[retries]) return;
      state.silent.delete(attempts);
      clearTimeout(timer);
      attempts.forEach(abort);
      resolve(reply);
    };

    const retry = () => {
      retries += 1;
      // with all connections dead, no retry would leave the browser
      if (retries > 1 && state.silent.size >= mostConnections) {
        state.silent.delete(attempts);
        abort([...attempts][0]!);
      }
      start().catch(reject);
    };

    state.silent.add(attempts);
    start().catch(reject);
  });
}

async function requestFile(address: string): Promise<Reply> {
  // with any other cache mode a retry would wait for the silent request
  const cacheFor = (isRetry: boolean) => (isRetry ? "no-store" : "default");
  const reply = await retryOnTimeout((attempt, isRetry) =>
    fetchText(address, { cache: cacheFor(isRetry), ...attempt }),
  );
  // the browser may have cached a proxy's page, which would otherwise come again and again
  return reply.status === 200 && !isValidFile(reply) ? fetchText(address, { cache: "reload" }) : reply;
}

/**
 * Concurrent calls share one request. Until the main list shows, later calls get its response, too: the page's inline script
 * requests files before their scripts do.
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
