/** From one day and its time to another. An end is never before its begin. */
import type { Field, Form } from "#forms";

export const wholeDay = 1440;

interface Times {
  readonly "Begin Offset": Field<number | null>;
  readonly "End Offset": Field<number | null>;
}
export interface Span extends Times {
  readonly "Begin Day": Field<string>;
  readonly "End Day": Field<string>;
}

/** A last day before the first one is taken back. */
export function clearEndBeforeBegin(first: Field<string>, last: Field<string>): void {
  if (last.value !== "" && first.value > last.value) last.value = "";
}

/** The same for all four values; on one day for its times. */
export function bindSpan({ on }: Pick<Form, "on">, span: Span): void {
  const { "Begin Day": beginDay, "Begin Offset": begin, "End Day": endDay, "End Offset": end } = span;
  on([beginDay, begin, endDay, end], () => {
    clearEndBeforeBegin(beginDay, endDay);
    const isOneDay = beginDay.value === endDay.value;
    if (isOneDay && (begin.value ?? 0) > (end.value ?? wholeDay)) end.value = null;
  });
}

/** What is counted in whole days begins and ends at midnight. */
export function lockWholeDayTimes({ "Begin Offset": begin, "End Offset": end }: Times, isInDays: boolean): void {
  if (isInDays) [begin.value, end.value] = [0, wholeDay];
  for (const time of [begin, end]) time.readOnly = isInDays;
}
