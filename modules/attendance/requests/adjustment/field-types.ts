/** Field types of the vacation adjustment. Some save a value twice: in minutes, and as the user has entered it. */
import { lpk } from "#client";
import {
  codecs,
  date,
  type Field,
  type FieldOptions,
  type FieldType,
  isMarkedUnanswered,
  type Label,
  makeFieldType,
  number,
  textBox,
  withSetup,
} from "#forms";
import { CConfig, FormatTimeByOffsetMinutes, GetMinutes, ToFixedStr } from "#records";
import { formatMinutesAsDays } from "../../durations.ts";
import type { Duration } from "../duration-field.ts";
import { minutesPerDay } from "../time-span.ts";
import { unlimitedUsesMarker } from "./amounts.ts";

export const minutesPerHour = 60;

const formatInUnit = (minutes: number, unit: number): string => ToFixedStr(minutes / unit, { bAuto: true });
const formatWithUnit = (minutes: number, unit: number): string =>
  `${formatInUnit(minutes, unit)} ${lpk(unit === minutesPerDay ? "hr_am.unit.Days" : "hr_am.unit.Hours")}`;

/** The value as the user has entered it: "1.5,h" or "2,d". The server and other clients read it. */
export const toSavedAmountWithUnit = ({ value, unit }: Field<number | null>): string =>
  `${formatInUnit(value ?? 0, unit)},${unit === minutesPerDay ? "d" : "h"}`;

/** Names of the values that are saved in addition to the duration's minutes. */
interface SavedValueNames {
  /** The result of `toSavedAmountWithUnit`. */
  entered: string;
  /** Requests of earlier versions have a text and a number instead of `entered`. */
  legacyText: string;
  legacyAmount: string;
}

/** Returns the unit of the entered number. Earlier versions didn't save it, so this compares the number with the minutes. */
function readMinutesPerUnit(storedSection: CConfig, key: string, { entered, legacyAmount }: SavedValueNames): number {
  const [, unit] = codecs.text.read(storedSection, entered).split(",");
  if (unit !== undefined) return unit === "d" ? minutesPerDay : minutesPerHour;
  const legacyAmountValue = Number.parseFloat(codecs.text.read(storedSection, legacyAmount));
  return codecs.dword.read(storedSection, key) === legacyAmountValue * minutesPerDay && legacyAmountValue !== 0
    ? minutesPerDay
    : minutesPerHour;
}

/** A duration that the user enters in hours or days. */
export function makeEnteredDurationField(
  label: Label,
  names: SavedValueNames,
  fieldOptions: FieldOptions<number | null>,
): FieldType<Field<number | null>> {
  const durationFieldType = withSetup(number("dword", label, fieldOptions), (field, context) => {
    const storedSection = context.isBlank || !context.tree ? new CConfig() : context.tree;
    field.unit = readMinutesPerUnit(storedSection, context.key, names);
    field.show = (minutes) => formatWithUnit(minutes, field.unit);
    const legacyText = storedSection.IsValueExist("", names.entered)
      ? ""
      : codecs.text.read(storedSection, names.legacyText);
    if (legacyText !== "") field.text = legacyText;
  });
  return {
    ...durationFieldType,
    write(field, section, context) {
      durationFieldType.write(field, section, context);
      const isAnswered = section.IsValueExist("", context.key) && !isMarkedUnanswered(section, context.key);
      if (isAnswered) section.WriteString("", names.entered, toSavedAmountWithUnit(field));
    },
  };
}

/** Requests of earlier versions have the duration after the adjustment only as a text. This computes its minutes. */
export const withMinutesComputedForOldRequests = (
  durationType: FieldType<Field<Duration | null>>,
  minutesBeforeKey: string,
  addedMinutesKey: string,
) =>
  withSetup(durationType, (field, { tree }) => {
    if (!tree || field.value?.text === undefined) return;
    const [oldMinutes, addedMinutes] = [minutesBeforeKey, addedMinutesKey].map(
      (key) => codecs.dword.read(tree, key) ?? 0,
    );
    field.value = { ...field.value, minutes: oldMinutes! + addedMinutes! };
  });

const toSavedCount = (value: number | null): string => (value ? String(value) : "");

/** How often the employee may take this leave. Saved as a text. */
export const makeRemainingVacationUsesField = (
  label: Label,
  fieldOptions: FieldOptions<number | null>,
): FieldType<Field<number | null>> =>
  makeFieldType(
    {
      control: "text",
      read(tree, name) {
        const count = Number.parseInt(codecs.text.read(tree, name), 10);
        return Number.isNaN(count) ? null : count === -1 ? unlimitedUsesMarker : count;
      },
      write: (tree, name, value) => tree.WriteString("", name, toSavedCount(value)),
      show: (value) => (value === unlimitedUsesMarker ? lpk("<Any>") : `${value} ${lpk("hr_am.unit.Times")}`),
    },
    label,
    { ...fieldOptions, readOnly: true },
  );

/** How many times are added or removed. Saved as a text. */
export function makeAddedVacationUsesField(
  label: Label,
  key: string,
  fieldOptions: FieldOptions<number | null>,
): FieldType<Field<number | null>> {
  const numberFieldType = number("dword", label, fieldOptions);
  return { ...numberFieldType, write: (field, section) => section.WriteString("", key, toSavedCount(field.value)) };
}

/** A day that is copied from the picked leave. An empty one is saved as 0, unlike other days. */
export function makePlannedDayField(label: Label, fieldOptions: FieldOptions<string>): FieldType<Field<string>> {
  const dateFieldType = date(label, fieldOptions);
  return {
    ...dateFieldType,
    write(field, section, context) {
      dateFieldType.write(field, section, context);
      if (field.value === "" && section.IsValueExist("", context.key)) section.WriteQWord("", context.key, "0");
    },
  };
}

/** A read-only time of day. A saved 0 is read as `end`. Requests of earlier versions have a text, such as "09:00". */
export const makeReadOnlyTimeField = (
  label: Label,
  end: number,
  fieldOptions: FieldOptions<number | null>,
): FieldType<Field<number | null>> =>
  makeFieldType(
    {
      control: "time",
      read(tree, name) {
        const storedValue = tree.ReadRawValue("", name);
        if (storedValue === undefined || storedValue === "") return null;
        return (String(storedValue).includes(":") ? GetMinutes(String(storedValue)) : Number(storedValue)) || end;
      },
      write: (tree, name, value) => tree.WriteDWord("", name, value ?? 0),
      show: (value) => FormatTimeByOffsetMinutes(value),
    },
    label,
    { ...fieldOptions, readOnly: true },
  );

/** A number of whole days. */
export const makeDayCountField = (
  label: Label,
  fieldOptions: FieldOptions<number | null>,
): FieldType<Field<number | null>> =>
  makeFieldType(
    {
      control: "text",
      ...codecs.count,
      show: (days) => formatMinutesAsDays(days * minutesPerDay, 24),
    },
    label,
    { ...fieldOptions, readOnly: true },
  );

/** An invisible value whose presence tells that the section's other fields are used. It is always saved as 0. */
export const makeHiddenMarkerOfUsedSection = (key: string): FieldType<Field<string>> => ({
  create: (context) => Object.assign(textBox("").create(context), { present: false }),
  write: (_, section) => section.WriteQWord("", key, "0"),
});
