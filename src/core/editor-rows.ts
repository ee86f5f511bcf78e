import { CSV } from "./csv.ts";
import type { Column } from "./record.ts";

const csvStyle = ["|", ",", "`"] as const;

function readOlderRows(json: string): unknown[][] {
  try {
    const list: unknown = JSON.parse(json);
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}

/**
 * Rows of the desktop client's editor, stored as CSV beside the tree that the server makes from them. Older records
 * have them as JSON in the value `olderName`.
 */
export function editorRows(path: string, name: string, olderName = ""): Column<unknown[][]> {
  return {
    sent: true,
    has: (tree) => tree.IsValueExist(path, name),
    read(tree) {
      if (tree.IsValueExist(path, name)) return CSV.Import(tree.ReadString(path, name), ...csvStyle);
      return readOlderRows(tree.ReadString(path, olderName));
    },
    write(tree, list) {
      if (list) tree.WriteString(path, name, CSV.Export(list as string[][], CSV.QT_IN_DEMAND, ...csvStyle));
    },
  };
}
