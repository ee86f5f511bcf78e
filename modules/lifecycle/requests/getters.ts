/** Getters for third-party code. They also exist for checklist items that the scheme doesn't have. */
import type { Field } from "#forms";
import { GetUTCSecond } from "#records";

/** A day in the server's format, or `none` if the form doesn't have the field. */
export const dayValue = ({ present, value }: Field<string>, none: unknown): unknown =>
  present || value ? String(GetUTCSecond(value)) : none;

const memberName = (name: string): string => name.replace(/[ ._!]/g, "");

/** Creates two getters for each field, such as `GetDptFiles` for the value and `GetDptFilesTxt` for its text. */
export function sectionGetters(section: string, keys: readonly string[], none?: unknown): Record<never, never> {
  const fieldOf = (fields: object, key: string) => (fields as Record<string, Record<string, Field>>)[section]?.[key];
  const valueIn = (field: Field | undefined) =>
    field?.control === "day" ? dayValue(field as Field<string>, none) : (field?.value ?? none);
  const getters = keys.flatMap((key) => {
    const name = `Get${memberName(section)}${memberName(key)}`;
    return [
      [name, (fields: object) => valueIn(fieldOf(fields, key))],
      [`${name}Txt`, (fields: object) => fieldOf(fields, key)?.text ?? ""],
    ] as const;
  });
  return Object.fromEntries(getters);
}
