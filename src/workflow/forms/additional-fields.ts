/** Fields that a company's scheme adds to a form; some are computed from the others. */
import { lpk } from "../../app/lpk.ts";
import { CConfig } from "../../core/config.ts";
import { ToFixedStr } from "../../core/numbers.ts";
import { computeFields } from "../scripts/computed-fields.ts";
import { loadScripts } from "../scripts/scripts.ts";
import type { Field, Kind, Place, Rows, Setting } from "./field.ts";
import { additionalSection, asFormField, type CBaseWft } from "./form-model.ts";
import { choice, comboBox, info, number, textArea } from "./kinds.ts";

export interface AdditionalFields {
  fields: (Field | Rows)[];
  /** Rejects when the interpreter could not be loaded. */
  compute(changed?: unknown): Promise<void>;
  write(form: CConfig): void;
}

interface Definition {
  name: string;
  type: number;
  choices: string[];
  expression: string;
}

const isShown = (name: string): boolean => !/^[~!]/.test(name);

function definitionsOf(tree: CConfig): Definition[] {
  return tree
    .GetAllValues(false)
    .map(({ stValue }) => stValue)
    .filter(isShown)
    .map((name) => {
      const [type, value] = [tree.GetValueType("", name), tree.ReadRawValue("", name)];
      const choices = Array.isArray(value) ? value.filter((one) => one !== "") : [];
      return { name, type, choices, expression: type === CConfig.TYPE_STRING_EXP ? String(value) : "" };
    });
}

/** The scheme says which fields there are; a stored form that is only shown says it itself. */
function definitionTree({ editable, isNew, level, request }: Setting, form: CConfig): CConfig {
  if (!editable || isNew) return form.ObtainSubkeyIfExist(additionalSection);
  return level === 0
    ? request.GetSelWorkFlowRequestWfsAdditionalFields()
    : request.GetSelWorkFlowApproveWfsAdditionalFields();
}

function kindOf({ name: key, type, choices }: Definition, at: Setting): Kind<Field> {
  const required = key.startsWith("*") || lpk(key).startsWith("*");
  // the form marks required fields itself
  const name = lpk(key).replace(/^\*\s*/, "");
  const o = { required };
  if (type === CConfig.TYPE_DWORD) return number("dword", name, o) as unknown as Kind<Field>;
  if (type === CConfig.TYPE_DOUBLE) return number("double", name, o) as unknown as Kind<Field>;
  if (type === CConfig.TYPE_STRING_EXP) return info(name) as unknown as Kind<Field>;
  if (type !== CConfig.TYPE_STRING_SET) return textArea(name, o) as unknown as Kind<Field>;
  const schemes = at.models.GetWFSMgr();
  const marker = schemes.GetJudgeCustStringSetFieldCanEditFlag();
  const list = choices.filter((one) => one !== marker).map((value) => ({ value, text: value }));
  const offered = { ...o, choices: () => list };
  const takesOthers = schemes.JudgeCustStringSetFieldCanEdit(choices);
  return (takesOthers ? comboBox(name, offered) : choice("text", name, offered)) as unknown as Kind<Field>;
}

export function makeAdditionalFields(
  at: Setting,
  model: CBaseWft,
  form: CConfig,
  notify: Place["notify"],
): AdditionalFields | null {
  const tree = definitionTree(at, form);
  const definitions = definitionsOf(tree);
  if (definitions.length === 0) return null;
  const place: Place = { section: additionalSection, key: "", tree, at, isBlank: true, readOnly: !at.editable, notify };
  const fields = definitions.map((definition) => {
    const field = kindOf(definition, at).create({ ...place, key: definition.name });
    const stored = at.isNew ? "" : model.GetAdditionalFieldValue(definition.name);
    const value = Array.isArray(stored) ? "" : stored;
    // the definition itself is no value
    const isDefinition =
      value === definition.expression || value === at.models.GetWFSMgr().GetJudgeCustStringSetFieldCanEditFlag();
    if (!at.isNew) field.value = isDefinition ? "" : value;
    return field;
  });
  const computed = definitions.flatMap((definition, index) =>
    definition.expression ? [{ ...definition, field: fields[index]! }] : [],
  );

  async function compute(changed?: unknown): Promise<void> {
    if (!at.editable || computed.length === 0 || (changed && !fields.includes(changed as Field))) return;
    const scripts = await loadScripts();
    const iAdValues = Object.fromEntries(definitions.map(({ name }, index) => [name, fields[index]!.value]));
    const { nApplicant, nNextApprover, nTargetUID } = at.request;
    const inputs = { nApplicant, nNextApprover, nTargetUID, cfgWfs: at.scheme.tree, iAdValues };
    const show = ({ field }: (typeof computed)[number], result: unknown) => {
      field.value = typeof result === "number" ? ToFixedStr(result, { bAuto: true }) : String(result ?? "");
      return result;
    };
    try {
      computeFields(scripts, { fields: computed, inputs, values: "iAdValues", show });
    } catch {
      // a formula that fails ends the computation without a word
    }
  }

  return {
    fields,
    compute,
    write(target) {
      model.ResetAdditionalField(
        definitions.map(({ name, type }, index) => ({ name, type, value: asFormField(fields[index]!).value ?? "" })),
      );
      model.ExportAdditionalField(target);
    },
  };
}
