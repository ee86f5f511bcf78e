/** Small functions for texts, lists and dates, for third-party code. */
import { padWithZeros } from "../../core/numbers.ts";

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

const weekDays = ["日", "一", "二", "三", "四", "五", "六"];

/** Writes a date by a pattern of the letters y M d H h m s q S E. */
export function Format(date: Date, pattern: string): string {
  const valueByLetter: Record<string, number | string> = {
    M: date.getMonth() + 1,
    d: date.getDate(),
    H: date.getHours(),
    h: date.getHours(),
    m: date.getMinutes(),
    s: date.getSeconds(),
    q: Math.floor(date.getMonth() / 3) + 1,
    S: date.getMilliseconds(),
    E: weekDays[date.getDay()]!,
  };
  return pattern.replace(/y+|([MdHhmsqSE])\1*/g, (letters) => {
    if (letters[0] === "y") return String(date.getFullYear()).slice(letters.length === 2 ? -2 : 0);
    const part = valueByLetter[letters[0]!]!;
    return letters.length > 1 && typeof part === "number" ? padWithZeros(part, 2) : String(part);
  });
}

/** Appends the excess members of the longer list alternately to both, beginning with `first`. */
export function AvgMaxArr(first: unknown[], second: unknown[]): void {
  const shorterLength = Math.min(first.length, second.length);
  const excessMembers = [...first.splice(shorterLength), ...second.splice(shorterLength)];
  for (const [index, member] of excessMembers.entries()) (index % 2 === 0 ? first : second).push(member);
}
