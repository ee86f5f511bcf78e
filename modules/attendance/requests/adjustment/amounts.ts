/** What an adjustment makes of a balance. All lengths are minutes, whatever unit people type them in. */

/** Of a number of times: as many as one likes. The server's balances have -1 for it. */
export const unlimitedTimes = -2_147_483_648;

interface Adjusted {
  adjustment: number;
  after: number;
}

/** Of a type that people get by themselves, the part that was rolled in is never more than all that remains. */
export function adjustRollIn(before: number, adjustment: number, remaining: number, isAutoBound: boolean): Adjusted {
  const most = isAutoBound ? Math.max(0, remaining) : Number.POSITIVE_INFINITY;
  // below nothing, nothing is rolled in either
  const after = isAutoBound && remaining < 0 ? 0 : Math.min(before + adjustment, most);
  return { adjustment: after - before, after };
}

/** Who takes away more times than there are gets any number of them. */
export function adjustTimes(before: number, adjustment: number): Adjusted {
  if (before === unlimitedTimes) return { adjustment, after: unlimitedTimes };
  const after = before + adjustment;
  return after < 0 ? { adjustment: -before - 1, after: unlimitedTimes } : { adjustment, after };
}

/** What the server is to note as left. */
export const sentTimes = (after: number): number => (after === unlimitedTimes ? -1 : after);
