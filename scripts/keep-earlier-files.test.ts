import { mkdir, rename, rm, utimes, writeFile } from "node:fs/promises";
import { afterAll, expect, it } from "vitest";
import { keepEarlierFiles } from "./keep-earlier-files.ts";
import { listFiles, writeManifests } from "./manifests.ts";

const root = `build/keep-${process.pid}`;
afterAll(() => rm(root, { recursive: true, force: true }));

const view = (build: string) => `DRes/Plugin/BMOD - Try/fend/mobile/js/view-${build}.js`;

/** Makes a build, which replaces the one before some hours later. Returns the builds whose files are there. */
async function build(name: string, hoursLater: number): Promise<string[]> {
  const [before, now] = [`${root}/dist`, `${root}/fresh`];
  await mkdir(`${now}/mobile`, { recursive: true });
  await mkdir(`${now}/DRes/Plugin/BMOD - Try/fend/mobile/js`, { recursive: true });
  for (const file of ["mobile/main.html", view(name)]) await writeFile(`${now}/${file}`, name);
  await writeManifests(now);
  for (const file of await listFiles(before).catch(() => [])) {
    const time = Date.now() / 1000 - hoursLater * 3600;
    await utimes(`${before}/${file}`, time, time);
  }
  await keepEarlierFiles(before, now);
  await rm(before, { recursive: true, force: true });
  await rename(now, before);
  return (await listFiles(before)).flatMap((file) => /view-(\w+)/.exec(file)?.[1] ?? []);
}

it("the files of the previous build stay, and those of older ones if they were replaced on the same day", async () => {
  expect(await build("a", 0)).toEqual(["a"]);
  expect(await build("b", 1000)).toEqual(["a", "b"]);
  expect(await build("c", 1)).toEqual(["a", "b", "c"]);
  expect(await build("d", 1000)).toEqual(["c", "d"]);
});
