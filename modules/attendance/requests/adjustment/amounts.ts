/** Computes balances after an adjustment. All durations are in minutes. */

/** Means "no limit" in the form's numbers of remaining uses. The server's balances have -1 instead. */
export const unlimitedUsesMarker = -2_147_483_648;

interface AdjustedAmount {
  adjustment: number;
  result: number;
}

/**
 * Adjusts the part of a balance that was carried over from the previous period. If the server grants the type automatically,
 * this part can't be larger than the remaining balance.
 */
export function adjustCarriedOverMinutes(
  minutesBefore: number,
  adjustment: number,
  remainingMinutes: number,
  isAutoBound: boolean,
): AdjustedAmount {
  const maxCarriedOverMinutes = isAutoBound ? Math.max(0, remainingMinutes) : Number.POSITIVE_INFINITY;
  // a negative balance has no carried-over part
  const newCarriedOverMinutes =
    isAutoBound && remainingMinutes < 0 ? 0 : Math.min(minutesBefore + adjustment, maxCarriedOverMinutes);
  return { adjustment: newCarriedOverMinutes - minutesBefore, result: newCarriedOverMinutes };
}

/**
 * Adjusts how often a leave may be taken. A result below 0 means "no limit", because the server reads -1 that way. The returned
 * adjustment is then the one that results in exactly -1.
 */
export function adjustRemainingVacationUses(usesBefore: number, adjustment: number): AdjustedAmount {
  if (usesBefore === unlimitedUsesMarker) return { adjustment, result: unlimitedUsesMarker };
  const newRemainingUses = usesBefore + adjustment;
  return newRemainingUses < 0
    ? { adjustment: -usesBefore - 1, result: unlimitedUsesMarker }
    : { adjustment, result: newRemainingUses };
}

/** The remaining uses for the server. It reads -1 as "no limit". */
export const toServerVacationUses = (remainingUses: number): number =>
  remainingUses === unlimitedUsesMarker ? -1 : remainingUses;
