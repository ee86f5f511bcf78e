/** Working time and overtime by a schedule rule, on the practice server. */
import { GetMinutes } from "#records";
import type { CSchdRule, HolidayRow } from "../schedule-rule.ts";

/** Minutes since 1970. */
export type MinuteSpan = readonly [from: number, to: number];
export const minutesPerDay = 1440;

type HolidayCountingMode = number; // 0: holidays are free, 1: as the rule says, 2: holidays and rest days are worked

/** Days (month-day) of each holiday, by its "Timd Period". */
const datesByHoliday: Record<number | string, readonly string[]> = {
  1: ["01-01"],
  2: ["05-01", "05-02", "05-03"],
  3: ["10-01", "10-02", "10-03"],
};

const monthAndDayOf = (day: number): string => new Date(day * 86_400_000).toISOString().slice(5, 10);
/** Day of the week, Monday is 0. `day` counts from 1970-01-01, a Thursday. */
const weekDayOf = (day: number): number => (day + 3) % 7;

/** Begin, break and end of a working day in minutes since 1970; null on a free day. Times before the begin are on the next day. */
function plannedTimesOf(rule: CSchdRule, day: number, option: HolidayCountingMode): number[] | null {
  const weekSchedule = rule.gSchedule as [string, ...string[]][];
  const toMinutes = (row?: readonly string[]) => row?.slice(1).map((time) => GetMinutes(time));
  const isWorkingDay = (row?: number[]): row is number[] => row !== undefined && row[0] !== row[3];
  const weekDayTimes = toMinutes(weekSchedule[weekDayOf(day)]);
  const holiday = (rule.gHolidays as HolidayRow[]).find(([, period]) =>
    datesByHoliday[period]?.includes(monthAndDayOf(day)),
  );
  if (holiday && option === 0) return null;
  if (holiday && option === 1 && !holiday[3]) return null;
  const plannedTimes = isWorkingDay(weekDayTimes)
    ? weekDayTimes
    : option === 2
      ? weekSchedule.map(toMinutes).find(isWorkingDay)
      : undefined;
  if (!plannedTimes) return null;
  const workBegin = plannedTimes[0]!;
  return plannedTimes.map((time) => day * minutesPerDay + time + (time < workBegin ? minutesPerDay : 0));
}

/** From the begin of work to its end, break included. */
export function workDaySpanOf(rule: CSchdRule, day: number): MinuteSpan | null {
  const plannedTimes = plannedTimesOf(rule, day, 0);
  return plannedTimes && [plannedTimes[0]!, plannedTimes[3]!];
}

/** The working hours before and after the break. */
export function workingSpansOf(rule: CSchdRule, day: number, option: HolidayCountingMode = 0): MinuteSpan[] {
  const [begin, breakBegin, breakEnd, end] = plannedTimesOf(rule, day, option) ?? [];
  if (begin === undefined) return [];
  return [
    [begin, breakBegin!],
    [breakEnd!, end!],
  ];
}

export const countOverlappingMinutes = (a: MinuteSpan, b: MinuteSpan): number =>
  Math.max(0, Math.min(a[1], b[1]) - Math.max(a[0], b[0]));

export function countWorkingMinutes(rule: CSchdRule, span: MinuteSpan, option: HolidayCountingMode = 0): number {
  let workingMinutes = 0;
  // the night shift of the day before may reach into the first day
  for (let day = Math.floor(span[0] / minutesPerDay) - 1; day * minutesPerDay < span[1]; day++) {
    for (const workingSpan of workingSpansOf(rule, day, option))
      workingMinutes += countOverlappingMinutes(span, workingSpan);
  }
  return workingMinutes;
}

/** Overtime after work, or before work if there is none after it. `bothEnds` adds both. Overtime ends when the next working day begins. */
export function countOvertimeMinutes(rule: CSchdRule, span: MinuteSpan, bothEnds: boolean): number {
  const day = Math.floor(span[0] / minutesPerDay);
  const overtimeEnd = Math.min(span[1], workDaySpanOf(rule, day + 1)?.[0] ?? span[1]);
  const workSpan = workDaySpanOf(rule, day);
  if (!workSpan) return overtimeEnd - span[0];
  const minutesBeforeWork = Math.max(0, Math.min(overtimeEnd, workSpan[0]) - span[0]);
  const minutesAfterWork = Math.max(0, overtimeEnd - Math.max(span[0], workSpan[1]));
  if (bothEnds) return minutesBeforeWork + minutesAfterWork;
  return minutesAfterWork > 0 ? minutesAfterWork : minutesBeforeWork;
}

/** Rounds to the smallest unit that the rule counts. */
export function roundToSteps(
  rule: CSchdRule,
  stepName: "Minimal Step" | "Minimal OT",
  minutes: number,
  roundUp = false,
): number {
  const roundingStepMinutes = Math.max(1, rule.cfgCust.ReadDWord("", stepName, 60));
  return (
    (roundUp ? Math.ceil(minutes / roundingStepMinutes) : Math.floor(minutes / roundingStepMinutes)) *
    roundingStepMinutes
  );
}
