/** Fills fields from a record that the user picks in another field. */
import type { Result } from "../../model/service.ts";
import type { AwaitResponse, Field, Form } from "./field.ts";
import { asFormField } from "./form-field.ts";
import { LoadFailed } from "./running-rules.ts";
import { isEmptyValue } from "./stored-value.ts";

export interface AutofillOptions<V, T> {
  load(value: NonNullable<V>): Promise<Result<T>>;
  errorKey: string;
  /** The fields that the record fills. A new choice clears them at once, so that they never show another record's data. */
  filledFields: readonly Field[];
  /**
   * Fills the fields. It may load further data with `ask`. If it returns exactly false, before it has filled anything, the
   * record can't be used: that counts as a failure to load it.
   */
  fill(record: T, ask: AwaitResponse): unknown;
  /** If the record can't be loaded, restores the previous choice and its data. By default the fields stay empty. */
  revertOnFailure?: boolean;
  /** Called at each change of the choice, also when the previous one is restored. */
  onChange?(): void;
}

export function clearFields(fields: readonly Field[]): void {
  for (const field of fields) field.value = asFormField(field).emptyValue;
}

function makeRestoreFunction(fields: readonly Field[]): () => void {
  const valuesToRestore = fields.map((field) => ({ field, value: field.value, text: field.text }));
  return () => {
    for (const { field, value, text } of valuesToRestore) {
      field.value = value;
      if (field.text !== text) field.text = text;
    }
  };
}

export interface Autofill {
  /** Loads the record of an initial choice as if the user had just picked it. */
  load(): Promise<void>;
  /** Waits for the record, and retries if it could not be loaded. Doesn't clear the fields. */
  ensureLoaded(): Promise<void>;
}

/** Loads the chosen record at each change of `choice`, and fills the other fields from it. */
export function autofill<V, T>(
  { on, task }: Pick<Form, "on" | "task">,
  choice: Field<V>,
  { load, errorKey, filledFields, fill, revertOnFailure, onChange }: AutofillOptions<V, T>,
): Autofill {
  let restoreLastLoadedChoice = makeRestoreFunction([choice as Field]);
  // restores the fields as they were just before the choice changed, with the user's own edits
  let restoreFields: (() => void) | null = null;
  /** False from `load()` until the first record has loaded: there is no previous data that could be restored. */
  let hasPreviousData = true;
  /** Restores the previous choice and its data after a failure. Returns true if the form has all data again. */
  const revertChoice = (): boolean => {
    if (!revertOnFailure || !restoreFields) return false;
    restoreLastLoadedChoice();
    restoreFields();
    restoreFields = null;
    onChange?.();
    return hasPreviousData;
  };
  const loadRecord = task(async (ask) => {
    const { value } = choice;
    if (!isEmptyValue(value) && String(value) !== "0") {
      // after a failure the user may have filled in the fields by hand: a retry must not overwrite them
      const restoreTypedValues = makeRestoreFunction(
        filledFields.filter((field) => field.value !== asFormField(field).emptyValue),
      );
      const fillResult = fill(await ask(load(value as NonNullable<V>), errorKey, revertChoice), ask);
      restoreTypedValues();
      if ((await fillResult) === false) throw new LoadFailed(!revertChoice());
    }
    restoreLastLoadedChoice = makeRestoreFunction([choice as Field]);
    restoreFields = null;
    hasPreviousData = true;
  });
  const reloadRecord = () => {
    restoreFields ??= makeRestoreFunction(filledFields);
    clearFields(filledFields);
    return loadRecord();
  };
  on([choice as Field], () => {
    onChange?.();
    return reloadRecord();
  });
  return {
    load() {
      hasPreviousData = false;
      return reloadRecord();
    },
    ensureLoaded: loadRecord.ensureLoaded,
  };
}
