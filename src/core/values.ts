/** Small functions for texts, lists and dates, for third-party code and companies' formulas. */
export { formatByPattern as Format } from "./date-pattern.ts";

/** A string is used as a regular expression. */
export function replaceAll(text: string, pattern: string | RegExp, replacement: string, bIgnoreCase = false): string {
  const expression = typeof pattern === "string" ? new RegExp(pattern, bIgnoreCase ? "gim" : "gm") : pattern;
  return text.replace(expression, replacement);
}

/** Compares numbers and strings by value: 5 is equal to "5". */
export const IndexOf = (list: readonly unknown[], value: unknown): number =>
  // biome-ignore lint/suspicious/noDoubleEquals: ids come as numbers and as texts
  list.findIndex((member) => member == value);

/** Joins the members from `first` to `last`. */
export const AppointJoin = (list: readonly unknown[], first: number, last: number, separator = ""): string =>
  list.slice(first, last + 1).join(separator);

export const reverse = (text: string): string => Array.from(text).reverse().join("");

/** Removes the first row that has `id` in the given column. */
export function SpliceById(rows: unknown[][], id: unknown, column = 0): void {
  const index = IndexOf(
    rows.map((row) => row[column]),
    id,
  );
  if (index >= 0) rows.splice(index, 1);
}

/** Appends the excess members of the longer list alternately to both, beginning with `first`. */
export function AvgMaxArr(first: unknown[], second: unknown[]): void {
  const shorterLength = Math.min(first.length, second.length);
  const excessMembers = [...first.splice(shorterLength), ...second.splice(shorterLength)];
  for (const [index, member] of excessMembers.entries()) (index % 2 === 0 ? first : second).push(member);
}
