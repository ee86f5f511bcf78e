/*
 * Runs the real module build on a small module in a temporary folder, then looks at the script it
 * produces or expects the build to fail. The helper writes the module around the given entry
 * source, builds it and returns the script's text. One case shows that Vue and the client API stay
 * references to the page's globals; the others pass entries whose imports must make the build
 * reject.
 */
import { mkdir, readFile, rm, writeFile } from "node:fs/promises";
import { afterAll, describe, expect, it, vi } from "vitest";
import { withBuildId } from "../src/app/build-files.ts";
import { buildIdPlaceholder } from "./build-id.ts";
import { buildModule } from "./build-modules.ts";

/**
 * The depth matters: from `module` inside this folder, `../../../src` leads to the project's own
 * `src`.
 */
const root = `build/try-${process.pid}`;
afterAll(() => rm(root, { recursive: true, force: true }));

async function build(entry: string): Promise<string> {
  const folder = `${root}/module`;
  await mkdir(`${folder}/lpk`, { recursive: true });
  await writeFile(`${folder}/module.json`, '{ "name": "BMOD - Try" }');
  await writeFile(`${folder}/entry.ts`, entry);
  // A sibling of the module's folder counts as another module. Its file must exist, or the build
  // would fail because of a missing file instead of the import check.
  await mkdir(`${root}/other`, { recursive: true });
  await writeFile(`${root}/other/grades.ts`, "export const grades = [];");
  await buildModule(folder, `${root}/out`);
  // `buildModule` leaves a placeholder for the build's id in file names, so the path is made with
  // the same placeholder.
  const script = withBuildId("fend/mobile/js/module.js", buildIdPlaceholder);
  return readFile(`${root}/out/DRes/Plugin/BMOD - Try/${script}`, "utf8");
}

describe("the build of a business module", () => {
  it("uses the page's Vue and public API", async () => {
    const script = await build('import { ref } from "vue"; import { lpk } from "#client"; ref(lpk("a"));');
    expect(script).toContain("Vue");
    expect(script).toContain("mobileClient");
    // A bundled copy of Vue would go far beyond this length.
    expect(script.length).toBeLessThan(500);
  });

  it.each([
    ["parts of Vant with a copy of their own", 'import { Button } from "vant/es/button"; console.log(Button);'],
    ["the shell's source", 'import { lpk } from "../../../src/app/lpk.ts"; lpk("a");'],
    ["another module's managers", 'import { grades } from "../other/grades.ts"; console.log(grades);'],
    ["names that the public API doesn't have", 'import { lpk, given } from "#client"; lpk(given());'],
    ["missing files", 'import { x } from "nowhere"; x();'],
  ])("refuses %s", async (_, entry) => {
    vi.spyOn(console, "error").mockImplementation(() => {});
    await expect(build(entry)).rejects.toThrow();
  });
});
