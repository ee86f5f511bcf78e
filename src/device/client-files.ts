/** The client's own files on the phone. The app serves its pages from a folder; each update creates a new folder. */
import { WebView } from "@capacitor/core";
import { Directory, Filesystem } from "@capacitor/filesystem";
import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex } from "@noble/hashes/utils.js";
import { clientFileUrl } from "../app/address.ts";
import { fetchAsBase64 } from "./http.ts";
import { attempt, isIos, toBase64, withTimeout } from "./native.ts";

export interface FileEntry {
  /** Path in the client's folder. */
  file: string;
  /** SHA-256 of the content; "" for files that a company may edit after the build. */
  hash: string;
}

export const fileListName = "files.json";

const newFolderName = "next";
/** Location of a client folder. After a restart iPhones look for it only in `ionic_built_snapshots`. */
const diskLocationOf = (path = "") =>
  isIos()
    ? { directory: Directory.LibraryNoCloud, path: `ionic_built_snapshots${path}` }
    : { directory: Directory.Data, path: `client${path}` };
const fileLocationOf = (file: string, folder = newFolderName) => diskLocationOf(`/${folder}/${file}`);

const hashOfBytes = (bytes: Uint8Array): string => bytesToHex(sha256(bytes));
const hashOfBase64 = (base64: string): string =>
  hashOfBytes(Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0)));

/** Lists the files of the running client. */
export async function readInstalledFiles(): Promise<FileEntry[]> {
  const fileList = await attempt(async () =>
    (await fetch(clientFileUrl(`/${fileListName}`), { cache: "no-store" })).json(),
  );
  return Array.isArray(fileList) ? fileList : [];
}

/** Name of the folder in use; "" for the files that the app was installed with. */
export async function findCurrentFolder(): Promise<string> {
  const { path } = await WebView.getServerBasePath();
  // folder names are timestamps
  return /\/(\d+)$/.exec(path)?.[1] ?? "";
}

const writeClientFile = (file: string, data: string, folder?: string): Promise<unknown> =>
  Filesystem.writeFile({ ...fileLocationOf(file, folder), data, recursive: true });

const removeFolder = (name: string): Promise<void> =>
  Filesystem.rmdir({ ...diskLocationOf(`/${name}`), recursive: true });

/** True if an interrupted update has already downloaded the file. */
async function isDownloaded({ file, hash }: FileEntry): Promise<boolean> {
  const downloadedFile = await attempt(() => Filesystem.readFile(fileLocationOf(file)));
  return typeof downloadedFile?.data === "string" && hashOfBase64(downloadedFile.data) === hash;
}

/** Returns a file of the running client; null if its hash is wrong. A full phone may have written only a part of it. */
async function readInstalledFile({ file, hash }: FileEntry): Promise<Blob | null> {
  const response = await attempt(() => fetch(clientFileUrl(`/${encodeURI(file)}`), { cache: "no-store" }));
  if (!response?.ok) return null;
  const content = await response.blob();
  return hashOfBytes(new Uint8Array(await content.arrayBuffer())) === hash ? content : null;
}

/** Error for a file that couldn't be downloaded. The next try keeps the files that were already downloaded. */
class DownloadError extends Error {}

/** Returns the content in base64. Checks it only if the file has a hash. */
async function downloadFile({ file, hash }: FileEntry, server: string): Promise<string> {
  const fileBase64 = await fetchAsBase64(`${server}/${encodeURI(file)}`);
  if (fileBase64 === null) throw new DownloadError(`${file} cannot be loaded`);
  if (hash !== "" && hashOfBase64(fileBase64) !== hash) throw new DownloadError(`${file} is damaged`);
  return fileBase64;
}

/** Adds the missing hashes to a list. They are computed from the server's files. */
export const addMissingHashes = (list: readonly FileEntry[], server: string): Promise<FileEntry[]> =>
  Promise.all(
    list.map(async (entry) =>
      entry.hash === "" ? { ...entry, hash: hashOfBase64(await downloadFile(entry, server)) } : entry,
    ),
  );

const maxParallelTasks = 6;

