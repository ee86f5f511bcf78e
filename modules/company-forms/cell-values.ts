/** Converts between the fields of a group or row and the values that scripts work with. */
import { type Field, type Form, isEmptyValue, type Rows, resultText } from "#forms";
import { roundDecimals } from "#records";
import { type SectionDefinition, sectionKeyOf } from "./definitions.ts";
import { fieldKeyOf } from "./editors.ts";

export type CellsByName = Record<string, Field>;

export const cellsByNameOf = ({ fields }: SectionDefinition, row: Rows["rows"][number]): CellsByName =>
  Object.fromEntries(fields.map(({ name }) => [name, row[fieldKeyOf(name)] as Field]));

/** Returns the complete rows of a list. A group of fields counts as one row. */
export function rowsOf({ fields }: Form, section: SectionDefinition): CellsByName[] {
  const sectionFields = fields[sectionKeyOf(section)]!;
  const rows = section.isList
    ? ((sectionFields.Lines as Rows | undefined)?.counted ?? [])
    : [sectionFields as Rows["rows"][number]];
  return rows.map((row) => cellsByNameOf(section, row));
}

export const valuesOf = (cells: CellsByName): Record<string, unknown> =>
  Object.fromEntries(Object.entries(cells).map(([name, { value }]) => [name, value]));

/** Converts a script's value to the type that the field stores. */
export function toFieldValue({ control, decimals }: Field, scriptValue: unknown): unknown {
  if (!["number", "user", "site", "place"].includes(control))
    return isEmptyValue(scriptValue) ? "" : String(scriptValue);
  const number = isEmptyValue(scriptValue) ? Number.NaN : Number(scriptValue);
  if (!Number.isFinite(number)) return null;
  if (control !== "number" || decimals === undefined) return number;
  return decimals === 0 ? Math.round(number) : roundDecimals(number, decimals);
}

/** Rounds a formula's result to the field's decimals, or to at most two if the field has none. */
export const toRoundedValue = (field: Field, result: unknown): unknown =>
  toFieldValue(field, field.decimals === undefined ? resultText(result) : result);
