/** Other code also asks for what a form doesn't list, such as the items of another company's checklists. */
import type { Field } from "#forms";
import { GetUTCSecond } from "#records";

const plain = (name: string): string => name.replace(/[ ._!]/g, "");

/** `GetDptFiles` and `GetDptFilesTxt`: values as they travel, and as people read them. */
export function sectionGetters(section: string, keys: readonly string[], none?: unknown): Record<never, never> {
  const fieldOf = (fields: object, key: string) => (fields as Record<string, Record<string, Field>>)[section]?.[key];
  const valueIn = (field: Field | undefined) => {
    if (field?.control !== "day") return field?.value ?? none;
    return field.present || field.value ? String(GetUTCSecond(field.value as string)) : none;
  };
  const getters = keys.flatMap((key) => {
    const name = `Get${plain(section)}${plain(key)}`;
    return [
      [name, (fields: object) => valueIn(fieldOf(fields, key))],
      [`${name}Txt`, (fields: object) => fieldOf(fields, key)?.text ?? ""],
    ] as const;
  });
  return Object.fromEntries(getters);
}
