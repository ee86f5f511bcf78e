/*
 * Converts between texts and stored microseconds, and calculates with months, days and minutes.
 * Stored times are read through millisecondsOf, whose null makes the formatting functions return
 * an empty text. In the other direction, a text without the expected parts gives unsetTime. Month
 * arithmetic stays in UTC, so the local time zone can't shift a day, and the clock functions work
 * on plain minute counts without a Date.
 */
import { CConfig } from "./config.ts";

/** Microseconds since 1970. Days are stored as UTC midnight; times are shown in local time. */
export type Microseconds = number;

export const unsetTime = -62135596800000000; // 0001-01-01 in microseconds

/** The latest time that `Date` can represent, in microseconds. */
const maxDateMicroseconds = 8.64e18;

export const oneDayMicroseconds = 86400000000;

const makeMonthLengths = (februaryDays: number): number[] => [31, februaryDays, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31];
export const ggDAYS_IN_MONTH = [makeMonthLengths(28), makeMonthLengths(29)] as const; // in normal and in leap years

export const TimeFormat = {
  YMDHMS: "yyyy-mm-dd hh:mm:ss",
  YYYYMMDDHHMMSS: "yyyymmddhhmmss",
  YMDHM: "yyyy-mm-dd hh:mm",
  YMD: "yyyy-mm-dd",
  HMS: "hh:mm:ss",
  HM: "hh:mm",
} as const;

const toTwoDigits = (value: number): string => String(value).padStart(2, "0");

/** Converts a stored time to milliseconds; returns null if it isn't set. */
export function millisecondsOf(storedMicroseconds: string | number | null | undefined): number | null {
  // Compared one by one because 0 is a real time, 1970-01-01, and must not count as unset.
  if (storedMicroseconds === "" || storedMicroseconds === null || storedMicroseconds === undefined) return null;
  const microseconds = CConfig.QWordToSigned(storedMicroseconds);
  // NaN fails both comparisons and so gives null, like times too late for a Date.
  return microseconds > unsetTime && microseconds <= maxDateMicroseconds ? Math.floor(microseconds / 1000) : null;
}

export function dayToMicroseconds(day?: string | null): Microseconds {
  const dateParts = (day ?? "").split("-");
  if (dateParts.length !== 3) return unsetTime;
  // Parses leading digits only, so in "2024-03-05 08:30" the last part gives 5 and the time is
  // ignored.
  const [year, month, date] = dateParts.map((part) => Number.parseInt(part, 10)) as [number, number, number];
  return Date.UTC(year, month - 1, date) * 1000;
}

export const FormatUTCDate = (date: Date): string =>
  `${date.getUTCFullYear()}-${toTwoDigits(date.getUTCMonth() + 1)}-${toTwoDigits(date.getUTCDate())}`;

export function formatStoredDay(microseconds: string | number | null | undefined): string {
  const milliseconds = millisecondsOf(microseconds);
  return milliseconds === null ? "" : FormatUTCDate(new Date(milliseconds));
}

export function FormatTime(date: Date, layout: string = TimeFormat.YMDHMS): string {
  const day = `${date.getFullYear()}-${toTwoDigits(date.getMonth() + 1)}-${toTwoDigits(date.getDate())}`;
  const time = `${toTwoDigits(date.getHours())}:${toTwoDigits(date.getMinutes())}`;
  const timeWithSeconds = `${time}:${toTwoDigits(date.getSeconds())}`;
  switch (layout) {
    case TimeFormat.YMDHM:
      return `${day} ${time}`;
    case TimeFormat.YMD:
      return day;
    case TimeFormat.HMS:
      return timeWithSeconds;
    case TimeFormat.HM:
      return time;
    // Unknown layouts end up here, and so does YYYYMMDDHHMMSS, whose separators GetNowDateTime
    // removes afterwards.
    default:
      return `${day} ${timeWithSeconds}`;
  }
}

export function formatStoredTime(microseconds: string | number | null | undefined, layout?: string): string {
  const milliseconds = millisecondsOf(microseconds);
  return milliseconds === null ? "" : FormatTime(new Date(milliseconds), layout);
}

