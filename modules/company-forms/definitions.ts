/** Reads the definitions of company-defined forms. Level 0 is the applicant's form, 1 and above are the approval steps. */
import { codecs, type FormContext, findNames, type SchemeField, schemeFields } from "#forms";
import { bool, CConfig, copyValue, LocaleCompare, text } from "#records";

/** Defines a field, or a column of a list. `expression` is its formula. */
export interface FieldDefinition extends SchemeField {
  /** A field with choices begins with the first one, unless the user can also enter other texts. */
  initialValue: string;
  isReadOnly: boolean;
  isRequired: boolean;
  decimals: number | undefined;
  scripts: CConfig;
  sortKey: string;
}

/** Defines a group of fields, or a list of rows. */
export interface SectionDefinition {
  name: string;
  /** 1 for a list of rows. */
  type: number;
  isList: boolean;
  /** False if the scheme no longer defines the section, but the request still has values of it. */
  isDefined: boolean;
  /** The fields, in the order in which their formulas are computed. */
  fields: readonly FieldDefinition[];
  sortKey: string;
}

export const sectionKeyOf = (section: SectionDefinition): string => `Fields\\${section.name}`;

export const sortByKey = <T extends { sortKey: string }>(list: readonly T[]): T[] =>
  [...list].sort((a, b) => LocaleCompare(a.sortKey, b.sortKey));

const readSortKey = (tree: CConfig, name: string): string => text.readAt(tree, "", "Sequence") + name;

/** In lists, only the bool true makes a column read-only. In groups, every value except 0 and "false" does. */
function isReadOnly(tree: CConfig, isList: boolean): boolean {
  const value = tree.ReadRawValue("", "Readonly");
  return isList ? value === true : !["", "0", "false"].includes(String(value ?? ""));
}

function initialValueOf(tree: CConfig, { allowsOtherValues, choices }: SchemeField): string {
  const value = tree.ReadRawValue("", "Value");
  if (!Array.isArray(value)) return String(value);
  const defaultChoice = value.find((one) => one !== "") ?? "";
  return allowsOtherValues && !choices.includes(defaultChoice) ? "" : defaultChoice;
}

function readFieldDefinition(tree: CConfig, name: string, isList: boolean): FieldDefinition {
  const valueTree = new CConfig();
  copyValue(tree, valueTree, "Value");
  const definitionFromValue = schemeFields(valueTree)[0]!;
  const precision = tree.ReadRawValue("", "Precision");
  const scripts = tree.getSubkeyOrEmpty("Processors");
  return {
    ...definitionFromValue,
    name,
    expression: text.readAt(scripts, "", "On Inner Updated"),
    initialValue: initialValueOf(tree, definitionFromValue),
    isReadOnly: isReadOnly(tree, isList),
    isRequired: !bool.readAt(tree, "", "AllowBlank"),
    decimals: precision === undefined ? undefined : Number(precision),
    scripts,
    sortKey: readSortKey(tree, name),
  };
}

/**
 * Returns the definitions of a form. Those of a finished approval step have its number, but steps may have been skipped or
 * repeated. So they are those that define most of its values.
 */
function findDefinitionsOf(form: CConfig, { isNew, editable, level, options }: FormContext): CConfig {
  if (isNew) return form;
  const isFinishedStep = !editable && level > 0;
  const allSteps = isFinishedStep ? options.getSubkeyOrEmpty("Fields").listSubkeyNames(false) : [];
  const pathsOfDefinitions = form
    .listValueNames()
    .filter(({ stKey }) => stKey.endsWith("\\Vars\\"))
    .map(({ stKey, stValue }) => `${stKey.replace(/(\\\d+)?\\Vars\\$/, "")}\\${stValue}`);
  const countDefinitions = (definitions: CConfig) =>
    pathsOfDefinitions.filter((path) => definitions.IsSubkeyExist(path)).length;
  return [level, ...allSteps]
    .map((step) => options.getSubkeyOrEmpty(`Fields\\${step}`))
    .reduce((best, other) => (countDefinitions(other) > countDefinitions(best) ? other : best));
}

/** Returns the groups and lists of a request's latest form. In a new request the form defines them, otherwise the scheme. */
export function readSectionDefinitions(context?: FormContext): SectionDefinition[] {
  const latestForm = context?.trees.at(-1)?.getSubkeyOrEmpty("Fields");
  if (!context || !latestForm) return [];
  const sectionDefinitionsTree = findDefinitionsOf(latestForm, context);
  const sections = latestForm.listSubkeyNames(false).map((name): SectionDefinition => {
    const type = codecs.count.read(latestForm.ObtainSubkey(name), "Type") ?? 0;
    const isList = type === 1;
    const definition = sectionDefinitionsTree.getSubkeyOrEmpty(name);
    const fieldNames = definition.listSubkeyNames(false).filter((one) => definition.IsValueExist(one, "Value"));
    const fields = fieldNames
      // in groups, names that begin with ~ or ! aren't fields, but stored display texts of other fields
      .filter((one) => isList || !/^[~!]/.test(one))
      .map((one) => readFieldDefinition(definition.ObtainSubkey(one), one, isList));
    return { name, type, isList, isDefined: !definition.IsEmpty(), fields, sortKey: readSortKey(definition, name) };
  });
  return sortByKey(sections);
}

/** Returns the names of the fields from which a formula or script computes the value of `field`. */
export function sourceFieldNamesOf(
  field: FieldDefinition,
  ownSection: SectionDefinition,
  allSections: readonly SectionDefinition[],
): string[] {
  const scriptAfterOtherSectionsChange = text.readAt(field.scripts, "", "On Outer Updated");
  const namesOfOtherFields = (section: SectionDefinition) =>
    section.fields.filter((other) => other !== field).map(({ name }) => name);
  return [
    ...new Set([
      ...findNames(field.expression, namesOfOtherFields(ownSection)),
      ...findNames(scriptAfterOtherSectionsChange, allSections.flatMap(namesOfOtherFields)),
    ]),
  ];
}
