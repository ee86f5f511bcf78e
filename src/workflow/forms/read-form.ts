/** From a request's tree to the groups of fields that people see. */
import { CConfig } from "../../core/config.ts";
import type { Field, FieldContext, FormContext, Rows, Sections } from "./field.ts";
import { asFormField, labelText } from "./form-field.ts";
import type { OpenModel } from "./form-model.ts";
import { isRows } from "./getters.ts";

export type AnyModel = OpenModel<Sections>;

export interface FieldGroup {
  title: string;
  fields: (Field | Rows)[];
}

interface ReadForm {
  /** The names of those that the tree has. */
  sections: string[];
  /** Nobody has answered anything in it yet. */
  isUnsaved: boolean;
}

export function readForm(
  model: AnyModel,
  at: FormContext & { readonly tree: CConfig },
  { isBlank, notify }: Pick<FieldContext, "isBlank" | "notify">,
): ReadForm {
  const sections = model.Import(at.tree, at, { isBlank, notify });
  const isBegun = !isBlank && at.editable && at.level === 0;
  if (!isBegun || !isUnsaved(model, sections, at.tree)) return { sections, isUnsaved: isBlank };
  return { sections: model.Import(at.tree, at, { isBlank: true, notify }), isUnsaved: true };
}

/**
 * The server makes a request for its first file. Until somebody saves it, it holds the columns of its scheme: no lines,
 * and none of the texts that are saved beside them.
 */
function isUnsaved(model: AnyModel, sections: readonly string[], tree: CConfig): boolean {
  const columns = (form: CConfig) => sections.flatMap((name) => form.ObtainSubkeyIfExist(name).GetAllValues(false));
  const hasTexts = (form: CConfig) => columns(form).some(({ stValue }) => /^[!~]/.test(stValue));
  const fields = sections.flatMap((name) => model.fieldsIn(name));
  if (hasTexts(tree) || fields.some((field) => isRows(field) && field.filled.length > 0)) return false;
  const saved = new CConfig();
  for (const name of sections) model.exportSection(name, saved);
  return hasTexts(saved);
}

/** Fields stand in the group that they name, or in that of their section. */
export function groupsOf(model: AnyModel, sections: readonly string[], at: FormContext): FieldGroup[] {
  const all = model.sectionsAt(at);
  return sections.flatMap((name) => {
    const section = all[name]!;
    if (section.isKept) return [];
    const groups = new Map<string, (Field | Rows)[]>();
    for (const field of model.fieldsIn(name)) {
      if (!field.present) continue;
      const title = labelText(asFormField(field).options?.group ?? section.title);
      groups.set(title, [...(groups.get(title) ?? []), field]);
    }
    return [...groups].map(([title, fields]) => ({ title, fields }));
  });
}
