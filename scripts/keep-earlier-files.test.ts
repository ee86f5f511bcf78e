/*
 * Runs several builds after each other in one folder and checks which view scripts are left. Each
 * build goes into `fresh`, gets its lists, takes over earlier files from `dist` and then replaces
 * it. The build's name is in its script's file name, so the returned names tell whose scripts
 * remain.
 */
import { mkdir, rename, rm, utimes, writeFile } from "node:fs/promises";
import { dirname } from "node:path";
import { afterEach, expect, it } from "vitest";
import { keepEarlierFiles } from "./keep-earlier-files.ts";
import { listFiles, writeManifests } from "./manifests.ts";

const root = `build/keep-${process.pid}`;
afterEach(() => rm(root, { recursive: true, force: true }));

/**
 * Makes a build, which replaces the one before some hours later. Returns the modules' view scripts that are there, each
 * with the name of its build.
 */
async function build(name: string, hoursLater: number, modules = ["Try"]): Promise<string[]> {
  const [before, now] = [`${root}/dist`, `${root}/fresh`];
  const viewScripts = modules.map((module) => `DRes/Plugin/${module}/fend/view-${name}.js`);
  for (const file of ["mobile/main.html", ...viewScripts]) {
    await mkdir(dirname(`${now}/${file}`), { recursive: true });
    await writeFile(`${now}/${file}`, name);
  }
  // The lists come before the earlier files are copied in, so they name this build's own files
  // only. That is how the next build tells them from older ones.
  await writeManifests(now);
  // Before the first build there is no `dist`, so the list is empty.
  for (const file of await listFiles(before).catch(() => [])) {
    // Sets the files back in time instead of waiting.
    const time = Date.now() / 1000 - hoursLater * 3600;
    await utimes(`${before}/${file}`, time, time);
  }
  await keepEarlierFiles(before, now);
  await rm(before, { recursive: true, force: true });
  await rename(now, before);
  return (await listFiles(before)).flatMap((file) => /view-(\w+)/.exec(file)?.[1] ?? []);
}

it("a deleted module doesn't come back with later builds", async () => {
  await build("a", 0, ["Try", "Deleted"]);
  // A second "a" would be the deleted module's script.
  expect(await build("b", 1)).toEqual(["a", "b"]);
  expect(await build("c", 1)).toEqual(["a", "b", "c"]);
});

it("the files of the previous build stay, and those of older ones if they were replaced on the same day", async () => {
  expect(await build("a", 0)).toEqual(["a"]);
  expect(await build("b", 1000)).toEqual(["a", "b"]);
  expect(await build("c", 1)).toEqual(["a", "b", "c"]);
  // c is in the previous build's list and stays, however old. a and b aren't, and 1000 hours are
  // more than a day.
  expect(await build("d", 1000)).toEqual(["c", "d"]);
});

it("neither another file beside the modules nor a lost list stops a build", async () => {
  await build("a", 0);
  await writeFile(`${root}/dist/DRes/Plugin/.DS_Store`, "");
  await writeManifests(`${root}/dist`);
  // Without its list, all files in the module's folder count as the previous build's.
  await rm(`${root}/dist/DRes/Plugin/Try/fend/files.json`);
  expect(await build("b", 1000)).toEqual(["a", "b"]);
});
