import { CConfig } from "./config.ts";

/** Microseconds since 1970; days are the UTC midnight, instants are shown in local time. */
export type MicroTime = number;

/** 0001-01-01: no time. */
export const NOT_VALID_Number = -62135596800000000;

export const nOneDayMs = 86400000000;
export const nOneHourMs = 3600000000;
export const nOneMinMs = 60000000;

const commonYear = [31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31];
export const ggDAYS_IN_MONTH = [commonYear, commonYear.with(1, 29)] as const;

export const TimeFormat = {
  YMDHMS: "yyyy-mm-dd hh:mm:ss",
  YYYYMMDDHHMMSS: "yyyymmddhhmmss",
  YMDHM: "yyyy-mm-dd hh:mm",
  YMD: "yyyy-mm-dd",
  HMS: "hh:mm:ss",
  HM: "hh:mm",
} as const;

export interface PickerDate {
  year: number;
  month: number | string;
  day: number | string;
}
interface DateOptions {
  bForMobileDatePicker?: boolean;
}

const two = (value: number): string => String(value).padStart(2, "0");

/** The milliseconds of a wire time, or null when it means no time. */
function millisecondsOf(value: string | number | null | undefined): number | null {
  if (value === "" || value === null || value === undefined) return null;
  const time = CConfig.QWordToSigned(value);
  return Number.isNaN(time) || time <= NOT_VALID_Number ? null : Math.floor(time / 1000);
}

export function GetUTCSecond(day: string): MicroTime {
  const parts = day.split("-");
  if (day === "" || parts.length !== 3) return NOT_VALID_Number;
  const [year, month, date] = parts.map((part) => Number.parseInt(part, 10)) as [number, number, number];
  return Date.UTC(year, month - 1, date) * 1000;
}

export function FormatUTCDate(date: Date, options?: DateOptions & { bForMobileDatePicker?: false }): string;
export function FormatUTCDate(date: Date, options?: DateOptions): string | PickerDate;
export function FormatUTCDate(date: Date, options?: DateOptions): string | PickerDate {
  const [year, month, day] = [date.getUTCFullYear(), date.getUTCMonth() + 1, date.getUTCDate()];
  if (!options?.bForMobileDatePicker) return `${year}-${two(month)}-${two(day)}`;
  return { year, month: month < 10 ? two(month) : month, day: day < 10 ? two(day) : day };
}

export function ReadDate(time: string | number | null | undefined, options?: { bForMobileDatePicker?: false }): string;
export function ReadDate(time: string | number | null | undefined, options?: DateOptions): string | PickerDate;
export function ReadDate(time: string | number | null | undefined, options?: DateOptions): string | PickerDate {
  const milliseconds = millisecondsOf(time);
  return milliseconds === null ? "" : FormatUTCDate(new Date(milliseconds), options);
}

export function FormatTime(date: Date, layout: string = TimeFormat.YMDHMS): string {
  const day = `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`;
  const time = `${two(date.getHours())}:${two(date.getMinutes())}`;
  const withSeconds = `${time}:${two(date.getSeconds())}`;
  switch (layout) {
    case TimeFormat.YMDHM:
      return `${day} ${time}`;
    case TimeFormat.YMD:
      return day;
    case TimeFormat.HMS:
      return withSeconds;
    case TimeFormat.HM:
      return time;
    default:
      return `${day} ${withSeconds}`;
  }
}

export function ReadTime(time: string | number | null | undefined, layout?: string): string {
  const milliseconds = millisecondsOf(time);
  return milliseconds === null ? "" : FormatTime(new Date(milliseconds), layout);
}

export function GetUTCSecondByDateTime(text: string, bAddSeconds = true): MicroTime {
  const [day, time] = text.split(" ");
  if (!day || !time) return NOT_VALID_Number;
  const [year, month, date] = day.split("-").map(Number) as [number, number, number];
  const clock = bAddSeconds ? `${time}:00` : time;
  const [hour, minute, second] = clock.split(":").map((part) => Number.parseInt(part, 10)) as [number, number, number];
  return new Date(year, month - 1, date, hour, minute, second).getTime() * 1000;
}

