/** Updates the client's files on the phone when the server has another version of them. */
import { environment, serverUrl } from "../app/address.ts";
import { waitUntilTypingAndRequestsEnd } from "../app/typing.ts";
import { readJson, readLocalStorage, writeLocalStorage } from "../app/web-storage.ts";
import { HexSha1 } from "../core/sha1.ts";
import { send } from "../net/transport.ts";
import {
  addMissingHashes,
  completeNewFolder,
  copyOrDownloadNewFiles,
  type FileEntry,
  fileListName,
  findIntactFiles,
  readInstalledFiles,
  removeOldClientFolders,
  switchToFolder,
} from "./client-files.ts";
import { attempt } from "./native.ts";

/** `notTaken`: the phone still uses the old files after the restart. */
export type UpdateResult = "newest" | "updated" | "unreachable" | "notTaken";

/** Shows the update to the user. */
export interface UpdateScreen {
  /** Called if the user has requested the update. */
  showProgress(): void;
  prepareForReload(): void;
  hideProgress(): void;
  /** Called if the update fails. The client continues with its old files. */
  showFailure(reason: string): void;
  showResult(result: UpdateResult): void;
}

interface Manifest {
  files: FileEntry[];
  /** Modification time of the newest file in ms; 1 if the server doesn't send it. */
  time: number;
}

const moduleFolderOf = (name: string): string => `DRes/Plugin/${name}/fend/`;

