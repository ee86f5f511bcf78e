/** Four fields: a begin and an end, each with day and time. */
import { lpk } from "#client";
import type { Field, Form } from "#forms";

/** Minutes of a day. As an end time it means "24:00". */
export const minutesPerDay = 1440;

interface TimeFields {
  readonly "Begin Offset": Field<number | null>;
  readonly "End Offset": Field<number | null>;
}
export interface SpanFields extends TimeFields {
  readonly "Begin Day": Field<string>;
  readonly "End Day": Field<string>;
}

function clearEnd<V>(end: Field<V>, emptyValue: V): void {
  end.value = emptyValue;
  end.reasonForClearing = lpk("err.hr.am.end_before_begin");
}

export function clearEndIfBeforeBegin(first: Field<string>, last: Field<string>): void {
  if (last.value !== "" && first.value > last.value) clearEnd(last, "");
}

/** Clears the end day or, within one day, the end time when it is before the begin. */
export function clearInvalidEndOnChange({ on }: Pick<Form, "on">, span: SpanFields): void {
  const { "Begin Day": beginDay, "Begin Offset": begin, "End Day": endDay, "End Offset": end } = span;
  on([beginDay, begin, endDay, end], () => {
    clearEndIfBeforeBegin(beginDay, endDay);
    const isOneDay = beginDay.value === endDay.value;
    if (isOneDay && (begin.value ?? 0) > (end.value ?? minutesPerDay)) clearEnd(end, null);
  });
}

/** For types that count whole days: sets the times to "00:00" and "24:00", and makes them read-only. */
export function lockWholeDayTimes(
  { "Begin Offset": begin, "End Offset": end }: TimeFields,
  countsWholeDays: boolean,
): void {
  if (countsWholeDays) [begin.value, end.value] = [0, minutesPerDay];
  for (const timeField of [begin, end]) timeField.readOnly = countsWholeDays;
}
