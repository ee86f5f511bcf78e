/** Reads the definitions of company-defined forms. Level 0 is the applicant's form, 1 and above are the approval steps. */
import { codecs, type FormContext, type SchemeField, schemeFields } from "#forms";
import { CConfig, copyValue, LocaleCompare } from "#records";

/** A field, or a column of a list. `expression` is its formula. */
export interface Variable extends SchemeField {
  /** A field with choices begins with the first one, unless the user can also enter other texts. */
  initialValue: string;
  isReadOnly: boolean;
  isRequired: boolean;
  /** Number of decimals. */
  precision: number | undefined;
  scripts: CConfig;
  sortKey: string;
}

/** A group of fields, or a list of rows. */
export interface VariableSet {
  name: string;
  /** 1 for a list of rows. */
  type: number;
  isList: boolean;
  /** False if the scheme no longer defines the set, but the request still has values of it. */
  isDefined: boolean;
  /** The fields, in the order in which their formulas are computed. */
  variables: readonly Variable[];
  sortKey: string;
}

export const sectionOf = (set: VariableSet): string => `Fields\\${set.name}`;

export const sorted = <T extends { sortKey: string }>(list: readonly T[]): T[] =>
  [...list].sort((a, b) => LocaleCompare(a.sortKey, b.sortKey));

const sortKey = (tree: CConfig, name: string): string => tree.ReadString("", "Sequence") + name;

/** In lists, only the bool true makes a column read-only. In groups, every value except 0 and "false" does. */
function isReadOnly(tree: CConfig, isList: boolean): boolean {
  const value = tree.ReadRawValue("", "Readonly");
  return isList ? value === true : !["", "0", "false"].includes(String(value ?? ""));
}

function initialValueOf(tree: CConfig, { allowsOtherValues, choices }: SchemeField): string {
  const value = tree.ReadRawValue("", "Value");
  if (!Array.isArray(value)) return String(value);
  const first = value.find((one) => one !== "") ?? "";
  return allowsOtherValues && !choices.includes(first) ? "" : first;
}

function readVariable(tree: CConfig, name: string, isList: boolean): Variable {
  const value = new CConfig();
  copyValue(tree, value, "Value");
  const field = schemeFields(value)[0]!;
  const precision = tree.ReadRawValue("", "Precision");
  const scripts = tree.ObtainSubkeyIfExist("Processors");
  return {
    ...field,
    name,
    expression: scripts.ReadString("", "On Inner Updated"),
    initialValue: initialValueOf(tree, field),
    isReadOnly: isReadOnly(tree, isList),
    isRequired: !tree.ReadBool("", "AllowBlank"),
    precision: precision === undefined ? undefined : Number(precision),
    scripts,
    sortKey: sortKey(tree, name),
  };
}

/** Returns the groups and lists of a request's latest form. In a new request the form defines them, otherwise the scheme. */
export function setsOf(context?: FormContext): VariableSet[] {
  const form = context?.trees.at(-1)?.ObtainSubkeyIfExist("Fields");
  if (!context || !form) return [];
  const defined = context.isNew ? form : context.options.ObtainSubkeyIfExist(`Fields\\${context.level}`);
  const sets = form.GetAllSubkeys(false).map((name): VariableSet => {
    const type = codecs.count.read(form.ObtainSubkey(name), "Type") ?? 0;
    const isList = type === 1;
    const tree = defined.ObtainSubkeyIfExist(name);
    const names = tree.GetAllSubkeys(false).filter((one) => tree.IsValueExist(one, "Value"));
    const variables = names
      // in groups, names that begin with ~ or ! aren't fields, but stored display texts of other fields
      .filter((one) => isList || !/^[~!]/.test(one))
      .map((one) => readVariable(tree.ObtainSubkey(one), one, isList));
    return { name, type, isList, isDefined: !tree.IsEmpty(), variables, sortKey: sortKey(tree, name) };
  });
  return sorted(sets);
}

const normalizeWords = (text: string): string => ` ${text.replace(/[^\p{L}\p{N}_]+/gu, " ").trim()} `;

/** Finds the variables that a script uses, by whole words: "iCfValues.Hours" doesn't match "Hour". */
function variablesIn(script: string, variables: readonly Variable[]): string[] {
  const scriptWords = normalizeWords(script);
  return variables.map(({ name }) => name).filter((name) => scriptWords.includes(normalizeWords(name)));
}

/** Returns the names of the fields from which a formula or script computes the value of `variable`. */
export function sourcesOf(variable: Variable, own: VariableSet, all: readonly VariableSet[]): string[] {
  const outer = variable.scripts.ReadString("", "On Outer Updated");
  const others = (set: VariableSet) => set.variables.filter((other) => other !== variable);
  return [...new Set([...variablesIn(variable.expression, others(own)), ...variablesIn(outer, all.flatMap(others))])];
}
