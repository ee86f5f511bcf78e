/** Computes the duration of a leave: in calendar days or in working hours, depending on the vacation type. */
import type { Ask } from "#forms";
import { GetUTCSecond } from "#records";
import { attendanceModel } from "../managers.ts";
import type { CPartVacationType } from "../records.ts";
import { type Span, wholeDay } from "./time-span.ts";

/** The value of `nHolidayAlgorithm` if the leave's scheme decides how holidays count. */
const asInScheme = -1;

export async function countLeaveMinutes(
  ask: Ask,
  span: Span,
  { bWithNatureDay, nHolidayAlgorithm }: CPartVacationType,
  employee: number,
  schemeHolidays: () => number | Promise<number>,
): Promise<number> {
  const [from, to] = [span["Begin Day"], span["End Day"]].map(({ value }) => GetUTCSecond(value)) as [number, number];
  if (bWithNatureDay) return (to - from) / 60_000_000 + wholeDay;
  return ask(
    attendanceModel()
      .GetSchdRuleMgr()
      .CalcWorkingDuration({
        UID: employee,
        BeginDay: String(from),
        BeginOffset: span["Begin Offset"].value!,
        EndDay: String(to),
        EndOffset: span["End Offset"].value!,
        nHDayOpt: nHolidayAlgorithm === asInScheme ? await schemeHolidays() : nHolidayAlgorithm,
      }),
  );
}
