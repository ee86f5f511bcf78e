/** What really happened on the day of a request: the manager says when it was, HR adjusts how long. */

import { watch } from "vue";
import {
  type Ask,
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
import { type CConfig, GetUTCSecond } from "#records";
import { bindDuration, type Duration, length } from "./duration-field.ts";

interface Times {
  readonly Date: Field<string>;
  readonly "Begin Offset": Field<number | null>;
  readonly "End Offset": Field<number | null>;
}
interface Asked extends Times {
  readonly Employee: Field<number | null>;
  readonly "!Duration": Field<Duration | null>;
}

const remarks = () => textArea("Remarks:", { optionalColumn: true });

/** A manager who has said nothing yet leaves 0. */
const confirmedEnd = (label: string) =>
  withSetup(endTime(label, { required: true, with: "Date" }), (field, { tree, key }) => {
    if (tree && isZero(tree, key)) field.value = null;
  });

/** The texts of overtime begin with "hr_am.ot", those of special attendance with "hr_am.sa". */
export const managerConfirm = (texts: string) =>
  fieldSet(`${texts}.Manager Confirm`, {
    Date: date(`${texts}.Actual Date:`, { required: true, optionalColumn: true }),
    "Begin Offset": timeOfDay(`${texts}.Actual Begin Time:`, { required: true, with: "Date" }),
    "End Offset": confirmedEnd(`${texts}.Actual End Time:`),
    "!MCDuration": length(
      `${texts}.Actual Duration:`,
      { minutes: "~ManagerConfirmDurationValue", text: "~ManagerConfirmDurationSaveRawValue" },
      { with: "Date", name: "_ManagerConfirmDuration", member: "Duration", dayLength: 0 },
    ),
    Remarks: remarks(),
  });

/** As the server has lengths below 0: counted down from 2³². */
const unsigned = (kind: ReturnType<typeof number>): ReturnType<typeof number> => ({
  ...kind,
  write(field, section, place) {
    kind.write(field, section, place);
    const { key } = place;
    if (section.IsValueExist("", key)) section.WriteDWord("", key, codecs.dword.read(section, key)! >>> 0);
  },
});

export const hrConfirm = (
  texts: string,
  { isUnsigned = false, ...o }: { required?: boolean; isUnsigned?: boolean },
) => {
  const adjustment = number("dword", `${texts}.Adj. Durations:`, {
    ...o,
    optionalColumn: true,
    unit: 60,
    start: () => 0,
  });
  return fieldSet(`${texts}.HR Confirm`, {
    "Adj. Mintues": isUnsigned ? unsigned(adjustment) : adjustment,
    "!HRCDuration": length(
      `${texts}.Confirmed Duration:`,
      { text: "~HRConfirmDurationSaveRawValue" },
      { with: "Adj. Mintues", name: "_HRConfirmDuration", member: "Duration", dayLength: 0 },
    ),
    Remarks: remarks(),
  });
};

type OpenForm = Pick<Form, "on" | "task" | "editable" | "trees">;
/** What the server counts between two times of a day. */
export type CountMinutes = (
  ask: Ask,
  asked: { UID: number; day: number; BeginOffset: number; EndOffset: number },
) => Promise<number>;

export function bindDayDuration(
  form: OpenForm,
  employee: Field<number | null>,
  { Date: day, "Begin Offset": begin, "End Offset": end }: Times,
  length: Field<Duration | null>,
  count: CountMinutes,
): void {
  bindDuration(form, length, [employee, day, begin, end], async (ask) => {
    const times = { BeginOffset: begin.value!, EndOffset: end.value! };
    return {
      minutes: await count(ask, { UID: employee.value!, day: GetUTCSecond(day.value), ...times }),
      dayLength: 0,
    };
  });
}

const isZero = (section: CConfig | undefined, name: string): boolean =>
  Number(section?.ReadRawValue("", name) ?? 0) === 0;
/** 0 is an answer, but no work begins and ends at 0. */
const hasTimes = (section: CConfig | undefined): boolean =>
  !isZero(section, "Begin Offset") || !isZero(section, "End Offset");

/** What the manager has not said is as it was asked for. */
export function bindManagerConfirm(
  form: OpenForm,
  asked: Asked,
  confirmed: Times & { readonly "!MCDuration": Field<Duration | null> },
  count: CountMinutes,
): void {
  const stored = form.trees.at(-1)!.ObtainSubkeyIfExist("Manager Confirm");
  const { Date: day, "Begin Offset": begin, "End Offset": end, "!MCDuration": length } = confirmed;
  if (isZero(stored, "Date")) day.value = asked.Date.value;
  if (!hasTimes(stored)) begin.value = asked["Begin Offset"].value;
  end.value ??= asked["End Offset"].value;
  if (length.value === null) length.value = asked["!Duration"].value;
  if (form.editable) bindDayDuration(form, asked.Employee, confirmed, length, count);
}

/** HR adds to what the manager has confirmed, or to what was asked for when that is nothing. */
export function bindHrConfirm(
  { on }: Pick<Form, "on">,
  asked: Asked,
  { "!MCDuration": confirmed }: { readonly "!MCDuration": Field<Duration | null> },
  hr: { readonly "Adj. Mintues": Field<number | null>; readonly "!HRCDuration": Field<Duration | null> },
): void {
  const { "Adj. Mintues": adjustment, "!HRCDuration": result } = hr;
  const before = () => confirmed.value?.minutes || asked["!Duration"].value?.minutes || 0;
  const add = () => {
    result.value = { minutes: before() + (adjustment.value ?? 0), dayLength: 0 };
  };
  if (result.value === null) add();
  on([adjustment], add);
  // both may confirm in one step
  watch(before, add, { flush: "sync" });
}
