/** Builds config trees from plain objects: the columns of forms, options of schemes, and filled forms. */
import { CConfig } from "../src/core/config.ts";

export const isSameTree = (a: CConfig, b: CConfig): boolean => a.toIni() === b.toIni();

const valueWriters = {
  text: (tree: CConfig, name: string, value: unknown = "") => tree.WriteString("", name, value),
  dword: (tree: CConfig, name: string, value: unknown = 0) => tree.WriteDWord("", name, value),
  qword: (tree: CConfig, name: string, value: unknown = "0") => tree.WriteQWord("", name, String(value)),
  double: (tree: CConfig, name: string, value: unknown = 0) => tree.WriteDouble("", name, value),
  bool: (tree: CConfig, name: string, value: unknown = false) => tree.WriteBool("", name, value),
  texts: (tree: CConfig, name: string, value: unknown = []) => tree.WriteVStr("", name, value),
  formula: (tree: CConfig, name: string, value: unknown = "") => tree.WriteString("", name, value, true),
};

const valueTypeByNumber: Record<number, keyof typeof valueWriters> = {
  [CConfig.TYPE_STRING]: "text",
  [CConfig.TYPE_DWORD]: "dword",
  [CConfig.TYPE_QWORD]: "qword",
  [CConfig.TYPE_DOUBLE]: "double",
  [CConfig.TYPE_BOOL]: "bool",
};

type ValueType = keyof typeof valueWriters;
/** Columns by their names: a type, `[type, initial value]`, or a subkey with columns of its own. */
export interface ColumnTree {
  [name: string]: ValueType | readonly [type: ValueType, initial: unknown] | ColumnTree;
}

/** Builds the columns of a form from `{ "Leave Info": { Employee: "dword", Days: ["double", 0.5] } }`. */
export function makeColumnTree(source: ColumnTree | CConfig, tree = new CConfig()): CConfig {
  if (source instanceof CConfig) return source;
  for (const [name, column] of Object.entries(source)) {
    if (typeof column === "string") valueWriters[column](tree, name);
    else if (Array.isArray(column)) valueWriters[column[0] as ValueType](tree, name, column[1]);
    else makeColumnTree(column as ColumnTree, tree.GainSubkey(name));
  }
  return tree;
}

export interface ValueTree {
  [name: string]: string | number | bigint | boolean | readonly string[] | ValueTree | CConfig;
}

function valueTypeOf(value: unknown): ValueType {
  if (Array.isArray(value)) return "texts";
  if (typeof value === "bigint") return "qword";
  if (typeof value === "boolean") return "bool";
  if (typeof value === "string") return "text";
  return Number.isInteger(value) ? "dword" : "double";
}

/**
 * Builds a tree of values: `{ "Appeal Types": ["考勤", "薪资"], Days: 3 }`. Where `types` has a value of the same name, its
 * type is used. Cells of a list's rows have the types of the columns in their section.
 */
export function makeTree(source: ValueTree | CConfig, types = new CConfig(), tree = new CConfig()): CConfig {
  if (source instanceof CConfig) return source;
  for (const [name, value] of Object.entries(source)) {
    if (value instanceof CConfig) {
      tree.Replace(name, value);
    } else if (typeof value === "object" && !Array.isArray(value)) {
      const subkeyTypes = types.IsSubkeyExist(name) ? types.getSubkeyOrEmpty(name) : types;
      makeTree(value as ValueTree, subkeyTypes, tree.GainSubkey(name));
    } else {
      const definedType = types.IsValueExist("", name) ? valueTypeByNumber[types.GetValueType("", name)] : undefined;
      valueWriters[definedType ?? valueTypeOf(value)](tree, name, value);
    }
  }
  return tree;
}
