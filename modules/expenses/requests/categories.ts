/** Categories and sub-categories of expenses. They are defined in an option of the scheme. */
import {
  choice,
  type Field,
  type FieldType,
  type FieldTypes,
  type Form,
  type Label,
  mustBeOffered,
  type Rows,
} from "#forms";
import { optionChoices } from "./choices.ts";

export const category = (label: Label, option: string, show = (name: string) => name): FieldType<Field<string>> =>
  mustBeOffered(
    choice("text", label, {
      required: true,
      choices({ options }) {
        const names = options.ObtainSubkeyIfExist(option).GetAllValues(false);
        return names.map(({ stValue }) => ({ value: stValue, text: show(stValue) }));
      },
      show,
    }),
  );

export const subCategory = (label: Label): FieldType<Field<string>> =>
  mustBeOffered(choice("text", label, { required: true }));

interface Categorised extends FieldTypes {
  "Sub-Category": FieldType<Field<string>>;
}

/** Offers the sub-categories of the selected category in each row. */
export function bindCategory<L extends Categorised>(
  { options }: Pick<Form, "options">,
  option: string,
  chosen: Field<string>,
  rows: Rows<L>,
): void {
  const categories = options.ObtainSubkeyIfExist(option);
  rows.each((row) => {
    (row["Sub-Category"] as Field<string>).choices = () => optionChoices(categories, chosen.value);
  });
}
