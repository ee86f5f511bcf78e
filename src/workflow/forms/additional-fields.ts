/** The section "Additional Fields": fields that a company's scheme adds to a form. Some are computed from the others. */
import { lpk } from "../../app/lpk.ts";
import type { CConfig } from "../../core/config.ts";
import { otherValuesAllowedMarker } from "../model/records.ts";
import { additionalSectionName, type CBaseWft } from "./base-wft.ts";
import type { Field, FieldContext, FieldType, Form, FormContext, Rows } from "./field.ts";
import { asFormField } from "./form-field.ts";
import { Formulas } from "./formulas.ts";
import {
  formulaValueOf,
  makeSchemeScriptInputs,
  resultText,
  type SchemeField,
  schemeFields,
  schemeFieldType,
} from "./scheme-fields.ts";
import { markUnanswered } from "./stored-value.ts";

export interface AdditionalFieldsSection {
  definitions: readonly SchemeField[];
  fields: (Field | Rows)[];
  write(form: CConfig): void;
}

/** Returns the tree that defines the fields: the scheme's, or for new and read-only forms the form's own. */
function findAdditionalFieldDefinitions({ editable, isNew, level, request }: FormContext, form: CConfig): CConfig {
  if (!editable || isNew) return form.getSubkeyOrEmpty(additionalSectionName);
  return level === 0 ? request.getAdditionalFieldDefinitions() : request.getFieldDefinitionsOfPendingStep();
}

/** A field is required if its name or title begins with "*". */
function makeAdditionalFieldType(field: SchemeField): FieldType<Field> {
  const title = lpk(field.name);
  const isRequired = [field.name, title].some((text) => text.startsWith("*"));
  return schemeFieldType(field, title.replace(/^\*\s*/, ""), { required: isRequired });
}

/** Computes the fields with formulas, now and at each change. */
function bindFormulas(form: Form, definitions: readonly SchemeField[], fields: readonly Field[]): void {
  const computedFields = definitions.flatMap((definition, index) =>
    definition.expression ? [{ ...definition, field: fields[index]! }] : [],
  );
  if (!form.editable || computedFields.length === 0) return;
  const formulas = new Formulas(form);
  const computeAllFormulas = () => {
    const additionalValues = Object.fromEntries(
      definitions.map(({ name }, index) => [name, formulaValueOf(fields[index]!)]),
    );
    const formulaInputs = { ...makeSchemeScriptInputs(form), iAdValues: additionalValues };
    const showResult = ({ field }: (typeof computedFields)[number], result: unknown) => {
      field.value = resultText(result);
      return result;
    };
    const formulaError = formulas.compute(
      fields,
      { fields: computedFields, inputs: formulaInputs, values: "iAdValues", show: showResult },
      computeAllFormulas,
    );
    // only a warning for the author of the scheme, because users can still fill in the other fields
    if (formulaError) console.warn(String(formulaError));
  };
  form.on(fields, computeAllFormulas);
  form.on(fields, formulas.retryUnfinished, "blur");
  computeAllFormulas();
}

export function makeFieldsAddedByScheme(
  form: Form,
  model: CBaseWft,
  formTree: CConfig,
  { isBlank, notify }: Pick<FieldContext, "isBlank" | "notify">,
): AdditionalFieldsSection | null {
  const definitionsTree = findAdditionalFieldDefinitions(form, formTree);
  // other clients save texts for readers as "!…" and "~…"
  const fieldDefinitions = schemeFields(definitionsTree).filter(({ name }) => !/^[~!]/.test(name));
  if (fieldDefinitions.length === 0) return null;
  const additionalValuesTree = isBlank ? definitionsTree : formTree.getSubkeyOrEmpty(additionalSectionName);
  const readOnly = !form.editable;
  const fieldContext = {
    section: additionalSectionName,
    tree: additionalValuesTree,
    form,
    isBlank,
    ignoresColumns: true,
    readOnly,
    notify,
  };
  const fields = fieldDefinitions.map((definition) =>
    makeAdditionalFieldType(definition).create({ ...fieldContext, key: definition.name }),
  );
  // other clients save a formula in place of its result, and the marker of an open list in place of a choice
  for (const [index, { expression, allowsOtherValues }] of fieldDefinitions.entries()) {
    const placeholder = allowsOtherValues ? otherValuesAllowedMarker : expression;
    if (placeholder && fields[index]!.value === placeholder) fields[index]!.value = "";
  }
  bindFormulas(form, fieldDefinitions, fields);

  return {
    definitions: fieldDefinitions,
    fields,
    write(target) {
      model.replaceAdditionalValues(
        fieldDefinitions.map(({ name, type }, index) => ({
          name,
          type,
          value: asFormField(fields[index]!).value ?? "",
        })),
      );
      model.ExportAdditionalField(target);
      const section = target.GainSubkey(additionalSectionName);
      for (const [index, { name }] of fieldDefinitions.entries()) {
        const looksAnswered = section.ReadRawValue("", name) !== "";
        if (asFormField(fields[index]!).isMissing && looksAnswered) markUnanswered(section, name);
      }
    },
  };
}
