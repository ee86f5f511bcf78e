/** Names that are the steps to a record, such as folders and last its own name, joined by backslashes. */
import { CSV } from "./csv.ts";

const [delimiter, quote] = ["\\", "`"];

/** A step that holds a backslash itself stands between grave accents. */
export const pathSegments = (path: string): string[] => CSV.Import(path, undefined, delimiter, quote)[0] ?? [];
export const joinSegments = (steps: readonly string[]): string =>
  CSV.Export([steps], CSV.QT_IN_DEMAND, undefined, delimiter, quote);

/** The department's path below its branch. */
export const CalcDptPath = (branch: string, department: string): string =>
  department.startsWith(`${branch}\\`) ? department.slice(branch.length + 1) : department;

export const samePath = (a: readonly string[], b: readonly string[]): boolean =>
  a.length === b.length && a.every((step, index) => step === b[index]);

/**
 * One node for each step, below those before it. `make` gets the way to the node, and its row when it is the last step
 * of one; a row whose way has a node already adds none.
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
