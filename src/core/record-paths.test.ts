/*
 * Checks that paths can be split and joined without loss, and that trees built from them keep
 * different folders apart.
 */
import { expect, it } from "vitest";
import { joinSegments, pathSegments, samePath, treeFromPaths } from "./record-paths.ts";

it("paths keep segments with any characters", () => {
  const segments = ["Sales", "North\\West", "a `quote`", "two\r\nlines"];
  // The same characters are two segments in the first case and one in the second. The grave
  // accents preserve this difference.
  expect([joinSegments(["A", "B"]), joinSegments(["A\\B"])]).toEqual(["A\\B", "`A\\B`"]);
  expect(pathSegments(joinSegments(segments))).toEqual(segments);
  expect([pathSegments(""), samePath(["A\\B"], ["A", "B"])]).toEqual([[], false]);
});

it("the tree has one node per path, even if a folder's name contains a backslash", () => {
  interface Node {
    text: string;
    id: number;
    children: Node[];
  }
  const rows: [id: number, path: string][] = [
    [1, "A\\B\\x"],
    [2, "`A\\B`\\y"],
    [3, "A\\z"],
    [4, ""],
    [5, "A\\z"],
  ];
  const tree = treeFromPaths(
    rows,
    ([, path]) => pathSegments(path),
    (segments, row): Node => ({ text: segments.at(-1)!, id: row?.[0] ?? 0, children: [] }),
  );
  const shown = (nodes: Node[]): string =>
    nodes.map(({ text, id, children }) => `${text}${id || ""}(${shown(children)})`).join();
  // Folders without a row show no id. The empty path of row 4 creates no node, and row 5 is
  // dropped because row 3 has the same path.
  expect(shown(tree)).toBe("A(B(x1()),z3()),A\\B(y2())");
});
