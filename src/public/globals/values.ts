/** Small functions for texts, lists and dates, for third-party code, which knows them by the names at the end. */
import { padWithZeros } from "../../core/numbers.ts";

/** A string is used as a regular expression. */
function replaceMatches(text: string, pattern: string | RegExp, replacement: string, bIgnoreCase = false): string {
  const expression = typeof pattern === "string" ? new RegExp(pattern, bIgnoreCase ? "gim" : "gm") : pattern;
  return text.replace(expression, replacement);
}

/** Compares numbers and strings by value: 5 is equal to "5". */
const indexOfEqualValue = (list: readonly unknown[], value: unknown): number =>
  // biome-ignore lint/suspicious/noDoubleEquals: ids come as numbers and as texts
  list.findIndex((member) => member == value);

const joinRange = (list: readonly unknown[], first: number, last: number, separator = ""): string =>
  list.slice(first, last + 1).join(separator);

const reverseText = (text: string): string => Array.from(text).reverse().join("");

function removeRowById(rows: unknown[][], id: unknown, column = 0): void {
  const index = indexOfEqualValue(
    rows.map((row) => row[column]),
    id,
  );
  if (index >= 0) rows.splice(index, 1);
}

const weekDays = ["日", "一", "二", "三", "四", "五", "六"];

/** Writes a date by a pattern of the letters y M d H h m s q S E. */
function formatDate(date: Date, pattern: string): string {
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
function balanceLengths(first: unknown[], second: unknown[]): void {
  const shorterLength = Math.min(first.length, second.length);
  const excessMembers = [...first.splice(shorterLength), ...second.splice(shorterLength)];
  for (const [index, member] of excessMembers.entries()) (index % 2 === 0 ? first : second).push(member);
}

export {
  balanceLengths as AvgMaxArr,
  formatDate as Format,
  indexOfEqualValue as IndexOf,
  joinRange as AppointJoin,
  removeRowById as SpliceById,
  replaceMatches as replaceAll,
  reverseText as reverse,
};
