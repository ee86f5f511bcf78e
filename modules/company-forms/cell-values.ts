/** Converts between the fields of a group or row and the values that scripts work with. */
import { type Field, type Form, findNumber, formulaValueOf, isEmptyValue, type Rows, resultText } from "#forms";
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

/** The values for scripts that may change them. An empty number is null, so that it differs from 0. */
export const valuesOf = (cells: CellsByName): Record<string, unknown> =>
  Object.fromEntries(Object.entries(cells).map(([name, { value }]) => [name, value]));

/** The variable `iCfValues` of formulas. In rows, numbers are texts, too, unless a script defines the editor. */
export const formulaValuesOf = ({ fields, isList }: SectionDefinition, cells: CellsByName): Record<string, unknown> =>
  Object.fromEntries(
    fields.map(({ name, scripts }) => {
      const isText = isList && !scripts.IsValueExist("", "New Editor");
      return [name, formulaValueOf(cells[name]!, isText ? false : undefined)];
    }),
  );

/** Converts a script's value to the type that the field stores. */
export function toFieldValue({ control, decimals }: Field, scriptValue: unknown): unknown {
  const text = isEmptyValue(scriptValue) ? "" : String(scriptValue);
  // a result of the type Date may have a time
  if (control === "day") return text.replace(/^(\d{4}-\d\d-\d\d) .*/, "$1");
  if (!["number", "user", "site", "place"].includes(control)) return text;
  const exactNumber = Number(scriptValue);
  const number = control === "number" && Number.isNaN(exactNumber) ? findNumber(text) : exactNumber;
  if (text === "" || number === null || !Number.isFinite(number)) return null;
  if (control !== "number" || decimals === undefined) return number;
  return decimals === 0 ? Math.round(number) : roundDecimals(number, decimals);
}

/**
 * Returns the value and the text that a field shows for a formula's result. Values are rounded to the field's decimals, or to
 * at most two if the field has none. In a number field, "6.00 EUR" has the value 6. If there is no number in the text, the
 * value is that of `result`.
 */
export function toValueAndText(field: Field, shownResult: unknown, result: unknown): [value: unknown, text?: string] {
  const toRoundedValue = (one: unknown) => toFieldValue(field, field.decimals === undefined ? resultText(one) : one);
  if (field.control !== "number" || typeof shownResult !== "string") return [toRoundedValue(shownResult)];
  const value = toRoundedValue(shownResult) ?? toRoundedValue(result);
  return value === null ? [null] : [value, shownResult];
}
