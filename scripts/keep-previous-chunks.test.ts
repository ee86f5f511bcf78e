/*
 * Lays out two builds with chosen file times, then checks which scripts `keepPreviousChunks`
 * copies from one to the other. Each file contains the name of its build, which shows whether a
 * copy has overwritten a newer file.
 */
import { mkdir, readdir, readFile, rm, utimes, writeFile } from "node:fs/promises";
import { afterAll, expect, it } from "vitest";
import { keepPreviousChunks } from "./keep-previous-chunks.ts";

const root = `build/keep-${process.pid}`;
afterAll(() => rm(root, { recursive: true, force: true }));

async function write(build: string, name: string, secondsAgo = 0): Promise<void> {
  await mkdir(`${root}/${build}/mobile/assets`, { recursive: true });
  await writeFile(`${root}/${build}/mobile/${name}`, build);
  const time = Date.now() / 1000 - secondsAgo;
  await utimes(`${root}/${build}/mobile/${name}`, time, time);
}

it("a new build keeps the scripts of the previous one, and no older ones", async () => {
  // Without a page in the earlier build, this returns before it reads or copies anything.
  await keepPreviousChunks(`${root}/none`, `${root}/now`);
  const day = 24 * 3600;
  await write("before", "main.html", day);
  // Five seconds older than its page: the same build. `late-0.js` is a whole day older than the
  // page, beyond the limit of ten minutes, and is dropped.
  await write("before", "assets/late-1.js", day + 5);
  await write("before", "assets/same-1.js", day + 5);
  await write("before", "assets/late-0.js", 2 * day);
  await write("now", "assets/same-1.js");
  await keepPreviousChunks(`${root}/before`, `${root}/now`);
  expect((await readdir(`${root}/now/mobile/assets`)).sort()).toEqual(["late-1.js", "same-1.js"]);
  expect(await readFile(`${root}/now/mobile/assets/same-1.js`, "utf8")).toBe("now");
});
