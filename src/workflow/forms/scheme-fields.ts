/** Fields that a company defines in its schemes, as values of a tree: a value's type says what kind of field it is. */
import { CConfig } from "../../core/config.ts";
import { ToFixedStr } from "../../core/numbers.ts";
import { openListMarker } from "../model/records.ts";
import type { Field, FieldType, FormContext, Label, Options } from "./field.ts";
import { choice, comboBox, number, readOnlyText, textArea } from "./field-types.ts";

export interface SchemeField {
  name: string;
  /** The value's type in the tree. */
  type: number;
  /** With which a new field begins; the number 0 is none. */
  start: string;
  /** What a list offers. */
  choices: readonly string[];
  /** People may also type what the list lacks. */
  takesOthers: boolean;
  /** Computes the value, which nobody types then; else empty. */
  expression: string;
}

/** In the order of the tree; texts that are saved for readers are no fields. */
export const schemeFields = (tree: CConfig): SchemeField[] =>
  tree
    .GetAllValues(false)
    .map(({ stValue }) => stValue)
    .filter((name) => !/^[~!]/.test(name))
    .map((name) => {
      const [type, value] = [tree.GetValueType("", name), tree.ReadRawValue("", name)];
      const list: string[] = Array.isArray(value) ? value : [];
      const isFormula = type === CConfig.TYPE_STRING_EXP;
      const isNothing = type !== CConfig.TYPE_STRING && Number(value) === 0;
      return {
        name,
        type,
        start: Array.isArray(value) || isFormula || isNothing ? "" : String(value),
        choices: list.filter((one) => one !== "" && one !== openListMarker),
        takesOthers: list.includes(openListMarker),
        expression: isFormula ? String(value) : "",
      };
    });

type SharedOptions = Omit<Options<never>, "start" | "choices" | "show"> & { decimals?: number };

export function schemeFieldType(field: SchemeField, label: Label, o: SharedOptions = {}): FieldType<Field> {
  return kindOf(field, label, o) as unknown as FieldType<Field>;
}

function kindOf({ type, start, choices, takesOthers }: SchemeField, label: Label, o: SharedOptions): unknown {
  const asNumber = { start: () => (start === "" ? null : Number(start)), ...o };
  const fromList = { choices: () => choices.map((value) => ({ value, text: value })), ...o };
  switch (type) {
    case CConfig.TYPE_DWORD:
      return number("count", label, asNumber);
    case CConfig.TYPE_DOUBLE:
      return number("double", label, asNumber);
    case CConfig.TYPE_STRING_EXP:
      return readOnlyText(label, { ...o, required: false });
    case CConfig.TYPE_STRING_SET:
      return takesOthers ? comboBox(label, fromList) : choice("text", label, fromList);
    default:
      return textArea(label, { start: () => start, ...o });
  }
}

/** What all formulas and scripts of a scheme find. */
export const schemeInputs = ({ request, scheme }: FormContext) => ({
  nApplicant: request.nApplicant,
  nNextApprover: request.nNextApprover,
  nTargetUID: request.nTargetUID,
  cfgWfs: scheme.tree,
});

/** A formula's result as its field shows it. */
export const resultText = (result: unknown): string =>
  typeof result === "number" ? ToFixedStr(result, { bAuto: true }) : String(result ?? "");
