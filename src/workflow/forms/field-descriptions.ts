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

const valueTypeIn = (section: CConfig, name: string): number =>
  section.IsValueExist("", name) ? section.GetValueType("", name) : CConfig.TYPE_STRING;

/** Returns the entry of a field that has no column: a value in a subkey, a list of rows, or a text for readers. */
function describeFieldWithoutColumn(
  key: string,
  field: Field | Rows,
  stSubKey: string,
  section: CConfig,
): FormFieldEntry {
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
  const thirdPartyFieldName = nameOfSavedText ? `!${String(nameOfSavedText).slice(1)}` : fieldName;
  return { stName: thirdPartyFieldName, nType: CConfig.TYPE_STRING, stRealName: fieldName, stSubKey };
}

export function describeFields(form: LiveForm): FormFieldEntry[] {
  const shownFields = new Set(form.fieldGroups.flatMap(({ fields }) => fields));
  const descriptionsOfDeclaredFields = Object.entries(form.fields).flatMap(([section, all]) => {
    const shownSectionFields = Object.entries(all as Record<string, Field | Rows>).filter(([, field]) =>
      shownFields.has(field),
    );
    if (shownSectionFields.length === 0) return [];
    const sectionTree = form.tree.getSubkeyOrEmpty(section);
    const columns = sectionTree.listValueNames(false).filter(({ stValue }) => !/^[~!]/.test(stValue));
    const columnNames = columns.map(({ stValue }) => stValue);
    const columnEntries = columnNames.map((stName) => {
      const fieldName = shownSectionFields.find(([key]) => key === stName)?.[1].name ?? `${section}_${stName}`;
      return { stName, nType: valueTypeIn(sectionTree, stName), stRealName: fieldName, stSubKey: section };
    });
    const fieldsWithoutColumn = shownSectionFields.filter(([key]) => !columnNames.includes(key));
    return [
      ...columnEntries,
      ...fieldsWithoutColumn.map(([key, field]) => describeFieldWithoutColumn(key, field, section, sectionTree)),
    ];
  });
  const additionalFieldsTree = form.tree.getSubkeyOrEmpty(additionalSectionName);
  const additionalFields = [...shownFields].filter(({ name }) => name.startsWith(`${additionalSectionName}_`));
  return [
    ...descriptionsOfDeclaredFields,
    ...additionalFields.map(({ name }) => {
      const stName = name.slice(additionalSectionName.length + 1);
      return {
        stName,
        nType: valueTypeIn(additionalFieldsTree, stName),
        stRealName: name,
        stSubKey: additionalSectionName,
      };
    }),
  ];
}
