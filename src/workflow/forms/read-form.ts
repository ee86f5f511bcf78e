/** Reads a request's tree into the groups of fields that the form shows. */
import { CConfig } from "../../core/config.ts";
import type { Field, FormContext, Rows, Sections } from "./field.ts";
import { asFormField, toLabelText } from "./form-field.ts";
import type { FullFormModel } from "./form-model.ts";
import { isRows } from "./getters.ts";

export type AnyFormModel = FullFormModel<Sections>;

export interface FieldGroup {
  title: string;
  fields: (Field | Rows)[];
}

/** True if a draft has neither rows nor the texts "!…", although its form saves such texts. */
export function lacksSavedTexts(model: AnyFormModel, sections: readonly string[], tree: CConfig): boolean {
  const hasSavedTexts = (form: CConfig) =>
    sections.some((name) =>
      form
        .getSubkeyOrEmpty(name)
        .listValueNames(false)
        .some(({ stValue }) => /^[!~]/.test(stValue)),
    );
  const fields = sections.flatMap((name) => model.fieldsOfSection(name));
  if (hasSavedTexts(tree) || fields.some((field) => isRows(field) && field.filled.length > 0)) return false;
  const savedTree = new CConfig();
  for (const name of sections) model.exportSection(name, savedTree);
  return hasSavedTexts(savedTree);
}

/** True if all values of the form's section are those of the scheme's columns. */
export function hasSameValues(form: CConfig, columns: CConfig, section: string): boolean {
  const [values, columnValues] = [form.getSubkeyOrEmpty(section), columns.getSubkeyOrEmpty(section)];
  const valueTextOf = (tree: CConfig, path: string, name: string) => String(tree.ReadRawValue(path, name));
  return values
    .listValueNames()
    .every(({ stKey, stValue }) => valueTextOf(values, stKey, stValue) === valueTextOf(columnValues, stKey, stValue));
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
