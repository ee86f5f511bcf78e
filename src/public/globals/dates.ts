/** Date functions for third-party code, which knows them by the names at the end of this file. */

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

const microsecondsPerHour = 3600000000;
const microsecondsPerMinute = 60000000;

const toTwoDigits = (value: number): string => padWithZeros(value, 2);

function parseThreeNumbers(text: string, separator: string): [number, number, number] | false {
  const parts = text.split(separator);
  return parts.length === 3 && (parts.map((part) => Number.parseInt(part, 10)) as [number, number, number]);
}

function parseDateParts(text: string, separator = "-"): { nYear: number; nMonth: number; nDay: number } | false {
  const yearMonthAndDay = parseThreeNumbers(text, separator);
  return yearMonthAndDay && { nYear: yearMonthAndDay[0], nMonth: yearMonthAndDay[1] - 1, nDay: yearMonthAndDay[2] };
}

function parsePickerDate(text: string, separator = "-"): { year: number; month: number; day: number } | false {
  const yearMonthAndDay = parseThreeNumbers(text, separator);
  return yearMonthAndDay && { year: yearMonthAndDay[0], month: yearMonthAndDay[1], day: yearMonthAndDay[2] };
}

function parseTimeParts(text: string, separator = ":") {
  const [hour = "0", minute = "0", seconds = "0"] = text.split(separator);
  const [second = "0", fraction = "0"] = seconds.split(".");
  return {
    nHour: Number.parseInt(hour, 10) || 0,
    nMin: Number.parseInt(minute, 10) || 0,
    nSecond: Number.parseInt(second, 10) || 0,
    nMicroSecond: Number.parseInt(fraction, 10) || 0,
  };
}

function convertClockToMicroseconds(text?: string | null, separator = ":"): Microseconds {
  const hourAndMinute = (text ?? "").split(separator).map((part) => Number.parseInt(part, 10));
  return hourAndMinute.length !== 2 || hourAndMinute.some(Number.isNaN)
    ? unsetTime
    : hourAndMinute[0]! * microsecondsPerHour + hourAndMinute[1]! * microsecondsPerMinute;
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

function listTimesOfDay(options: TimeListOptions & { bNeedSetInterval?: boolean } = {}): string[][] {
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

function listTimeSlots(options: TimeSlotOptions = {}): string[][] {
  const { nInterval = 15, nMaxHour = 24, nRepeatTime = 1, bWithSecond = true, bInclude24 = false } = options;
  const times = timesOfDay(nMaxHour, nInterval).map((time) => (bWithSecond ? `${time}:00` : time));
  if (bInclude24) times.push("24:00");
  return addFirstAndLast(
    options,
    times.map((time) => Array<string>(nRepeatTime).fill(time)),
  );
}

const getMsSincePageStart = (): number => performance.now();

function formatMinutesAsClock(minutes: number | string | null | undefined, bEndOfDay = false): string {
  if (minutes === "" || minutes === null || minutes === undefined) return "";
  return Number(minutes) === 0 && bEndOfDay ? "24:00" : clockOf(Number(minutes));
}

const isTimeText = (text: string, fieldCount: number): boolean =>
  text.split(":").length === fieldCount && text.split(":").every((field) => /^\d+$/.test(field));

/** Returns the durations from "00:00" to "60:45", one for each quarter of an hour. */
const listQuarterHourDurations = (): string[][] => timesOfDay(61, 15).map((time) => [time]);

function formatDuration(microseconds: number, mode?: "H" | "M"): string {
  const seconds = Math.floor(microseconds / 1000000);
  if (mode === "H")
    return `${toTwoDigits(Math.floor(seconds / 3600))}:${toTwoDigits(Math.floor(seconds / 60) % 60)}:${toTwoDigits(seconds % 60)}`;
  return mode === "M" ? `${toTwoDigits(Math.floor(seconds / 60))}:${toTwoDigits(seconds % 60)}` : "00:00:00";
}

const formatDurationAsClock = (microseconds: string): string => formatDuration(Number(microseconds) || 0, "H");

function formatTimeWithUtcOffset(microseconds: string | number): string {
  const milliseconds = millisecondsOf(microseconds);
  if (milliseconds === null) return "";
  const date = new Date(milliseconds);
  const utcOffsetHours = -date.getTimezoneOffset() / 60;
  const millisecondDigits = String(date.getMilliseconds()).padStart(3, "0");
  return `${FormatTime(date)}.${millisecondDigits} UTC${utcOffsetHours < 0 ? "" : "+"}${utcOffsetHours}`;
}

function formatDateAfterDays(date: Date, days: number, separator = "-"): string {
  const shiftedDate = new Date(date.getFullYear(), date.getMonth(), date.getDate() + days);
  return FormatTime(shiftedDate, TimeFormat.YMD).replaceAll("-", () => separator);
}

function subtractOneMonth(dateText: string): string {
  const [year, month, day] = dateText.split("-").map(Number) as [number, number, number];
  const [newYear, newMonth] = month === 1 ? [year - 1, 12] : [year, month - 1];
  return `${newYear}-${toTwoDigits(newMonth)}-${toTwoDigits(Math.min(day, GetDaysOfMonth(newMonth, newYear)))}`;
}

const countDaysBetween = (a: string, b: string): number =>
  Math.abs(Math.round((dayToMicroseconds(a) - dayToMicroseconds(b)) / oneDayMicroseconds));

function addDays(date: Date, days: number): Date;
function addDays(date: Date, days: number, bAsText: true): string;
function addDays(date: Date, days: number, bAsText = false): Date | string {
  const newDate = new Date(date.getTime() + days * 86400000);
  return bAsText ? FormatUTCDate(newDate) : newDate;
}

function calculateAge(birthday: string | number): number {
  // a time before 1970 is a negative number, so its minus isn't a separator
  const isDateText = /^\d+-/.test(String(birthday));
  const birthdayText = formatStoredDay(isDateText ? dayToMicroseconds(String(birthday)) : birthday);
  if (birthdayText === "") return 0;
  const today = FormatUTCDate(new Date());
  const years = Number.parseInt(today, 10) - Number.parseInt(birthdayText, 10);
  return Math.max(0, today.slice(-5) < birthdayText.slice(-5) ? years - 1 : years);
}

export {
  addDays as AddDateDay,
  calculateAge as GetAge,
  convertClockToMicroseconds as GetMicroSecondByHM,
  countDaysBetween as GetDayByCompareDate,
  formatDateAfterDays as GetDifferDate,
  formatDuration as GetTimeByMicroSecond,
  formatDurationAsClock as ParseMS2TS,
  formatMinutesAsClock as GetHMByMinutes,
  formatTimeWithUtcOffset as GetDateTimeByUTCMSecond,
  getMsSincePageStart as GetNow,
  isTimeText as CheckTimeFormat,
  listQuarterHourDurations as GetTimeSeg,
  listTimeSlots as GetTimeSlot,
  listTimesOfDay as GetTimeHourAndMinute,
  microsecondsPerHour as nOneHourMs,
  microsecondsPerMinute as nOneMinMs,
  parseDateParts as AnalysisYMD,
  parsePickerDate as SplitDateStrForDatePickerUse,
  parseTimeParts as AnalysisHMS,
  subtractOneMonth as GetBeforeMonth,
};
