/** Computes fields from formulas that may use each other's results. */
import type { Scripts } from "./scripts.ts";

export interface ComputedField {
  name: string;
  expression: string;
}

export interface Computation<F extends ComputedField> {
  fields: readonly F[];
  inputs: Record<string, unknown>;
  /** The input in which formulas find the current values: "iAdValues". */
  values: string;
  /** Shows a result, and gives the value that the other formulas then find. */
  show(field: F, result: unknown): unknown;
}

/** Each formula ends in time; many slow ones, computed over and over, would still keep the page busy for minutes. */
const patience = 2000;

/**
 * One pass computes every field in order, and at once those whose formula names it. Passes go on while results change;
 * formulas that depend on each other in a circle end after as many passes as there are fields.
 * A formula that fails ends the computation and throws, with the field's name; what was shown before stays.
 */
export function computeFields<F extends ComputedField>(scripts: Scripts, computation: Computation<F>): void {
  const { fields, inputs, values: name, show } = computation;
  const values = { ...(inputs[name] as Record<string, unknown>) };
  const end = Date.now() + patience;
  const isLate = () => Date.now() > end;
  const compute = (field: F): boolean => {
    try {
      const result = scripts.evaluate(field.expression, { ...inputs, [name]: values });
      const [before, now] = [values[field.name], show(field, result)];
      values[field.name] = now;
      return JSON.stringify(now) !== JSON.stringify(before);
    } catch (error) {
      throw new Error(`${field.name}: ${error}`, { cause: error });
    }
  };
  for (let pass = 0; pass <= fields.length; pass += 1) {
    let hasChanged = false;
    for (const field of fields) {
      // each has its turn, however slow the others are
      const named = isLate() ? [] : fields.filter((other) => other !== field && other.expression.includes(field.name));
      for (const one of [field, ...named]) if (compute(one)) hasChanged = true;
    }
    if (!hasChanged) return;
    if (isLate()) throw new Error("The formulas take too long");
  }
}
