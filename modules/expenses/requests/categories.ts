/** Categories and sub-categories of expenses. They are defined in an option of the scheme. */
import {
  choice,
  type Field,
  type FieldType,
  type FieldTypes,
  type Form,
  type Label,
  type Rows,
  valueMustBeAmongChoices,
} from "#forms";
import { listSubcategoryChoices } from "./choices.ts";

/**
 * The stored value is the bare name from the scheme; `formatName` changes only what is shown, both
 * in the list and for the selected value.
 */
export const categoryField = (
  label: Label,
  option: string,
  formatName = (name: string) => name,
): FieldType<Field<string>> =>
  valueMustBeAmongChoices(
    choice("text", label, {
      required: true,
      choices({ options }) {
        const names = options.getSubkeyOrEmpty(option).listValueNames(false);
        return names.map(({ stValue }) => ({ value: stValue, text: formatName(stValue) }));
      },
      show: formatName,
    }),
  );

/**
 * Has no choices of its own. `bindSubCategories` has to supply them for each row.
 */
export const subCategoryField = (label: Label): FieldType<Field<string>> =>
  valueMustBeAmongChoices(choice("text", label, { required: true }));

interface RowWithSubCategory extends FieldTypes {
  "Sub-Category": FieldType<Field<string>>;
}

/** Offers the sub-categories of the selected category in each row. */
export function bindSubCategories<L extends RowWithSubCategory>(
  { options }: Pick<Form, "options">,
  option: string,
  selectedCategory: Field<string>,
  rows: Rows<L>,
): void {
  // The tree is looked up once for all rows, under the option that also lists the categories.
  const categoryTree = options.getSubkeyOrEmpty(option);
  rows.each((row) => {
    // A function instead of a fixed list, so the category is read whenever choices are requested,
    // and a later change of category needs no new binding.
    (row["Sub-Category"] as Field<string>).choices = () => listSubcategoryChoices(categoryTree, selectedCategory.value);
  });
}
