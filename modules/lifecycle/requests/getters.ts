/** Other code reads a request through getters; a table says what each of them gives. */
import type { Field } from "#forms";
import { type CConfig, GetUTCSecond } from "#records";

interface Readable {
  readonly fields: object;
}
type ModelClass<M extends Readable> = new (form?: CConfig) => M;
type Getters<F> = Record<string, (fields: F) => unknown>;

export function withGetters<M extends Readable, G extends Getters<M["fields"]>>(
  model: ModelClass<M>,
  getters: G,
): ModelClass<M & { [K in keyof G]: () => ReturnType<G[K]> }> {
  class Made extends (model as ModelClass<Readable>) {}
  for (const [name, read] of Object.entries(getters)) {
    Object.defineProperty(Made.prototype, name, {
      value(this: M) {
        return read(this.fields);
      },
    });
  }
  return Made as never;
}

const plain = (name: string): string => name.replace(/[ ._!]/g, "");

/** `GetDptFiles` and `GetDptFilesTxt`: values as they travel, and as people read them. */
export function sectionGetters(section: string, keys: readonly string[], none?: unknown) {
  const fieldOf = (fields: object, key: string) => (fields as Record<string, Record<string, Field>>)[section]?.[key];
  const valueIn = (field: Field | undefined) =>
    field?.control === "day" ? String(GetUTCSecond(field.value as string)) : (field?.value ?? none);
  const getters = keys.flatMap((key) => {
    const name = `Get${plain(section)}${plain(key)}`;
    return [
      [name, (fields: object) => valueIn(fieldOf(fields, key))],
      [`${name}Txt`, (fields: object) => fieldOf(fields, key)?.text ?? ""],
    ] as const;
  });
  return Object.fromEntries(getters) as Record<string, (fields: object) => unknown>;
}
