/** Builds the language packs. In the source, each area of the client has its own file of texts. */
import { mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { Plugin } from "vite";
import { withBuildId } from "../src/app/build-files.ts";
import { buildIdPlaceholder } from "./build-id.ts";

export type LanguagePack = Record<string, { Title?: string[]; Tip?: string[] }>;

const readPackFile = async (path: string): Promise<LanguagePack> => JSON.parse(await readFile(path, "utf8"));

/** Merges the files of a folder. Throws if a key is in two of them. */
export async function readPackFolder(folder: string): Promise<LanguagePack> {
  const pack: LanguagePack = {};
  const files = (await readdir(folder)).filter((file) => file.endsWith(".json"));
  for (const file of files.sort()) {
    for (const [key, entry] of Object.entries(await readPackFile(join(folder, file)))) {
      if (Object.hasOwn(pack, key)) throw new Error(`${join(folder, file)}: "${key}" is also in another file`);
      pack[key] = entry;
    }
  }
  return pack;
}

/** One locale's main pack of the shell. */
export const readMainPack = (root: string, locale: string): Promise<LanguagePack> =>
  readPackFolder(join(root, locale, "main"));

/** Writes a pack in the servers' format: a byte-order mark and an object in round brackets. */
export async function writePack(path: string, pack: LanguagePack): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  await writeFile(path, `\ufeff(${JSON.stringify(pack)})`);
}

export function makeLanguagePackPlugin(root: string): Plugin {
  let outputFolder = "";
  return {
    name: "language-packs",
    /** Called by Vite when it has read all options. */
    configResolved({ build }) {
      outputFolder = join(build.outDir, "lpk");
    },
    async closeBundle() {
      for (const locale of ["en", "chs"]) {
        const packs = {
          main: await readMainPack(root, locale),
          login: await readPackFile(join(root, locale, "login.json")),
        };
        for (const [page, pack] of Object.entries(packs)) {
          const path = join(outputFolder, locale, `${page}.json`);
          await writePack(withBuildId(path, buildIdPlaceholder), pack);
          // third-party code reads this file
          await writePack(path, pack);
        }
      }
      await writeFile(join(outputFolder, "index.json"), `\ufeff${await readFile(join(root, "index.json"), "utf8")}`);
    },
  };
}
