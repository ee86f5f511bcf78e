/** Fields that a company's scheme adds to a form; some are computed from the others. */
import { lpk } from "../../app/lpk.ts";
import type { CConfig } from "../../core/config.ts";
import { additionalSection, type CBaseWft } from "./base-wft.ts";
import type { Field, FieldContext, FieldType, Form, FormContext, Rows } from "./field.ts";
import { asFormField } from "./form-field.ts";
import { Formulas } from "./formulas.ts";
import { resultText, type SchemeField, schemeFields, schemeFieldType, schemeInputs } from "./scheme-fields.ts";
import { markUnanswered } from "./stored-value.ts";

export interface AdditionalFields {
  fields: (Field | Rows)[];
  write(form: CConfig): void;
}

/** The scheme says which fields there are; a stored form that is only shown says it itself. */
function definitionTree({ editable, isNew, level, request }: FormContext, form: CConfig): CConfig {
  if (!editable || isNew) return form.ObtainSubkeyIfExist(additionalSection);
  return level === 0
    ? request.GetSelWorkFlowRequestWfsAdditionalFields()
    : request.GetSelWorkFlowApproveWfsAdditionalFields();
}

/** A name or its title that begins with "*" asks for an answer; the form marks such fields itself. */
function kindOf(field: SchemeField): FieldType<Field> {
  const title = lpk(field.name);
  const required = [field.name, title].some((text) => text.startsWith("*"));
  return schemeFieldType(field, title.replace(/^\*\s*/, ""), { required });
}

/** Computed fields follow the others. */
function compute(at: Form, definitions: readonly SchemeField[], fields: readonly Field[]): void {
  const computed = definitions.flatMap((definition, index) =>
    definition.expression ? [{ ...definition, field: fields[index]! }] : [],
  );
  // others have stored the formula itself
  for (const { field, expression } of computed) if (field.value === expression) field.value = "";
  if (!at.editable || computed.length === 0) return;
  const formulas = new Formulas(at);
  const run = () => {
    const iAdValues = Object.fromEntries(definitions.map(({ name }, index) => [name, fields[index]!.value]));
    const inputs = { ...schemeInputs(at), iAdValues };
    const show = ({ field }: (typeof computed)[number], result: unknown) => {
      field.value = resultText(result);
      return result;
    };
    const error = formulas.compute(fields, { fields: computed, inputs, values: "iAdValues", show }, run);
    // for whoever designs the scheme: people fill in the rest
    if (error) console.warn(String(error));
  };
  at.on(fields, run);
  at.on(fields, formulas.leave, "blur");
  // the values with which a form begins have their results, too
  run();
}

export function makeAdditionalFields(
  at: Form,
  model: CBaseWft,
  form: CConfig,
  { isBlank, notify }: Pick<FieldContext, "isBlank" | "notify">,
): AdditionalFields | null {
  const defining = definitionTree(at, form);
  const definitions = schemeFields(defining);
  if (definitions.length === 0) return null;
  const tree = isBlank ? defining : form.ObtainSubkeyIfExist(additionalSection);
  const place = { section: additionalSection, tree, at, isBlank, hasAll: true, readOnly: !at.editable, notify };
  const fields = definitions.map((definition) => kindOf(definition).create({ ...place, key: definition.name }));
  compute(at, definitions, fields);

  return {
    fields,
    write(target) {
      model.ResetAdditionalField(
        definitions.map(({ name, type }, index) => ({ name, type, value: asFormField(fields[index]!).value ?? "" })),
      );
      model.ExportAdditionalField(target);
      for (const [index, { name }] of definitions.entries()) {
        const { control, isMissing } = asFormField(fields[index]!);
        if (control === "number" && isMissing) markUnanswered(target.ObtainSubkey(additionalSection), name);
      }
    },
  };
}
