/** Date functions for third-party code. */

import {
  clockOf,
  dayToMicroseconds,
  FormatTime,
  FormatUTCDate,
  formatStoredDay,
  GetDaysOfMonth,
  type Microseconds,
  millisecondsOf,
  oneDayMicroseconds,
  TimeFormat,
  timesOfDay,
  unsetTime,
} from "../../core/date-time.ts";
import { padWithZeros } from "../../core/numbers.ts";

// in microseconds, although the names say "Ms"
export const nOneHourMs = 3600000000;
export const nOneMinMs = 60000000;

const toTwoDigits = (value: number): string => padWithZeros(value, 2);

function parseThreeNumbers(text: string, separator: string): [number, number, number] | false {
  const parts = text.split(separator);
  return parts.length === 3 && (parts.map((part) => Number.parseInt(part, 10)) as [number, number, number]);
}

/** Returns the parts of a date. Months count from 0. */
export function AnalysisYMD(text: string, separator = "-"): { nYear: number; nMonth: number; nDay: number } | false {
  const yearMonthAndDay = parseThreeNumbers(text, separator);
  return yearMonthAndDay && { nYear: yearMonthAndDay[0], nMonth: yearMonthAndDay[1] - 1, nDay: yearMonthAndDay[2] };
}

/** Returns the parts of a date. Months count from 1. */
export function SplitDateStrForDatePickerUse(
  text: string,
  separator = "-",
): { year: number; month: number; day: number } | false {
  const yearMonthAndDay = parseThreeNumbers(text, separator);
  return yearMonthAndDay && { year: yearMonthAndDay[0], month: yearMonthAndDay[1], day: yearMonthAndDay[2] };
}

/** Returns the parts of a time of day. */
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

/** Converts "hh:mm" to microseconds. */
export function GetMicroSecondByHM(text?: string | null, separator = ":"): Microseconds {
  const hourAndMinute = (text ?? "").split(separator).map((part) => Number.parseInt(part, 10));
  return hourAndMinute.length !== 2 || hourAndMinute.some(Number.isNaN)
    ? unsetTime
    : hourAndMinute[0]! * nOneHourMs + hourAndMinute[1]! * nOneMinMs;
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

/** Lists the times of a day as choices, every 30 minutes. */
export function GetTimeHourAndMinute(options: TimeListOptions & { bNeedSetInterval?: boolean } = {}): string[][] {
  const intervalMinutes = (options.bNeedSetInterval && options.nInterval) || 30;
  return addFirstAndLast(
    options,
    [...timesOfDay(24, intervalMinutes), "24:00"].map((time) => [time]),
  );
}

interface TimeSlotOptions extends TimeListOptions {
  nMaxHour?: number;
  nRepeatTime?: number;
  bWithSecond?: boolean;
  bInclude24?: boolean;
}

/** Lists the times of a day as choices, every 15 minutes. Each row has the same time `nRepeatTime` times. */
export function GetTimeSlot(options: TimeSlotOptions = {}): string[][] {
  const { nInterval = 15, nMaxHour = 24, nRepeatTime = 1, bWithSecond = true, bInclude24 = false } = options;
  const times = timesOfDay(nMaxHour, nInterval).map((time) => (bWithSecond ? `${time}:00` : time));
  if (bInclude24) times.push("24:00");
  return addFirstAndLast(
    options,
    times.map((time) => Array<string>(nRepeatTime).fill(time)),
  );
}

/** Returns the ms since the page was opened. */
export const GetNow = (): number => performance.now();

/** Formats minutes as "hh:mm". */
export function GetHMByMinutes(minutes: number | string | null | undefined, bEndOfDay = false): string {
  if (minutes === "" || minutes === null || minutes === undefined) return "";
  return Number(minutes) === 0 && bEndOfDay ? "24:00" : clockOf(Number(minutes));
}

/** True if the text has `fieldCount` numbers, separated by colons. */
export const CheckTimeFormat = (text: string, fieldCount: number): boolean =>
  text.split(":").length === fieldCount && text.split(":").every((field) => /^\d+$/.test(field));

/** Returns the durations from "00:00" to "60:45", one for each quarter of an hour. */
export const GetTimeSeg = (): string[][] => timesOfDay(61, 15).map((time) => [time]);

/** Formats a duration: as "hh:mm:ss" with "H", as "mm:ss" with "M". */
export function GetTimeByMicroSecond(microseconds: number, mode?: "H" | "M"): string {
  const seconds = Math.floor(microseconds / 1000000);
  if (mode === "H")
    return `${toTwoDigits(Math.floor(seconds / 3600))}:${toTwoDigits(Math.floor(seconds / 60) % 60)}:${toTwoDigits(seconds % 60)}`;
  return mode === "M" ? `${toTwoDigits(Math.floor(seconds / 60))}:${toTwoDigits(seconds % 60)}` : "00:00:00";
}

/** Formats a duration in microseconds as "hh:mm:ss". */
export const ParseMS2TS = (microseconds: string): string => GetTimeByMicroSecond(Number(microseconds) || 0, "H");

/** Formats a time in microseconds, with its milliseconds and the offset from UTC. */
export function GetDateTimeByUTCMSecond(microseconds: string | number): string {
  const milliseconds = millisecondsOf(microseconds);
  if (milliseconds === null) return "";
  const date = new Date(milliseconds);
  const utcOffsetHours = -date.getTimezoneOffset() / 60;
  const millisecondDigits = String(date.getMilliseconds()).padStart(3, "0");
  return `${FormatTime(date)}.${millisecondDigits} UTC${utcOffsetHours < 0 ? "" : "+"}${utcOffsetHours}`;
}

/** Formats the day that is `days` after `date`. */
export function GetDifferDate(date: Date, days: number, separator = "-"): string {
  const shiftedDate = new Date(date.getFullYear(), date.getMonth(), date.getDate() + days);
  return FormatTime(shiftedDate, TimeFormat.YMD).replaceAll("-", () => separator);
}

/** Returns the same day one month earlier. If that month is shorter, it is its last day. */
export function GetBeforeMonth(dateText: string): string {
  const [year, month, day] = dateText.split("-").map(Number) as [number, number, number];
  const [newYear, newMonth] = month === 1 ? [year - 1, 12] : [year, month - 1];
  return `${newYear}-${toTwoDigits(newMonth)}-${toTwoDigits(Math.min(day, GetDaysOfMonth(newMonth, newYear)))}`;
}

/** Counts the days between two dates. */
export const GetDayByCompareDate = (a: string, b: string): number =>
  Math.abs(Math.round((dayToMicroseconds(a) - dayToMicroseconds(b)) / oneDayMicroseconds));

export function AddDateDay(date: Date, days: number): Date;
export function AddDateDay(date: Date, days: number, bAsText: true): string;
export function AddDateDay(date: Date, days: number, bAsText = false): Date | string {
  const newDate = new Date(date.getTime() + days * 86400000);
  return bAsText ? FormatUTCDate(newDate) : newDate;
}

export function GetAge(birthday: string | number): number {
  // a time before 1970 is a negative number, so its minus isn't a separator
  const isDateText = /^\d+-/.test(String(birthday));
  const birthdayText = formatStoredDay(isDateText ? dayToMicroseconds(String(birthday)) : birthday);
  if (birthdayText === "") return 0;
  const today = FormatUTCDate(new Date());
  const years = Number.parseInt(today, 10) - Number.parseInt(birthdayText, 10);
  return Math.max(0, today.slice(-5) < birthdayText.slice(-5) ? years - 1 : years);
}
