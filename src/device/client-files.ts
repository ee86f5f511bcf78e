/** The client's own files: the phone serves its pages from a folder, and a new version gets a new folder. */
import { WebView } from "@capacitor/core";
import { Directory, Filesystem } from "@capacitor/filesystem";
import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex } from "@noble/hashes/utils.js";
import { fileUrl } from "../app/address.ts";
import { fetchBytes } from "./http.ts";
import { attempt, isIos, toBase64 } from "./native.ts";

/** A file's path in its folder and the SHA-256 of its content; "" for what a company changes after the build. */
export interface FileEntry {
  file: string;
  hash: string;
}

export const listName = "files.json";

/** After a restart Apple's phones look for the pages in this folder only. */
const shelf = () =>
  isIos()
    ? { directory: Directory.LibraryNoCloud, root: "ionic_built_snapshots" }
    : { directory: Directory.Data, root: "client" };
const unfinished = "next";

const hashOf = (base64: string): string =>
  bytesToHex(sha256(Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0))));

/** What the running client consists of. */
export async function installedFiles(): Promise<FileEntry[]> {
  const list = await attempt(async () => (await fetch(fileUrl(`/${listName}`), { cache: "no-store" })).json());
  return Array.isArray(list) ? list : [];
}

async function ownBytes(file: string): Promise<string | null> {
  const answer = await attempt(() => fetch(fileUrl(`/${encodeURI(file)}`), { cache: "no-store" }));
  return answer?.ok ? toBase64(await answer.blob()) : null;
}

const write = (file: string, data: string): Promise<unknown> => {
  const { directory, root } = shelf();
  return Filesystem.writeFile({ path: `${root}/${unfinished}/${file}`, data, directory, recursive: true });
};

/** A download that broke off goes on where it was. */
async function isWritten({ file, hash }: FileEntry): Promise<boolean> {
  const { directory, root } = shelf();
  const found = await attempt(() => Filesystem.readFile({ path: `${root}/${unfinished}/${file}`, directory }));
  return typeof found?.data === "string" && hashOf(found.data) === hash;
}

async function bring(entry: FileEntry, isOwn: boolean, server: string): Promise<void> {
  if (await isWritten(entry)) return;
  const own = isOwn ? await ownBytes(entry.file) : null;
  const data =
    own !== null && hashOf(own) === entry.hash ? own : await fetchBytes(`${server}/${encodeURI(entry.file)}`);
  if (data === null) throw new Error(`${entry.file} cannot be loaded`);
  if (hashOf(data) !== entry.hash) throw new Error(`${entry.file} is damaged`);
  await write(entry.file, data);
}

/** Files without a hash are asked for, so that they have one. */
export async function withHashes(list: readonly FileEntry[], server: string): Promise<FileEntry[]> {
  return Promise.all(
    list.map(async (entry) => {
      if (entry.hash !== "") return entry;
      const data = await fetchBytes(`${server}/${encodeURI(entry.file)}`);
      if (data === null) throw new Error(`${entry.file} cannot be loaded`);
      return { ...entry, hash: hashOf(data) };
    }),
  );
}

const atOnce = 6;

/** Fills the new folder; it counts for nothing before `install`. */
export async function fillFolder(wanted: readonly FileEntry[], installed: readonly FileEntry[], server: string) {
  const has = new Map(installed.map(({ file, hash }) => [file, hash]));
  const left = [...wanted];
  const work = async (): Promise<void> => {
    for (let entry = left.shift(); entry; entry = left.shift()) {
      await bring(entry, has.get(entry.file) === entry.hash, server);
    }
  };
  await Promise.all(Array.from({ length: atOnce }, work));
}

const asData = (text: string): Promise<string> => toBase64(new Blob([text]));

/** The phone starts with the host selection, under a name of its own. */
const firstPage = "local_select_host.html";

/** From now on the phone serves the new folder; the page ends here. */
export async function install(list: readonly FileEntry[], release: object): Promise<void> {
  const { directory, root } = shelf();
  const first = await Filesystem.readFile({ path: `${root}/${unfinished}/${firstPage}`, directory });
  await write("index.html", first.data as string);
  await write("release.json", await asData(JSON.stringify(release)));
  await write(listName, await asData(JSON.stringify(list)));
  const path = `${root}/${Date.now()}`;
  await Filesystem.rename({ from: `${root}/${unfinished}`, to: path, directory, toDirectory: directory });
  const { uri } = await Filesystem.getUri({ path, directory });
  // the page may be gone before the first answer
  const used = WebView.setServerBasePath({ path: decodeURI(uri.replace(/^file:\/\//, "")) });
  await Promise.all([used, WebView.persistServerBasePath()]);
}

/** Folders of versions before this one. */
export async function removeOldFolders(): Promise<void> {
  const { directory, root } = shelf();
  const inUse = (await WebView.getServerBasePath()).path;
  const { files } = await Filesystem.readdir({ path: root, directory });
  for (const { name } of files) {
    if (name === unfinished || inUse.endsWith(`/${name}`)) continue;
    await Filesystem.rmdir({ path: `${root}/${name}`, directory, recursive: true });
  }
}
