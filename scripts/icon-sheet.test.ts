/*
 * Writes small SVG files into a temporary folder and runs `combineIcons` on style rules that name
 * them. Each drawing's path holds its icon's name, so the tests can find it in the combined
 * picture.
 */
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { combineIcons } from "./icon-sheet.ts";

let folder = "";
const ruleFor = (name: string) => `.icon-${name} {\n  --icon: url("./${name}.svg");\n}\n`;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "icons-"));
  const draw = (name: string, box: number) =>
    writeFile(join(folder, `${name}.svg`), `<svg viewBox="0 0 ${box} ${box}"><path d="${name}"/></svg>`);
  await Promise.all([draw("a", 256), draw("b", 256), draw("c", 256), draw("wide", 87)]);
});
afterAll(() => rm(folder, { recursive: true }));

it("draws the icons side by side and keeps all other rules", () => {
  const css = combineIcons(`${ruleFor("a")}.big { font-size: 2em; }\n${ruleFor("b")}${ruleFor("c")}`, folder);
  expect(css.match(/mask-image/g)).toHaveLength(1);
  expect(css).toContain(".big { font-size: 2em; }");
  expect(css).toContain(".icon-a,.icon-b,.icon-c {");
  // Three icons make a sheet of 3 * 288 - 32 = 832. The second starts at 288, and 288 / (832 -
  // 256) is 50%.
  expect(css).toContain(".icon-b { -webkit-mask-position: 50% 0; }");
  expect(css).toMatch(/translate\(288\)'%3E%3Cpath d='b'/);
});

// This file's viewBox is 87 wide, not 256.
it("refuses an icon of another size", () => {
  expect(() => combineIcons(ruleFor("wide"), folder)).toThrow("no icon");
});
