/*
 * Checks which fields `findHalfWidthNeighbours` puts side by side. Each row lists fields in order
 * and a string with one digit per field, 1 if the field has a neighbour in the returned map.
 */
import { expect, it } from "vitest";
import type { Field } from "./field.ts";
import { findHalfWidthNeighbours } from "./field-layout.ts";

const field = (control: string, label = "Begin:", hidden = false) => ({ control, label, hidden }) as Field;

// In "0110" the day stays alone because two times follow it. The long label has nine wide
// characters, so its width is 18, above the limit of 16.
it.each([
  ["a day and its time", [field("day"), field("time"), field("day"), field("time")], "1111"],
  ["two times of a day", [field("day"), field("time"), field("time"), field("text")], "0110"],
  ["two numbers", [field("number"), field("number"), field("number")], "110"],
  ["hidden fields between them don't matter", [field("day"), field("text", "", true), field("time")], "101"],
  ["short labels only", [field("number", "加班时长合计小时："), field("number")], "00"],
  ["no other types", [field("text"), field("time"), field("day"), field("number")], "0000"],
])("fields side by side: %s", (_, fields, shared) => {
  const found = findHalfWidthNeighbours(fields);
  expect(fields.map((one) => Number(found.has(one))).join("")).toBe(shared);
});
