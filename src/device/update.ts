/** Updates the client's files on the phone when the server has another version of them. */
import { environment, serverUrl } from "../app/address.ts";
import { waitUntilIdle } from "../app/typing.ts";
import { readJson, readLocalStorage, writeLocalStorage } from "../app/web-storage.ts";
import { HexSha1 } from "../core/sha1.ts";
import { send } from "../net/transport.ts";
import {
  completeFolder,
  type FileEntry,
  fillFolder,
  install,
  installedFiles,
  intactFiles,
  listName,
  removeOldFolders,
  withHashes,
} from "./client-files.ts";
import { attempt } from "./native.ts";

/** `notTaken`: the phone still uses the old files after the restart. */
export type UpdateResult = "newest" | "updated" | "unreachable" | "notTaken";

/** Shows the update to the user. */
export interface UpdateScreen {
  /** Called if the user has requested the update. */
  showProgress(): void;
  ShowUpdateTips(): void;
  ProcessError(): void;
  /** Called if the update fails. The client continues with its old files. */
  showFailure(reason: string): void;
  showResult(result: UpdateResult): void;
}

interface Manifest {
  files: FileEntry[];
  /** Modification time of the newest file in ms; 1 if the server doesn't send it. */
  time: number;
}

const moduleFolder = (name: string): string => `DRes/Plugin/${name}/fend/`;

/** Throws if the path leads out of the client's folder. */
function checkEntry(entry: FileEntry, folder: string): FileEntry {
  const path = typeof entry?.file === "string" ? entry.file.replace(/^\//, "") : "";
  const file = folder + path;
  const isInside = file.split("/").every((part) => part !== "" && part !== "." && part !== "..");
  if (!isInside || /[\\:\0]/.test(file)) throw new Error(`No path of a file: ${entry?.file}`);
  return { ...entry, file, hash: String(entry.hash ?? "") };
}

/** Returns null if the server has no list. */
async function readManifest(folder: string): Promise<Manifest | null> {
  const url = `${serverUrl(`/${encodeURI(folder)}${listName}`)}?cp=${Math.random()}`;
  const reply = await send({ method: "GET", url });
  if (reply.status !== 200) return null;
  const list: unknown = JSON.parse(reply.text) ?? [];
  if (!Array.isArray(list)) throw new Error(`${folder}${listName} is no list`);
  const time = Date.parse(reply.header("Last-Modified") ?? "");
  return { files: list.map((entry) => checkEntry(entry, folder)), time: Math.max(1, time || 1) };
}

/**
 * Lists the files of the shell and of all modules. Returns null if the list of an installed module can't be loaded: a new page
 * would not find the module's scripts, because their names change with each build.
 */
async function readAll(modules: readonly string[], installed: readonly FileEntry[]): Promise<Manifest | null> {
  const all = await readManifest("");
  if (!all) return null;
  for (const name of modules) {
    const folder = moduleFolder(name);
    const moduleManifest = await readManifest(folder);
    if (moduleManifest) {
      all.files.push(...moduleManifest.files);
      all.time = Math.max(all.time, moduleManifest.time);
    } else if (installed.some(({ file }) => file.startsWith(folder))) return null;
  }
  return all;
}

const fingerprint = (files: readonly FileEntry[]): string =>
  HexSha1(
    files
      .map(({ file, hash }) => `${file}\n${hash}`)
      .sort()
      .join("\n"),
  );

/** Saved before the page reloads. The next page checks whether the phone uses the new files. */
interface LastTry {
  time: number;
  version: string;
  /** The user has requested the update. Earlier versions read and write this field, too. */
  isAsked: boolean;
}
const tryKey = "update";
const anHour = 3_600_000;

const readLastTry = (): LastTry | null => readJson(readLocalStorage(tryKey));
const saveLastTry = (last: LastTry | null): void => writeLocalStorage(tryKey, last ? JSON.stringify(last) : "");

/** This file isn't updated, because the host selection needs the settings with which the app was built. */
const appSettings = "mobile/settings.json";
const withOwnSettings = (files: readonly FileEntry[], installed: readonly FileEntry[]): FileEntry[] =>
  files.map((entry) => (entry.file === appSettings && installed.find(({ file }) => file === appSettings)) || entry);

/** Timeout in ms for requests in flight before the page is reloaded. It is longer than the timeout of one request. */
const idleTimeout = 70_000;

const releaseOf = ({ time }: Manifest): object => ({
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
function isUpdateNeeded(newVersion: string, installed: string, isRequested: boolean, screen: UpdateScreen): boolean {
  const last = readLastTry();
  if (newVersion === installed) {
    saveLastTry(null);
    if (isRequested || last?.isAsked) screen.showResult(last?.version === newVersion ? "updated" : "newest");
    return false;
  }
  // if the phone rejects the new files, don't download them at each start
  const wasJustTried = last?.version === newVersion && Math.abs(Date.now() - last.time) < anHour;
  if (!wasJustTried || isRequested) return true;
  if (last.isAsked) screen.showResult("notTaken");
  saveLastTry({ ...last, isAsked: false });
  return false;
}

async function update(modules: readonly string[], screen: UpdateScreen, isRequested: boolean): Promise<void> {
  if (isRequested) screen.showProgress();
  void attempt(removeOldFolders);
  const listed = await installedFiles();
  const manifest = await readAll(modules, listed);
  if (!manifest || manifest.files.length === 0) {
    screen.ProcessError();
    if (isRequested) screen.showResult("unreachable");
    return;
  }
  const installed = isRequested ? await intactFiles(listed) : listed;
  const newFiles = await withHashes(withOwnSettings(manifest.files, installed), environment.serverBaseUrl);
  const version = fingerprint(newFiles);
  if (!isUpdateNeeded(version, fingerprint(installed), isRequested, screen)) return;
  await fillFolder(newFiles, installed, environment.serverBaseUrl);
  await waitUntilIdle(idleTimeout);
  screen.ShowUpdateTips();
  const path = await completeFolder(newFiles, releaseOf(manifest));
  // saved as late as possible: if the app ends earlier, the next start must try again
  saveLastTry({ time: Date.now(), version, isAsked: isRequested });
  await install(path);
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
    await update(modules, screen, isRequested);
  } catch (error) {
    // the client still uses its old files, so the next start may try again
    saveLastTry(null);
    screen.ProcessError();
    screen.showFailure(error instanceof Error ? error.message : String(error));
  }
}
