/** Puts the language packs together: each area of the client keeps its texts in a file of its own. */
import { mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { Plugin } from "vite";

export type PackTable = Record<string, { Title?: string[]; Tip?: string[] }>;

const readJson = async (path: string): Promise<PackTable> => JSON.parse(await readFile(path, "utf8"));

/** One locale's main pack of the shell. */
export async function readMainPack(root: string, locale: string): Promise<PackTable> {
  const folder = join(root, locale, "main");
  const files = (await readdir(folder)).sort();
  return Object.assign({}, ...(await Promise.all(files.map((file) => readJson(join(folder, file))))));
}

/** The form in which servers keep packs: a byte-order mark and an object in round brackets. */
export async function writePack(path: string, pack: PackTable): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  await writeFile(path, `\ufeff(${JSON.stringify(pack)})`);
}

export function languagePacks(root: string): Plugin {
  let out = "";
  return {
    name: "language-packs",
    configResolved({ build }) {
      out = join(build.outDir, "lpk");
    },
    async closeBundle() {
      for (const locale of ["en", "chs"]) {
        await writePack(join(out, locale, "main.json"), await readMainPack(root, locale));
        await writePack(join(out, locale, "login.json"), await readJson(join(root, locale, "login.json")));
      }
      await writeFile(join(out, "index.json"), `\ufeff${await readFile(join(root, "index.json"), "utf8")}`);
    },
  };
}
