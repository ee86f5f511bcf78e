/** Computes the duration of a leave: in calendar days or in working hours, depending on the vacation type. */
import type { AwaitResponse, Field } from "#forms";
import { dayToMicroseconds } from "#records";
import { attendanceModel } from "../managers.ts";
import type { CPartVacationType } from "../records.ts";
import type { Duration } from "./duration-field.ts";
import { minutesPerDay, type SpanFields } from "./time-span.ts";

const decidedBySchemeMarker = -1; // in `nHolidayAlgorithm`: the leave's scheme decides how holidays count

export async function countLeaveMinutes(
  ask: AwaitResponse,
  spanFields: SpanFields,
  { bWithNatureDay, nHolidayAlgorithm }: CPartVacationType,
  employeeId: number,
  readHolidayCountingModeOfScheme: () => number | Promise<number>,
): Promise<number> {
  const [from, to] = [spanFields["Begin Day"], spanFields["End Day"]].map(({ value }) => dayToMicroseconds(value)) as [
    number,
    number,
  ];
  if (bWithNatureDay) return (to - from) / 60_000_000 + minutesPerDay;
  return ask(
    attendanceModel()
      .getScheduleRuleMgr()
      .CalcWorkingDuration({
        UID: employeeId,
        BeginDay: String(from),
        BeginOffset: spanFields["Begin Offset"].value!,
        EndDay: String(to),
        EndOffset: spanFields["End Offset"].value!,
        nHDayOpt:
          nHolidayAlgorithm === decidedBySchemeMarker ? await readHolidayCountingModeOfScheme() : nHolidayAlgorithm,
      }),
  );
}

/** Computes the duration of a draft again if the company has changed whether the vacation type counts whole days. */
export function updateOutdatedDuration(
  { value }: Field<Duration | null>,
  type: CPartVacationType | null,
  recompute: () => unknown,
): void {
  if (value && type && type.bWithNatureDay !== (value.dayLength === 24)) recompute();
}
