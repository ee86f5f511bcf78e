/** A length in a request: worked out by the form, saved as minutes. */
import { lpk, ShowError } from "#client";
import { type Ask, codecs, type Field, type FieldType, type Form, fieldType, type Options } from "#forms";
import type { CConfig } from "#records";
import { DisplayDayByMinutes } from "../durations.ts";

export interface Length {
  minutes: number;
  /** The hours of a day; 0 shows hours alone. */
  dayLength: number;
  /** As an older request has it. */
  text?: string;
}

/** Older requests have the minutes and the text apart, or the text alone. */
interface OlderNames {
  minutes?: string;
  text: string;
}
interface LengthOptions extends Options<Length | null> {
  /** The same for all requests of the type; else it is saved behind the minutes. */
  dayLength?: number;
  /** Where older requests say nothing of it. */
  olderDay?: number;
}

/** "480,8", or "480" where all requests have the same day. */
function parseLength(text: string, common: number | undefined): Length | undefined {
  const [, minutes, dayLength] = /^(-?\d+)(?:\.\d+)?(?:,(\d+(?:\.\d+)?))?$/.exec(text) ?? [];
  const ownDay = common ?? dayLength;
  return minutes === undefined || ownDay === undefined
    ? undefined
    : { minutes: Number(minutes), dayLength: Number(ownDay) };
}

function readLength(
  tree: CConfig,
  name: string,
  older: OlderNames,
  { dayLength, olderDay = 8 }: LengthOptions,
): Length | null {
  if (name !== older.minutes && name !== older.text)
    return parseLength(codecs.text.read(tree, name), dayLength) ?? null;
  const minutes = (older.minutes && codecs.dword.read(tree, older.minutes)) || 0;
  return { minutes, dayLength: dayLength ?? olderDay, text: codecs.text.read(tree, older.text) };
}

export function length(label: string, older: OlderNames, o: LengthOptions): FieldType<Field<Length | null>> {
  const { dayLength } = o;
  const written = (value: Length | null) => {
    const minutes = String(value?.minutes ?? 0);
    return dayLength === undefined ? `${minutes},${value?.dayLength ?? 0}` : minutes;
  };
  return fieldType(
    {
      control: "text",
      read: (tree, name) => readLength(tree, name, older, o),
      write: (tree, name, value) => tree.WriteString("", name, written(value)),
      parse: (text) => parseLength(text, dayLength),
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
export function mustBeGiven(
  { on }: Pick<Form, "on">,
  length: Field<Length | null>,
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
export function followLength(
  form: Pick<Form, "on" | "task">,
  length: Field<Length | null>,
  madeOf: readonly Field[],
  measure: (ask: Ask) => Promise<Length | null> | Length | null,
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
  mustBeGiven(form, length, madeOf, run);
  return run;
}

/** Before a submit: less than an hour is told and refused. */
export function isLongEnough({ present, value }: Field<Length | null>, errorKey: string): boolean {
  if (!present || (value && value.minutes >= 60)) return true;
  ShowError(lpk("Error"), lpk(errorKey));
  return false;
}
