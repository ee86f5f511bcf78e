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
import { CConfig } from "#records";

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

const textAndDecimalTypes: readonly number[] = [CConfig.TYPE_STRING, CConfig.TYPE_STRING_EXP, CConfig.TYPE_DOUBLE];

function readOptionTexts(options: CConfig, name: string): string[] {
  if (!options.IsValueExist("", name)) return [];
  const type = options.GetValueType("", name);
  if (type === CConfig.TYPE_STRING_SET) return options.ReadVStr("", name);
  return textAndDecimalTypes.includes(type) ? [String(options.ReadRawValue("", name))] : [];
}

/** Returns the choices that a scheme's option lists. A single choice may be stored as a text or a number. */
export const readOptionChoices = (options: CConfig, name: string): Choice<string>[] =>
  readOptionTexts(options, name)
    .filter(Boolean)
    .map((text) => ({ value: text, text }));

export const schemeOptionChoiceField = (label: Label, option: string): FieldType<Field<string>> =>
  valueMustBeAmongChoices(
    choice("text", label, { required: true, choices: ({ options }) => readOptionChoices(options, option) }),
  );
