/** Computes balances after an adjustment. All durations are in minutes. */

/** Means "no limit" in the form's numbers of times. The server's balances have -1 instead. */
export const unlimitedTimes = -2_147_483_648;

interface AdjustedAmount {
  adjustment: number;
  result: number;
}

/**
 * Adjusts the part of a balance that was rolled in from the previous period. If the server grants the type automatically, this
 * part can't be larger than the remaining balance.
 */
export function adjustRollIn(
  before: number,
  adjustment: number,
  remaining: number,
  isAutoBound: boolean,
): AdjustedAmount {
  const maxRollIn = isAutoBound ? Math.max(0, remaining) : Number.POSITIVE_INFINITY;
  // a negative balance has no rolled-in part
  const result = isAutoBound && remaining < 0 ? 0 : Math.min(before + adjustment, maxRollIn);
  return { adjustment: result - before, result };
}

/**
 * Adjusts how often a leave may be taken. A result below 0 means "no limit", because the server reads -1 that way. The returned
 * adjustment is then the one that results in exactly -1.
 */
export function adjustTimes(before: number, adjustment: number): AdjustedAmount {
  if (before === unlimitedTimes) return { adjustment, result: unlimitedTimes };
  const result = before + adjustment;
  return result < 0 ? { adjustment: -before - 1, result: unlimitedTimes } : { adjustment, result };
}

/** The remaining times for the server. It reads -1 as "no limit". */
export const toSentTimes = (remainingTimes: number): number =>
  remainingTimes === unlimitedTimes ? -1 : remainingTimes;
