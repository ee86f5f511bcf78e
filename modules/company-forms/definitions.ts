/** What a company has designed: sets of fields for each level of a request, 0 its own form, 1… the approval steps. */
import { type SchemeField, type Setting, schemeFields, wires } from "#forms";
import { CConfig, copyValue, LocaleCompare } from "#records";

/** A field of a set, or a column of a set of lines. `expression` is its formula. */
export interface Variable extends SchemeField {
  /** What a new form holds: of a list the first entry, unless people type their own. */
  begins: string;
  isReadOnly: boolean;
  isRequired: boolean;
  /** As the scheme says it. */
  precision: number | undefined;
  scripts: CConfig;
  sortKey: string;
}

export interface VariableSet {
  name: string;
  /** 1: lines. */
  type: number;
  isLines: boolean;
  /** false: nothing says any more what its values are. */
  isDefined: boolean;
  /** In the order in which formulas are computed. */
  variables: readonly Variable[];
  sortKey: string;
}

export const sectionOf = (set: VariableSet): string => `Fields\\${set.name}`;

export const sorted = <T extends { sortKey: string }>(list: readonly T[]): T[] =>
  [...list].sort((a, b) => LocaleCompare(a.sortKey, b.sortKey));

const sortKey = (tree: CConfig, name: string): string => tree.ReadString("", "Sequence") + name;

/** Lines take "Readonly" only as a truth value; forms take everything that stands for yes. */
function isReadOnly(tree: CConfig, isLines: boolean): boolean {
  const value = tree.ReadRawValue("", "Readonly");
  return isLines ? value === true : !["", "0", "false"].includes(String(value ?? ""));
}

function beginOf(tree: CConfig, { takesOthers, choices }: SchemeField): string {
  const value = tree.ReadRawValue("", "Value");
  if (!Array.isArray(value)) return String(value);
  const first = value.find((one) => one !== "") ?? "";
  return takesOthers && !choices.includes(first) ? "" : first;
}

function readVariable(tree: CConfig, name: string, isLines: boolean): Variable {
  const value = new CConfig();
  copyValue(tree, value, "Value");
  const field = schemeFields(value)[0]!;
  const precision = tree.ReadRawValue("", "Precision");
  const scripts = tree.ObtainSubkeyIfExist("Processors");
  return {
    ...field,
    name,
    expression: scripts.ReadString("", "On Inner Updated"),
    begins: beginOf(tree, field),
    isReadOnly: isReadOnly(tree, isLines),
    isRequired: !tree.ReadBool("", "AllowBlank"),
    precision: precision === undefined ? undefined : Number(precision),
    scripts,
    sortKey: sortKey(tree, name),
  };
}

/** The sets of a request's newest form. What is not filed yet has its definitions in the form, later they lie in the scheme. */
export function setsOf(at?: Setting): VariableSet[] {
  const form = at?.trees.at(-1)?.ObtainSubkeyIfExist("Fields");
  if (!at || !form) return [];
  const defined = at.isNew ? form : at.options.ObtainSubkeyIfExist(`Fields\\${at.level}`);
  const sets = form.GetAllSubkeys(false).map((name): VariableSet => {
    const type = wires.count.read(form.ObtainSubkey(name), "Type") ?? 0;
    const isLines = type === 1;
    const tree = defined.ObtainSubkeyIfExist(name);
    const names = tree.GetAllSubkeys(false).filter((one) => tree.IsValueExist(one, "Value"));
    const variables = names
      // such values of a form are texts for those who only read
      .filter((one) => isLines || !/^[~!]/.test(one))
      .map((one) => readVariable(tree.ObtainSubkey(one), one, isLines));
    return { name, type, isLines, isDefined: !tree.IsEmpty(), variables, sortKey: sortKey(tree, name) };
  });
  return sorted(sets);
}

const words = (text: string): string => ` ${text.replace(/[^\p{L}\p{N}_]+/gu, " ").trim()} `;

/** A script says nothing of what it looks at, but names it: "iCfValues.Hours" means no "Value" and no "Hour". */
function namedIn(script: string, variables: readonly Variable[]): string[] {
  const said = words(script);
  return variables.map(({ name }) => name).filter((name) => said.includes(words(name)));
}

/** What a result follows from: the variables that its scripts name, computed ones too. */
export function sourcesOf(variable: Variable, own: VariableSet, all: readonly VariableSet[]): string[] {
  const outer = variable.scripts.ReadString("", "On Outer Updated");
  const others = (set: VariableSet) => set.variables.filter((other) => other !== variable);
  return [...new Set([...namedIn(variable.expression, others(own)), ...namedIn(outer, all.flatMap(others))])];
}
