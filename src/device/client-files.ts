/** The client's own files on the phone. The app serves its pages from a folder; each update creates a new folder. */
import { WebView } from "@capacitor/core";
import { Directory, Filesystem } from "@capacitor/filesystem";
import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex } from "@noble/hashes/utils.js";
import { clientFileUrl } from "../app/address.ts";
import { fetchBytes } from "./http.ts";
import { attempt, isIos, toBase64, withTimeout } from "./native.ts";

export interface FileEntry {
  /** Path in the client's folder. */
  file: string;
  /** SHA-256 of the content; "" for files that a company may edit after the build. */
  hash: string;
}

export const listName = "files.json";

const newFolder = "next";
/** Location of a client folder. After a restart iPhones look for it only in `ionic_built_snapshots`. */
const locationOf = (path = "") =>
  isIos()
    ? { directory: Directory.LibraryNoCloud, path: `ionic_built_snapshots${path}` }
    : { directory: Directory.Data, path: `client${path}` };
const fileIn = (file: string, folder = newFolder) => locationOf(`/${folder}/${file}`);

const hashOfBytes = (bytes: Uint8Array): string => bytesToHex(sha256(bytes));
const hashOf = (base64: string): string => hashOfBytes(Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0)));

/** Lists the files of the running client. */
export async function installedFiles(): Promise<FileEntry[]> {
  const list = await attempt(async () => (await fetch(clientFileUrl(`/${listName}`), { cache: "no-store" })).json());
  return Array.isArray(list) ? list : [];
}

/** Name of the folder in use; "" for the files that the app was installed with. */
export async function currentFolder(): Promise<string> {
  const { path } = await WebView.getServerBasePath();
  // folder names are timestamps
  return /\/(\d+)$/.exec(path)?.[1] ?? "";
}

const write = (file: string, data: string, folder?: string): Promise<unknown> =>
  Filesystem.writeFile({ ...fileIn(file, folder), data, recursive: true });

const removeFolder = (name: string): Promise<void> => Filesystem.rmdir({ ...locationOf(`/${name}`), recursive: true });

/** True if an interrupted update has already downloaded the file. */
async function isDownloaded({ file, hash }: FileEntry): Promise<boolean> {
  const found = await attempt(() => Filesystem.readFile(fileIn(file)));
  return typeof found?.data === "string" && hashOf(found.data) === hash;
}

/** Returns a file of the running client; null if its hash is wrong. A full phone may have written only a part of it. */
async function readOwnFile({ file, hash }: FileEntry): Promise<Blob | null> {
  const response = await attempt(() => fetch(clientFileUrl(`/${encodeURI(file)}`), { cache: "no-store" }));
  if (!response?.ok) return null;
  const content = await response.blob();
  return hashOfBytes(new Uint8Array(await content.arrayBuffer())) === hash ? content : null;
}

/** Error for a file that couldn't be downloaded. The next try keeps the files that were already downloaded. */
class DownloadError extends Error {}

/** Returns the content in base64. Checks it only if the file has a hash. */
async function download({ file, hash }: FileEntry, server: string): Promise<string> {
  const data = await fetchBytes(`${server}/${encodeURI(file)}`);
  if (data === null) throw new DownloadError(`${file} cannot be loaded`);
  if (hash !== "" && hashOf(data) !== hash) throw new DownloadError(`${file} is damaged`);
  return data;
}

/** Adds the missing hashes to a list. They are computed from the server's files. */
export const withHashes = (list: readonly FileEntry[], server: string): Promise<FileEntry[]> =>
  Promise.all(
    list.map(async (entry) => (entry.hash === "" ? { ...entry, hash: hashOf(await download(entry, server)) } : entry)),
  );

const parallelTasks = 6;

/** Runs `work` for several items at a time. After a failure, starts no more, waits for the running ones and rejects. */
async function forEachParallel<T>(all: readonly T[], work: (item: T) => Promise<unknown>): Promise<void> {
  const remaining = [...all];
  const worker = async (): Promise<void> => {
    for (let item = remaining.shift(); item !== undefined; item = remaining.shift()) await work(item);
  };
  const stop = (error: unknown): never => {
    remaining.length = 0;
    throw error;
  };
  const ends = await Promise.allSettled(Array.from({ length: parallelTasks }, () => worker().catch(stop)));
  for (const end of ends) if (end.status === "rejected") throw end.reason;
}

export async function intactFiles(list: readonly FileEntry[]): Promise<FileEntry[]> {
  const intact = new Set<FileEntry>();
  await forEachParallel(list, async (entry) => (await readOwnFile(entry)) && intact.add(entry));
  return list.filter((entry) => intact.has(entry));
}

/** Downloads the damaged files of a folder again. Returns false if there were none. */
export async function repairFolder(folder: string, server: string): Promise<boolean> {
  const list = await installedFiles();
  if (list.length === 0) throw new DownloadError(`${listName} is damaged`);
  const intact = new Set(await intactFiles(list));
  const damaged = list.filter((entry) => !intact.has(entry));
  await forEachParallel(damaged, async (entry) =>
    withTimeout(write(entry.file, await download(entry, server), folder)),
  );
  return damaged.length > 0;
}

/** Writes the files of a new version to its folder. The phone uses them only after `install`. */
export async function fillFolder(newFiles: readonly FileEntry[], installed: readonly FileEntry[], server: string) {
  // by hash, because the names of most files change with each build
  const installedFile = new Map(installed.map((entry) => [entry.hash, entry]));
  const isResumed = await attempt(() => Filesystem.stat(locationOf(`/${newFolder}`)));
  try {
    await forEachParallel(newFiles, async (entry) => {
      if (isResumed && (await isDownloaded(entry))) return;
      const same = installedFile.get(entry.hash);
      const existing = same ? await readOwnFile(same) : null;
      await write(entry.file, existing ? await toBase64(existing) : await download(entry, server));
    });
  } catch (error) {
    // the phone may be full, so free its space
    if (!(error instanceof DownloadError)) await attempt(() => removeFolder(newFolder));
    throw error;
  }
}

const asData = (text: string): Promise<string> => toBase64(new Blob([text]));

/** The app's first page is the host selection. In the app's folder it is called index.html. */
const firstPage = "local_select_host.html";

/** Adds the last files to the new version's folder, and gives it its final name. Returns the folder's path. */
export async function completeFolder(list: readonly FileEntry[], release: object): Promise<string> {
  const first = await Filesystem.readFile(fileIn(firstPage));
  await write("index.html", first.data as string);
  await write("release.json", await asData(JSON.stringify(release)));
  await write(listName, await asData(JSON.stringify(list)));
  const folder = locationOf(`/${Date.now()}`);
  const { path: from, directory } = locationOf(`/${newFolder}`);
  await Filesystem.rename({ from, to: folder.path, directory, toDirectory: directory });
  const { uri } = await Filesystem.getUri(folder);
  return decodeURI(uri.replace(/^file:\/\//, ""));
}

/** Makes the app use the client's files in this folder. The app then reloads the page, perhaps before this promise resolves. */
export async function install(path: string): Promise<void> {
  await Promise.all([WebView.setServerBasePath({ path }), WebView.persistServerBasePath()]);
}

/** Removes the folders of earlier versions. */
export async function removeOldFolders(): Promise<void> {
  const inUse = await currentFolder();
  // "" means that the app uses the files that it was installed with. Its next start may still use one of the folders.
  if (inUse === "") return;
  const { files } = await Filesystem.readdir(locationOf());
  for (const { name } of files) if (name !== newFolder && name !== inUse) await removeFolder(name);
}
