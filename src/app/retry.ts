/**
 * The one rule for all that is asked for without anybody waiting, such as news after an absence: what fails is tried again
 * after a moment, and ever more seldom. What the server refuses is not asked for again, nor what nobody wants any longer.
 */
import { LatestOnly } from "../core/latest-only.ts";
import { isNotFound } from "./page.ts";
import { hasSessionEnded } from "./session-end.ts";

/** What has become of a question. */
export interface RetryResult {
  bOk: boolean;
  /** The server has refused: the next answer would be the same. */
  isFinal?: boolean;
}

const [shortPause, longestPause] = [1000, 60_000];

/** Ends early, with true, when the network is back or somebody looks at the page again: then there is news to be had. */
export function waitForRetry(milliseconds: number): Promise<boolean> {
  return new Promise((resolve) => {
    const end = (isNeeded: boolean) => {
      clearTimeout(timer);
      globalThis.removeEventListener?.("online", needed);
      globalThis.document?.removeEventListener("visibilitychange", look);
      resolve(isNeeded);
    };
    const needed = () => end(true);
    const look = () => document.visibilityState === "visible" && needed();
    const timer = setTimeout(() => end(false), milliseconds);
    globalThis.addEventListener?.("online", needed);
    globalThis.document?.addEventListener("visibilitychange", look);
  });
}

/** Says whether it has succeeded in the end. */
export async function retryUntilDone(ask: () => Promise<RetryResult>, isWanted = () => true): Promise<boolean> {
  for (let failures = 0; ; ) {
    const { bOk, isFinal } = await ask();
    if (bOk || isFinal) return bOk;
    const isNeeded = await waitForRetry(Math.min(shortPause * 2 ** failures, longestPause));
    if (hasSessionEnded() || !isWanted()) return false;
    failures = isNeeded ? 0 : failures + 1;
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
 * What is read again and again. Whoever waits for it gets the first answer; after a failure it goes on by itself until it
 * has come. Each call ends the one before.
 */
export function refreshWithRetry<T extends RetryResult, O = void>(
  ask: (o: O, isAgain: boolean) => Promise<T>,
  isWanted = () => true,
): (o: O) => Promise<T> {
  const { start: wish } = new LatestOnly();
  return async (o) => {
    const isNewest = wish();
    const first = await ask(o, false);
    const had = [first];
    void retryUntilDone(
      async () => had.pop() ?? ask(o, true),
      () => isNewest() && isWanted(),
    );
    return first;
  };
}
