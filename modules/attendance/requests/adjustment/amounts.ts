/** Computes balances after an adjustment. All durations are in minutes. */

/** The number of times for "no limit". The server's balances have -1 instead. */
export const unlimitedTimes = -2_147_483_648;

interface Adjusted {
  adjustment: number;
  after: number;
}

/**
 * Adjusts the part of a balance that was rolled in from the previous period. If the server grants the type automatically, this
 * part can't be larger than the remaining balance.
 */
export function adjustRollIn(before: number, adjustment: number, remaining: number, isAutoBound: boolean): Adjusted {
  const max = isAutoBound ? Math.max(0, remaining) : Number.POSITIVE_INFINITY;
  // a negative balance has no rolled-in part
  const after = isAutoBound && remaining < 0 ? 0 : Math.min(before + adjustment, max);
  return { adjustment: after - before, after };
}

/** If the result is below 0, it becomes `unlimitedTimes`. The adjustment becomes the one that results in -1. */
export function adjustTimes(before: number, adjustment: number): Adjusted {
  if (before === unlimitedTimes) return { adjustment, after: unlimitedTimes };
  const after = before + adjustment;
  return after < 0 ? { adjustment: -before - 1, after: unlimitedTimes } : { adjustment, after };
}

/** The remaining times for the server. It reads -1 as "no limit". */
export const sentTimes = (after: number): number => (after === unlimitedTimes ? -1 : after);
