/**
 * Puts the build's id into the names of texts and module scripts, and into the pages, which load them by these names
 * (src/app/build-files.ts).
 */
import { createHash } from "node:crypto";
import { readFile, rename, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { filesIn } from "./manifests.ts";

/** Stands for the id until all files have been built, because the id depends on them. */
export const buildIdPlaceholder = "id-of-this-build";

const pages = ["mobile/login.html", "mobile/main.html"];

/** Hash of all files outside `mobile/`. Those in `mobile/` have a hash in their names, or aren't cached. */
export async function buildIdOf(root: string): Promise<string> {
  const files = (await filesIn(root)).filter((file) => !file.startsWith("mobile/"));
  const hash = createHash("sha256");
  for (const file of files) hash.update(file).update(await readFile(join(root, file)));
  return hash.digest("hex").slice(0, 8);
}

/** Replaces the placeholder in the names of all files. */
export async function nameFiles(root: string, id: string): Promise<void> {
  for (const file of await filesIn(root)) {
    const name = file.replace(buildIdPlaceholder, id);
    if (name !== file) await rename(join(root, file), join(root, name));
  }
}

export async function insertBuildId(root: string, id: string): Promise<void> {
  for (const page of pages) {
    const html = await readFile(join(root, page), "utf8");
    if (!html.includes(buildIdPlaceholder)) throw new Error(`${page} has no place for the build's id`);
    await writeFile(join(root, page), html.replace(buildIdPlaceholder, id));
  }
}
