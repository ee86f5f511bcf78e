/** Duration fields: the form computes their value, and saves it in minutes. */
import { lpk, ShowError } from "#client";
import {
  type AwaitResponse,
  codecs,
  type Field,
  type FieldOptions,
  type FieldType,
  type Form,
  makeFieldType,
} from "#forms";
import type { CConfig } from "#records";
import { formatMinutesAsDays } from "../durations.ts";

/** Unsaved input contains these objects, so their keys must stay. */
export interface Duration {
  minutes: number;
  /** Hours that count as a day. With 0 the text has only hours. */
  dayLength: number;
  /** The duration's text in a request of an earlier version. It is shown unchanged. */
  text?: string;
}

/** Requests of earlier versions have the minutes and the text as two values, or only the text. */
interface LegacyValueNames {
  minutes?: string;
  text: string;
}
interface DurationFieldOptions extends FieldOptions<Duration | null> {
  /** Set this if all requests of the type have the same day length. Otherwise it is saved after the minutes: "480,8". */
  dayLength?: number;
  /** The day length for requests of earlier versions, which don't save it. */
  legacyDayLength?: number;
}

/** Parses "480,8", or "480" if all requests have the same day length. */
function parseDuration(text: string, commonDayLength: number | undefined): Duration | undefined {
  const [, minutes, savedDayLength] = /^(-?\d+)(?:\.\d+)?(?:,(\d+(?:\.\d+)?))?$/.exec(text) ?? [];
  const dayLength = commonDayLength ?? savedDayLength;
  return minutes === undefined || dayLength === undefined
    ? undefined
    : { minutes: Number(minutes), dayLength: Number(dayLength) };
}

function readDuration(
  tree: CConfig,
  name: string,
  legacy: LegacyValueNames,
  { dayLength, legacyDayLength = 8 }: DurationFieldOptions,
): Duration | null {
  if (name !== legacy.minutes && name !== legacy.text)
    return parseDuration(codecs.text.read(tree, name), dayLength) ?? null;
  const storedMinutes = (legacy.minutes && codecs.dword.read(tree, legacy.minutes)) || 0;
  return { minutes: storedMinutes, dayLength: dayLength ?? legacyDayLength, text: codecs.text.read(tree, legacy.text) };
}

export function makeDurationField(
  label: string,
  legacy: LegacyValueNames,
  fieldOptions: DurationFieldOptions,
): FieldType<Field<Duration | null>> {
  const { dayLength } = fieldOptions;
  const toSavedText = (value: Duration | null) => {
    const minutesText = String(value?.minutes ?? 0);
    return dayLength === undefined ? `${minutesText},${value?.dayLength ?? 0}` : minutesText;
  };
  return makeFieldType(
    {
      control: "text",
      read: (tree, name) => readDuration(tree, name, legacy, fieldOptions),
      write: (tree, name, value) => tree.WriteString("", name, toSavedText(value)),
      parse: (text) => parseDuration(text, dayLength),
      parts: { "": (value) => value?.minutes ?? 0, DayLen: (value) => value?.dayLength ?? 8 },
      show: ({ minutes, dayLength, text }) => text ?? formatMinutesAsDays(minutes, dayLength),
    },
    label,
    {
      ...fieldOptions,
      readOnly: true,
      legacyNames: [legacy.minutes, legacy.text].filter((name) => name !== undefined),
    },
  );
}

const isFieldEmpty = ({ value }: Field): boolean => value === null || value === "";

/**
 * If all sources have values, the form can't be sent without the duration: an error shows, and `retry` runs.
 * If a source is a deleted record, the server can't compute the duration. Then the error names that record.
 */
export function requireDuration(
  { on }: Pick<Form, "on">,
  duration: Field<Duration | null>,
  sources: readonly Field[],
  retry: () => unknown,
): void {
  const formatDeletedError = (NAME: string) => lpk("err.hr.am.{NAME} has been removed", { NAME });
  duration.valid = () => duration.value !== null || sources.some(isFieldEmpty);
  for (const field of sources)
    field.valid = () => duration.value !== null || !field.deletedName || formatDeletedError(field.deletedName);
  const showMissingDurationError = () => {
    const deletedRecordName = sources.map((field) => field.deletedName).find(Boolean);
    ShowError(lpk("Error"), deletedRecordName ? formatDeletedError(deletedRecordName) : lpk("err.hr.am.no_duration"));
    return retry();
  };
  on([duration], showMissingDurationError, "invalid");
}

/**
 * Computes the duration from the fields in `sources`. It is null while one of them is empty, until the new value has arrived,
 * and after an error. A change of a field in `triggers` computes it again. For all other changes, call the returned function.
 */
export function recomputeDurationOnChange(
  form: Pick<Form, "on" | "task">,
  duration: Field<Duration | null>,
  sources: readonly Field[],
  compute: (ask: AwaitResponse) => Promise<Duration | null> | Duration | null,
  triggers: readonly Field[] = sources,
): () => Promise<void> {
  const recomputeDuration = form.task(async (ask) => {
    duration.value = null;
    if (sources.some(isFieldEmpty)) return;
    const durationPromise = Promise.resolve(compute(ask));
    duration.value = await ask(durationPromise.then((value) => ({ bOk: true, value })));
  });
  form.on(triggers, recomputeDuration);
  // a saved "0,0" means that the duration is missing, and an earlier version may have saved only its text. 0 minutes with a
  // day length are a computed duration
  const { minutes, dayLength, text } = duration.value ?? {};
  if (!minutes && (!dayLength || text !== undefined || sources.some(isFieldEmpty))) void recomputeDuration();
  requireDuration(form, duration, sources, recomputeDuration);
  return recomputeDuration;
}

/** For approvers: an earlier version may have saved only the duration's text. This computes its minutes, and keeps the text. */
export function computeMissingMinutes(
  { task }: Pick<Form, "task">,
  duration: Field<Duration | null>,
  countMinutes: (ask: AwaitResponse) => Promise<number>,
): Promise<void> | undefined {
  const { value } = duration;
  if (value?.text === undefined || value.minutes !== 0) return undefined;
  return task(async (ask) => {
    duration.value = { ...value, minutes: await countMinutes(ask) };
  })();
}

/**
 * HR can't take away more than the whole duration. Some requests of earlier versions lack their minutes: then the duration is 0,
 * and any adjustment is valid.
 */
export function limitDeduction(adjustment: Field<number | null>, getMinutesBefore: () => number): void {
  adjustment.valid = () => {
    const minutesBefore = getMinutesBefore();
    const isPossible = minutesBefore === 0 || minutesBefore + (adjustment.value ?? 0) >= 0;
    return isPossible || lpk("err.hr.am.confirmed_below_zero");
  };
}

/** For `BeforeSubmit`. Shows an error if the duration is less than an hour. */
export function requireAtLeastOneHour({ present, value }: Field<Duration | null>, errorKey: string): boolean {
  if (!present || (value && value.minutes >= 60)) return true;
  ShowError(lpk("Error"), lpk(errorKey));
  return false;
}
