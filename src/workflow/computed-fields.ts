/** Computes fields from formulas that may use each other's results. */
import { loadFormulas } from "./formula.ts";

export interface ComputedField {
  name: string;
  expression: string;
}

/**
 * One pass computes every field in order, and at once those whose formula names it. Passes go on while results change;
 * formulas that depend on each other in a circle end after as many passes as there are fields.
 */
export async function computeFields(
  fields: readonly ComputedField[],
  inputs: Record<string, unknown> & { iAdValues: Record<string, unknown> },
): Promise<Record<string, unknown>> {
  const evaluate = await loadFormulas();
  const values = { ...inputs.iAdValues };
  const results: Record<string, unknown> = {};
  const compute = ({ name, expression }: ComputedField): boolean => {
    const result = evaluate(expression, { ...inputs, iAdValues: values });
    const isNew = result !== values[name];
    values[name] = result;
    results[name] = result;
    return isNew;
  };
  try {
    for (let pass = 0; pass <= fields.length; pass += 1) {
      let hasChanged = false;
      for (const field of fields) {
        if (compute(field)) hasChanged = true;
        for (const other of fields) {
          if (other !== field && other.expression.includes(field.name) && compute(other)) hasChanged = true;
        }
      }
      if (!hasChanged) break;
    }
  } catch {
    // a formula that fails ends the computation; what was computed before stays
  }
  return results;
}
