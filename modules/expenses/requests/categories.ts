/** What a company pays for, as the scheme lists it: categories, each with its sub-categories. */
import type { Choice } from "#forms";
import { CConfig } from "#records";

/** A name may end in "[T]", "[O]" or "[P]": expenses of travel, overtime and purchases. Nobody needs to read that. */
export const categoryText = (name: string): string => name.replace(/\[[TOP]\][\s\S]*/, "").trim();

const asChoice = (text: string): Choice<string> => ({ value: text, text });

export const categories = (listed: CConfig): Choice<string>[] =>
  listed.GetAllValues(false).map(({ stValue }) => ({ value: stValue, text: categoryText(stValue) }));

export function subCategories(listed: CConfig, category: string): Choice<string>[] {
  if (!listed.IsValueExist("", category)) return [];
  const type = listed.GetValueType("", category);
  if (type === CConfig.TYPE_STRING_SET) return listed.ReadVStr("", category).filter(Boolean).map(asChoice);
  const isOne = type === CConfig.TYPE_STRING || type === CConfig.TYPE_DOUBLE;
  return isOne ? [asChoice(String(listed.ReadRawValue("", category)))] : [];
}
