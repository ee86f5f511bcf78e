import type { Field } from "#forms";

/** A form may lack the field, and then it sends nothing of the kind. Without a text the value has its own. */
export function put<V>(field: Field<V>, value: V, text?: string): void {
  if (!field.present) return;
  field.value = value;
  if (text !== undefined) field.text = text;
}
