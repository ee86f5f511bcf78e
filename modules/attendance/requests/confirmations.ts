/** Confirmation steps of overtime and special attendance: the manager enters the actual times, and HR adjusts the duration. */

import { watch } from "vue";
import {
  type AwaitResponse,
  codecs,
  date,
  endTime,
  type Field,
  type Form,
  fieldSet,
  number,
  textArea,
  timeOfDay,
  withSetup,
} from "#forms";
import { type CConfig, dayToMicroseconds } from "#records";
import {
  computeMissingMinutes,
  type Duration,
  limitDeduction,
  makeDurationField,
  recomputeDurationOnChange,
} from "./duration-field.ts";

interface DayAndTimeFields {
  readonly Date: Field<string>;
  readonly "Begin Offset": Field<number | null>;
  readonly "End Offset": Field<number | null>;
}
interface RequestedTimeFields extends DayAndTimeFields {
  readonly Employee: Field<number | null>;
  readonly "!Duration": Field<Duration | null>;
}

const makeRemarksField = () => textArea("Remarks:", { optionalColumn: true });

/** An end time that the manager hasn't entered yet is saved as 0. */
const makeConfirmedEndField = (label: string) =>
  withSetup(endTime(label, { required: true, with: "Date" }), (field, { tree, key }) => {
    if (tree && isZeroOrMissing(tree, key)) field.value = null;
  });

/** `textPrefix` is the beginning of the language pack's keys: "hr_am.ot" for overtime, "hr_am.sa" for special attendance. */
export const makeManagerConfirmSection = (textPrefix: string) =>
  fieldSet(`${textPrefix}.Manager Confirm`, {
    Date: date(`${textPrefix}.Actual Date:`, { required: true, optionalColumn: true }),
    "Begin Offset": timeOfDay(`${textPrefix}.Actual Begin Time:`, { required: true, with: "Date" }),
    "End Offset": makeConfirmedEndField(`${textPrefix}.Actual End Time:`),
    "!MCDuration": makeDurationField(
      `${textPrefix}.Actual Duration:`,
      { minutes: "~ManagerConfirmDurationValue", text: "~ManagerConfirmDurationSaveRawValue" },
      { with: "Date", name: "_ManagerConfirmDuration", member: "Duration", dayLength: 0 },
    ),
    Remarks: makeRemarksField(),
  });

/** Saves a negative number as the server expects it here: as an unsigned one, 2³² - 30 for -30. */
const makeFieldSavedAsUnsigned = (type: ReturnType<typeof number>): ReturnType<typeof number> => ({
  ...type,
  write(field, section, context) {
    type.write(field, section, context);
    const { key } = context;
    if (section.IsValueExist("", key)) section.WriteDWord("", key, codecs.dword.read(section, key)! >>> 0);
  },
});

export const makeHrConfirmSection = (
  textPrefix: string,
  { isUnsigned = false, ...fieldOptions }: { required?: boolean; isUnsigned?: boolean },
) => {
  const durationAdjustmentField = number("dword", `${textPrefix}.Adj. Durations:`, {
    ...fieldOptions,
    optionalColumn: true,
    unit: 60,
    start: () => 0,
  });
  return fieldSet(`${textPrefix}.HR Confirm`, {
    "Adj. Mintues": isUnsigned ? makeFieldSavedAsUnsigned(durationAdjustmentField) : durationAdjustmentField,
    "!HRCDuration": makeDurationField(
      `${textPrefix}.Confirmed Duration:`,
      { text: "~HRConfirmDurationSaveRawValue" },
      { with: "Adj. Mintues", name: "_HRConfirmDuration", member: "Duration", dayLength: 0 },
    ),
    Remarks: makeRemarksField(),
  });
};

type ConfirmationForm = Pick<Form, "on" | "task" | "editable" | "trees">;
/** Requests the number of working or overtime minutes between two times of a day. */
export type WorkMinutesCounter = (
  ask: AwaitResponse,
  requested: { UID: number; day: number; BeginOffset: number; EndOffset: number },
) => Promise<number>;

const countMinutes = (
  ask: AwaitResponse,
  { Date: day, "Begin Offset": begin, "End Offset": end }: DayAndTimeFields,
  employee: Field<number | null>,
  count: WorkMinutesCounter,
): Promise<number> =>
  count(ask, {
    UID: employee.value!,
    day: dayToMicroseconds(day.value),
    BeginOffset: begin.value!,
    EndOffset: end.value!,
  });

export function recomputeDayDurationOnChange(
  form: ConfirmationForm,
  employee: Field<number | null>,
  times: DayAndTimeFields,
  duration: Field<Duration | null>,
  count: WorkMinutesCounter,
): void {
  recomputeDurationOnChange(
    form,
    duration,
    [employee, times.Date, times["Begin Offset"], times["End Offset"]],
    async (ask) => ({
      minutes: await countMinutes(ask, times, employee, count),
      dayLength: 0,
    }),
  );
}

const isZeroOrMissing = (section: CConfig | undefined, name: string): boolean =>
  Number(section?.ReadRawValue("", name) ?? 0) === 0;
/** "00:00" is a valid time, but if both times are 0, the manager hasn't entered any. */
const hasTimes = (section: CConfig | undefined): boolean =>
  !isZeroOrMissing(section, "Begin Offset") || !isZeroOrMissing(section, "End Offset");

/** Shows the requested times until the manager has entered others. */
export function addManagerConfirmationRules(
  form: ConfirmationForm,
  requested: RequestedTimeFields,
  confirmed: DayAndTimeFields & { readonly "!MCDuration": Field<Duration | null> },
  count: WorkMinutesCounter,
): void {
  const storedSection = form.trees.at(-1)!.getSubkeyOrEmpty("Manager Confirm");
  const { Date: day, "Begin Offset": begin, "End Offset": end, "!MCDuration": duration } = confirmed;
  if (isZeroOrMissing(storedSection, "Date")) day.value = requested.Date.value;
  if (!hasTimes(storedSection)) begin.value = requested["Begin Offset"].value;
  end.value ??= requested["End Offset"].value;
  if (duration.value === null) duration.value = requested["!Duration"].value;
  if (form.editable) recomputeDayDurationOnChange(form, requested.Employee, confirmed, duration, count);
}

/** Adds HR's adjustment to the duration that the manager has confirmed, or to the requested one if that is 0. */
export function addHrConfirmationRules(
  form: Pick<Form, "on" | "task">,
  requested: RequestedTimeFields,
  { "!MCDuration": confirmed }: { readonly "!MCDuration": Field<Duration | null> },
  hr: { readonly "Adj. Mintues": Field<number | null>; readonly "!HRCDuration": Field<Duration | null> },
  count: WorkMinutesCounter,
): void {
  const { "Adj. Mintues": adjustment, "!HRCDuration": result } = hr;
  const getConfirmedMinutes = () => confirmed.value?.minutes || requested["!Duration"].value?.minutes || 0;
  const updateConfirmedDuration = () => {
    result.value = { minutes: getConfirmedMinutes() + (adjustment.value ?? 0), dayLength: 0 };
  };
  if (result.value === null) updateConfirmedDuration();
  form.on([adjustment], updateConfirmedDuration);
  limitDeduction(adjustment, getConfirmedMinutes);
  // manager and HR may confirm in the same step, so the manager's duration may still change
  watch(getConfirmedMinutes, updateConfirmedDuration, { flush: "sync" });
  void computeMissingMinutes(form, requested["!Duration"], (ask) =>
    countMinutes(ask, requested, requested.Employee, count),
  );
}
