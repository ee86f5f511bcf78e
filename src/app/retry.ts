/** Retries in the background, for data that the user isn't waiting for. */
import { LatestOnly } from "../core/latest-only.ts";
import { isNotFound } from "./page.ts";
import { hasSessionEnded } from "./session-end.ts";

export interface RetryResult {
  bOk: boolean;
  /** The server has refused: a retry would give the same result. */
  isFinal?: boolean;
}

/** In ms. The delay doubles after each failure. */
const [firstDelay, maxDelay] = [1000, 60_000];

/** Resolves after `delay` ms with false, or at once with true when the network returns or the user opens the page again. */
export function waitForRetry(delay: number): Promise<boolean> {
  return new Promise((resolve) => {
    const end = (isEarly: boolean) => {
      clearTimeout(timer);
      globalThis.removeEventListener?.("online", endEarly);
      globalThis.document?.removeEventListener("visibilitychange", endIfVisible);
      resolve(isEarly);
    };
    const endEarly = () => end(true);
    const endIfVisible = () => document.visibilityState === "visible" && endEarly();
    const timer = setTimeout(() => end(false), delay);
    globalThis.addEventListener?.("online", endEarly);
    globalThis.document?.addEventListener("visibilitychange", endIfVisible);
  });
}

/**
 * Repeats `attempt` until it succeeds, the server refuses, the session ends, or `isNeeded` returns false. Returns whether it
 * has succeeded.
 */
export async function retryUntilDone(attempt: () => Promise<RetryResult>, isNeeded = () => true): Promise<boolean> {
  for (let failures = 0; ; ) {
    const { bOk, isFinal } = await attempt();
    if (bOk || isFinal) return bOk;
    const isEarly = await waitForRetry(Math.min(firstDelay * 2 ** failures, maxDelay));
    if (hasSessionEnded() || !isNeeded()) return false;
    failures = isEarly ? 0 : failures + 1;
  }
}

/** In ms after the page's start. Until then a 404 for a file is retried, because the server may just be getting a new version. */
const deploymentGracePeriod = 300_000;

/** The result of a loading that has rejected with `error`. */
export const loadingFailure = (error: unknown): RetryResult => ({
  bOk: false,
  isFinal: isNotFound(error) && performance.now() > deploymentGracePeriod,
});

/** `retryUntilDone` for functions that reject when they fail, such as those that load scripts. */
export const retryLoadingUntilDone = (load: () => Promise<unknown>): Promise<boolean> =>
  retryUntilDone(() => load().then(() => ({ bOk: true }), loadingFailure));

/**
 * For data that is requested again and again. Returns a function that resolves with the result of the first attempt; after a
 * failure, retries go on in the background. Each call ends the retries of the previous one.
 */
export function refreshWithRetry<T extends RetryResult, O = void>(
  attempt: (o: O, isRetry: boolean) => Promise<T>,
  isNeeded = () => true,
): (o: O) => Promise<T> {
  const { start } = new LatestOnly();
  return async (o) => {
    const isLatest = start();
    const first = await attempt(o, false);
    const results = [first];
    void retryUntilDone(
      async () => results.pop() ?? attempt(o, true),
      () => isLatest() && isNeeded(),
    );
    return first;
  };
}
