/** Results of formulas, for the transfer between the page and the interpreter. JSON lacks dates, NaN and Infinity. */
import { formatByPattern } from "../../core/date-pattern.ts";

// the null character avoids conflicts with texts that formulas return
const [datePrefix, numberPrefix] = ["\0date ", "\0number "];

export function toJsonResult(result: unknown): unknown {
  if (result instanceof Date) return datePrefix + result.getTime();
  return typeof result === "number" && !Number.isFinite(result) ? numberPrefix + result : result;
}

export function fromJsonResult(json: unknown): unknown {
  if (typeof json !== "string") return json;
  if (json.startsWith(datePrefix)) return new Date(Number(json.slice(datePrefix.length)));
  return json.startsWith(numberPrefix) ? Number(json.slice(numberPrefix.length)) : json;
}

/** Returns a time of the phone's clock as "2024-02-29 13:30", and midnight as "2024-02-29". */
export const toLocalTimeText = (time: Date): string =>
  Number.isNaN(time.getTime()) ? "" : formatByPattern(time, "yyyy-MM-dd hh:mm").replace(" 00:00", "");
