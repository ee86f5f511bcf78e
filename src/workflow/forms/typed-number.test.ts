import { expect, it } from "vitest";
import { readTypedNumber, typedNumber } from "./typed-number.ts";

it.each([
  ["1.1", 60, 66],
  ["-4", 1, -4],
  ["2,5", 60, 150],
  ["1.", 1, 1],
  ["-", 1, null],
  [" ", 1, null],
  ["12 h", 1, null],
])("reads %j in units of %d as %j", (text, unit, value) => {
  expect(readTypedNumber(text, unit)).toBe(value);
});

it("shows minutes as hours without the rest of a division", () => {
  expect([typedNumber(100, 60), typedNumber(66, 60), typedNumber(0, 60), typedNumber(null)]).toEqual([
    "1.666667",
    "1.1",
    "0",
    "",
  ]);
});
