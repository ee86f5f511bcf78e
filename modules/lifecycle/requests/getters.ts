/** Getters for third-party code. They also exist for checklist items that the scheme doesn't have. */
import type { Field } from "#forms";
import { dayToMicroseconds } from "#records";

/** A day in the server's format, or `missingValue` if the form doesn't have the field. */
export const toServerDay = ({ present, value }: Field<string>, missingValue: unknown): unknown =>
  present || value ? String(dayToMicroseconds(value)) : missingValue;

const toMemberName = (name: string): string => name.replace(/[ ._!]/g, "");

/** Creates two getters for each field, such as `GetDptFiles` for the value and `GetDptFilesTxt` for its text. */
export function makeSectionGetters(
  section: string,
  keys: readonly string[],
  missingValue?: unknown,
): Record<never, never> {
  const findField = (fields: object, key: string) => (fields as Record<string, Record<string, Field>>)[section]?.[key];
  const readValue = (field: Field | undefined) =>
    field?.control === "day" ? toServerDay(field as Field<string>, missingValue) : (field?.value ?? missingValue);
  const getters = keys.flatMap((key) => {
    const getterName = `Get${toMemberName(section)}${toMemberName(key)}`;
    return [
      [getterName, (fields: object) => readValue(findField(fields, key))],
      [`${getterName}Txt`, (fields: object) => findField(fields, key)?.text ?? ""],
    ] as const;
  });
  return Object.fromEntries(getters);
}
