/** Fields that companies define in their schemes as values of a tree. The type of the value determines the type of the field. */
import { CConfig } from "../../core/config.ts";
import { ToFixedStr } from "../../core/numbers.ts";
import { otherValuesAllowedMarker } from "../model/records.ts";
import type { ScriptInputs } from "../scripts/scripts.ts";
import type { Field, FieldOptions, FieldType, FormContext, Label } from "./field.ts";
import { checkBox, choice, comboBox, number, readOnlyText, textArea } from "./field-types.ts";

export interface SchemeField {
  name: string;
  /** The value's type in the tree. */
  type: number;
  /** The initial value, or "". The number 0 means that there is none. */
  start: string;
  /** The choices of a list. */
  choices: readonly string[];
  /** The user may also enter values that aren't in the list. */
  allowsOtherValues: boolean;
  /** The formula that computes the value, or "" if the user enters it. */
  expression: string;
}

/** The fields in the order of the tree, without texts that are saved for readers ("!…" and "~…"). */
export const schemeFields = (tree: CConfig): SchemeField[] =>
  tree
    .listValueNames(false)
    .map(({ stValue }) => stValue)
    .filter((name) => !/^[~!]/.test(name))
    .map((name) => {
      const [type, value] = [tree.GetValueType("", name), tree.ReadRawValue("", name)];
      const choiceTexts: string[] = Array.isArray(value) ? value : [];
      const isFormula = type === CConfig.TYPE_STRING_EXP;
      const isZero = type !== CConfig.TYPE_STRING && Number(value) === 0;
      return {
        name,
        type,
        start: Array.isArray(value) || isFormula || isZero ? "" : String(value),
        choices: choiceTexts.filter((one) => one !== "" && one !== otherValuesAllowedMarker),
        allowsOtherValues: choiceTexts.includes(otherValuesAllowedMarker),
        expression: isFormula ? String(value) : "",
      };
    });

type SchemeFieldOptions = Omit<FieldOptions<never>, "start" | "choices" | "show"> & { decimals?: number };

export function schemeFieldType(
  { type, start, choices, allowsOtherValues }: SchemeField,
  label: Label,
  options: SchemeFieldOptions = {},
): FieldType<Field> {
  const numberOptions = { start: () => (start === "" ? null : Number(start)), ...options };
  const choiceFieldOptions = { choices: () => choices.map((value) => ({ value, text: value })), ...options };
  switch (type) {
    case CConfig.TYPE_DWORD:
      return number("count", label, numberOptions);
    case CConfig.TYPE_DOUBLE:
      return number("double", label, numberOptions);
    case CConfig.TYPE_BOOL:
      return checkBox(label, { start: () => start !== "", ...options, required: false });
    case CConfig.TYPE_STRING_EXP:
      return readOnlyText(label, { ...options, required: false });
    case CConfig.TYPE_STRING_SET:
      return allowsOtherValues ? comboBox(label, choiceFieldOptions) : choice("text", label, choiceFieldOptions);
    default:
      return textArea(label, { start: () => start, ...options });
  }
}

/** The variables of a scheme's formulas and scripts. */
export const makeSchemeScriptInputs = ({ request, scheme }: FormContext): ScriptInputs => ({
  nApplicant: request.nApplicant,
  nNextApprover: request.nNextApprover,
  nTargetUID: request.nTargetUID,
  cfgWfs: scheme.tree,
});

/** The shown text of a formula's result. */
export const resultText = (formulaResult: unknown): string =>
  typeof formulaResult === "number" ? ToFixedStr(formulaResult, { bAuto: true }) : String(formulaResult ?? "");
