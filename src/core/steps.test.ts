/*
 * Checks that steps survive being joined to one path and split again, and that rows with such
 * paths become a tree without mixing up similar names.
 */
import { expect, it } from "vitest";
import { joinSteps, sameSteps, stepsOf, treeOfSteps } from "./steps.ts";

it("come back as they were, whatever a step holds", () => {
  const steps = ["Sales", "North\\West", "a `quote`", "two\r\nlines"];
  // Backquotes around a step that holds a backslash keep the single step "A\B" apart from the two
  // steps "A" and "B".
  expect([joinSteps(["A", "B"]), joinSteps(["A\\B"])]).toEqual(["A\\B", "`A\\B`"]);
  expect(stepsOf(joinSteps(steps))).toEqual(steps);
  expect([stepsOf(""), sameSteps(["A\\B"], ["A", "B"])]).toEqual([[], false]);
});

it("make one node for each way, also when a folder's name holds a backslash", () => {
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
  const tree = treeOfSteps(
    rows,
    ([, path]) => stepsOf(path),
    (steps, row): Node => ({ text: steps.at(-1)!, id: row?.[0] ?? 0, children: [] }),
  );
  const shown = (nodes: Node[]): string =>
    nodes.map(({ text, id, children }) => `${text}${id || ""}(${shown(children)})`).join();
  // A and B have no row of their own, so their id is 0 and isn't shown. Row 4 has no steps and
  // adds no node; row 5 repeats the path of row 3, whose id stays.
  expect(shown(tree)).toBe("A(B(x1()),z3()),A\\B(y2())");
});
