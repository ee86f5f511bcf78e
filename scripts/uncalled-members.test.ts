/*
 * Runs the search on one invented source file that exists only in memory. Its classes share names
 * on purpose, so that a call must be matched to the class it means and not just to a name. The
 * expected list holds just the members that should be reported; the others show what must be left
 * alone.
 */
import { resolve } from "node:path";
import ts from "typescript";
import { expect, it } from "vitest";
import { findUncalledMembers } from "./uncalled-members.ts";

const code = `
interface Door { open(): void }
class Gate implements Door { open() {} mend() {} }
class Wall { paint() {} mend() {} private bricks = 2; GetEntityById() {} lean(o: { top: number }) { return o.top; } }
class Fence extends Wall { override paint() {} climb() {} top = 1 }
class Tower { climbUp() {} climbDown() {} look() {} }
class Castle extends Tower {}
declare function addAliases(of: object, names: object): void;
addAliases(Tower, { ClimbUp: "climbUp", Look: "look" });
addAliases(Castle, { ClimbDown: "climbDown" });
const others = { Measure: () => 1, onMeasured() {}, length: 3 };
export function pass(door: Door, fence: Fence) { door.open(); fence.paint(); fence.mend(); const { climb } = fence; new Wall().lean(fence); new Tower().look(); }
`;

it("finds members that only third-party code calls, or nobody", async () => {
  // The path must be under src, because files outside the checked folders are ignored.
  const path = resolve("src/fence.ts");
  const host = ts.createCompilerHost({});
  const { getSourceFile } = host;
  // The last argument sets the parent links of the nodes, which the search reads before it asks
  // for a type checker.
  host.getSourceFile = (file, version) =>
    file === path ? ts.createSourceFile(path, code, version, true) : getSourceFile(file, version);
  const found = await findUncalledMembers(ts.createProgram([path], { noLib: true, types: [] }, host));
  // Cuts off the path in front and the advice after the first full stop.
  expect(found.map((problem) => problem.replace(/^\S+ |\. .*/g, ""))).toEqual([
    "nothing calls mend", // another class has a member of the same name, which is called
    "nothing calls bricks",
    "only third-party code calls climbUp",
    "nothing calls Measure",
  ]);
});
