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

/**
 * Resolves with false after `delayMs`. Resolves earlier, with true, if the network returns or the user opens the page
 * again.
 */
export function waitForRetry(delayMs: number): Promise<boolean> {
  return new Promise((resolve) => {
    const endWaiting = (isEarly: boolean) => {
      clearTimeout(timer);
      globalThis.removeEventListener?.("online", endWaitingEarly);
      globalThis.document?.removeEventListener("visibilitychange", endWaitingIfVisible);
      resolve(isEarly);
    };
    const endWaitingEarly = () => endWaiting(true);
    const endWaitingIfVisible = () => document.visibilityState === "visible" && endWaitingEarly();
    const timer = setTimeout(() => endWaiting(false), delayMs);
    globalThis.addEventListener?.("online", endWaitingEarly);
    globalThis.document?.addEventListener("visibilitychange", endWaitingIfVisible);
  });
}

/**
 * Repeats `attempt` until it succeeds, the server refuses, the session ends, or `isNeeded` returns false. Returns true
 * after a success.
 */
export async function retryUntilDone(attempt: () => Promise<RetryResult>, isNeeded = () => true): Promise<boolean> {
  for (let failureCount = 0; ; ) {
    const { bOk, isFinal } = await attempt();
    if (bOk || isFinal) return bOk;
    const hasEndedEarly = await waitForRetry(Math.min(firstDelay * 2 ** failureCount, maxDelay));
    if (hasSessionEnded() || !isNeeded()) return false;
    failureCount = hasEndedEarly ? 0 : failureCount + 1;
  }
}

/** Time in ms after the page's start in which a 404 for a file is retried, because the server may be in an update. */
const deploymentGracePeriodMs = 300_000;

/** Returns the `RetryResult` for an error that occurred while a file was loaded. */
export const makeLoadingFailure = (error: unknown): RetryResult => ({
  bOk: false,
  isFinal: isNotFound(error) && performance.now() > deploymentGracePeriodMs,
});

/** `retryUntilDone` for functions that load files, and reject if they fail. */
export const retryLoadingUntilDone = (load: () => Promise<unknown>): Promise<boolean> =>
  retryUntilDone(() => load().then(() => ({ bOk: true }), makeLoadingFailure));

/**
 * For data that is refreshed repeatedly. Returns a function that resolves with the result of its first attempt. After a
 * failure, it retries in the background, until it is called again.
 */
export function refreshWithRetry<T extends RetryResult, I = void>(
  attempt: (input: I, isRetry: boolean) => Promise<T>,
  isNeeded = () => true,
): (input: I) => Promise<T> {
  const { start } = new LatestOnly();
  return async (input) => {
    const isLatestCall = start();
    const firstResult = await attempt(input, false);
    const firstResultIfUnused = [firstResult];
    void retryUntilDone(
      async () => firstResultIfUnused.pop() ?? attempt(input, true),
      () => isLatestCall() && isNeeded(),
    );
    return firstResult;
  };
}
