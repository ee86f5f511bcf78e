/** A length in a request: worked out by the form, saved as minutes. */
import { lpk, ShowError } from "#client";
import { type Ask, codecs, type Field, type FieldType, type Form, fieldType, type Options } from "#forms";
import type { CConfig } from "#records";
import { DisplayDayByMinutes } from "../durations.ts";

export interface Duration {
  minutes: number;
  /** The hours of a day; 0 shows hours alone. */
  dayLength: number;
  /** As an older request has it. */
  text?: string;
}

/** Older requests have the minutes and the text apart, or the text alone. */
interface LegacyNames {
  minutes?: string;
  text: string;
}
interface DurationOptions extends Options<Duration | null> {
  /** The same for all requests of the type; else it is saved behind the minutes. */
  dayLength?: number;
  /** Where older requests say nothing of it. */
  legacyDayLength?: number;
}

/** "480,8", or "480" where all requests have the same day. */
function parseDuration(text: string, common: number | undefined): Duration | undefined {
  const [, minutes, dayLength] = /^(-?\d+)(?:\.\d+)?(?:,(\d+(?:\.\d+)?))?$/.exec(text) ?? [];
  const ownDay = common ?? dayLength;
  return minutes === undefined || ownDay === undefined
    ? undefined
    : { minutes: Number(minutes), dayLength: Number(ownDay) };
}

function readDuration(
  tree: CConfig,
  name: string,
  older: LegacyNames,
  { dayLength, legacyDayLength: olderDay = 8 }: DurationOptions,
): Duration | null {
  if (name !== older.minutes && name !== older.text)
    return parseDuration(codecs.text.read(tree, name), dayLength) ?? null;
  const minutes = (older.minutes && codecs.dword.read(tree, older.minutes)) || 0;
  return { minutes, dayLength: dayLength ?? olderDay, text: codecs.text.read(tree, older.text) };
}

export function length(label: string, older: LegacyNames, o: DurationOptions): FieldType<Field<Duration | null>> {
  const { dayLength } = o;
  const written = (value: Duration | null) => {
    const minutes = String(value?.minutes ?? 0);
    return dayLength === undefined ? `${minutes},${value?.dayLength ?? 0}` : minutes;
  };
  return fieldType(
    {
      control: "text",
      read: (tree, name) => readDuration(tree, name, older, o),
      write: (tree, name, value) => tree.WriteString("", name, written(value)),
      parse: (text) => parseDuration(text, dayLength),
      parts: { "": (value) => value?.minutes ?? 0, DayLen: (value) => value?.dayLength ?? 8 },
      show: ({ minutes, dayLength, text }) => text ?? DisplayDayByMinutes(minutes, dayLength),
    },
    label,
    { ...o, readOnly: true, legacyNames: [older.minutes, older.text].filter((name) => name !== undefined) },
  );
}

const isMissing = ({ value }: Field): boolean => value === null || value === "";

/**
 * Nothing is sent while the server has not given the length: it is asked once more. 0 is an answer. For who or what has
 * been removed it never gives one.
 */
export function requireDuration(
  { on }: Pick<Form, "on">,
  length: Field<Duration | null>,
  madeOf: readonly Field[],
  askAgain: () => unknown,
): void {
  const removed = (NAME: string) => lpk("err.hr.am.{NAME} has been removed", { NAME });
  length.valid = () => length.value !== null || madeOf.some(isMissing);
  for (const field of madeOf)
    field.valid = () => length.value !== null || !field.deletedName || removed(field.deletedName);
  const tell = () => {
    const gone = madeOf.map((field) => field.deletedName).find(Boolean);
    ShowError(lpk("Error"), gone ? removed(gone) : lpk("err.hr.am.no_duration"));
    return askAgain();
  };
  on([length], tell, "invalid");
}

/**
 * A length belongs to the values that it is made of: a change of any empties it, and only the newest answer fills it.
 * While a value is missing or the server fails, there is none. What was saved without one gets it when it is opened.
 * `hears` are those at whose change it begins by itself; what is returned begins it for the others.
 */
export function bindDuration(
  form: Pick<Form, "on" | "task">,
  length: Field<Duration | null>,
  madeOf: readonly Field[],
  measure: (ask: Ask) => Promise<Duration | null> | Duration | null,
  hears: readonly Field[] = madeOf,
): () => Promise<void> {
  const run = form.task(async (ask) => {
    length.value = null;
    if (madeOf.some(isMissing)) return;
    const measured = Promise.resolve(measure(ask));
    length.value = await ask(measured.then((value) => ({ bOk: true, value })));
  });
  form.on(hears, run);
  // 0 is an answer, too, where the form has worked it out
  if (!length.value?.minutes && (!length.value?.dayLength || madeOf.some(isMissing))) void run();
  requireDuration(form, length, madeOf, run);
  return run;
}

/** Before a submit: less than an hour is told and refused. */
export function isAtLeastOneHour({ present, value }: Field<Duration | null>, errorKey: string): boolean {
  if (!present || (value && value.minutes >= 60)) return true;
  ShowError(lpk("Error"), lpk(errorKey));
  return false;
}
