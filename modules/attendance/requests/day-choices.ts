/** What people choose beside the times of a day: a meal allowance, and what their presence counts as. */
import { type Choice, choice, type Field, type Kind, type Label, languageChoices } from "#forms";
import type { CConfig } from "#records";

export const mealAllowance = (label: Label = "hr_am.wf.MA Type:"): Kind<Field<number | null>> =>
  choice("dword", label, {
    required: true,
    optionalColumn: true,
    start: () => 0,
    choices: () => languageChoices("hr_am.wf.matype_list", 2),
  });

/** Types that end in "[P]" count as present; the mark is saved, but not shown. */
const presenceText = (type: string): string =>
  (type.includes("[P]") ? type.slice(0, type.lastIndexOf("[P]")) : type).trim();

function presenceTypes(options: CConfig): Choice<string>[] {
  const listed = options.ReadRawValue("", "Present Type");
  const types: string[] = Array.isArray(listed) ? listed : [];
  return types.filter((type) => type !== "").map((type) => ({ value: type, text: presenceText(type) }));
}

export const presenceType = (label: Label = "hr_am.wf.Present Type:"): Kind<Field<string>> =>
  choice("text", label, {
    required: true,
    optionalColumn: true,
    choices: ({ options }) => presenceTypes(options),
    show: presenceText,
  });
