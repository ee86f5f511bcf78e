/** The fields of one set or line, and their values as scripts know them: by the names of the variables. */
import { type Field, type Form, isEmptyValue, type Rows, resultText } from "#forms";
import { ToFixed } from "#records";
import { sectionOf, type VariableSet } from "./definitions.ts";
import { valueKey } from "./editors.ts";

export type Cells = Record<string, Field>;

export const cellsOf = ({ variables }: VariableSet, fields: Rows["items"][number]): Cells =>
  Object.fromEntries(variables.map(({ name }) => [name, fields[valueKey(name)] as Field]));

/** Those that count. A set that is no list is like one line. */
export function linesOf({ fields }: Form, set: VariableSet): Cells[] {
  const own = fields[sectionOf(set)]!;
  const lines = set.isLines ? ((own.Lines as Rows | undefined)?.counted ?? []) : [own as Rows["items"][number]];
  return lines.map((line) => cellsOf(set, line));
}

export const valuesOf = (cells: Cells): Record<string, unknown> =>
  Object.fromEntries(Object.entries(cells).map(([name, { value }]) => [name, value]));

/** What a script gives, as the field holds it. */
export function heldBy({ control, decimals }: Field, given: unknown): unknown {
  if (!["number", "user", "site", "place"].includes(control)) return isEmptyValue(given) ? "" : String(given);
  const amount = isEmptyValue(given) ? Number.NaN : Number(given);
  if (!Number.isFinite(amount)) return null;
  if (control !== "number" || decimals === undefined) return amount;
  return decimals === 0 ? Math.round(amount) : ToFixed(amount, decimals);
}

/** A result has as many decimals as its field; where that says nothing, two at most. */
export const resultFor = (field: Field, result: unknown): unknown =>
  heldBy(field, field.decimals === undefined ? resultText(result) : result);
