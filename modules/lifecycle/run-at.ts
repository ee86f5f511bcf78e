const oneDay = 86_400_000;

/** At once when the time has passed. Timers take no more than 24 days and would run at once, so it waits day by day. */
export function runAt(time: number, run: () => void): void {
  const left = time - Date.now();
  if (left <= 0) run();
  else setTimeout(() => runAt(time, run), Math.min(left, oneDay));
}
