/** Working time and overtime by a schedule rule, on the practice server. */
import { GetMinutes } from "#records";
import type { CSchdRule } from "../schedule-rule.ts";

/** Minutes since 1970. */
export type Span = readonly [from: number, to: number];
export const minutesPerDay = 1440;

/** How holidays count. 0: free, 1: free unless the rule counts them as working days, 2: holidays and rest days are working days. */
type HolidayOption = number;

/** Days (month-day) of each holiday, by its "Timd Period". */
const periods: Record<number, readonly string[]> = {
  1: ["01-01"],
  2: ["05-01", "05-02", "05-03"],
  3: ["10-01", "10-02", "10-03"],
};

const dateOf = (day: number): string => new Date(day * 86_400_000).toISOString().slice(5, 10);
/** Day of the week, Monday is 0. `day` counts from 1970-01-01, a Thursday. */
const weekDayOf = (day: number): number => (day + 3) % 7;

/** Begin, break and end of a working day in minutes since 1970; null on a free day. Times before the begin are on the next day. */
function plannedHours(rule: CSchdRule, day: number, option: HolidayOption): number[] | null {
  const week = rule.gSchedule as [string, ...string[]][];
  const hours = (row?: readonly string[]) => row?.slice(1).map((time) => GetMinutes(time));
  const isWork = (row?: number[]): row is number[] => row !== undefined && row[0] !== row[3];
  const own = hours(week[weekDayOf(day)]);
  const holiday = (rule.gHolidays as unknown as [string, number, number, boolean][]).find(([, period]) =>
    periods[period]?.includes(dateOf(day)),
  );
  if (holiday && option === 0) return null;
  if (holiday && option === 1 && !holiday[3]) return null;
  const planned = isWork(own) ? own : option === 2 ? week.map(hours).find(isWork) : undefined;
  if (!planned) return null;
  const begin = planned[0]!;
  return planned.map((time) => day * minutesPerDay + time + (time < begin ? minutesPerDay : 0));
}

/** From the begin of work to its end, break included. */
export function workDay(rule: CSchdRule, day: number): Span | null {
  const hours = plannedHours(rule, day, 0);
  return hours && [hours[0]!, hours[3]!];
}

/** The working hours before and after the break. */
export function workingSpans(rule: CSchdRule, day: number, option: HolidayOption = 0): Span[] {
  const [begin, breakBegin, breakEnd, end] = plannedHours(rule, day, option) ?? [];
  if (begin === undefined) return [];
  return [
    [begin, breakBegin!],
    [breakEnd!, end!],
  ];
}

export const overlap = (a: Span, b: Span): number => Math.max(0, Math.min(a[1], b[1]) - Math.max(a[0], b[0]));

export function workingMinutes(rule: CSchdRule, span: Span, option: HolidayOption = 0): number {
  let sum = 0;
  // the night shift of the day before may reach into the first day
  for (let day = Math.floor(span[0] / minutesPerDay) - 1; day * minutesPerDay < span[1]; day++) {
    for (const hours of workingSpans(rule, day, option)) sum += overlap(span, hours);
  }
  return sum;
}

/** Overtime after work, or before work if there is none after it. `bothEnds` adds both. Overtime ends when the next working day begins. */
export function overtimeMinutes(rule: CSchdRule, span: Span, bothEnds: boolean): number {
  const day = Math.floor(span[0] / minutesPerDay);
  const end = Math.min(span[1], workDay(rule, day + 1)?.[0] ?? span[1]);
  const work = workDay(rule, day);
  if (!work) return end - span[0];
  const before = Math.max(0, Math.min(end, work[0]) - span[0]);
  const after = Math.max(0, end - Math.max(span[0], work[1]));
  if (bothEnds) return before + after;
  return after > 0 ? after : before;
}

/** Rounds to the smallest unit that the rule counts. */
export function roundToSteps(
  rule: CSchdRule,
  step: "Minimal Step" | "Minimal OT",
  minutes: number,
  roundUp = false,
): number {
  const length = Math.max(1, rule.cfgCust.ReadDWord("", step, 60));
  return (roundUp ? Math.ceil(minutes / length) : Math.floor(minutes / length)) * length;
}