export function dateTimeToMicroseconds(text?: string | null, bAddSeconds = true): Microseconds {
  const [day, time] = (text ?? "").split(" ");
  if (!day || !time) return unsetTime;
  const [year, month, date] = day.split("-").map(Number) as [number, number, number];
  // A text that already has seconds becomes "08:30:00:00", whose fourth part is ignored below.
  // With `bAddSeconds` false the text must contain seconds.
  const timeWithSeconds = bAddSeconds ? `${time}:00` : time;
  const [hour, minute, second] = timeWithSeconds.split(":").map((part) => Number.parseInt(part, 10)) as [
    number,
    number,
    number,
  ];
  // Builds the date in local time, unlike dayToMicroseconds, which uses UTC.
  return new Date(year, month - 1, date, hour, minute, second).getTime() * 1000;
}

export function GetNowDateTime({ stFormat }: { stFormat?: string } = {}): string {
  const nowText = FormatTime(new Date(), stFormat === TimeFormat.YMDHM ? stFormat : undefined);
  return stFormat === TimeFormat.YYYYMMDDHHMMSS ? nowText.replace(/\D/g, "") : nowText;
}

/**
 * The separator comes from a function because replaceAll would interpret "$" sequences in a plain
 * replacement text.
 */
export const GetNowDate = (separator = "-"): string =>
  FormatTime(new Date(), TimeFormat.YMD).replaceAll("-", () => separator);

/** Returns the minutes from midnight to a time such as "08:30". */
export function GetMinutes(timeOfDay?: string | null): number {
  if (!timeOfDay) return 0;
  const [hour = 0, minute = 0] = timeOfDay.split(":").map((part) => Number.parseInt(part, 10) || 0);
  return hour * 60 + minute;
}

/** Formats minutes as "hh:mm". The hours may exceed 24. */
export const clockOf = (minutes: number): string =>
  `${toTwoDigits(Math.floor(minutes / 60))}:${toTwoDigits(minutes % 60)}`;

/** Returns a time of day. Negative minutes belong to the day before. */
export function FormatTimeByOffsetMinutes(minutes?: number | null, bEndOfDay = false): string {
  // Midnight can start or end a day; `bEndOfDay` chooses which. Null and undefined count as 0.
  if (!minutes) return bEndOfDay ? "24:00" : "00:00";
  if (minutes <= -1440) return "";
  if (minutes < 0) return clockOf(minutes + 1440);
  // Exactly 1440 stays "24:00", while larger numbers wrap: 1500 gives 60 and so "01:00".
  return clockOf(minutes === 1440 ? minutes : minutes % 1440);
}

/** Lists the times from 00:00 on. */
export function timesOfDay(hourCount: number, intervalMinutes: number): string[] {
  return Array.from({ length: hourCount }, (_, hour) => {
    const times = [`${toTwoDigits(hour)}:00`];
    // `intervalMinutes` must be above 0, since the loop ends only when `minute` reaches 60.
    for (let minute = intervalMinutes; minute < 60; minute += intervalMinutes)
      times.push(`${toTwoDigits(hour)}:${minute}`);
    return times;
  }).flat();
}

export const CheckLeapYear = (year: number): boolean => (year % 4 === 0 && year % 100 !== 0) || year % 400 === 0;
export const GetDaysOfMonth = (month: number, year: number): number =>
  ggDAYS_IN_MONTH[CheckLeapYear(year) ? 1 : 0][month - 1]!;

/** Adds months to a day, and then `dayOffset` days. The last day of a month becomes the last day of the new month. */
export function AddUTCMonth(dayText: string, months: number, separator = "", dayOffset = 0): string {
  const dateParts = dayText.split(separator || "-").map((part) => Number.parseInt(part, 10));
  const [year, month, day] = dateParts as [number, number, number];
  const monthsFromJanuary = month - 1 + months;
  // Rounding down also handles steps into earlier years: January 2024 minus one month gives -1, so
  // the year offset is -1 and the month is -1 + 12 + 1 = 12.
  const yearOffset = Math.floor(monthsFromJanuary / 12);
  const [newYear, newMonth] = [year + yearOffset, monthsFromJanuary - yearOffset * 12 + 1];
  const lastDayOfMonth = GetDaysOfMonth(newMonth, newYear);
  // Covers both a day that the new month lacks and a month's last day: April 30 plus one month
  // gives May 31, not May 30.
  const newDay = day > lastDayOfMonth || day === GetDaysOfMonth(month, year) ? lastDayOfMonth : day;
  // `dayOffset` counts from the adjusted day, and Date.UTC carries it across months. 2024-01-31
  // plus one month is February 29, and an offset of -1 then gives February 28.
  return FormatUTCDate(new Date(Date.UTC(newYear, newMonth - 1, newDay + dayOffset)));
}
