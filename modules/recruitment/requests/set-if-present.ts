import type { Field } from "#forms";

/** Sets a field's value if the form has the field. Without `text` the field shows its usual text for the value. */
export function setIfPresent<V>(field: Field<V>, value: V, text?: string): void {
  if (!field.present) return;
  field.value = value;
  if (text !== undefined) field.text = text;
}
