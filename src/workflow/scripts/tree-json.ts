/** Config trees as JSON, for the transfer between the page and the interpreter. */
import { CConfig } from "../../core/config.ts";
import type { Dictionary, KeyNode, StoredValue } from "../../core/config-node.ts";

/** The key of an object that stands for a tree. The null character avoids conflicts with names of fields. */
export const serializedTreeKey = "\0tree";

export const isSerializedTree = <D>(value: unknown): value is { [serializedTreeKey]: D } =>
  typeof value === "object" && value !== null && Object.hasOwn(value, serializedTreeKey);

export function makeTreeFromNode(node: KeyNode): CConfig {
  const tree = new CConfig();
  tree.Replace("", new CConfig(node));
  return tree;
}

/** A key of a tree that stays on the page. Scripts read its tables by its number. */
export interface KeyOnPage {
  stNameWithCase: string;
  number: number;
  /** Only if there are few values. */
  tblValues?: Dictionary<StoredValue>;
  hasSubkeys: boolean;
}
type TableName = "tblValues" | "tblSubkeys";

const maxValuesSentWithKey = 50;

/** The trees in a script's inputs. Scripts read them key by key, because a scheme may have a table of all employees. */
export class TreesOnPage {
  private readonly keys: KeyNode[] = [];
  /** The index of each key in `keys`, so that a key that many scripts use is there only once. */
  private readonly indexByKey = new Map<KeyNode, number>();

  addKey(key: KeyNode): KeyOnPage {
    const { stNameWithCase, tblValues, tblSubkeys } = key;
    const number = this.indexByKey.get(key) ?? this.keys.push(key) - 1;
    this.indexByKey.set(key, number);
    const hasFewValues = Object.keys(tblValues).length <= maxValuesSentWithKey;
    const hasSubkeys = Object.keys(tblSubkeys).length > 0;
    return { stNameWithCase, number, hasSubkeys, ...(hasFewValues && { tblValues }) };
  }

  /** Returns an entry of a key's table as JSON, or without a name all entries. */
  readTable(keyNumber: number, tableName: TableName, name?: string): string | undefined {
    const table = this.keys[keyNumber]![tableName];
    const toJsonValue = (entry: unknown) => (tableName === "tblSubkeys" ? this.addKey(entry as KeyNode) : entry);
    if (name !== undefined) return table[name] && JSON.stringify(toJsonValue(table[name]));
    return JSON.stringify(Object.entries(table).map(([key, entry]) => [key, toJsonValue(entry)]));
  }
}
