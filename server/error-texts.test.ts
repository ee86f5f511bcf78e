/*
 * Checks that the error ids quoted in the server's sources and in the practice sources of the
 * modules have a text, once for each of two locales. The ids are collected by a pattern from the
 * source text, without running it. They are then looked up in the main and login packs or, for a
 * module, in the main pack and the module's own.
 */
import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, it } from "vitest";
import { readPackFolder } from "../scripts/language-packs.ts";
import { listFolders } from "../scripts/list-folders.ts";

async function idsIn(folder: string, isMeant: (file: string) => boolean): Promise<Set<string>> {
  const files = (await readdir(folder, { recursive: true })).filter((file) => /\.ts$/.test(file) && isMeant(file));
  const sources = await Promise.all(files.map((file) => readFile(join(folder, file), "utf8")));
  // The id must fill a whole double-quoted literal, such as "err.diz.empty". The look-arounds keep
  // the quotes out of the match.
  return new Set(sources.flatMap((source) => source.match(/(?<=")err\.[\w.]+(?=")/g) ?? []));
}

const modules = await listFolders("modules");

it.each(["en", "chs"])("every error id of the server has a text in %s", async (locale) => {
  const shell = await readPackFolder(`lpk/${locale}/main`);
  const login = JSON.parse(await readFile(`lpk/${locale}/login.json`, "utf8"));
  const missing = async (ids: Set<string>, pack: object) => [...ids].filter((id) => !Object.hasOwn(pack, id));
  // the main page needs the error texts of the login page, too, because the same errors occur there
  const errors = Object.entries(login).filter(([id]) => id.startsWith("err."));
  expect(shell).toMatchObject(Object.fromEntries(errors));
  // skip the error ids in tests, because users never see them
  const own = await idsIn("server", (file) => !/\.test\.ts$|^for-tests/.test(file));
  expect(await missing(own, { ...shell, ...login })).toEqual([]);
  for (const name of modules) {
    const ids = await idsIn(join("modules", name), (file) => /(^|\/)practice/.test(file) && !file.endsWith(".test.ts"));
    // If a module's pack can't be read, it counts as empty, so the main pack must then have all of
    // the module's ids.
    const pack = await readPackFolder(join("modules", name, "lpk", locale)).catch(() => ({}));
    expect(await missing(ids, { ...shell, ...pack }), name).toEqual([]);
  }
});
