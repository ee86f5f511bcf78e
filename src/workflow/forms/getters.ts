/** Other code reads a request through getters; a table says what each of them gives. */
import type { CConfig } from "../../core/config.ts";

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
