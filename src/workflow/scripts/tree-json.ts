/** Config trees as JSON, for the transfer between the page and the interpreter. */
import { CConfig } from "../../core/config.ts";
import type { KeyNode } from "../../core/config-node.ts";

/** The key of an object that stands for a tree. The null character avoids conflicts with names of fields. */
export const serializedTreeKey = "\0tree";

export const isSerializedTree = <D>(value: unknown): value is { [serializedTreeKey]: D } =>
  typeof value === "object" && value !== null && Object.hasOwn(value, serializedTreeKey);

export function makeTreeFromNode(node: KeyNode): CConfig {
  const tree = new CConfig();
  tree.Replace("", new CConfig(node));
  return tree;
}