/** Throws if the path leads out of the client's folder. */
function toSafeFileEntry(entry: FileEntry, folder: string): FileEntry {
  const path = typeof entry?.file === "string" ? entry.file.replace(/^\//, "") : "";
  const file = folder + path;
  const isSafePath = file.split("/").every((part) => part !== "" && part !== "." && part !== "..");
  if (!isSafePath || /[\\:\0]/.test(file)) throw new Error(`No path of a file: ${entry?.file}`);
  return { ...entry, file, hash: String(entry.hash ?? "") };
}

/** Returns null if the server has no list. */
async function readManifest(folder: string): Promise<Manifest | null> {
  const url = `${serverUrl(`/${encodeURI(folder)}${fileListName}`)}?cp=${Math.random()}`;
  const reply = await send({ method: "GET", url });
  if (reply.status !== 200) return null;
  const fileList: unknown = JSON.parse(reply.text) ?? [];
  if (!Array.isArray(fileList)) throw new Error(`${folder}${fileListName} is no list`);
  const lastModifiedMs = Date.parse(reply.header("Last-Modified") ?? "");
  return { files: fileList.map((entry) => toSafeFileEntry(entry, folder)), time: Math.max(1, lastModifiedMs || 1) };
}

/**
 * Lists the files of the shell and of all modules. Returns null if the list of an installed module can't be loaded: a new page
 * would not find the module's scripts, because their names change with each build.
 */
async function readAllManifests(modules: readonly string[], installed: readonly FileEntry[]): Promise<Manifest | null> {
  const manifest = await readManifest("");
  if (!manifest) return null;
  for (const name of modules) {
    const folder = moduleFolderOf(name);
    const moduleManifest = await readManifest(folder);
    if (moduleManifest) {
      manifest.files.push(...moduleManifest.files);
      manifest.time = Math.max(manifest.time, moduleManifest.time);
    } else if (installed.some(({ file }) => file.startsWith(folder))) return null;
  }
  return manifest;
}

const fingerprintOf = (files: readonly FileEntry[]): string =>
  HexSha1(
    files
      .map(({ file, hash }) => `${file}\n${hash}`)
      .sort()
      .join("\n"),
  );

/** Saved before the page reloads. The next page checks whether the phone uses the new files. */
interface LastUpdateTry {
  time: number;
  version: string;
  /** The user has requested the update. Earlier versions read and write this field, too. */
  isAsked: boolean;
}
const lastTryKey = "update";
const oneHourMs = 3_600_000;

const readLastUpdateTry = (): LastUpdateTry | null => readJson(readLocalStorage(lastTryKey));
const saveLastUpdateTry = (last: LastUpdateTry | null): void =>
  writeLocalStorage(lastTryKey, last ? JSON.stringify(last) : "");

/** This file isn't updated, because the host selection needs the settings with which the app was built. */
const settingsFile = "mobile/settings.json";
const keepInstalledSettings = (files: readonly FileEntry[], installed: readonly FileEntry[]): FileEntry[] =>
  files.map((entry) => (entry.file === settingsFile && installed.find(({ file }) => file === settingsFile)) || entry);

/** Timeout in ms for requests in flight before the page is reloaded. It is longer than the timeout of one request. */
const requestsTimeoutMs = 70_000;

const makeReleaseInfo = ({ time }: Manifest): object => ({
  name: "qxerp",
  content_url: environment.serverBaseUrl,
  manifest_url: environment.serverBaseUrl,
  ios_identifier: "",
  android_identifier: "",
  update: "resume",
  release: `v${time}`,
  min_native_interface: 1,
});

/** True if the new files must be installed. Otherwise it shows the result, if the user has requested the update. */
function checkIfUpdateNeeded(
  newVersion: string,
  installedVersion: string,
  isRequested: boolean,
  screen: UpdateScreen,
): boolean {
  const lastTry = readLastUpdateTry();
  if (newVersion === installedVersion) {
    saveLastUpdateTry(null);
    if (isRequested || lastTry?.isAsked) screen.showResult(lastTry?.version === newVersion ? "updated" : "newest");
    return false;
  }
  // if the phone rejects the new files, don't download them at each start
  const wasTriedRecently = lastTry?.version === newVersion && Math.abs(Date.now() - lastTry.time) < oneHourMs;
  if (!wasTriedRecently || isRequested) return true;
  if (lastTry.isAsked) screen.showResult("notTaken");
  saveLastUpdateTry({ ...lastTry, isAsked: false });
  return false;
}

async function updateFiles(modules: readonly string[], screen: UpdateScreen, isRequested: boolean): Promise<void> {
  if (isRequested) screen.showProgress();
  void attempt(removeOldClientFolders);
  const installedFiles = await readInstalledFiles();
  const manifest = await readAllManifests(modules, installedFiles);
  if (!manifest || manifest.files.length === 0) {
    screen.hideProgress();
    if (isRequested) screen.showResult("unreachable");
    return;
  }
  const usableFiles = isRequested ? await findIntactFiles(installedFiles) : installedFiles;
  const newFiles = await addMissingHashes(
    keepInstalledSettings(manifest.files, usableFiles),
    environment.serverBaseUrl,
  );
  const version = fingerprintOf(newFiles);
  if (!checkIfUpdateNeeded(version, fingerprintOf(usableFiles), isRequested, screen)) return;
  await copyOrDownloadNewFiles(newFiles, usableFiles, environment.serverBaseUrl);
  await waitUntilTypingAndRequestsEnd(requestsTimeoutMs);
  screen.prepareForReload();
  const path = await completeNewFolder(newFiles, makeReleaseInfo(manifest));
  // saved as late as possible: if the app ends earlier, the next start must try again
  saveLastUpdateTry({ time: Date.now(), version, isAsked: isRequested });
  await switchToFolder(path);
}

/**
 * Updates in the background, and then reloads the page. If the user has requested the update, this also checks each
 * file for damage, and shows the result.
 */
export async function updateClient(
  modules: readonly string[],
  screen: UpdateScreen,
  isRequested = false,
): Promise<void> {
  try {
    await updateFiles(modules, screen, isRequested);
  } catch (error) {
    // the client still uses its old files, so the next start may try again
    saveLastUpdateTry(null);
    screen.hideProgress();
    screen.showFailure(error instanceof Error ? error.message : String(error));
  }
}
