/** What a company pays for, as the scheme's option lists it: categories, each with its sub-categories. */
import { choice, type Field, type Form, type Kind, type Kinds, type Label, offeredOnly, type Rows } from "#forms";
import { listed } from "./offered.ts";

export const category = (label: Label, option: string, show = (name: string) => name): Kind<Field<string>> =>
  offeredOnly(
    choice("text", label, {
      required: true,
      choices({ options }) {
        const names = options.ObtainSubkeyIfExist(option).GetAllValues(false);
        return names.map(({ stValue }) => ({ value: stValue, text: show(stValue) }));
      },
      show,
    }),
  );

export const subCategory = (label: Label): Kind<Field<string>> =>
  offeredOnly(choice("text", label, { required: true }));

interface Categorised extends Kinds {
  "Sub-Category": Kind<Field<string>>;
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
