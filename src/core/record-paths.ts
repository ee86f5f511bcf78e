/** Paths of records, such as documents in folders: segments joined by backslashes. */
import { CSV } from "./csv.ts";

const [delimiter, quote] = ["\\", "`"];

/** Splits a path. A segment that contains a backslash is enclosed in grave accents. */
export const pathSegments = (path: string): string[] => CSV.Import(path, undefined, delimiter, quote)[0] ?? [];
export const joinSegments = (segments: readonly string[]): string =>
  CSV.Export([segments], CSV.QT_IN_DEMAND, undefined, delimiter, quote);

/** Returns the department's path relative to its branch. */
export const departmentPathInBranch = (branchPath: string, departmentPath: string): string =>
  departmentPath.startsWith(`${branchPath}\\`) ? departmentPath.slice(branchPath.length + 1) : departmentPath;

export const samePath = (a: readonly string[], b: readonly string[]): boolean =>
  a.length === b.length && a.every((segment, index) => segment === b[index]);

/**
 * Builds a tree with a node for each row and for each folder on its path. `make` creates a node; for a folder, `row` is
 * undefined. Of several rows with the same path, only the first gets a node.
 */
export function treeFromPaths<R, N extends { children: N[] }>(
  rows: readonly R[],
  segmentsOf: (row: R) => readonly string[],
  make: (segments: readonly string[], row: R | undefined) => N,
): N[] {
  const topNodes: N[] = [];
  const nodesByPath = new Map<string, N>();
  for (const row of rows) {
    const segments = segmentsOf(row);
    let siblings = topNodes;
    segments.forEach((_, index) => {
      const nodePath = segments.slice(0, index + 1);
      const nodeKey = JSON.stringify(nodePath);
      let node = nodesByPath.get(nodeKey);
      if (!node) {
        node = make(nodePath, nodePath.length === segments.length ? row : undefined);
        nodesByPath.set(nodeKey, node);
        siblings.push(node);
      }
      siblings = node.children;
    });
  }
  return topNodes;
}
