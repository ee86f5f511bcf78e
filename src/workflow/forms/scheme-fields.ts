/** Fields that companies define in their schemes as values of a tree. The type of the value determines the type of the field. */
import { CConfig } from "../../core/config.ts";
import { ToFixedStr } from "../../core/numbers.ts";
import { otherValuesAllowedMarker } from "../model/records.ts";
import { toLocalTimeText } from "../scripts/result-json.ts";
import type { ScriptInputs } from "../scripts/scripts.ts";
import type { Field, FieldOptions, FieldType, FormContext, Label } from "./field.ts";
import { choice, comboBox, makeYesNoChoices, number, readOnlyText, wrappedText } from "./field-types.ts";
import { formatNumber, readLeadingNumber } from "./typed-number.ts";

export interface SchemeField {
  name: string;
  /** The value's type in the tree. */
  type: number;
  /** The initial value, or "". */
  start: string;
  /** The choices of a list. */
  choices: readonly string[];
  /** The user may also enter values that aren't in the list. */
  allowsOtherValues: boolean;
  /** The formula that computes the value, or "" if the user enters it. */
  expression: string;
}

/** Returns the fields in the order of the tree. */
export const schemeFields = (tree: CConfig): SchemeField[] =>
  tree.listValueNames(false).map(({ stValue: name }) => {
    const [type, value] = [tree.GetValueType("", name), tree.ReadRawValue("", name)];
    const choiceTexts: string[] = Array.isArray(value) ? value : [];
    const isFormula = type === CConfig.TYPE_STRING_EXP;
    return {
      name,
      type,
      start: Array.isArray(value) || isFormula ? "" : String(value),
      choices: choiceTexts.filter((one) => one !== "" && one !== otherValuesAllowedMarker),
      allowsOtherValues: choiceTexts.includes(otherValuesAllowedMarker),
      expression: isFormula ? String(value) : "",
    };
  });

/** A choice between yes and no. Its value is "true", "false" or "", because companies' formulas compare it with these texts. */
export const yesNoField = (label: Label, options: FieldOptions<string> = {}): FieldType<Field<string>> =>
  choice("boolText", label, {
    choices: () => makeYesNoChoices().map(({ value, text }) => ({ value: String(value), text })),
    ...options,
  });

type SchemeFieldOptions = Omit<FieldOptions<never>, "start" | "choices" | "show">;

export function schemeFieldType(
  { type, start, choices, allowsOtherValues }: SchemeField,
  label: Label,
  options: SchemeFieldOptions = {},
): FieldType<Field> {
  const numberOptions = {
    start: () => (start === "" ? null : Number(start)),
    show: (value: number) => formatNumber(value),
    ...options,
  };
  const choiceFieldOptions = { choices: () => choices.map((value) => ({ value, text: value })), ...options };
  switch (type) {
    case CConfig.TYPE_DWORD:
      return number("integer", label, numberOptions);
    case CConfig.TYPE_DOUBLE:
      return number("double", label, numberOptions);
    case CConfig.TYPE_BOOL:
      return yesNoField(label, { start: () => start, ...options });
    case CConfig.TYPE_STRING_EXP:
      return readOnlyText(label, { ...options, required: false });
    case CConfig.TYPE_STRING_SET:
      return allowsOtherValues ? comboBox(label, choiceFieldOptions) : choice("text", label, choiceFieldOptions);
    default:
      return wrappedText(label, { start: () => start, ...options });
  }
}

/** The variables of a scheme's formulas and scripts. */
export const makeSchemeScriptInputs = ({ request, scheme }: FormContext): ScriptInputs => ({
  nApplicant: request.nApplicant,
  nNextApprover: request.nNextApprover,
  nTargetUID: request.nTargetUID,
  cfgWfs: scheme.tree,
});

/**
 * Returns what formulas get from a field: a number from a number field, also 0 if it is empty, the id of a chosen record, and
 * a text from all others. `isNumber` overrides the first rule, where the desktop client has another field.
 */
export function formulaValueOf(field: Field, isNumber = field.control === "number"): string | number {
  const { value } = field;
  if (isNumber) return typeof value === "number" ? value : (readLeadingNumber(String(value ?? "")) ?? 0);
  if (field.control === "number") return field.text;
  return typeof value === "number" ? value : String(value ?? "");
}

/** Returns the names that a formula or script contains as whole words: "iCfValues.Hours" doesn't contain "Hour". */
export function findNames(script: string, names: readonly string[]): string[] {
  const normalizeWords = (text: string) => ` ${text.replace(/[^\p{L}\p{N}_]+/gu, " ").trim()} `;
  const words = normalizeWords(script);
  return names.filter((name) => words.includes(normalizeWords(name)));
}

/** The shown text of a formula's result. That of a division by 0 is "". */
export function resultText(formulaResult: unknown): string {
  if (formulaResult instanceof Date) return toLocalTimeText(formulaResult);
  if (typeof formulaResult !== "number") return String(formulaResult ?? "");
  return Number.isFinite(formulaResult) ? ToFixedStr(formulaResult, { bAuto: true }) : "";
}