/** Runs `work` for several items at a time. After a failure, starts no more, waits for the running ones and rejects. */
async function forEachParallel<T>(items: readonly T[], work: (item: T) => Promise<unknown>): Promise<void> {
  const remainingItems = [...items];
  const runWorker = async (): Promise<void> => {
    for (let item = remainingItems.shift(); item !== undefined; item = remainingItems.shift()) await work(item);
  };
  const stopWorkers = (error: unknown): never => {
    remainingItems.length = 0;
    throw error;
  };
  const outcomes = await Promise.allSettled(
    Array.from({ length: maxParallelTasks }, () => runWorker().catch(stopWorkers)),
  );
  for (const outcome of outcomes) if (outcome.status === "rejected") throw outcome.reason;
}

export async function findIntactFiles(list: readonly FileEntry[]): Promise<FileEntry[]> {
  const intactEntries = new Set<FileEntry>();
  await forEachParallel(list, async (entry) => (await readInstalledFile(entry)) && intactEntries.add(entry));
  return list.filter((entry) => intactEntries.has(entry));
}

/** Downloads the damaged files of a folder again. Returns false if there were none. */
export async function repairFolder(folder: string, server: string): Promise<boolean> {
  const installedFiles = await readInstalledFiles();
  if (installedFiles.length === 0) throw new DownloadError(`${fileListName} is damaged`);
  const intactEntries = new Set(await findIntactFiles(installedFiles));
  const damagedFiles = installedFiles.filter((entry) => !intactEntries.has(entry));
  await forEachParallel(damagedFiles, async (entry) =>
    withTimeout(writeClientFile(entry.file, await downloadFile(entry, server), folder)),
  );
  return damagedFiles.length > 0;
}

/** Writes the files of a new version to its folder. The phone uses them only after `switchToFolder`. */
export async function copyOrDownloadNewFiles(
  newFiles: readonly FileEntry[],
  installedFiles: readonly FileEntry[],
  server: string,
) {
  // by hash, because the names of most files change with each build
  const installedFileByHash = new Map(installedFiles.map((entry) => [entry.hash, entry]));
  const existingFolder = await attempt(() => Filesystem.stat(diskLocationOf(`/${newFolderName}`)));
  try {
    await forEachParallel(newFiles, async (entry) => {
      if (existingFolder && (await isDownloaded(entry))) return;
      const sameFile = installedFileByHash.get(entry.hash);
      const existingContent = sameFile ? await readInstalledFile(sameFile) : null;
      await writeClientFile(
        entry.file,
        existingContent ? await toBase64(existingContent) : await downloadFile(entry, server),
      );
    });
  } catch (error) {
    // the phone may be full, so free its space
    if (!(error instanceof DownloadError)) await attempt(() => removeFolder(newFolderName));
    throw error;
  }
}

const textToBase64 = (text: string): Promise<string> => toBase64(new Blob([text]));

/** The app's first page is the host selection. In the app's folder it is called index.html. */
const firstPageName = "local_select_host.html";

/** Adds the last files to the new version's folder, and gives it its final name. Returns the folder's path. */
export async function completeNewFolder(list: readonly FileEntry[], release: object): Promise<string> {
  const firstPage = await Filesystem.readFile(fileLocationOf(firstPageName));
  await writeClientFile("index.html", firstPage.data as string);
  await writeClientFile("release.json", await textToBase64(JSON.stringify(release)));
  await writeClientFile(fileListName, await textToBase64(JSON.stringify(list)));
  const finalLocation = diskLocationOf(`/${Date.now()}`);
  const { path: from, directory } = diskLocationOf(`/${newFolderName}`);
  await Filesystem.rename({ from, to: finalLocation.path, directory, toDirectory: directory });
  const { uri } = await Filesystem.getUri(finalLocation);
  return decodeURI(uri.replace(/^file:\/\//, ""));
}

/** Makes the app use the client's files in this folder. The app then reloads the page, perhaps before this promise resolves. */
export async function switchToFolder(path: string): Promise<void> {
  await Promise.all([WebView.setServerBasePath({ path }), WebView.persistServerBasePath()]);
}

/** Removes the folders of earlier versions. */
export async function removeOldClientFolders(): Promise<void> {
  const currentFolder = await findCurrentFolder();
  // "" means that the app uses the files that it was installed with. Its next start may still use one of the folders.
  if (currentFolder === "") return;
  const { files } = await Filesystem.readdir(diskLocationOf());
  for (const { name } of files) if (name !== newFolderName && name !== currentFolder) await removeFolder(name);
}
