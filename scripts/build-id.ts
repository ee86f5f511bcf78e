/** Writes the build's id into the pages. They add it to the addresses of texts and modules (src/app/version-query.ts). */
import { createHash } from "node:crypto";
import { readdir, readFile, writeFile } from "node:fs/promises";
import { join, relative, sep } from "node:path";

/** Is in the pages until all files have been built, because the id depends on them. */
export const buildIdPlaceholder = "id of this build";

const pages = ["mobile/login.html", "mobile/main.html"];

/** Hash of all files outside `mobile/`. Those in `mobile/` have a hash in their names, or aren't cached. */
async function hashOf(root: string): Promise<string> {
  const found = await readdir(root, { recursive: true, withFileTypes: true });
  const files = found
    .filter((entry) => entry.isFile())
    .map((entry) => relative(root, join(entry.parentPath, entry.name)).split(sep).join("/"))
    .filter((file) => !file.startsWith("mobile/"))
    .sort();
  const hash = createHash("sha256");
  for (const file of files) hash.update(file).update(await readFile(join(root, file)));
  return hash.digest("hex").slice(0, 8);
}

export async function insertBuildId(root: string): Promise<void> {
  const id = await hashOf(root);
  for (const page of pages) {
    const html = await readFile(join(root, page), "utf8");
    if (!html.includes(buildIdPlaceholder)) throw new Error(`${page} has no place for the build's id`);
    await writeFile(join(root, page), html.replace(buildIdPlaceholder, id));
  }
}
