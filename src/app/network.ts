/** Requests of the browser, with timeouts and retries. */
import { shareInFlight } from "../core/shared-work.ts";
import { isPageStarting, isValidFileReply, networkErrorReply, type Reply, timeoutReply } from "./reply.ts";
import { delayFailureWhileUnloading } from "./unload.ts";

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
  let idleTimeoutId: ReturnType<typeof setTimeout> | undefined;
  const idleTimer = {
    hasTimedOut: false,
    stop: () => clearTimeout(idleTimeoutId),
    reset() {
      clearTimeout(idleTimeoutId);
      idleTimeoutId = setTimeout(() => {
        idleTimer.hasTimedOut = true;
        abort();
      }, timeout);
    },
  };
  idleTimer.reset();
  return idleTimer;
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
export interface AttemptOptions {
  signal?: AbortSignal;
  /** Called whenever a part of the response arrives. */
  onData?: () => void;
}

/** Requests a text. Never rejects: if there is no response, the reply has the status 0. */
export async function fetchText(
  resource: string | Request,
  { signal, onData, ...requestInit }: Omit<RequestInit, "signal"> & AttemptOptions = {},
  timeout?: number,
): Promise<Reply> {
  const controller = new AbortController();
  const abort = () => controller.abort();
  const idleTimer = startIdleTimer(abort, timeout);
  signal?.addEventListener("abort", abort);
  if (signal?.aborted) abort();
  try {
    const response = await fetch(resource, { ...requestInit, signal: controller.signal });
    const text = await readText(response, () => {
      idleTimer.reset();
      onData?.();
    });
    return { status: response.status, header: (name) => response.headers.get(name), text };
  } catch {
    return delayFailureWhileUnloading(idleTimer.hasTimedOut ? timeoutReply : networkErrorReply);
  } finally {
    idleTimer.stop();
    signal?.removeEventListener("abort", abort);
  }
}

declare global {
  /** Shared by the page's inline script and its modules: each has its own copy of this file. */
  var sharedNetworkData:
    | {
        /** Responses for the client's own files, by address. */
        files: Map<string, Promise<Reply>>;
        /** True if the latest response took longer than `timeouts.beforeRetry`. */
        isSlow: boolean;
      }
    | undefined;
}

globalThis.sharedNetworkData ??= { files: new Map(), isSlow: false };
const networkState = globalThis.sharedNetworkData; // loaded files, and whether the network is slow

/** Returns false if the server doesn't respond in time. Aborting the request closes its connection. */
async function respondsWithin(timeout: number): Promise<boolean> {
  const controller = new AbortController();
  const timer = setTimeout(() => controller.abort(), timeout);
  await fetch("", { method: "HEAD", cache: "no-store", signal: controller.signal }).catch(() => {});
  clearTimeout(timer);
  return !controller.signal.aborted;
}

/**
 * Makes sure that the browser can send retries. Over HTTP/1.1 it has only six connections to a server. If one of them is
 * dead, the others probably are as well. If all are in use, `closeConnection` must abort a request.
 */
const makeRoomForRetries = shareInFlight(async (closeConnection: () => void) => {
  // closes the idle connections, because retries would use them
  await Promise.all([1, 2, 3, 4, 5, 6].map(() => respondsWithin(200)));
  const isServerResponding = await respondsWithin(2000);
  if (!isServerResponding) closeConnection();
});

const maxRetries = 2;

/**
 * For requests that may be sent twice. When a phone changes its network, its old connections are dead, but don't report
 * an error. So if no data arrives, the request is sent again. The first one continues, because it may only be slow. The
 * first response counts, and the other requests are aborted.
 */
export function retryOnTimeout(
  send: (attempt: AttemptOptions, isRetry: boolean) => Promise<Reply>,
  signal?: AbortSignal,
): Promise<Reply> {
  const abortControllers = new Set<AbortController>();
  let retryTimer: ReturnType<typeof setTimeout> | undefined;
  let retryCount = 0;
  /** True while no data arrives. */
  let isWaitingForResponse = true;

  const abortAttempt = (attempt: AbortController) => {
    abortControllers.delete(attempt);
    attempt.abort();
  };

  return new Promise((resolve, reject) => {
    const stopAttempts = () => {
      clearTimeout(retryTimer);
      isWaitingForResponse = false;
      abortControllers.forEach(abortAttempt);
      signal?.removeEventListener("abort", cancel);
    };

    const finishWith = (reply: Reply) => {
      stopAttempts();
      resolve(reply);
    };

    const failWith = (error: unknown) => {
      stopAttempts();
      reject(error);
    };

    const cancel = () => finishWith(networkErrorReply);

    const restartRetryTimer = () => {
      clearTimeout(retryTimer);
      if (retryCount < maxRetries) retryTimer = setTimeout(retry, timeouts.beforeRetry * (networkState.isSlow ? 3 : 1));
    };

    const startAttempt = async () => {
      const abortController = new AbortController();
      const startTime = performance.now();
      const onData = () => {
        // in the phone app, aborted requests still get a response
        if (!abortControllers.has(abortController)) return;
        isWaitingForResponse = false;
        for (const otherAttempt of abortControllers) if (otherAttempt !== abortController) abortAttempt(otherAttempt);
        restartRetryTimer();
      };
      abortControllers.add(abortController);
      const reply = await send({ signal: abortController.signal, onData }, retryCount > 0);
      if (!abortControllers.delete(abortController)) return;
      // don't report the failure yet, because the connection may be back before the next retry
      if (reply === networkErrorReply && retryCount > 0 && retryCount < maxRetries) return;
      if (reply.status !== 0) networkState.isSlow = performance.now() - startTime > timeouts.beforeRetry;
      finishWith(reply);
    };

    const retry = async () => {
      retryCount += 1;
      isWaitingForResponse = true;
      restartRetryTimer();
      const [firstAttempt] = abortControllers;
      await makeRoomForRetries(() => {
        if (isWaitingForResponse && firstAttempt) abortAttempt(firstAttempt);
      });
      if (isWaitingForResponse) startAttempt().catch(failWith);
    };

    signal?.addEventListener("abort", cancel);
    if (signal?.aborted) return cancel();
    restartRetryTimer();
    startAttempt().catch(failWith);
  });
}

/**
 * The text of a JSON file is used directly. All other files must get into the browser's cache, because the browser requests
 * them again.
 */
const requestFile = (address: string): Promise<Reply> =>
  retryOnTimeout(async (attempt, isRetry) => {
    const request = (cache: RequestCache) => fetchText(address, { cache, ...attempt });
    // "no-store" for retries, because the browser's cache makes them wait for the first request
    const reply = await request(isRetry ? "no-store" : "default");
    // a proxy may have answered in place of the server, and the browser may have cached its page
    const isUsable = isValidFileReply(reply) && (!isRetry || address.includes(".json"));
    return reply.status !== 200 || isUsable ? reply : request("reload");
  });

/**
 * Loads one of the client's own files. Concurrent calls share one request. Until the main list is shown, later calls
 * also get its response, because the page's inline script requests files before other scripts need them.
 */
export async function fetchClientFile(address: string): Promise<Reply> {
  const { files } = networkState;
  const earlierReply = await files.get(address);
  if (earlierReply && isValidFileReply(earlierReply)) return earlierReply;
  const request = files.get(address) ?? requestFile(address);
  files.set(address, request);
  void request.then((reply) => {
    if (!isValidFileReply(reply) || !isPageStarting()) files.delete(address);
  });
  return request;
}
