/** What a company pays for, as the scheme's option lists it: categories, each with its sub-categories. */
import { type Choice, choice, type Field, type Form, type Kind, type Kinds, type Label, type Rows } from "#forms";
import { CConfig } from "#records";
import { offeredOnly } from "./offered.ts";

const asChoice = (text: string): Choice<string> => ({ value: text, text });

function subCategories(listed: CConfig, category: string): Choice<string>[] {
  if (!listed.IsValueExist("", category)) return [];
  const type = listed.GetValueType("", category);
  if (type === CConfig.TYPE_STRING_SET) return listed.ReadVStr("", category).filter(Boolean).map(asChoice);
  const isOne = [CConfig.TYPE_STRING, CConfig.TYPE_STRING_EXP, CConfig.TYPE_DOUBLE].includes(type);
  return isOne ? [asChoice(String(listed.ReadRawValue("", category)))] : [];
}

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
  const listed = options.ObtainSubkeyIfExist(option);
  lines.each((line) => {
    (line["Sub-Category"] as Field<string>).choices = () => subCategories(listed, chosen.value);
  });
}
