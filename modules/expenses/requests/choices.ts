/** Choices that a company defines: currencies, and lists in a scheme's options. They may have been removed since. */
import { models } from "#client";
import {
  type Choice,
  choice,
  type Field,
  type FieldType,
  type Label,
  mustBeOffered,
  type Options,
  rowChoices,
} from "#forms";
import { CConfig } from "#records";

const currencies = () => models().mdlFinMgr?.GetCurrencyMgr();

const currencyChoices = (): Choice<number>[] => rowChoices(currencies()?.GetComboInfo() ?? []);

/** Offers active currencies. A stored deprecated one is shown by its name, but can't be submitted. */
export const currency = (label: Label, o: Options<number | null> = {}): FieldType<Field<number | null>> =>
  mustBeOffered(
    choice("id", label, { choices: currencyChoices, show: (id) => currencies()?.GetNameById(id) ?? String(id), ...o }),
  );

const singleTypes: readonly number[] = [CConfig.TYPE_STRING, CConfig.TYPE_STRING_EXP, CConfig.TYPE_DOUBLE];

function textsOf(options: CConfig, name: string): string[] {
  if (!options.IsValueExist("", name)) return [];
  const type = options.GetValueType("", name);
  if (type === CConfig.TYPE_STRING_SET) return options.ReadVStr("", name);
  return singleTypes.includes(type) ? [String(options.ReadRawValue("", name))] : [];
}

/** Returns the choices that a scheme's option lists. A single choice may be stored as a text or a number. */
export const optionChoices = (options: CConfig, name: string): Choice<string>[] =>
  textsOf(options, name)
    .filter(Boolean)
    .map((text) => ({ value: text, text }));

export const optionField = (label: Label, option: string): FieldType<Field<string>> =>
  mustBeOffered(choice("text", label, { required: true, choices: ({ options }) => optionChoices(options, option) }));
