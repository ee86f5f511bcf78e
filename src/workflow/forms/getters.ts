/**
 * Getters for third-party code, named after the declaration of a request type: `GetPayDepartment` and
 * `GetLoanInfoPayDepartment` return the saved value of "Pay Department" in "Loan Info"; with "Txt" at the end they return
 * the shown text. `GetDetailsItems` returns the rows of "Details".
 */
import type { Field, Rows, Sections } from "./field.ts";
import { asFormField } from "./form-field.ts";

/** "Leave Info" becomes "LeaveInfo". */
export const toIdentifier = (name: string): string =>
  name
    .split("\\")
    .at(-1)!
    .replace(/[ ._!-]/g, "");

export const isRows = (field: Field | Rows): field is Rows => field.control === "rows";

/**
 * Returns the part of a getter's name that stands for the field: "PayDepartment" in `GetPayDepartment`. For a list of rows it
 * comes from `exposedAs`: "gitems" becomes "Items".
 */
export const nameForThirdPartyCode = (key: string, field: Field | Rows): string =>
  isRows(field)
    ? field.namesForThirdParty.list.replace(/^gi?(?=[A-Z])|^g/, "")
    : (asFormField(field).options.member ?? toIdentifier(key));
const capitalize = (name: string): string => name.slice(0, 1).toUpperCase() + name.slice(1);

/** "value" is the value as it is saved, "text" the shown text. If a value has several parts, each also has a name. */
export type ValuePart = "value" | "text" | (string & {});
type GetterFunctions = Record<string, () => unknown>;

export function makeGetters(
  section: string,
  fields: Record<string, Field | Rows>,
  read: (key: string, part: ValuePart) => unknown,
): GetterFunctions {
  const getters: GetterFunctions = {};
  for (const [key, field] of Object.entries(fields)) {
    const capitalizedName = capitalize(nameForThirdPartyCode(key, field));
    const valuePartNames = isRows(field) ? [] : asFormField(field).partNames;
    for (const getterName of [`Get${capitalizedName}`, `Get${toIdentifier(section)}${capitalizedName}`]) {
      getters[getterName] ??= () => read(key, "value");
      getters[`${getterName}Txt`] ??= () => read(key, "text");
      for (const partName of valuePartNames) getters[`${getterName}${partName}`] ??= () => read(key, partName);
    }
  }
  return getters;
}

export type ToIdentifier<N extends string> = N extends `${infer C}${infer Rest}`
  ? `${C extends " " | "." | "_" | "!" | "-" ? "" : C}${ToIdentifier<Rest>}`
  : N;
type GetterNamesIn<
  S extends Sections,
  N extends keyof S & string,
> = `Get${"" | ToIdentifier<N>}${Capitalize<ToIdentifier<keyof S[N]["fields"] & string>>}${"" | "Txt"}`;
type GetterNames<S extends Sections> = { [N in keyof S & string]: GetterNamesIn<S, N> }[keyof S & string];
export type GettersOfSections<S extends Sections> = { readonly [N in GetterNames<S>]: () => unknown };
