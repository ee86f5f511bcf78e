import { padWithZeros } from "./numbers.ts";

const weekDays = ["日", "一", "二", "三", "四", "五", "六"];

/** Writes a date by a pattern of the letters y M d H h m s q S E. */
export function formatByPattern(date: Date, pattern: string): string {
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
