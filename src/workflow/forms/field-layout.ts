import type { Field } from "./field.ts";

/** The longest label for a field of half the width, in letters. A Chinese character is as wide as two letters. */
const maxLabelWidth = 16;
const labelWidthOf = (label: string): number =>
  [...label].reduce((sum, letter) => sum + (letter > "\u2e80" ? 2 : 1), 0);

const canShareLine = (first: Field, second: Field): boolean => {
  if (labelWidthOf(first.label) > maxLabelWidth || labelWidthOf(second.label) > maxLabelWidth) return false;
  const controlPair = `${first.control} ${second.control}`;
  return ["day time", "time time", "number number"].includes(controlPair);
};

/** The fields that are shown side by side, each with its neighbour: a day and a time, two times, or two short numbers. */
export function findHalfWidthNeighbours(fields: readonly Field[]): ReadonlyMap<Field, Field> {
  const neighbourByField = new Map<Field, Field>();
  const shownFields = fields.filter((field) => !field.hidden);
  for (let index = 0; index + 1 < shownFields.length; index += 1) {
    const [first, second, third] = [shownFields[index]!, shownFields[index + 1]!, shownFields[index + 2]];
    const isDayWithTwoTimes = first.control === "day" && second.control === "time" && third?.control === "time";
    if (isDayWithTwoTimes || !canShareLine(first, second)) continue;
    neighbourByField.set(first, second).set(second, first);
    index += 1;
  }
  return neighbourByField;
}

/** If `end` is the last day of a period, returns the field with the first day: "Begin Day" for "End Day". */
export function startDayFieldOf(fields: readonly Field[], end: Field): Field | undefined {
  if (end.control !== "day" || !/_(End|Finish)\b/.test(end.name)) return undefined;
  return fields.slice(0, fields.indexOf(end)).findLast(({ control }) => control === "day");
}
