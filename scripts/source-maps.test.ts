/*
 * Checks that source maps survive both building and joining. Two small modules are written to a
 * folder of this process, built into one output folder, and requested together from the file
 * server. The test then looks up the position of each throw in the joined text with the map at its
 * end.
 */
import { mkdir, rm, writeFile } from "node:fs/promises";
import { SourceMap } from "node:module";
import { afterAll, expect, it, vi } from "vitest";
import { ClientFileServer } from "../server/files.ts";
import { buildModule } from "./build-modules.ts";

// Vitest moves this call above the imports, so the code they load already sees the replaced flag.
vi.mock("../server/client-folder.ts", () => ({ isForDevelopment: true }));
const root = `build/maps-${process.pid}`;
afterAll(() => rm(root, { recursive: true, force: true }));

it("in the joined scripts of modules, each error has its place in the source", async () => {
  const modules = ["a", "b"];
  for (const name of modules) {
    await mkdir(`${root}/${name}/lpk`, { recursive: true });
    await writeFile(`${root}/${name}/module.json`, JSON.stringify({ name }));
    await writeFile(`${root}/${name}/style.css`, ".a { color: red; }");
    await writeFile(`${root}/${name}/entry.ts`, `import "./style.css";\n\nthrow new Error("${name}");`);
    await buildModule(`${root}/${name}`, `${root}/out`);
  }
  const paths = modules.map((name) => `/DRes/Plugin/${name}/fend/mobile/js/module-id-of-this-build.js`);
  const query = new URLSearchParams({ file_list: paths.join("|"), common_header: "\r\n" });
  const lines = String((await new ClientFileServer([`${root}/out`]).joinFiles(query)).body).split("\n");
  // The map is inside the last comment line as a data address, so what follows the comma is its
  // JSON in base64.
  const map = new SourceMap(JSON.parse(atob(lines.findLast((line) => line.startsWith("//# "))!.split(",")[1]!)));
  const places = lines.flatMap((line, row) => {
    const column = line.indexOf("throw ");
    return column < 0 ? [] : [map.findEntry(row, column)];
  });
  expect(places).toMatchObject(
    modules.map((name) => ({
      originalSource: expect.stringContaining(`/${name}/entry.ts`),
      originalLine: 2,
      originalColumn: 0,
    })),
  );
});
