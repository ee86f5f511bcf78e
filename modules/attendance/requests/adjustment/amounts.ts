/** What an adjustment makes of a balance. All lengths are minutes, whatever unit people type them in. */

/** Of a number of times: as many as one likes. The server's balances have -1 for it. */
export const anyTimes = -2_147_483_648;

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
  const sent = sentTimes(before, adjustment);
  if (sent < 0) return { adjustment: adjustment - sent - 1, after: anyTimes };
  return { adjustment, after: before === anyTimes ? anyTimes : sent };
}

/** What the server is to note: what stands before, where any number counts as 0, and what is added. -1 is any number. */
export const sentTimes = (before: number, adjustment: number): number =>
  (before === anyTimes ? 0 : before) + adjustment;
