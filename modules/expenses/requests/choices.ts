/** Choices that a company defines: currencies, and lists in a scheme's options. They may have been removed since. */
import { models } from "#client";
import {
  type Choice,
  choice,
  type Field,
  type FieldOptions,
  type FieldType,
  type Label,
  makeChoicesFromRows,
  valueMustBeAmongChoices,
} from "#forms";
import { CConfig, texts } from "#records";

const getCurrencyMgr = () => models().mdlFinMgr?.GetCurrencyMgr();

const listCurrencyChoices = (): Choice<number>[] => makeChoicesFromRows(getCurrencyMgr()?.listCurrencyChoices() ?? []);

/** Offers active currencies. A stored deprecated one is shown by its name, but can't be submitted. */
export const currencyField = (
  label: Label,
  fieldOptions: FieldOptions<number | null> = {},
): FieldType<Field<number | null>> =>
  valueMustBeAmongChoices(
    choice("id", label, {
      choices: listCurrencyChoices,
      show: (id) => getCurrencyMgr()?.GetNameById(id) ?? String(id),
      ...fieldOptions,
    }),
  );

const makeTextChoices = (choiceTexts: readonly string[]): Choice<string>[] =>
  choiceTexts.filter(Boolean).map((text) => ({ value: text, text }));

const subcategoryTypes: readonly number[] = [
  CConfig.TYPE_STRING_SET,
  CConfig.TYPE_STRING,
  CConfig.TYPE_STRING_EXP,
  CConfig.TYPE_DOUBLE,
];

/** Returns the choices that a category's value lists. Only lists, texts and decimal numbers are sub-categories. */
export function listSubcategoryChoices(categoryTree: CConfig, category: string): Choice<string>[] {
  const hasSubcategories =
    categoryTree.IsValueExist("", category) && subcategoryTypes.includes(categoryTree.GetValueType("", category));
  return hasSubcategories ? makeTextChoices(texts.readAt(categoryTree, "", category)) : [];
}

export const schemeOptionChoiceField = (label: Label, option: string): FieldType<Field<string>> =>
  valueMustBeAmongChoices(
    choice("text", label, {
      required: true,
      choices: ({ options }) => makeTextChoices(texts.readAt(options, "", option)),
    }),
  );
