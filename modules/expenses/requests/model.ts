/** What other code reads of an expense request: its head, and its lines and totals as lists. */
import type { Field } from "#forms";
import { type CConfig, type Column, type Columns, double, GetUTCSecond, key, rows } from "#records";
import type { Head } from "./applicant.ts";

/** By record and property: `iDetails` has its lines in `gitems`. */
type Lists = Record<string, Record<string, Column<unknown[]>>>;

/**
 * Lines are read from the section itself, each with its key as ID, such as "000".
 */
export const lineList = (columns: Record<string, Column<never> | Column<unknown>>) => ({
  gitems: rows("", { ID: key(), ...columns } as Columns),
});
/**
 * Totals are read from the section's Currency subkey, where each key is the currency.
 */
export const totalList = (columns: Record<string, Column<never> | Column<unknown>> = {}) => ({
  giCurrency: rows("Currency", { CurrencyId: key(), Subtotal: double("Subtotal"), ...columns } as Columns),
});

/** A day as it travels. */
export const timeOf = ({ present, value }: Field<string>): string => (present ? String(GetUTCSecond(value)) : "");

/**
 * The part of a form model that readable relies on: trees by section name, and a property reader
 * that it can override.
 */
interface Model {
  readonly fields: Record<string, object>;
  readonly trees: Record<string, CConfig>;
  _ReadProperty<T>(record: string, property: string, otherwise?: T): T | undefined;
}

/**
 * Takes head as a function, so each getter looks the section up when it is called and not while
 * the model is being constructed.
 */
function getters(model: Model, head: () => Head) {
  // Some heads have a Telephone field and others "!Telephone". One of the two must exist, or the
  // getter fails.
  const telephone = (): Field<string> => (head().Telephone ?? head()["!Telephone"])!;
  return {
    GetEmployee: () => head().Employee.value ?? 0,
    GetEmployeeTxt: () => head().Employee.text,
    GetBranchTxt: () => head()["!Branch"].value,
    GetDepartmentTxt: () => head()["!Department"].value,
    GetManageTxt: () => head()["!Manager"].value,
    GetSiteTxt: () => head()["!Site"].value,
    GetCostCenter: () => head()["Cost Center"].value ?? 0,
    GetCostCenterTxt: () => head()["Cost Center"].text,
    GetTelephone: () => telephone().value,
    // Goes through _ReadProperty, so the lists given to readable are found first. Without the
    // record's section the result is an empty string, not an empty list.
    GetDetailsItems: () => model._ReadProperty<unknown>("iDetails", "gitems", ""),
    GetSubtotalCurrency: () => model._ReadProperty<unknown>("iSubtotal", "giCurrency", ""),
  };
}

/** `class CWftLoan extends readable(formModel(sections), "Loan Info", { iDetails: lineList({ … }) })` */
export function readable<M extends Model>(
  model: new (form?: CConfig) => M,
  head: keyof M["fields"],
  lists: Lists,
): new (
  form?: CConfig,
) => M & ReturnType<typeof getters> {
  const Base = model as unknown as new (form?: CConfig) => Model;
  class Readable extends Base {
    constructor(form?: CConfig) {
      super(form);
      // The getters become properties of the instance itself, so they take precedence over methods
      // of the same name in a class.
      Object.assign(
        this,
        getters(this, () => (this.fields as M["fields"])[head] as never),
      );
    }

    override _ReadProperty<T>(record: string, property: string, otherwise?: T): T | undefined {
      const list = lists[record]?.[property];
      // A property that isn't in lists is left to the base model.
      if (!list) return super._ReadProperty(record, property, otherwise);
      // Record names are section names without spaces and with an "i" in front: "Loan Info" is
      // found as iLoanInfo.
      const section = Object.keys(this.trees).find((name) => `i${name.replaceAll(" ", "")}` === record);
      return section === undefined ? otherwise : (list.read(this.trees[section]!, "") as T);
    }
  }
  return Readable as never;
}
