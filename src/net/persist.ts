const [shortPause, longestPause] = [1000, 60_000];

/** Ends early, with true, when the network is back or somebody looks at the page again: then there is news to be had. */
function pauseUntilNeeded(milliseconds: number): Promise<boolean> {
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

/** Tries again after a moment, and ever more seldom, until it has succeeded. */
export async function persist(attempt: () => Promise<boolean>): Promise<void> {
  let failures = 0;
  while (!(await attempt())) {
    const isNeeded = await pauseUntilNeeded(Math.min(shortPause * 2 ** failures, longestPause));
    failures = isNeeded ? 0 : failures + 1;
  }
}
