/*
 * Checks the arithmetic of balance adjustments with two tables of cases: one for carried-over
 * minutes, one for remaining uses and the number that the server gets for them.
 */
import { expect, it } from "vitest";
import {
  adjustCarriedOverMinutes,
  adjustRemainingVacationUses,
  toServerVacationUses,
  unlimitedUsesMarker,
} from "./amounts.ts";

// In the first row, 200 + 180 = 380 is cut to the remaining 300, so the adjustment shrinks to 100.
// The last row has no such limit.
it.each([
  [200, 180, 300, true, { adjustment: 100, result: 300 }],
  [200, 60, 300, true, { adjustment: 60, result: 260 }],
  [200, 0, -60, true, { adjustment: -200, result: 0 }],
  [200, -60, 0, true, { adjustment: -200, result: 0 }],
  [200, 180, 300, false, { adjustment: 180, result: 380 }],
])("%j rolled in and %j more, with %j remaining, bound by itself: %j", (before, more, remaining, isAuto, expected) => {
  expect(adjustCarriedOverMinutes(before, more, remaining, isAuto)).toEqual(expected);
});

// 3 - 5 is below 0, so the adjustment becomes -4, which lands on exactly -1.
it.each([
  [3, -5, { adjustment: -4, result: unlimitedUsesMarker }, -1],
  [3, -3, { adjustment: -3, result: 0 }, 0],
  [0, 2, { adjustment: 2, result: 2 }, 2],
  [unlimitedUsesMarker, 0, { adjustment: 0, result: unlimitedUsesMarker }, -1],
  [unlimitedUsesMarker, 2, { adjustment: 2, result: unlimitedUsesMarker }, -1],
  [unlimitedUsesMarker, -3, { adjustment: -3, result: unlimitedUsesMarker }, -1],
])("%j times and %j more", (before, more, expected, sent) => {
  expect(adjustRemainingVacationUses(before, more)).toEqual(expected);
  expect(toServerVacationUses(expected.result)).toBe(sent);
});
