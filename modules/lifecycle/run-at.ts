const oneDay = 86_400_000;

/**
 * Runs a function at a time in ms, or at once if the time has passed. Waits in steps of a day, because browsers run timers
 * of more than 24 days immediately.
 */
export function runAt(time: number, run: () => void): void {
  const left = time - Date.now();
  if (left <= 0) run();
  else setTimeout(() => runAt(time, run), Math.min(left, oneDay));
}
