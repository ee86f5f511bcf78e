/** The form of requests of unknown types: each value of the tree is a field. Importing this file registers it. */
import { defaultFormId, moduleHooks } from "../../app/hook-registry.ts";
import { lpk } from "../../app/lpk.ts";
import { CConfig } from "../../core/config.ts";
import { readDisplayValue, WriteValueByType } from "../../core/config-values.ts";
import { additionalSectionName } from "./base-wft.ts";
import type { Field, FieldSet, FieldType, FormContext, RequestType, Sections } from "./field.ts";
import { checkBox, costCenterField, departmentField, fieldSet, number, siteField, userField } from "./field-types.ts";
import { makeFieldType } from "./form-field.ts";
import { defineFormModel } from "./form-model.ts";
import { makeFormBuilder } from "./register-workflow.ts";
import { isUnansweredMark, unansweredMarkOf } from "./stored-value.ts";

/** An empty value of these types is saved as 0, with a mark. */
const numberTypes: readonly number[] = [CConfig.TYPE_DWORD, CConfig.TYPE_QWORD, CConfig.TYPE_DOUBLE];

type PickerFactory = (label: string, options: { required: boolean; savedText: string }) => FieldType<Field>;
const pickerByName = new Map<string, PickerFactory>([
  ["User", userField],
  ["Department", departmentField],
  ["Site", siteField],
  ["CostCenter", costCenterField],
]);

/** Saves the field's value in the type that the tree has for it. */
const saveInTypeOf = (columns: CConfig, type: FieldType<Field>): FieldType<Field> => ({
  ...type,
  write(field, section, context) {
    type.write(field, section, context);
    const columnType = columns.GetValueType("", context.key);
    if (section.GetValueType("", context.key) !== columnType)
      WriteValueByType(section, context.key, columnType, field.value ?? "");
  },
});

/** Declares a field for a value of the tree. The field saves its value in the same type. */
function makeFieldTypeOfColumn(name: string, columns: CConfig, required: boolean): FieldType<Field> {
  const columnType = columns.GetValueType("", name);
  if (columnType === CConfig.TYPE_DWORD || columnType === CConfig.TYPE_DOUBLE) {
    return number(columnType === CConfig.TYPE_DWORD ? "dword" : "double", name, { required, start: () => 0 });
  }
  if (columnType === CConfig.TYPE_BOOL) return checkBox(name, { start: () => columns.ReadBool("", name) });
  const valueCodec = {
    control: "text",
    read: (tree: CConfig, key: string): unknown => (tree.IsValueExist("", key) ? readDisplayValue(tree, key) : ""),
    write: (tree: CConfig, key: string, value: unknown) => WriteValueByType(tree, key, columnType, value),
  };
  return makeFieldType(valueCodec, name, {
    required,
    // the values in the scheme are the initial values
    start: () => readDisplayValue(columns, name) as unknown,
  });
}

/** Returns the names of the values that are no fields: marks of unanswered numbers, and texts of the fields for records. */
function listNamesOfMarksAndTexts(tree: CConfig, valueNames: readonly string[]): string[] {
  const numberNames = valueNames.filter((name) => numberTypes.includes(tree.GetValueType("", name)));
  const markNames = numberNames.map(unansweredMarkOf).filter((name) => isUnansweredMark(tree, name));
  const recordNames = valueNames.filter((name) => pickerByName.has(name));
  return [...markNames, ...recordNames.map((name) => `!${name}`)];
}

function makeSection(path: string, tree: CConfig): FieldSet {
  const sectionName = path.split("\\").at(-1)!;
  const valueNames = tree.listValueNames(false).map(({ stValue }) => stValue);
  const hiddenNames = listNamesOfMarksAndTexts(tree, valueNames);
  const shownNames = valueNames.filter((name) => !name.startsWith("~") && !hiddenNames.includes(name));
  const fields = shownNames.map((name): [string, FieldType<Field>] => {
    const required = sectionName !== additionalSectionName || lpk(name).startsWith("*");
    const makePicker = pickerByName.get(name);
    if (!makePicker) return [name, makeFieldTypeOfColumn(name, tree, required)];
    const savedText = tree.IsValueExist("", `!${name}`) ? `!${name}` : `~${sectionName}_${name}SaveRawValue`;
    return [name, saveInTypeOf(tree, makePicker(name, { required, savedText }))];
  });
  return { ...fieldSet(sectionName, fields), keepsOthers: true };
}

/**
 * The paths of all sections, each followed by its subsections, with "Additional Fields" last. Leaves out the "Additional
 * Fields" of the form itself, which LiveForm adds.
 */
function listSectionPaths(tree: CConfig, path = ""): string[] {
  const subkeyNames = tree.listSubkeyNames(false);
  const sortKeyOf = (name: string) => Number(name === additionalSectionName);
  return subkeyNames
    .filter((name) => path !== "" || name !== additionalSectionName)
    .sort((a, b) => sortKeyOf(a) - sortKeyOf(b))
    .flatMap((name) => [path + name, ...listSectionPaths(tree.ObtainSubkey(name), `${path}${name}\\`)]);
}

function makeSections(at?: FormContext): Sections {
  const formTree = at?.trees.at(-1) ?? new CConfig();
  const sectionPaths = listSectionPaths(formTree);
  return Object.fromEntries(sectionPaths.map((name) => [name, makeSection(name, formTree.ObtainSubkey(name))]));
}

const defaultForm: RequestType = { id: defaultFormId, title: "", model: defineFormModel(makeSections) };

// third-party code may register another default form later, which replaces this one
moduleHooks.addFormBuilder(defaultFormId, makeFormBuilder(defaultForm));
