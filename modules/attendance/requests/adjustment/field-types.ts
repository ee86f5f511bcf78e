/** Values of a vacation adjustment that travel in two forms: as the server counts, and as people entered them. */
import { lpk } from "#client";
import {
  codecs,
  date,
  type Field,
  type FieldType,
  fieldType,
  isMarkedUnanswered,
  type Label,
  number,
  type Options,
  textBox,
  withSetup,
} from "#forms";
import { CConfig, FormatTimeByOffsetMinutes, GetMinutes, ToFixedStr } from "#records";
import { DisplayDayByMinutes } from "../../durations.ts";
import type { Duration } from "../duration-field.ts";
import { wholeDay } from "../time-span.ts";
import { unlimitedTimes } from "./amounts.ts";

export const hour = 60;

const inUnit = (minutes: number, unit: number): string => ToFixedStr(minutes / unit, { bAuto: true });
const withUnit = (minutes: number, unit: number): string =>
  `${inUnit(minutes, unit)} ${lpk(unit === wholeDay ? "hr_am.unit.Days" : "hr_am.unit.Hours")}`;

/** As it was typed, for the server and other clients: "1.5,h" or "2,d". */
export const enteredAs = ({ value, unit }: Field<number | null>): string =>
  `${inUnit(value ?? 0, unit)},${unit === wholeDay ? "d" : "h"}`;

interface Copies {
  enteredDuration: string;
  /** How older requests showed it, and where they have the number alone. */
  older: string;
  olderAmount: string;
}

/** Older requests don't say whether the number is in days. */
function unitOf(stored: CConfig, key: string, { enteredDuration: entered, olderAmount }: Copies): number {
  const [, unit] = codecs.text.read(stored, entered).split(",");
  if (unit !== undefined) return unit === "d" ? wholeDay : hour;
  const amount = Number.parseFloat(codecs.text.read(stored, olderAmount));
  return codecs.dword.read(stored, key) === amount * wholeDay && amount !== 0 ? wholeDay : hour;
}

/** A length that people type in hours or days. */
export function entered(label: Label, copies: Copies, o: Options<number | null>): FieldType<Field<number | null>> {
  const kind = withSetup(number("dword", label, o), (field, place) => {
    const stored = place.isBlank || !place.tree ? new CConfig() : place.tree;
    field.unit = unitOf(stored, place.key, copies);
    field.show = (minutes) => withUnit(minutes, field.unit);
    const older = stored.IsValueExist("", copies.enteredDuration) ? "" : codecs.text.read(stored, copies.older);
    if (older !== "") field.text = older;
  });
  return {
    ...kind,
    write(field, section, place) {
      kind.write(field, section, place);
      const isAnswered = section.IsValueExist("", place.key) && !isMarkedUnanswered(section, place.key);
      if (isAnswered) section.WriteString("", copies.enteredDuration, enteredAs(field));
    },
  };
}

/** What remains after a change: older requests have only its text. */
export const withLegacyMinutes = (kind: FieldType<Field<Duration | null>>, before: string, change: string) =>
  withSetup(kind, (field, { tree }) => {
    if (!tree || field.value?.text === undefined) return;
    const [first, more] = [before, change].map((name) => codecs.dword.read(tree, name) ?? 0);
    field.value = { ...field.value, minutes: first! + more! };
  });

const timesText = (value: number | null): string => (value ? String(value) : "");

/** How often somebody may take leave; it travels as a text. */
export const times = (label: Label, o: Options<number | null>): FieldType<Field<number | null>> =>
  fieldType(
    {
      control: "text",
      read(tree, name) {
        const count = Number.parseInt(codecs.text.read(tree, name), 10);
        return Number.isNaN(count) ? null : count === -1 ? unlimitedTimes : count;
      },
      write: (tree, name, value) => tree.WriteString("", name, timesText(value)),
      show: (value) => (value === unlimitedTimes ? lpk("<Any>") : `${value} ${lpk("hr_am.unit.Times")}`),
    },
    label,
    { ...o, readOnly: true },
  );

/** How many times more, or fewer. */
export function timesAdjustment(label: Label, key: string, o: Options<number | null>): FieldType<Field<number | null>> {
  const kind = number("dword", label, o);
  return { ...kind, write: (field, section) => section.WriteString("", key, timesText(field.value)) };
}

/** A day that is copied from the leave: without one it is 0. */
export function plannedDay(label: Label, o: Options<string>): FieldType<Field<string>> {
  const kind = date(label, o);
  return {
    ...kind,
    write(field, section, place) {
      kind.write(field, section, place);
      if (field.value === "" && section.IsValueExist("", place.key)) section.WriteQWord("", place.key, "0");
    },
  };
}

/** A time of day that is only shown; older requests have its text. */
export const shownTime = (label: Label, end: number, o: Options<number | null>): FieldType<Field<number | null>> =>
  fieldType(
    {
      control: "time",
      read(tree, name) {
        const stored = tree.ReadRawValue("", name);
        if (stored === undefined || stored === "") return null;
        return (String(stored).includes(":") ? GetMinutes(String(stored)) : Number(stored)) || end;
      },
      write: (tree, name, value) => tree.WriteDWord("", name, value ?? 0),
      show: (value) => FormatTimeByOffsetMinutes(value),
    },
    label,
    { ...o, readOnly: true },
  );

/** Whole days, from the first to the last. */
export const dayCount = (label: Label, o: Options<number | null>): FieldType<Field<number | null>> =>
  fieldType(
    {
      control: "text",
      ...codecs.count,
      show: (days) => DisplayDayByMinutes(days * wholeDay, 24),
    },
    label,
    { ...o, readOnly: true },
  );

/** Says that the section has its fields, and holds nothing. */
export const marker = (key: string): FieldType<Field<string>> => ({
  create: (place) => Object.assign(textBox("").create(place), { present: false }),
  write: (_, section) => section.WriteQWord("", key, "0"),
});
