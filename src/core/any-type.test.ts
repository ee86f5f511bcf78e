/*
 * Stores one value per table row under a given type, then reads it through seven column types, so
 * each row shows which conversions succeed and which fall back to the default.
 */
import { expect, it } from "vitest";
import { bool, day, double, dword, qword, signed, text, texts } from "./columns.ts";
import { CConfig } from "./config.ts";

const columns = [text, texts, bool, dword, signed, double, qword];
const defaults = ["-", ["-"], true, 9, 9, 9, "9"];
/**
 * A 9 or "-" means that the conversion gave `undefined`. For `bool`, true may also be converted:
 * "12" matches the pattern, "" takes the default. 4294967291 minus 2^32 gives the -5 of `signed`
 * and `double`.
 */
const table: [typeAndValue: string, ...readValues: unknown[]][] = [
  ["STRING=No", "No", ["No"], false, 9, 9, 9, "9"],
  ["STRING=12", "12", ["12"], true, 12, 12, 12, "12"],
  ["STRING=", "", ["-"], true, 9, 9, 9, "9"],
  ["STRING_EXP=1", "1", ["1"], true, 1, 1, 1, "1"],
  ["STRING_SET=a|b", "a,b", ["a", "b"], false, 9, 9, 9, "9"],
  ["STRING_SET=", "", [], true, 9, 9, 9, "9"],
  ["DWORD=0", "0", ["0"], false, 0, 0, 0, "0"],
  ["DWORD=4294967291", "4294967291", ["4294967291"], true, 4294967291, -5, -5, "4294967291"],
  ["QWORD=12", "12", ["12"], true, 12, 12, 12, "12"],
  ["FLOAT=-2.5", "-2.5", ["-2.5"], true, -2.5, -2.5, -2.5, "-2.5"],
  ["BOOL=yes", "true", ["true"], true, 1, 1, 1, "9"],
  ["BOOL=no", "false", ["false"], false, 0, 0, 0, "9"],
];

it.each(table)("a value that is stored as %s can be read as any type", (typeAndValue, ...readValues) => {
  const tree = new CConfig();
  tree.fillFromIni(`Option:${typeAndValue}`);
  expect(columns.map(({ readAt }, index) => readAt(tree, "", "Option", defaults[index] as never))).toEqual(readValues);
});

it("a day that is stored as a text is that day", () => {
  const tree = new CConfig();
  // The text begins with a digit, so `readQWord` accepts it, and its "1990-" start makes `day`
  // return it unformatted.
  tree.WriteString("", "Birthday", "1990-03-05");
  expect(day("Birthday").read(tree, "")).toBe("1990-03-05");
});
