/** The form of requests of unknown types: each value of the tree is a field. Importing this file registers it. */
import { defaultFormId, moduleHooks } from "../../app/hook-registry.ts";
import { lpk } from "../../app/lpk.ts";
import { CConfig } from "../../core/config.ts";
import { readDisplayValue, WriteValueByType } from "../../core/config-values.ts";
import { additionalSectionName } from "./base-wft.ts";
import type { Field, FieldSet, FieldType, FieldTypes, FormContext, RequestType, Sections } from "./field.ts";
import { checkBox, costCenterField, departmentField, fieldSet, number, siteField, userField } from "./field-types.ts";
import { makeFieldType } from "./form-field.ts";
import { defineFormModel } from "./form-model.ts";
import { makeFormBuilder } from "./register-workflow.ts";

const fieldTypeByName = new Map<string, (label: string, options: { required: boolean }) => FieldType<Field>>([
  ["User", userField],
  ["Department", departmentField],
  ["Site", siteField],
  ["CostCenter", costCenterField],
]);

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

function makeSection(name: string, tree: CConfig): FieldSet {
  const fields: [string, FieldTypes[string]][] = [];
  const isAdditionalSection = name.endsWith(`\\${additionalSectionName}`);
  for (const { stValue } of tree.listValueNames(false)) {
    if (/^[~!]/.test(stValue)) continue;
    const isRequired = !isAdditionalSection || lpk(stValue).startsWith("*");
    fields.push([
      stValue,
      fieldTypeByName.get(stValue)?.(stValue, { required: isRequired }) ??
        makeFieldTypeOfColumn(stValue, tree, isRequired),
    ]);
  }
  return fieldSet(name.split("\\").at(-1)!, fields);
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
