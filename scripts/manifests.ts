/** Writes lists of the client's files. The phone app compares them with its own files to find updates. */
import { createHash } from "node:crypto";
import { readdir, readFile, writeFile } from "node:fs/promises";
import { join, relative, sep } from "node:path";
import { listFolders } from "./list-folders.ts";

interface ManifestEntry {
  file: string;
  hash: string;
}

export const manifestFileName = "files.json";
const modulesFolder = "DRes/Plugin";
/** Files that a company may change after the build. The phone app always downloads them. */
const changeableFiles = ["mobile/settings.json"];

/** Returns the folder of the module to which a file belongs, or "" for the client's own files. */
export const moduleFolderOf = (file: string): string => /^DRes\/Plugin\/[^/]+/.exec(file)?.[0] ?? "";

/** Returns the paths of all files in a folder, with slashes and sorted. */
export async function listFiles(folder: string): Promise<string[]> {
  const folderEntries = await readdir(folder, { recursive: true, withFileTypes: true });
  return folderEntries
    .filter((entry) => entry.isFile())
    .map((entry) => relative(folder, join(entry.parentPath, entry.name)).split(sep).join("/"))
    .sort();
}

async function makeManifest(
  folder: string,
  isExcluded: (file: string) => boolean = () => false,
): Promise<ManifestEntry[]> {
  const files = (await listFiles(folder)).filter((file) => file !== manifestFileName && !isExcluded(file));
  return Promise.all(
    files.map(async (file) => {
      const content = await readFile(join(folder, file));
      return { file, hash: createHash("sha256").update(content).digest("hex") };
    }),
  );
}

const writeManifest = (folder: string, list: ManifestEntry[]): Promise<void> =>
  writeFile(join(folder, manifestFileName), `${JSON.stringify(list, null, 1)}\n`);

/** Writes one list at the root, and one in each module's folder. */
export async function writeManifests(root: string): Promise<void> {
  for (const name of await listFolders(join(root, modulesFolder)).catch(() => [])) {
    const folder = join(root, modulesFolder, name, "fend");
    await writeManifest(folder, await makeManifest(folder));
  }
  const isModuleFile = (file: string) => file.startsWith(`${modulesFolder}/`);
  if (!(await readdir(root)).includes("mobile")) return;
  const manifestWithoutModules = await makeManifest(root, isModuleFile);
  await writeManifest(
    root,
    manifestWithoutModules.map((entry) => (changeableFiles.includes(entry.file) ? { ...entry, hash: "" } : entry)),
  );
}

/** All files in the lists of a built client, as paths from its root. If a list is lost, all files in its folder. */
export async function listFilesInManifests(root: string): Promise<string[]> {
  const moduleNames = await listFolders(join(root, modulesFolder)).catch(() => []);
  const fileListPromises = ["", ...moduleNames.map((name) => `${modulesFolder}/${name}/fend/`)].map(async (folder) => {
    const manifestText = await readFile(join(root, folder, manifestFileName), "utf8").catch(() => null);
    const manifest: ManifestEntry[] = manifestText ? JSON.parse(manifestText) : await makeManifest(join(root, folder));
    return manifest.map(({ file }) => folder + file);
  });
  return (await Promise.all(fileListPromises)).flat();
}

/** Writes the list for the phone app's folder: one list of all files, with those of the modules. */
export async function writePhoneAppFileList(root: string): Promise<void> {
  await writeManifest(root, await makeManifest(root, (file) => file === "index.html"));
}
