/** Date functions for third-party code. */

import {
  clockOf,
  FormatTime,
  FormatUTCDate,
  GetDaysOfMonth,
  GetUTCSecond,
  type Microseconds,
  millisecondsOf,
  NOT_VALID_Number,
  nOneDayMs,
  ReadDate,
  TimeFormat,
  timesOfDay,
} from "../../core/date-time.ts";
import { AssignLength } from "../../core/numbers.ts";

export const nOneHourMs = 3600000000; // in microseconds, not in milliseconds
export const nOneMinMs = 60000000; // in microseconds, not in milliseconds

const toTwoDigits = (value: number): string => AssignLength(value, 2);

function parseThreeNumbers(text: string, separator: string): [number, number, number] | false {
  const parts = text.split(separator);
  return parts.length === 3 && (parts.map((part) => Number.parseInt(part, 10)) as [number, number, number]);
}

export function AnalysisYMD(text: string, separator = "-"): { nYear: number; nMonth: number; nDay: number } | false {
  const parts = parseThreeNumbers(text, separator);
  return parts && { nYear: parts[0], nMonth: parts[1] - 1, nDay: parts[2] };
}

export function SplitDateStrForDatePickerUse(
  text: string,
  separator = "-",
): { year: number; month: number; day: number } | false {
  const parts = parseThreeNumbers(text, separator);
  return parts && { year: parts[0], month: parts[1], day: parts[2] };
}

export function AnalysisHMS(text: string, separator = ":") {
  const [hour = "0", minute = "0", seconds = "0"] = text.split(separator);
  const [second = "0", fraction = "0"] = seconds.split(".");
  return {
    nHour: Number.parseInt(hour, 10) || 0,
    nMin: Number.parseInt(minute, 10) || 0,
    nSecond: Number.parseInt(second, 10) || 0,
    nMicroSecond: Number.parseInt(fraction, 10) || 0,
  };
}

export function GetMicroSecondByHM(text?: string | null, separator = ":"): Microseconds {
  const parts = (text ?? "").split(separator).map((part) => Number.parseInt(part, 10));
  return parts.length !== 2 || parts.some(Number.isNaN)
    ? NOT_VALID_Number
    : parts[0]! * nOneHourMs + parts[1]! * nOneMinMs;
}

interface TimeListOptions {
  gFirstItem?: string[];
  gLastItem?: string[];
  nInterval?: number;
}

const addFirstAndLast = ({ gFirstItem, gLastItem }: TimeListOptions, rows: string[][]): string[][] => [
  ...(gFirstItem ? [gFirstItem] : []),
  ...rows,
  ...(gLastItem ? [gLastItem] : []),
];

export function GetTimeHourAndMinute(options: TimeListOptions & { bNeedSetInterval?: boolean } = {}): string[][] {
  // times of a day, for a picker
  const interval = (options.bNeedSetInterval && options.nInterval) || 30;
  return addFirstAndLast(
    options,
    [...timesOfDay(24, interval), "24:00"].map((time) => [time]),
  );
}

interface TimeSlotOptions extends TimeListOptions {
  nMaxHour?: number;
  nRepeatTime?: number;
  bWithSecond?: boolean;
  bInclude24?: boolean;
}

export function GetTimeSlot(options: TimeSlotOptions = {}): string[][] {
  // times of a day, for a picker
  const { nInterval = 15, nMaxHour = 24, nRepeatTime = 1, bWithSecond = true, bInclude24 = false } = options;
  const times = timesOfDay(nMaxHour, nInterval).map((time) => (bWithSecond ? `${time}:00` : time));
  if (bInclude24) times.push("24:00");
  return addFirstAndLast(
    options,
    times.map((time) => Array<string>(nRepeatTime).fill(time)),
  );
}

export const GetNow = (): number => globalThis.performance?.now() ?? Date.now(); // in milliseconds

export function GetHMByMinutes(minutes: number | string | null | undefined, bEndOfDay = false): string {
  if (minutes === "" || minutes === null || minutes === undefined) return "";
  return Number(minutes) === 0 && bEndOfDay ? "24:00" : clockOf(Number(minutes));
}

export const CheckTimeFormat = (text: string, fields: number): boolean =>
  text.split(":").length === fields && text.split(":").every((field) => /^\d+$/.test(field));

export const GetTimeSeg = (): string[][] => timesOfDay(61, 15).map((time) => [time]); // "00:00" to "60:45"

export function GetTimeByMicroSecond(microseconds: number, mode?: "H" | "M"): string {
  const seconds = Math.floor(microseconds / 1000000);
  if (mode === "H")
    return `${toTwoDigits(Math.floor(seconds / 3600))}:${toTwoDigits(Math.floor(seconds / 60) % 60)}:${toTwoDigits(seconds % 60)}`;
  return mode === "M" ? `${toTwoDigits(Math.floor(seconds / 60))}:${toTwoDigits(seconds % 60)}` : "00:00:00";
}

export const ParseMS2TS = (microseconds: string): string => GetTimeByMicroSecond(Number(microseconds) || 0, "H");

export function GetDateTimeByUTCMSecond(microseconds: string | number): string {
  const milliseconds = millisecondsOf(microseconds);
  if (milliseconds === null) return "";
  const date = new Date(milliseconds);
  const utcOffsetHours = -date.getTimezoneOffset() / 60;
  const fraction = String(date.getMilliseconds()).padStart(3, "0");
  return `${FormatTime(date)}.${fraction} UTC${utcOffsetHours < 0 ? "" : "+"}${utcOffsetHours}`;
}

export function GetDifferDate(date: Date, days: number, separator = "-"): string {
  // adds days
  const newDate = new Date(date.getFullYear(), date.getMonth(), date.getDate() + days);
  return FormatTime(newDate, TimeFormat.YMD).replaceAll("-", () => separator);
}

export function GetBeforeMonth(text: string): string {
  // the same day one month earlier
  const [year, month, day] = text.split("-").map(Number) as [number, number, number];
  const [newYear, newMonth] = month === 1 ? [year - 1, 12] : [year, month - 1];
  return `${newYear}-${toTwoDigits(newMonth)}-${toTwoDigits(Math.min(day, GetDaysOfMonth(newMonth, newYear)))}`;
}

export const GetDayByCompareDate = (a: string, b: string): number =>
  // number of days between the two
  Math.abs(Math.round((GetUTCSecond(a) - GetUTCSecond(b)) / nOneDayMs));

export function AddDateDay(date: Date, days: number): Date;
export function AddDateDay(date: Date, days: number, bAsText: true): string;
export function AddDateDay(date: Date, days: number, bAsText = false): Date | string {
  const newDate = new Date(date.getTime() + days * 86400000);
  return bAsText ? FormatUTCDate(newDate) : newDate;
}

export function GetAge(birthday: string | number): number {
  // a time before 1970 is a negative number, so its minus isn't a separator
  const isDay = /^\d+-/.test(String(birthday));
  const text = ReadDate(isDay ? GetUTCSecond(String(birthday)) : birthday);
  if (text === "") return 0;
  const today = FormatUTCDate(new Date());
  const years = Number.parseInt(today, 10) - Number.parseInt(text, 10);
  return Math.max(0, today.slice(-5) < text.slice(-5) ? years - 1 : years);
}
