/** Converts between the fields of a group or row and the values that scripts work with. */
import { type Field, type Form, formulaValueOf, isEmptyValue, type Rows, readLeadingNumber, resultText } from "#forms";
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
  const number = control === "number" && Number.isNaN(exactNumber) ? readLeadingNumber(text) : exactNumber;
  if (text === "" || number === null || !Number.isFinite(number)) return null;
  if (control !== "number" || decimals === undefined) return number;
  // 2.5 is stored as 2, but 2.9999999999999996 as 3
  return decimals === 0 ? Math.trunc(roundDecimals(number)) : roundDecimals(number, decimals);
}

/**
 * Returns the value and the text that a field gets from a formula's result. `shownResult` is what "New Render" has made of
 * `result`. Numbers have at most two decimals. A number field gets the number with which the text begins, or else that of
 * `result`. In a list, a result without a number counts as 0.
 */
export function toValueAndText(
  field: Field,
  shownResult: unknown,
  result: unknown,
  isList: boolean,
): [value: unknown, text?: string] {
  const text = resultText(shownResult);
  if (field.control !== "number" || text === "") return [toFieldValue(field, text)];
  const value = toFieldValue(field, text) ?? toFieldValue(field, resultText(result)) ?? (isList ? 0 : null);
  const hasOwnText = typeof shownResult === "string" || shownResult instanceof Date || field.decimals === 0;
  return hasOwnText && value !== null ? [value, text] : [value];
}
