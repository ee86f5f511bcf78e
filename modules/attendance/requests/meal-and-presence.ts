/** Two fields that several types share: the meal allowance, and the type of presence, such as "at home". */
import {
  type Choice,
  choice,
  type Field,
  type FieldOptions,
  type FieldType,
  type Label,
  makeChoicesFromTexts,
} from "#forms";
import { type CConfig, texts } from "#records";

export const makeMealAllowanceField = (
  label: Label = "hr_am.wf.MA Type:",
  fieldOptions: FieldOptions<number | null> = { optionalColumn: true, start: () => 0 },
): FieldType<Field<number | null>> =>
  choice("dword", label, {
    required: true,
    choices: () => makeChoicesFromTexts("hr_am.wf.matype_list", 2),
    ...fieldOptions,
  });

/** Types that end with "[P]" count as present. The mark is saved, but not shown. */
const formatPresenceType = (type: string): string =>
  (type.includes("[P]") ? type.slice(0, type.lastIndexOf("[P]")) : type).trim();

const listPresenceTypeChoices = (options: CConfig): Choice<string>[] =>
  texts
    .readAt(options, "", "Present Type")
    .filter(Boolean)
    .map((type) => ({ value: type, text: formatPresenceType(type) }));

/** Creates a field whose choices are texts, such as "At home". */
export const makePresenceTypeField = (
  label: Label = "hr_am.wf.Present Type:",
  fieldOptions: FieldOptions<string> = { optionalColumn: true },
): FieldType<Field<string>> =>
  choice("text", label, {
    required: true,
    choices: ({ options }) => listPresenceTypeChoices(options),
    show: formatPresenceType,
    ...fieldOptions,
  });
