import { resolve } from "node:path";
import ts from "typescript";
import { expect, it } from "vitest";
import { findUncalledMembers } from "./uncalled-members.ts";

const code = `
interface Door { open(): void }
class Gate implements Door { open() {} mend() {} }
class Wall { paint() {} mend() {} private bricks = 2; GetEntityById() {} lean(o: { top: number }) { return o.top; } }
class Fence extends Wall { override paint() {} climb() {} top = 1 }
const others = { Measure: () => 1, onMeasured() {}, length: 3 };
export function pass(door: Door, fence: Fence) { door.open(); fence.paint(); fence.mend(); const { climb } = fence; new Wall().lean(fence); }
`;

it("finds uncalled members, also if another class has one of the same name; those that third-party code calls may stay", async () => {
  const path = resolve("src/fence.ts");
  const host = ts.createCompilerHost({});
  const { getSourceFile } = host;
  host.getSourceFile = (file, version) =>
    file === path ? ts.createSourceFile(path, code, version, true) : getSourceFile(file, version);
  const found = await findUncalledMembers(ts.createProgram([path], { noLib: true, types: [] }, host));
  expect(found.map((one) => /nothing calls (\w+)/.exec(one)?.[1])).toEqual(["mend", "bricks", "Measure"]);
});
