/** Other code also asks for what a form doesn't list, such as the items of another company's checklists. */
import type { Field } from "#forms";
import { GetUTCSecond } from "#records";

/** A day as it travels; `none` when the form has no such field. */
export const dayIn = ({ present, value }: Field<string>, none: unknown): unknown =>
  present || value ? String(GetUTCSecond(value)) : none;

const plain = (name: string): string => name.replace(/[ ._!]/g, "");

/** `GetDptFiles` and `GetDptFilesTxt`: values as they travel, and as people read them. */
export function sectionGetters(section: string, keys: readonly string[], none?: unknown): Record<never, never> {
  const fieldOf = (fields: object, key: string) => (fields as Record<string, Record<string, Field>>)[section]?.[key];
  const valueIn = (field: Field | undefined) =>
    field?.control === "day" ? dayIn(field as Field<string>, none) : (field?.value ?? none);
  const getters = keys.flatMap((key) => {
    const name = `Get${plain(section)}${plain(key)}`;
    return [
      [name, (fields: object) => valueIn(fieldOf(fields, key))],
      [`${name}Txt`, (fields: object) => fieldOf(fields, key)?.text ?? ""],
    ] as const;
  });
  return Object.fromEntries(getters);
}
