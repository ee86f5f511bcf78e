import { readdir } from "node:fs/promises";

/** Returns the names of the folders in a folder. Skips files: macOS adds `.DS_Store` to folders that people open. */
export async function listFolders(path: string): Promise<string[]> {
  const entries = await readdir(path, { withFileTypes: true });
  return entries.filter((entry) => entry.isDirectory()).map(({ name }) => name);
}
