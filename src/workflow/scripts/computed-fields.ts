/** Computes fields whose formulas may use each other's results. */
import { toLocalTimeText } from "./result-json.ts";
import type { ScriptRunner } from "./scripts.ts";

export interface ComputedField {
  name: string;
  expression: string;
}

export interface Computation<F extends ComputedField> {
  fields: readonly F[];
  inputs: Record<string, unknown>;
  /** The name of the input that has the current values of the fields, such as "iAdValues". */
  values: string;
  /** Shows a result, and returns the value that other formulas use. */
  show(field: F, result: unknown): unknown;
}

/** For all formulas together: each has its own timeout, but many passes could still block the page for minutes. */
const timeoutMs = 2000;

/**
 * One pass computes every field in order, each followed by the fields whose formulas use it. Passes repeat while results
 * change, at most once for each field, because formulas may depend on each other in a circle.
 * Throws if a formula fails, with the field's name; earlier results stay.
 */
export function computeFields<F extends ComputedField>(scripts: ScriptRunner, computation: Computation<F>): void {
  const { fields, inputs, values: name, show } = computation;
  const computedValues = { ...(inputs[name] as Record<string, unknown>) };
  const deadline = Date.now() + timeoutMs;
  const isPastDeadline = () => Date.now() > deadline;
  const updateFieldValue = (field: F): boolean => {
    try {
      const result = scripts.evaluate(field.expression, { ...inputs, [name]: computedValues });
      const [before, shownResult] = [computedValues[field.name], show(field, result)];
      // a computed date is a text for other formulas, as a chosen day is, so that they can compare both
      const now = shownResult instanceof Date ? toLocalTimeText(shownResult) : shownResult;
      computedValues[field.name] = now;
      return JSON.stringify(now) !== JSON.stringify(before);
    } catch (error) {
      throw new Error(`${field.name}: ${error}`, { cause: error });
    }
  };
  for (let passNumber = 0; passNumber < fields.length; passNumber += 1) {
    let hasChanged = false;
    for (const field of fields) {
      // compute each field at least once, even if the others are slow
      const dependentFields = isPastDeadline()
        ? []
        : fields.filter((other) => other !== field && other.expression.includes(field.name));
      for (const fieldToUpdate of [field, ...dependentFields]) if (updateFieldValue(fieldToUpdate)) hasChanged = true;
    }
    if (!hasChanged) return;
    if (isPastDeadline()) throw new Error("The formulas take too long");
  }
}
