const oneDayMs = 86_400_000;

/**
 * Runs a function at a time in ms, or at once if the time has passed. Waits in steps of a day, because browsers run timers
 * of more than 24 days immediately.
 */
export function runAt(timeMs: number, run: () => void): void {
  const remainingMs = timeMs - Date.now();
  if (remainingMs <= 0) run();
  else setTimeout(() => runAt(timeMs, run), Math.min(remainingMs, oneDayMs));
}
