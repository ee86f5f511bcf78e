/** Choices that may have gone out of use since a request was stored: they show and stay, until it is submitted. */
import { models } from "#client";
import { type Choice, choice, type Field, type Kind, type Label, type Options, rowChoices } from "#forms";
import { CConfig } from "#records";

const isOffered = ({ value, choices }: Field): boolean =>
  value === null || value === "" || choices.some((one) => one.value === value);

export const offeredOnly = <V>(kind: Kind<Field<V>>): Kind<Field<V>> => ({
  ...kind,
  create(place) {
    const field = kind.create(place);
    field.valid = () => isOffered(field);
    return field;
  },
});

const currencies = () => models().mdlFinMgr?.GetCurrencyMgr();

const currencyChoices = (): Choice<number>[] => rowChoices(currencies()?.GetComboInfo() ?? []);

/** One that is still in use; a stored one has its name in any case. */
export const currency = (label: Label, o: Options<number | null> = {}): Kind<Field<number | null>> =>
  offeredOnly(
    choice("id", label, { choices: currencyChoices, show: (id) => currencies()?.GetNameById(id) ?? String(id), ...o }),
  );

const single: readonly number[] = [CConfig.TYPE_STRING, CConfig.TYPE_STRING_EXP, CConfig.TYPE_DOUBLE];

function textsOf(options: CConfig, name: string): string[] {
  if (!options.IsValueExist("", name)) return [];
  const type = options.GetValueType("", name);
  if (type === CConfig.TYPE_STRING_SET) return options.ReadVStr("", name);
  return single.includes(type) ? [String(options.ReadRawValue("", name))] : [];
}

/** What an option of the scheme lists; one alone may stand there as a text or a number. */
export const listed = (options: CConfig, name: string): Choice<string>[] =>
  textsOf(options, name)
    .filter(Boolean)
    .map((text) => ({ value: text, text }));

export const oneListed = (label: Label, option: string): Kind<Field<string>> =>
  offeredOnly(choice("text", label, { required: true, choices: ({ options }) => listed(options, option) }));
