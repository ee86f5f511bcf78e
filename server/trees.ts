/** Config trees written as plain objects: what forms ask, schemes' options, and stored forms. */
import { CConfig } from "../src/core/config.ts";

export const sameTree = (a: CConfig, b: CConfig): boolean => a.SaveIni() === b.SaveIni();

const writers = {
  text: (tree: CConfig, name: string, value: unknown = "") => tree.WriteString("", name, value),
  dword: (tree: CConfig, name: string, value: unknown = 0) => tree.WriteDWord("", name, value),
  qword: (tree: CConfig, name: string, value: unknown = "0") => tree.WriteQWord("", name, String(value)),
  double: (tree: CConfig, name: string, value: unknown = 0) => tree.WriteDouble("", name, value),
  bool: (tree: CConfig, name: string, value: unknown = false) => tree.WriteBool("", name, value),
  texts: (tree: CConfig, name: string, value: unknown = []) => tree.WriteVStr("", name, value),
  formula: (tree: CConfig, name: string, value: unknown = "") => tree.WriteString("", name, value, true),
};

const wordOf: Record<number, keyof typeof writers> = {
  [CConfig.TYPE_STRING]: "text",
  [CConfig.TYPE_DWORD]: "dword",
  [CConfig.TYPE_QWORD]: "qword",
  [CConfig.TYPE_DOUBLE]: "double",
  [CConfig.TYPE_BOOL]: "bool",
};

type Kind = keyof typeof writers;
/** A value's type, perhaps with what a new form begins with; or a subkey. */
export interface ColumnTree {
  [name: string]: Kind | readonly [kind: Kind, begin: unknown] | ColumnTree;
}

/** `{ "Leave Info": { Employee: "dword", Days: ["double", 0.5] } }` */
export function columns(given: ColumnTree | CConfig, tree = new CConfig()): CConfig {
  if (given instanceof CConfig) return given;
  for (const [name, column] of Object.entries(given)) {
    if (typeof column === "string") writers[column](tree, name);
    else if (Array.isArray(column)) writers[column[0] as Kind](tree, name, column[1]);
    else columns(column as ColumnTree, tree.GainSubkey(name));
  }
  return tree;
}

export interface ValueTree {
  [name: string]: string | number | bigint | boolean | readonly string[] | ValueTree | CConfig;
}

function kindOf(value: unknown): Kind {
  if (Array.isArray(value)) return "texts";
  if (typeof value === "bigint") return "qword";
  if (typeof value === "boolean") return "bool";
  if (typeof value === "string") return "text";
  return Number.isInteger(value) ? "dword" : "double";
}

/**
 * `{ "Appeal Types": ["考勤", "薪资"], Days: 3 }`; where `like` has a value of that name, in its type. Lines have no
 * subkeys there: the columns of their section say what their cells are.
 */
export function values(given: ValueTree | CConfig, like = new CConfig(), tree = new CConfig()): CConfig {
  if (given instanceof CConfig) return given;
  for (const [name, value] of Object.entries(given)) {
    if (value instanceof CConfig) {
      tree.Replace(name, value);
    } else if (typeof value === "object" && !Array.isArray(value)) {
      const inside = like.IsSubkeyExist(name) ? like.ObtainSubkeyIfExist(name) : like;
      values(value as ValueTree, inside, tree.GainSubkey(name));
    } else {
      const known = like.IsValueExist("", name) ? wordOf[like.GetValueType("", name)] : undefined;
      writers[known ?? kindOf(value)](tree, name, value);
    }
  }
  return tree;
}
