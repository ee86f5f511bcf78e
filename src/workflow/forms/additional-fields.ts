/** Fields that a company's scheme adds to a form; some are computed from the others. */
import { lpk } from "../../app/lpk.ts";
import type { CConfig } from "../../core/config.ts";
import { computeFields } from "../scripts/computed-fields.ts";
import { type PatientScripts, patientScripts, wasStopped } from "../scripts/patient-scripts.ts";
import { loadScripts } from "../scripts/scripts.ts";
import { additionalSection, type CBaseWft } from "./base-wft.ts";
import type { Field, Kind, Place, Rows, Setting } from "./field.ts";
import { asFormField } from "./form-field.ts";
import { resultText, type SchemeField, schemeFields, schemeInputs, schemeKind } from "./scheme-fields.ts";
import { leaveOpen } from "./stored-value.ts";

export interface AdditionalFields {
  fields: (Field | Rows)[];
  /** A formula did not end. It may with other values, so it is tried again when a field is left. */
  readonly hasGivenUp: boolean;
  /** Rejects when the interpreter could not be loaded. */
  compute(again?: boolean): Promise<void>;
  write(form: CConfig): void;
}

/** The scheme says which fields there are; a stored form that is only shown says it itself. */
function definitionTree({ editable, isNew, level, request }: Setting, form: CConfig): CConfig {
  if (!editable || isNew) return form.ObtainSubkeyIfExist(additionalSection);
  return level === 0
    ? request.GetSelWorkFlowRequestWfsAdditionalFields()
    : request.GetSelWorkFlowApproveWfsAdditionalFields();
}

/** A name or its title that begins with "*" asks for an answer; the form marks such fields itself. */
function kindOf(field: SchemeField): Kind<Field> {
  const title = lpk(field.name);
  const required = [field.name, title].some((text) => text.startsWith("*"));
  return schemeKind(field, title.replace(/^\*\s*/, ""), { required });
}

export function makeAdditionalFields(
  at: Setting,
  model: CBaseWft,
  form: CConfig,
  { isBlank, notify }: Pick<Place, "isBlank" | "notify">,
): AdditionalFields | null {
  const defining = definitionTree(at, form);
  const definitions = schemeFields(defining);
  if (definitions.length === 0) return null;
  const tree = isBlank ? defining : form.ObtainSubkeyIfExist(additionalSection);
  const place = { section: additionalSection, tree, at, isBlank, hasAll: true, readOnly: !at.editable, notify };
  const fields = definitions.map((definition) => kindOf(definition).create({ ...place, key: definition.name }));
  const computed = definitions.flatMap((definition, index) =>
    definition.expression ? [{ ...definition, field: fields[index]! }] : [],
  );
  // others have stored the formula itself
  for (const { field, expression } of computed) if (field.value === expression) field.value = "";

  let patient: PatientScripts | undefined;
  async function compute(again = false): Promise<void> {
    if (!at.editable || computed.length === 0) return;
    const scripts = await loadScripts();
    if (!patient || again) patient = patientScripts(scripts);
    const iAdValues = Object.fromEntries(definitions.map(({ name }, index) => [name, fields[index]!.value]));
    const inputs = { ...schemeInputs(at), iAdValues };
    const show = ({ field }: (typeof computed)[number], result: unknown) => {
      field.value = resultText(result);
      return result;
    };
    try {
      computeFields(patient, { fields: computed, inputs, values: "iAdValues", show });
    } catch (error) {
      // for whoever designs the scheme: people fill in the rest
      console.warn(String(error));
      if (wasStopped(error)) await compute();
    }
  }

  return {
    fields,
    get hasGivenUp() {
      return patient?.hasGivenUp === true;
    },
    compute,
    write(target) {
      model.ResetAdditionalField(
        definitions.map(({ name, type }, index) => ({ name, type, value: asFormField(fields[index]!).value ?? "" })),
      );
      model.ExportAdditionalField(target);
      for (const [index, { name }] of definitions.entries()) {
        const { control, isMissing } = asFormField(fields[index]!);
        if (control === "number" && isMissing) leaveOpen(target.ObtainSubkey(additionalSection), name);
      }
    },
  };
}
