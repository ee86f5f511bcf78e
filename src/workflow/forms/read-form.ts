/** Reads a request's tree into the groups of fields that the form shows. */
import { CConfig } from "../../core/config.ts";
import type { Field, FieldContext, FormContext, Rows, Sections } from "./field.ts";
import { asFormField, toLabelText } from "./form-field.ts";
import type { FullFormModel } from "./form-model.ts";
import { isRows } from "./getters.ts";

export type AnyFormModel = FullFormModel<Sections>;

export interface FieldGroup {
  title: string;
  fields: (Field | Rows)[];
}

interface ReadFormResult {
  /** The names of the sections that the tree has. */
  sections: string[];
  /** The tree has only the scheme's columns, no saved values. */
  isUnsaved: boolean;
}

export function readForm(
  model: AnyFormModel,
  form: FormContext & { readonly tree: CConfig },
  { isBlank, notify }: Pick<FieldContext, "isBlank" | "notify">,
): ReadFormResult {
  const sectionNames = model.Import(form.tree, form, { isBlank, notify });
  const isDraft = !isBlank && form.editable && form.level === 0;
  if (!isDraft || !isUnsaved(model, sectionNames, form.tree)) return { sections: sectionNames, isUnsaved: isBlank };
  return { sections: model.Import(form.tree, form, { isBlank: true, notify }), isUnsaved: true };
}

/**
 * True if the user hasn't saved the request yet: uploading a file already creates it on the server. Such a request has only
 * the scheme's columns: no rows, and no saved texts.
 */
function isUnsaved(model: AnyFormModel, sections: readonly string[], tree: CConfig): boolean {
  const columnsOfSections = (form: CConfig) =>
    sections.flatMap((name) => form.getSubkeyOrEmpty(name).listValueNames(false));
  const hasSavedDisplayTexts = (form: CConfig) => columnsOfSections(form).some(({ stValue }) => /^[!~]/.test(stValue));
  const fields = sections.flatMap((name) => model.fieldsOfSection(name));
  if (hasSavedDisplayTexts(tree) || fields.some((field) => isRows(field) && field.filled.length > 0)) return false;
  const savedTree = new CConfig();
  for (const name of sections) model.exportSection(name, savedTree);
  return hasSavedDisplayTexts(savedTree);
}

/** Groups the fields by the option `group`, or by section. */
export function makeFieldGroups(model: AnyFormModel, sections: readonly string[], form: FormContext): FieldGroup[] {
  const sectionsByName = model.sectionsOf(form);
  return sections.flatMap((name) => {
    const section = sectionsByName[name]!;
    if (section.isHidden) return [];
    const fieldsByGroupTitle = new Map<string, (Field | Rows)[]>();
    for (const field of model.fieldsOfSection(name)) {
      if (!field.present) continue;
      const groupTitle = toLabelText(asFormField(field).options?.group ?? section.title);
      fieldsByGroupTitle.set(groupTitle, [...(fieldsByGroupTitle.get(groupTitle) ?? []), field]);
    }
    return [...fieldsByGroupTitle].map(([title, fields]) => ({ title, fields }));
  });
}
