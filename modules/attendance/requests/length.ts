/** A length in a request: worked out by the form, saved as minutes and the hours of a day. */
import { type Field, fieldKind, type Kind, type Options } from "#forms";
import type { CConfig } from "#records";
import { DisplayDayByMinutes } from "../durations.ts";

export interface Length {
  minutes: number;
  dayLength: number;
  /** As an older request has it. */
  text?: string;
}

/** Older requests have the minutes and the text apart, or the text alone. */
interface OlderNames {
  minutes?: string;
  text: string;
}

function readLength(tree: CConfig, name: string, older: OlderNames): Length | null {
  const value = tree.ReadRawValue("", name);
  if (value === undefined) return null;
  if (name === older.minutes || name === older.text) {
    const minutes = older.minutes ? tree.ReadDWord("", older.minutes) : 0;
    return { minutes, dayLength: 8, text: tree.ReadString("", older.text) };
  }
  const parts = String(value).split(",");
  return parts.length === 2 ? { minutes: Number(parts[0]), dayLength: Number(parts[1]) } : null;
}

export const length = (label: string, older: OlderNames, o: Options<Length | null>): Kind<Field<Length | null>> =>
  fieldKind(
    {
      control: "text",
      read: (tree, name) => readLength(tree, name, older),
      write: (tree, name, value) => tree.WriteString("", name, `${value?.minutes ?? 0},${value?.dayLength ?? 0}`),
      show: ({ minutes, dayLength, text }) => text ?? DisplayDayByMinutes(minutes, dayLength),
    },
    label,
    { ...o, readOnly: true, older: [older.minutes, older.text].filter((name) => name !== undefined) },
  );
