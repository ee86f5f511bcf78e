/** The form of requests whose type no module knows: every value of its tree is a field. */
import { defaultWft, hooks } from "../app/hook-registry.ts";
import { CConfig } from "../core/config.ts";
import { GetValueByType, WriteValueByType } from "../core/config-values.ts";
import { formBuilder } from "./forms/engine.ts";
import type { Field, Fields, Kind, Options, Section, Sections, Setting, Workflow } from "./forms/field.ts";
import { fieldKind } from "./forms/form-field.ts";
import { additionalSection, formModel } from "./forms/form-model.ts";
import { costCenter, department, section, site, user } from "./forms/kinds.ts";

const pickers: Record<string, (label: string, o?: Options<never>) => Kind<Field>> = {
  User: user as never,
  Department: department as never,
  Site: site as never,
  CostCenter: costCenter as never,
};

/** A text box that keeps the value's own type. */
function plain(name: string, columns: CConfig): Kind<Field> {
  // The type is taken from the form's own tree, and the write below uses it again, so that saving
  // a number as typed text doesn't turn it into a string value.
  const type = columns.GetValueType("", name);
  const wire = {
    control: type === CConfig.TYPE_BOOL ? "check" : "text",
    read: (tree: CConfig, key: string): unknown => (tree.IsValueExist("", key) ? GetValueByType(tree, key) : ""),
    write: (tree: CConfig, key: string, value: unknown) => WriteValueByType(tree, key, type, value),
  };
  // A cleared check box is an answer in itself, so only the other types are required.
  return fieldKind(wire, name, {
    required: type !== CConfig.TYPE_BOOL,
    // a new request begins with the scheme's own values
    start: () => GetValueByType(columns, name) as unknown,
  }) as Kind<Field>;
}

function sectionOf(name: string, tree: CConfig): Section {
  const fields: Fields = {};
  for (const { stValue } of tree.GetAllValues(false)) {
    // These are texts for readers, not input: "!Dpt" gets no field, while "Dpt" does.
    if (/^[~!]/.test(stValue)) continue;
    fields[stValue] = pickers[stValue]?.(stValue, { required: true }) ?? plain(stValue, tree);
  }
  // Names of subkeys are paths, and only the last part becomes the heading: "Trip\Hotel" is shown
  // as "Hotel".
  return section(name.split("\\").at(-1)!, fields);
}

/**
 * Without a setting there is no tree to look at, and the form gets no sections. The full path
 * stays the key, so that "A\Cost" and "B\Cost" remain two sections. The section for additional
 * fields is left out at any depth of the path.
 */
function sectionsOf(at?: Setting): Sections {
  const form = at?.trees.at(-1) ?? new CConfig();
  const names = form.GetAllSubkeys().filter((name) => !name.split("\\").includes(additionalSection));
  return Object.fromEntries(names.map((name) => [name, sectionOf(name, form.ObtainSubkey(name))]));
}

/**
 * The sections are passed as a function, because they depend on the tree of the form and can't be
 * listed in advance.
 */
const defaultForm: Workflow = { id: defaultWft, title: "", model: formModel(sectionsOf) };

export const registerDefaultForm = (): void => hooks.AddWfsTypeRenderFormCallback(defaultWft, formBuilder(defaultForm));