export function GetNowDateTime({ stFormat }: { stFormat?: string } = {}): string {
  const now = FormatTime(new Date(), stFormat === TimeFormat.YMDHM ? stFormat : undefined);
  return stFormat === TimeFormat.YYYYMMDDHHMMSS ? now.replace(/\D/g, "") : now;
}

export const GetNowDate = (separator = "-"): string =>
  FormatTime(new Date(), TimeFormat.YMD).replaceAll("-", () => separator);

function threeNumbers(text: string, separator: string): [number, number, number] | false {
  const parts = text.split(separator);
  return parts.length === 3 && (parts.map((part) => Number.parseInt(part, 10)) as [number, number, number]);
}

export function AnalysisYMD(text: string, separator = "-"): { nYear: number; nMonth: number; nDay: number } | false {
  const parts = threeNumbers(text, separator);
  return parts && { nYear: parts[0], nMonth: parts[1] - 1, nDay: parts[2] };
}

export function SplitDateStrForDatePickerUse(
  text: string,
  separator = "-",
): { year: number; month: number; day: number } | false {
  const parts = threeNumbers(text, separator);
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

export function GetMinutes(text: string): number {
  if (text === "") return 0;
  const [hour = 0, minute = 0] = text.split(":").map((part) => Number.parseInt(part, 10) || 0);
  return hour * 60 + minute;
}

const clockOf = (minutes: number): string => `${two(Math.floor(minutes / 60))}:${two(minutes % 60)}`;

export function FormatTimeByOffsetMinutes(minutes?: number | null, bEndOfDay = false): string {
  if (!minutes) return bEndOfDay ? "24:00" : "00:00";
  if (minutes <= -1440) return "";
  if (minutes < 0) return clockOf(minutes + 1440);
  return clockOf(minutes === 1440 ? minutes : minutes % 1440);
}

export function GetMicroSecondByHM(text: string, separator = ":"): MicroTime {
  const parts = text.split(separator).map((part) => Number.parseInt(part, 10));
  return text === "" || parts.length !== 2 ? NOT_VALID_Number : parts[0]! * nOneHourMs + parts[1]! * nOneMinMs;
}

function timesOfDay(hours: number, interval: number): string[] {
  return Array.from({ length: hours }, (_, hour) => {
    const times = [`${two(hour)}:00`];
    for (let minute = interval; minute < 60; minute += interval) times.push(`${two(hour)}:${minute}`);
    return times;
  }).flat();
}

interface TimeRows {
  gFirstItem?: string[];
  gLastItem?: string[];
  nInterval?: number;
}
const between = ({ gFirstItem, gLastItem }: TimeRows, rows: string[][]): string[][] => [
  ...(gFirstItem ? [gFirstItem] : []),
  ...rows,
  ...(gLastItem ? [gLastItem] : []),
];

export function GetTimeSlot(
  options: TimeRows & { nMaxHour?: number; nRepeatTime?: number; bWithSecond?: boolean; bInclude24?: boolean } = {},
): string[][] {
  const { nInterval = 15, nMaxHour = 24, nRepeatTime = 1, bWithSecond = true, bInclude24 = false } = options;
  const times = timesOfDay(nMaxHour, nInterval).map((time) => (bWithSecond ? `${time}:00` : time));
  if (bInclude24) times.push("24:00");
  return between(
    options,
    times.map((time) => Array<string>(nRepeatTime).fill(time)),
  );
}

export function GetTimeHourAndMinute(options: TimeRows & { bNeedSetInterval?: boolean } = {}): string[][] {
  const interval = (options.bNeedSetInterval && options.nInterval) || 30;
  return between(
    options,
    [...timesOfDay(24, interval), "24:00"].map((time) => [time]),
  );
}

export const CheckLeapYear = (year: number): boolean => (year % 4 === 0 && year % 100 !== 0) || year % 400 === 0;
export const GetDaysOfMonth = (month: number, year: number): number =>
  ggDAYS_IN_MONTH[CheckLeapYear(year) ? 1 : 0][month - 1]!;

/** Month ends stay month ends. */
export function AddUTCMonth(text: string, months: number, separator = "-", dayOffset = 0): string {
  const [year, month, day] = text.split(separator).map((part) => Number.parseInt(part, 10)) as [number, number, number];
  const fromJanuary = month - 1 + months;
  const years = Math.floor(fromJanuary / 12);
  const [newYear, newMonth] = [year + years, fromJanuary - years * 12 + 1];
  const last = GetDaysOfMonth(newMonth, newYear);
  const newDay = day > last || day === GetDaysOfMonth(month, year) ? last : day;
  return FormatUTCDate(new Date(Date.UTC(newYear, newMonth - 1, newDay + dayOffset)));
}

export const GetNow = (): number => globalThis.performance?.now() ?? Date.now();

export function GetHMByMinutes(minutes: number | string | null | undefined, bEndOfDay = false): string {
  if (minutes === "" || minutes === null || minutes === undefined) return "";
  return Number(minutes) === 0 && bEndOfDay ? "24:00" : clockOf(Number(minutes));
}

export const CheckTimeFormat = (text: string, fields: number): boolean =>
  text.split(":").length === fields && text.split(":").every((field) => /^\d+$/.test(field));

export const GetTimeSeg = (): string[][] =>
  Array.from({ length: 61 }, (_, hour) => ["00", "15", "30", "45"].map((minute) => [`${two(hour)}:${minute}`])).flat();

export function GetTimeByMicroSecond(duration: number, mode?: "H" | "M"): string {
  const seconds = Math.floor(duration / 1000000);
  if (mode === "H")
    return `${two(Math.floor(seconds / 3600))}:${two(Math.floor(seconds / 60) % 60)}:${two(seconds % 60)}`;
  return mode === "M" ? `${two(Math.floor(seconds / 60))}:${two(seconds % 60)}` : "00:00:00";
}

export const ParseMS2TS = (duration: string): string => GetTimeByMicroSecond(Number(duration) || 0, "H");

export function GetDateTimeByUTCMSecond(time: string | number): string {
  const milliseconds = millisecondsOf(time);
  if (milliseconds === null) return "";
  const date = new Date(milliseconds);
  const offset = -date.getTimezoneOffset() / 60;
  const fraction = String(date.getMilliseconds()).padStart(3, "0");
  return `${FormatTime(date)}.${fraction} UTC${offset < 0 ? "" : "+"}${offset}`;
}

export function GetDifferDate(date: Date, days: number, separator = "-"): string {
  const moved = new Date(date.getFullYear(), date.getMonth(), date.getDate() + days);
  return FormatTime(moved, TimeFormat.YMD).replaceAll("-", () => separator);
}

export function GetBeforeMonth(text: string): string {
  const [year, month, day] = text.split("-").map(Number) as [number, number, number];
  const [newYear, newMonth] = month === 1 ? [year - 1, 12] : [year, month - 1];
  return `${newYear}-${two(newMonth)}-${two(Math.min(day, GetDaysOfMonth(newMonth, newYear)))}`;
}

export const GetDayByCompareDate = (a: string, b: string): number =>
  Math.abs(Math.round((GetUTCSecond(a) - GetUTCSecond(b)) / nOneDayMs));

export function AddDateDay(date: Date, days: number): Date;
export function AddDateDay(date: Date, days: number, bAsText: true): string;
export function AddDateDay(date: Date, days: number, bAsText = false): Date | string {
  const moved = new Date(date.getTime() + days * 86400000);
  return bAsText ? FormatUTCDate(moved) : moved;
}

export function GetAge(birthday: string | number): number {
  const text = typeof birthday === "string" && birthday.includes("-") ? birthday : ReadDate(birthday);
  if (text === "") return 0;
  const today = FormatUTCDate(new Date());
  const years = Number.parseInt(today, 10) - Number.parseInt(text, 10);
  return Math.max(0, today.slice(-5) < text.slice(-5) ? years - 1 : years);
}
