import type { Field } from "./field.ts";

/** Room for a label in half a line; a Chinese character is as wide as two letters. */
const room = 16;
const widthOf = (label: string): number => [...label].reduce((sum, letter) => sum + (letter > "\u2e80" ? 2 : 1), 0);

const belongTogether = (first: Field, second: Field): boolean => {
  if (widthOf(first.label) > room || widthOf(second.label) > room) return false;
  const controls = `${first.control} ${second.control}`;
  return ["day time", "time time", "number number"].includes(controls);
};

/** The fields that share a line, each with its neighbour: a day and its time, two times of a day, two short numbers. */
export function halfWidthFields(fields: readonly Field[]): ReadonlyMap<Field, Field> {
  const found = new Map<Field, Field>();
  const shown = fields.filter((field) => !field.hidden);
  for (let at = 0; at + 1 < shown.length; at += 1) {
    const [first, second, third] = [shown[at]!, shown[at + 1]!, shown[at + 2]];
    const hasTwoTimes = first.control === "day" && second.control === "time" && third?.control === "time";
    if (hasTwoTimes || !belongTogether(first, second)) continue;
    found.set(first, second).set(second, first);
    at += 1;
  }
  return found;
}

/** The day with which the span begins that this one ends: "Begin Day" and "End Day", "Date" and "Finish Day". */
export function startDayOf(fields: readonly Field[], end: Field): Field | undefined {
  if (end.control !== "day" || !/_(End|Finish)\b/.test(end.name)) return undefined;
  return fields.slice(0, fields.indexOf(end)).findLast(({ control }) => control === "day");
}
