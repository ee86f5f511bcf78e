/** Two fields that several types share: the meal allowance, and the type of presence, such as "at home". */
import { type Choice, choice, type Field, type FieldType, type Label, languageChoices, type Options } from "#forms";
import type { CConfig } from "#records";

export const mealAllowance = (
  label: Label = "hr_am.wf.MA Type:",
  o: Options<number | null> = { optionalColumn: true, start: () => 0 },
): FieldType<Field<number | null>> =>
  choice("dword", label, {
    required: true,
    choices: () => languageChoices("hr_am.wf.matype_list", 2),
    ...o,
  });

/** Types that end with "[P]" count as present. The mark is saved, but not shown. */
const presenceText = (type: string): string =>
  (type.includes("[P]") ? type.slice(0, type.lastIndexOf("[P]")) : type).trim();

function presenceTypes(options: CConfig): Choice<string>[] {
  const listed = options.ReadRawValue("", "Present Type");
  const types: string[] = Array.isArray(listed) ? listed : [];
  return types.filter((type) => type !== "").map((type) => ({ value: type, text: presenceText(type) }));
}

export const presenceType = (
  label: Label = "hr_am.wf.Present Type:",
  o: Options<string> = { optionalColumn: true },
): FieldType<Field<string>> =>
  choice("text", label, {
    required: true,
    choices: ({ options }) => presenceTypes(options),
    show: presenceText,
    ...o,
  });
