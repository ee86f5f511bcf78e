import { expect, it } from "vitest";
import { readTypedNumber, typedNumber, wholeNumberBox } from "./typed-number.ts";

it.each([
  ["1.1", { unit: 60 }, 66],
  ["-4", {}, -4],
  ["2,5", { unit: 60 }, 150],
  ["1.", {}, 1],
  ["-", {}, null],
  [" ", {}, null],
  ["12 h", {}, null],
  // a third of an hour is no part of a minute
  ["0.33", { unit: 60 }, 20],
  ["-0.33", { unit: 1440 }, -475],
  ["1,000", {}, 1000],
  ["-1,234.50", {}, -1234.5],
  ["1,234,567", {}, 1234567],
  ["0,125", {}, 0.125],
  ["12,34", {}, 12.34],
  ["2.5", { decimals: 0 }, 2],
  ["1.005", { decimals: 2 }, 1.01],
])("reads %j as %j, it is %j", (text, format, value) => {
  expect(readTypedNumber(text, format)).toBe(value);
});

it.each([
  [100, { unit: 60 }, "1.67"],
  [-475, { unit: 1440 }, "-0.33"],
  [0.5, { unit: 60 }, "0.008333"],
  [66, { unit: 60 }, "1.1"],
  [0, { unit: 60 }, "0"],
  [null, {}, ""],
  [2.5, { decimals: 2 }, "2.50"],
  [0, { decimals: 2 }, "0"],
])("shows %j as %j like %j", (value, format, text) => {
  expect(typedNumber(value, format)).toBe(text);
});

it("a box of whole numbers never makes 25 of 2.5", () => {
  const show = wholeNumberBox();
  const typed = ["2", "2.", "25", "27", "", "3", "31", "1,000", "7.25"];
  expect(typed.map(show)).toEqual(["2", "2", "2", "2", "", "3", "31", "1,000", "7"]);
});
