/** What a company pays for, as the scheme's option lists it: categories, each with its sub-categories. */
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
import { listed } from "./offered.ts";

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

/** Lines offer what belongs to the category that is chosen now. */
export function followCategory<L extends Categorised>(
  { options }: Pick<Form, "options">,
  option: string,
  chosen: Field<string>,
  lines: Rows<L>,
): void {
  const categories = options.ObtainSubkeyIfExist(option);
  lines.each((line) => {
    (line["Sub-Category"] as Field<string>).choices = () => listed(categories, chosen.value);
  });
}
