/** A choice that brings others: what is known of the chosen record stands beside it. */
import type { Result } from "../../model/service.ts";
import type { Ask, Field, Form } from "./field.ts";
import { asFormField } from "./form-field.ts";
import { LoadFailed } from "./running-rules.ts";
import { isEmptyValue } from "./stored-value.ts";

export interface AutofillOptions<V, T> {
  load(value: NonNullable<V>): Promise<Result<T>>;
  errorKey: string;
  /** What the record fills in. A new choice empties it at once, so that nothing stands beside another's name. */
  filledFields: readonly Field[];
  /**
   * May ask for what else belongs to the record; that is missing or late together with it. Exactly false, before anything
   * was filled in: the record can't be used, which is like not loading it.
   */
  fill(record: T, ask: Ask): unknown;
  /** When the record can't be loaded, the choice before comes back with its facts; else these stay empty. */
  revertOnFailure?: boolean;
  /** At each change of the choice, also when the one before comes back. */
  onChange?(): void;
}

type Fields = readonly Field[];

export function empty(fields: Fields): void {
  for (const field of fields) field.value = asFormField(field).emptyValue;
}

function remember(fields: Fields): () => void {
  const held = fields.map((field) => ({ field, value: field.value, text: field.text }));
  return () => {
    for (const { field, value, text } of held) {
      field.value = value;
      if (field.text !== text) field.text = text;
    }
  };
}

export interface Autofill {
  /** As after a new choice, for a form that begins with one. */
  load(): Promise<void>;
  /** For whoever needs the record: waits for it, and asks again for one that failed. What the form holds stays. */
  ensureLoaded(): Promise<void>;
}

/** Follows the user's choice. */
export function autofill<V, T>(
  { on, task }: Pick<Form, "on" | "task">,
  choice: Field<V>,
  { load, errorKey, filledFields: facts, fill, revertOnFailure: isUndone, onChange: changed }: AutofillOptions<V, T>,
): Autofill {
  let undoChoice = remember([choice as Field]);
  // people may change the facts themselves: what stood there when they chose anew is what comes back
  let undoFacts: (() => void) | null = null;
  /** What comes back then has all its facts. */
  let isWhole = true;
  const back = (): boolean => {
    if (!isUndone || !undoFacts) return false;
    undoChoice();
    undoFacts();
    undoFacts = null;
    changed?.();
    return isWhole;
  };
  const record = task(async (ask) => {
    const { value } = choice;
    if (!isEmptyValue(value) && String(value) !== "0") {
      // when the record is asked for again, people may have filled in themselves what it did not bring
      const keepTyped = remember(facts.filter((fact) => fact.value !== asFormField(fact).emptyValue));
      const filled = fill(await ask(load(value as NonNullable<V>), errorKey, back), ask);
      keepTyped();
      if ((await filled) === false) throw new LoadFailed(!back());
    }
    undoChoice = remember([choice as Field]);
    undoFacts = null;
    isWhole = true;
  });
  const follow = () => {
    undoFacts ??= remember(facts);
    empty(facts);
    return record();
  };
  on([choice as Field], () => {
    changed?.();
    return follow();
  });
  return {
    load() {
      isWhole = false;
      return follow();
    },
    ensureLoaded: record.ensureLoaded,
  };
}
