/** Counts working time and overtime by a schedule rule, as the practice server does it. */
import { GetMinutes } from "#records";
import type { CSchdRule } from "../schedule-rule.ts";

/** Minutes since 1970. */
export type Span = readonly [from: number, to: number];
export const wholeDay = 1440;

/** 0: no holiday counts, 1: those that the rule says, 2: holidays and rest days like any other day. */
type HolidayOption = number;

/** What the "Timd Period" of a holiday stands for: months and days. */
const periods: Record<number, readonly string[]> = {
  1: ["01-01"],
  2: ["05-01", "05-02", "05-03"],
  3: ["10-01", "10-02", "10-03"],
};

const dateOf = (day: number): string => new Date(day * 86_400_000).toISOString().slice(5, 10);
/** Monday is 0; 1970 began on a Thursday. */
const weekDayOf = (day: number): number => (day + 3) % 7;

/** The hours of a day, from 1970; what ends before it begins ends on the next day. */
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
  return planned.map((time) => day * wholeDay + time + (time < begin ? wholeDay : 0));
}

/** From the begin of work to its end. */
export function workDay(rule: CSchdRule, day: number): Span | null {
  const hours = plannedHours(rule, day, 0);
  return hours && [hours[0]!, hours[3]!];
}

/** Without the break. */
export function workingSpans(rule: CSchdRule, day: number, option: HolidayOption = 0): Span[] {
  const [begin, breakBegin, breakEnd, end] = plannedHours(rule, day, option) ?? [];
  if (begin === undefined) return [];
  return [
    [begin, breakBegin!],
    [breakEnd!, end!],
  ];
}

export const overlap = (a: Span, b: Span): number => Math.max(0, Math.min(a[1], b[1]) - Math.max(a[0], b[0]));

export function workingMinutes(rule: CSchdRule, asked: Span, option: HolidayOption = 0): number {
  let sum = 0;
  // the night shift of the day before may reach into the first day
  for (let day = Math.floor(asked[0] / wholeDay) - 1; day * wholeDay < asked[1]; day++) {
    for (const span of workingSpans(rule, day, option)) sum += overlap(asked, span);
  }
  return sum;
}

/** After work, or before it when nothing is after it; with `bothEnds` all of it. The next working day ends it. */
export function overtimeMinutes(rule: CSchdRule, asked: Span, bothEnds: boolean): number {
  const day = Math.floor(asked[0] / wholeDay);
  const end = Math.min(asked[1], workDay(rule, day + 1)?.[0] ?? asked[1]);
  const work = workDay(rule, day);
  if (!work) return end - asked[0];
  const before = Math.max(0, Math.min(end, work[0]) - asked[0]);
  const after = Math.max(0, end - Math.max(asked[0], work[1]));
  if (bothEnds) return before + after;
  return after > 0 ? after : before;
}

/** Time counts in steps that the rule sets. */
export function inSteps(
  rule: CSchdRule,
  step: "Minimal Step" | "Minimal OT",
  minutes: number,
  roundUp = false,
): number {
  const length = Math.max(1, rule.cfgCust.ReadDWord("", step, 60));
  return (roundUp ? Math.ceil(minutes / length) : Math.floor(minutes / length)) * length;
}
