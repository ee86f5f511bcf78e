/** The list of a form's fields for third-party code (`gFieldNames`), with their names in the request. */
import { CConfig } from "../../core/config.ts";
import { additionalSectionName } from "./base-wft.ts";
import type { Field, Rows } from "./field.ts";
import { asFormField } from "./form-field.ts";
import type { FormFieldEntry } from "./form-panel.ts";
import { isRows } from "./getters.ts";
import type { LiveForm } from "./live-form.ts";
import { splitPath } from "./stored-value.ts";

/** `nType` for a list of rows. The toolkit of the desktop pages uses this number for subkeys. */
const typeCodeOfSubkeys = 101;

type FieldWithKey = [key: string, field: Field | Rows];

const valueTypeIn = (section: CConfig, name: string): number =>
  section.IsValueExist("", name) ? section.GetValueType("", name) : CConfig.TYPE_STRING;

/** Returns the entry of a field that has no column: a value in a subkey, a list of rows, or a text for readers. */
function describeFieldWithoutColumn([key, field]: FieldWithKey, stSubKey: string, section: CConfig): FormFieldEntry {
  const fieldName = field.name;
  const [path, name] = splitPath(section, key);
  if (path !== "") {
    const nType = valueTypeIn(section.getSubkeyOrEmpty(path), name);
    return { stName: name, nType, stRealName: fieldName, stSubKey: `${stSubKey}\\${path}` };
  }
  if (isRows(field)) return { stName: fieldName, nType: typeCodeOfSubkeys, stRealName: fieldName, stSubKey };
  const { legacyNames, savedText } = asFormField(field).options;
  // third-party code knows "~UserBranchSaveRawValue" as "!UserBranchSaveRawValue"
  const nameOfSavedText = [legacyNames, savedText].flat().find((name) => /^~.*SaveRawValue$/.test(String(name)));
  const isNamedAfterField = nameOfSavedText === `~${fieldName}SaveRawValue`;
  const stName = nameOfSavedText && !isNamedAfterField ? `!${String(nameOfSavedText).slice(1)}` : fieldName;
  return { stName, nType: CConfig.TYPE_STRING, stRealName: fieldName, stSubKey };
}

/**
 * Describes the values of a section in their stored order. A text that belongs to a value follows it. Texts about the whole
 * section come first, and lists last.
 */
function describeSection(name: string, section: CConfig, fields: readonly FieldWithKey[]): FormFieldEntry[] {
  // "!…" is the text of another value, unless a field is named after it
  const isColumn = (stored: string) =>
    !/^[~!]/.test(stored) || fields.some(([, field]) => field.name === `${name}_${stored}`);
  const columnNames = section
    .listValueNames(false)
    .map(({ stValue }) => stValue)
    .filter(isColumn);
  // a field for a value with an earlier name has that name, too
  const findFieldOfColumn = (column: string) =>
    fields.find(([key]) => key === column) ?? fields.find(([, field]) => field.name === `${name}_${column}`);
  const fieldNamesOfColumns = columnNames.map((column) => findFieldOfColumn(column)?.[1].name ?? `${name}_${column}`);
  const fieldsWithoutColumn = fields.filter(([, field]) => !fieldNamesOfColumns.includes(field.name));
  const isText = ([key, field]: FieldWithKey) => !isRows(field) && splitPath(section, key)[0] === "";
  const columnOfText = ([, field]: FieldWithKey) =>
    columnNames.find((column) => column === asFormField(field as Field).options.with);
  const texts = fieldsWithoutColumn.filter(isText);
  const describe = (field: FieldWithKey) => describeFieldWithoutColumn(field, name, section);
  const describeTextsOf = (column?: string) => texts.filter((text) => columnOfText(text) === column).map(describe);
  return [
    ...describeTextsOf(),
    ...columnNames.flatMap((stName, index) => [
      { stName, nType: valueTypeIn(section, stName), stRealName: fieldNamesOfColumns[index]!, stSubKey: name },
      ...describeTextsOf(stName),
    ]),
    ...fieldsWithoutColumn.filter((field) => !isText(field)).map(describe),
  ];
}

export function describeFields(form: LiveForm): FormFieldEntry[] {
  const shownFields = new Set(form.fieldGroups.flatMap(({ fields }) => fields));
  const descriptionsOfDeclaredFields = Object.entries(form.fields).flatMap(([section, all]) => {
    const fields = Object.entries(all as Record<string, Field | Rows>).filter(([, field]) => shownFields.has(field));
    return fields.length === 0 ? [] : describeSection(section, form.tree.getSubkeyOrEmpty(section), fields);
  });
  const additionalFields = form.additionalFields?.definitions.map(({ name, type }) => ({
    stName: name,
    nType: type,
    stRealName: `${additionalSectionName}_${name}`,
    stSubKey: additionalSectionName,
  }));
  return [...descriptionsOfDeclaredFields, ...(additionalFields ?? [])];
}
