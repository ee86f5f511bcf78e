/*
 * Runs the steps of build-id.ts on small sets of files in a temporary folder and compares the
 * resulting ids. Each call of `build` starts from an empty folder and returns the text of
 * main.html, which is then just the id.
 */
import { mkdir, readFile, rm, writeFile } from "node:fs/promises";
import { afterAll, expect, it } from "vitest";
import { buildIdPlaceholder, computeBuildId, insertBuildIdInFileNames, insertBuildIdInPages } from "./build-id.ts";

/**
 * The process id keeps test runs at the same time out of each other's folder.
 */
const root = `build/id-${process.pid}`;
afterAll(() => rm(root, { recursive: true, force: true }));

async function build(files: Record<string, string>): Promise<string> {
  await rm(root, { recursive: true, force: true });
  await Promise.all(["mobile", "lpk"].map((folder) => mkdir(`${root}/${folder}`, { recursive: true })));
  const pages = { "mobile/main.html": buildIdPlaceholder, "mobile/login.html": buildIdPlaceholder };
  for (const [path, text] of Object.entries({ ...pages, ...files })) await writeFile(`${root}/${path}`, text);
  // Computed before the renaming, because file names are part of the hash.
  const id = await computeBuildId(root);
  await insertBuildIdInFileNames(root, id);
  await insertBuildIdInPages(root, id);
  return readFile(`${root}/mobile/main.html`, "utf8");
}

it("the build's id changes with a text, but not with a file that has its own hash", async () => {
  const texts = `lpk/main-${buildIdPlaceholder}.json`;
  const id = await build({ [texts]: "Hello" });
  expect(id).toMatch(/^[0-9a-f]{8}$/);
  expect(await readFile(`${root}/mobile/login.html`, "utf8")).toBe(id);
  expect(await readFile(`${root}/lpk/main-${id}.json`, "utf8")).toBe("Hello");
  // Files in `mobile/` are left out of the hash, so this added script doesn't change the id.
  expect(await build({ [texts]: "Hello", "mobile/main-1234.js": "new" })).toBe(id);
  expect(await build({ [texts]: "Good morning" })).not.toBe(id);
});
