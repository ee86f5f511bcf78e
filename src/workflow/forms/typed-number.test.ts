import { expect, it } from "vitest";
import { formatNumber, parseNumber, readLeadingNumber } from "./typed-number.ts";

it.each([
  ["1.1", { unit: 60 }, 66],
  ["-4", {}, -4],
  ["2,5", { unit: 60 }, 150],
  ["1.", {}, 1],
  [" ", {}, null],
  // full-width characters of Chinese keyboards, and other minus signs
  ["１２", {}, 12],
  ["12。5", {}, 12.5],
  ["１２．５", {}, 12.5],
  ["－1，234．5", {}, -1234.5],
  ["\u22125", {}, -5],
  ["–5", { decimals: 0 }, -5],
  ["＋5", {}, 5],
  // not numbers
  ["-", {}, undefined],
  ["12 h", {}, undefined],
  ["1.2.3", {}, undefined],
  ["5²", {}, undefined],
  ["五", {}, undefined],
  ["0x10", {}, undefined],
  ["1e5", {}, undefined],
  ["5-", {}, undefined],
  ["12345678901234567", {}, undefined],
  ["2.5", { decimals: 0 }, undefined],
  ["2。0", { decimals: 0 }, 2],
  // minutes are whole
  ["0.33", { unit: 60 }, 20],
  ["-0.33", { unit: 1440 }, -475],
  ["1,000", {}, 1000],
  ["-1,234.50", {}, -1234.5],
  ["1,234,567", {}, 1234567],
  ["0,125", {}, 0.125],
  ["12,34", {}, 12.34],
  ["1.005", { decimals: 2 }, 1.01],
  ["0.00000123", {}, 0.00000123],
])("parses %j with %j as %j", (text, format, value) => {
  expect(parseNumber(text, format)).toBe(value);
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
  [0.1 + 0.2, {}, "0.3"],
  [0.00000123, {}, "0.00000123"],
  [0.00000012, {}, "0.00000012"],
])("formats %j with %j as %j", (value, format, text) => {
  expect(formatNumber(value, format)).toBe(text);
});

it.each([
  ["6.00 EUR", 6],
  ["¥1,200.5", 1200.5],
  ["-2 days", -2],
  ["-¥25", -25],
  ["¥-25", -25],
  ["\u221225,00 €", -25],
  ["5.551115123125783e-17 h", 5.551115123125783e-17],
  ["(25.00)", null],
  ["Q1: 3", null],
  ["1.234,50 €", null],
  ["none", null],
])("reads the number at the start of %j", (text, number) => {
  expect(readLeadingNumber(text)).toBe(number);
});
