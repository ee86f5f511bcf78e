/** Converts between the fields of a group or row and the values that scripts work with. */
import { type Field, type Form, isEmptyValue, type Rows, resultText } from "#forms";
import { ToFixed } from "#records";
import { sectionOf, type VariableSet } from "./definitions.ts";
import { valueKey } from "./editors.ts";

export type Cells = Record<string, Field>;

export const cellsOf = ({ variables }: VariableSet, fields: Rows["rows"][number]): Cells =>
  Object.fromEntries(variables.map(({ name }) => [name, fields[valueKey(name)] as Field]));

/** Returns the complete rows of a list. A group of fields counts as one row. */
export function rowsOf({ fields }: Form, set: VariableSet): Cells[] {
  const own = fields[sectionOf(set)]!;
  const rows = set.isList ? ((own.Lines as Rows | undefined)?.counted ?? []) : [own as Rows["rows"][number]];
  return rows.map((row) => cellsOf(set, row));
}

export const valuesOf = (cells: Cells): Record<string, unknown> =>
  Object.fromEntries(Object.entries(cells).map(([name, { value }]) => [name, value]));

/** Converts a script's value to the type that the field stores. */
export function toFieldValue({ control, decimals }: Field, given: unknown): unknown {
  if (!["number", "user", "site", "place"].includes(control)) return isEmptyValue(given) ? "" : String(given);
  const amount = isEmptyValue(given) ? Number.NaN : Number(given);
  if (!Number.isFinite(amount)) return null;
  if (control !== "number" || decimals === undefined) return amount;
  return decimals === 0 ? Math.round(amount) : ToFixed(amount, decimals);
}

/** Rounds a formula's result to the field's decimals, or to at most two if the field has none. */
export const toResultValue = (field: Field, result: unknown): unknown =>
  toFieldValue(field, field.decimals === undefined ? resultText(result) : result);
