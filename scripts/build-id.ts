/**
 * Puts the build's id into the names of texts and module scripts, and into the pages, which load them by these names
 * (src/app/build-files.ts).
 */
import { createHash } from "node:crypto";
import { readFile, rename, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { listFiles } from "./manifests.ts";

/** Stands for the id until all files have been built, because the id depends on them. */
export const buildIdPlaceholder = "id-of-this-build";

const pageFiles = ["mobile/login.html", "mobile/main.html"];

/** Hash of all files outside `mobile/`. Those in `mobile/` have a hash in their names, or aren't cached. */
export async function computeBuildId(root: string): Promise<string> {
  const files = (await listFiles(root)).filter((file) => !file.startsWith("mobile/"));
  const hash = createHash("sha256");
  for (const file of files) hash.update(file).update(await readFile(join(root, file)));
  return hash.digest("hex").slice(0, 8);
}

/** Replaces the placeholder in the names of all files. */
export async function insertBuildIdInFileNames(root: string, id: string): Promise<void> {
  for (const file of await listFiles(root)) {
    const newName = file.replace(buildIdPlaceholder, id);
    if (newName !== file) await rename(join(root, file), join(root, newName));
  }
}

export async function insertBuildIdInPages(root: string, id: string): Promise<void> {
  for (const page of pageFiles) {
    const html = await readFile(join(root, page), "utf8");
    if (!html.includes(buildIdPlaceholder)) throw new Error(`${page} has no place for the build's id`);
    await writeFile(join(root, page), html.replace(buildIdPlaceholder, id));
  }
}
