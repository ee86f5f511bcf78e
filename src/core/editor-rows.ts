import { CSV } from "./csv.ts";
import type { Column } from "./record.ts";

const csvSpecialCharacters = ["|", ",", "`"] as const;

function readJsonRows(json: string): unknown[][] {
  try {
    const rows: unknown = JSON.parse(json);
    return Array.isArray(rows) ? rows : [];
  } catch {
    return [];
  }
}

/**
 * Defines a column for the rows that users enter in an editor of the desktop client. The rows are stored as CSV text in
 * the value `name`. The server also converts them to a tree, which it stores in the same record. Older records have the
 * rows as JSON text in the value `olderName`.
 */
export function editorRows(path: string, name: string, olderName = ""): Column<unknown[][]> {
  return {
    sent: true,
    has: (tree) => tree.IsValueExist(path, name),
    read(tree) {
      if (tree.IsValueExist(path, name)) return CSV.Import(tree.ReadString(path, name), ...csvSpecialCharacters);
      return readJsonRows(tree.ReadString(path, olderName));
    },
    write(tree, list) {
      if (list) tree.WriteString(path, name, CSV.Export(list as string[][], CSV.QT_IN_DEMAND, ...csvSpecialCharacters));
    },
  };
}
