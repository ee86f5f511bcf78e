/** The client's own files: the phone serves its pages from a folder, and a new version gets a new folder. */
import { WebView } from "@capacitor/core";
import { Directory, Filesystem } from "@capacitor/filesystem";
import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex } from "@noble/hashes/utils.js";
import { fileUrl } from "../app/address.ts";
import { fetchBytes } from "./http.ts";
import { attempt, inTime, isIos, toBase64 } from "./native.ts";

/** A file's path in its folder and the SHA-256 of its content; "" for what a company changes after the build. */
export interface FileEntry {
  file: string;
  hash: string;
}

export const listName = "files.json";

const unfinished = "next";
/** Where the folders stand. After a restart Apple's phones look for the pages in this place only. */
const shelf = (path = "") =>
  isIos()
    ? { directory: Directory.LibraryNoCloud, path: `ionic_built_snapshots${path}` }
    : { directory: Directory.Data, path: `client${path}` };
const inFolder = (file: string, folder = unfinished) => shelf(`/${folder}/${file}`);

const hashOfBytes = (bytes: Uint8Array): string => bytesToHex(sha256(bytes));
const hashOf = (base64: string): string => hashOfBytes(Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0)));

/** What the running client consists of. */
export async function installedFiles(): Promise<FileEntry[]> {
  const list = await attempt(async () => (await fetch(fileUrl(`/${listName}`), { cache: "no-store" })).json());
  return Array.isArray(list) ? list : [];
}

/** The folder of a later version; "" for the files that the app was installed with. */
export async function folderInUse(): Promise<string> {
  const { path } = await WebView.getServerBasePath();
  // they are named by their time
  return /\/(\d+)$/.exec(path)?.[1] ?? "";
}

const write = (file: string, data: string, folder?: string): Promise<unknown> =>
  Filesystem.writeFile({ ...inFolder(file, folder), data, recursive: true });

const removeFolder = (name: string): Promise<void> => Filesystem.rmdir({ ...shelf(`/${name}`), recursive: true });

/** A download that broke off goes on where it was. */
async function isWritten({ file, hash }: FileEntry): Promise<boolean> {
  const found = await attempt(() => Filesystem.readFile(inFolder(file)));
  return typeof found?.data === "string" && hashOf(found.data) === hash;
}

/** null for one that is not as its hash says: a phone that was full or broke off may have emptied it. */
async function ownFile({ file, hash }: FileEntry): Promise<Blob | null> {
  const answer = await attempt(() => fetch(fileUrl(`/${encodeURI(file)}`), { cache: "no-store" }));
  if (!answer?.ok) return null;
  const content = await answer.blob();
  return hashOfBytes(new Uint8Array(await content.arrayBuffer())) === hash ? content : null;
}

/** What the server did not give; what has come before is kept for the next try. */
class NotLoaded extends Error {}

/** A file without a hash may have any content. */
async function load({ file, hash }: FileEntry, server: string): Promise<string> {
  const data = await fetchBytes(`${server}/${encodeURI(file)}`);
  if (data === null) throw new NotLoaded(`${file} cannot be loaded`);
  if (hash !== "" && hashOf(data) !== hash) throw new NotLoaded(`${file} is damaged`);
  return data;
}

/** Files without a hash are asked for, so that they have one. */
export const withHashes = (list: readonly FileEntry[], server: string): Promise<FileEntry[]> =>
  Promise.all(
    list.map(async (entry) => (entry.hash === "" ? { ...entry, hash: hashOf(await load(entry, server)) } : entry)),
  );

const atOnce = 6;

/** Some at a time; after a failure no further one is begun, and none is left running. */
async function forEach<T>(all: readonly T[], work: (one: T) => Promise<unknown>): Promise<void> {
  const left = [...all];
  const workThrough = async (): Promise<void> => {
    for (let one = left.shift(); one !== undefined; one = left.shift()) await work(one);
  };
  const stop = (error: unknown): never => {
    left.length = 0;
    throw error;
  };
  const ends = await Promise.allSettled(Array.from({ length: atOnce }, () => workThrough().catch(stop)));
  for (const end of ends) if (end.status === "rejected") throw end.reason;
}

export async function intactFiles(list: readonly FileEntry[]): Promise<FileEntry[]> {
  const intact = new Set<FileEntry>();
  await forEach(list, async (entry) => (await ownFile(entry)) && intact.add(entry));
  return list.filter((entry) => intact.has(entry));
}

/** Puts the damaged files of a later version in order; false when there were none. */
export async function mendFolder(folder: string, server: string): Promise<boolean> {
  const list = await installedFiles();
  if (list.length === 0) throw new NotLoaded(`${listName} is damaged`);
  const intact = new Set(await intactFiles(list));
  const damaged = list.filter((entry) => !intact.has(entry));
  await forEach(damaged, async (entry) => inTime(write(entry.file, await load(entry, server), folder)));
  return damaged.length > 0;
}

/** Fills the new folder; it counts for nothing before `install`. */
export async function fillFolder(wanted: readonly FileEntry[], installed: readonly FileEntry[], server: string) {
  const has = new Map(installed.map(({ file, hash }) => [file, hash]));
  const hasBegun = await attempt(() => Filesystem.stat(shelf(`/${unfinished}`)));
  try {
    await forEach(wanted, async (entry) => {
      if (hasBegun && (await isWritten(entry))) return;
      const own = has.get(entry.file) === entry.hash ? await ownFile(entry) : null;
      await write(entry.file, own ? await toBase64(own) : await load(entry, server));
    });
  } catch (error) {
    // a full phone gets its room back
    if (!(error instanceof NotLoaded)) await attempt(() => removeFolder(unfinished));
    throw error;
  }
}

const asData = (text: string): Promise<string> => toBase64(new Blob([text]));

/** The phone starts with the host selection, under a name of its own. */
const firstPage = "local_select_host.html";

/** Gives the path of the new folder, which lacks nothing any more. */
export async function completeFolder(list: readonly FileEntry[], release: object): Promise<string> {
  const first = await Filesystem.readFile(inFolder(firstPage));
  await write("index.html", first.data as string);
  await write("release.json", await asData(JSON.stringify(release)));
  await write(listName, await asData(JSON.stringify(list)));
  const folder = shelf(`/${Date.now()}`);
  const { path: from, directory } = shelf(`/${unfinished}`);
  await Filesystem.rename({ from, to: folder.path, directory, toDirectory: directory });
  const { uri } = await Filesystem.getUri(folder);
  return decodeURI(uri.replace(/^file:\/\//, ""));
}

/** From now on the phone serves that folder; the page ends here, perhaps before the first answer. */
export async function install(path: string): Promise<void> {
  await Promise.all([WebView.setServerBasePath({ path }), WebView.persistServerBasePath()]);
}

/** Folders of versions before this one. */
export async function removeOldFolders(): Promise<void> {
  const inUse = await folderInUse();
  // an app that has returned to the files it was installed with may still begin with such a folder at its next start
  if (inUse === "") return;
  const { files } = await Filesystem.readdir(shelf());
  for (const { name } of files) if (name !== unfinished && name !== inUse) await removeFolder(name);
}
