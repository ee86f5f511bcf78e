/** Paths of records, such as a document in its folders: names joined by backslashes. */
import { CSV } from "./csv.ts";

const [delimiter, quote] = ["\\", "`"];

/** A segment that contains a backslash is quoted with grave accents. */
export const pathSegments = (path: string): string[] => CSV.Import(path, undefined, delimiter, quote)[0] ?? [];
export const joinSegments = (steps: readonly string[]): string =>
  CSV.Export([steps], CSV.QT_IN_DEMAND, undefined, delimiter, quote);

/** Returns the department's path relative to its branch. */
export const CalcDptPath = (branch: string, department: string): string =>
  department.startsWith(`${branch}\\`) ? department.slice(branch.length + 1) : department;

export const samePath = (a: readonly string[], b: readonly string[]): boolean =>
  a.length === b.length && a.every((step, index) => step === b[index]);

/**
 * Builds a tree with one node per path segment. `make` gets the node's path, and the row if the row's path ends there.
 * Rows with equal paths share one node, made from the first.
 */
export function treeFromPaths<R, N extends { children: N[] }>(
  rows: readonly R[],
  stepsOfRow: (row: R) => readonly string[],
  make: (steps: readonly string[], row: R | undefined) => N,
): N[] {
  const top: N[] = [];
  const nodes = new Map<string, N>();
  for (const row of rows) {
    const steps = stepsOfRow(row);
    let beside = top;
    steps.forEach((_, index) => {
      const way = steps.slice(0, index + 1);
      const key = JSON.stringify(way);
      let node = nodes.get(key);
      if (!node) {
        node = make(way, way.length === steps.length ? row : undefined);
        nodes.set(key, node);
        beside.push(node);
      }
      beside = node.children;
    });
  }
  return top;
}
