/** Keeps the client's files on the phone equal to the server's. */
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

/** `notTaken`: the page has started anew, and with its old files. */
export type UpdateNews = "newest" | "updated" | "unreachable" | "notTaken";

/** What the user sees of it. */
export interface UpdateScreen {
  /** Somebody has asked for it, and it takes a while. */
  looking(): void;
  ShowUpdateTips(): void;
  ProcessError(): void;
  /** The update has failed; the client goes on as it is. */
  failed(reason: string): void;
  tell(news: UpdateNews): void;
}

interface Manifest {
  files: FileEntry[];
  /** When its newest file came to the server, in milliseconds; 1 when the server doesn't say. */
  time: number;
}

const moduleFolder = (name: string): string => `DRes/Plugin/${name}/fend/`;

/** A path that leads out of its folder would write anywhere on the phone. */
function checked(entry: FileEntry, folder: string): FileEntry {
  const own = typeof entry?.file === "string" ? entry.file.replace(/^\//, "") : "";
  const file = folder + own;
  const isInside = file.split("/").every((part) => part !== "" && part !== "." && part !== "..");
  if (!isInside || /[\\:\0]/.test(file)) throw new Error(`No path of a file: ${entry?.file}`);
  return { ...entry, file, hash: String(entry.hash ?? "") };
}

/** null when the server has none. */
async function readManifest(folder: string): Promise<Manifest | null> {
  const url = `${serverUrl(`/${encodeURI(folder)}${listName}`)}?cp=${Math.random()}`;
  const reply = await send({ method: "GET", url });
  if (reply.status !== 200) return null;
  const list: unknown = JSON.parse(reply.text) ?? [];
  if (!Array.isArray(list)) throw new Error(`${folder}${listName} is no list`);
  const time = Date.parse(reply.header("Last-Modified") ?? "");
  return { files: list.map((entry) => checked(entry, folder)), time: Math.max(1, time || 1) };
}

/** The shell's files and those of every module. One that gave no answer keeps what it has. */
async function readAll(modules: readonly string[], installed: readonly FileEntry[]): Promise<Manifest | null> {
  const all = await readManifest("");
  if (!all) return null;
  for (const name of modules) {
    const folder = moduleFolder(name);
    const own = await readManifest(folder);
    all.files.push(...(own?.files ?? installed.filter(({ file }) => file.startsWith(folder))));
    all.time = Math.max(all.time, own?.time ?? 1);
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

/** The last change to other files: whether the phone took them shows after the restart. */
interface Try {
  time: number;
  version: string;
  /** The user waits for a word about it. The client before reads and writes it by this name, too. */
  isAsked: boolean;
}
const tryKey = "update";
const anHour = 3_600_000;

const readTry = (): Try | null => readJson(readLocalStorage(tryKey));
const keepTry = (last: Try | null): void => writeLocalStorage(tryKey, last ? JSON.stringify(last) : "");

/** Without a host there are only the settings that the app was built with. Those of a company stay at its host. */
const appSettings = "mobile/settings.json";
const withOwnSettings = (files: readonly FileEntry[], installed: readonly FileEntry[]): FileEntry[] =>
  files.map((entry) => (entry.file === appSettings && installed.find(({ file }) => file === appSettings)) || entry);

/** What is being sent arrives before the page ends; a request gives up after a minute. */
const longestRequest = 70_000;

const releaseOf = ({ time }: Manifest): object => ({
  name: "qxerp",
  content_url: environment.serverBase,
  manifest_url: environment.serverBase,
  ios_identifier: "",
  android_identifier: "",
  update: "resume",
  release: `v${time}`,
  min_native_interface: 1,
});

/** Whether there is something to load; if not, whoever waits for a word gets it. */
function isNews(wanted: string, installed: string, isAwaited: boolean, screen: UpdateScreen): boolean {
  const last = readTry();
  if (wanted === installed) {
    keepTry(null);
    if (isAwaited || last?.isAsked) screen.tell(last?.version === wanted ? "updated" : "newest");
    return false;
  }
  // a phone that doesn't take the new files would otherwise load them at every start, for ever
  const wasJustTried = last?.version === wanted && Math.abs(Date.now() - last.time) < anHour;
  if (!wasJustTried || isAwaited) return true;
  if (last.isAsked) screen.tell("notTaken");
  keepTry({ ...last, isAsked: false });
  return false;
}

async function update(modules: readonly string[], screen: UpdateScreen, isAwaited: boolean): Promise<void> {
  if (isAwaited) screen.looking();
  void attempt(removeOldFolders);
  const listed = await installedFiles();
  const manifest = await readAll(modules, listed);
  if (!manifest || manifest.files.length === 0) {
    screen.ProcessError();
    if (isAwaited) screen.tell("unreachable");
    return;
  }
  const installed = isAwaited ? await intactFiles(listed) : listed;
  const wanted = await withHashes(withOwnSettings(manifest.files, installed), environment.serverBase);
  const version = fingerprint(wanted);
  if (!isNews(version, fingerprint(installed), isAwaited, screen)) return;
  await fillFolder(wanted, installed, environment.serverBase);
  await waitUntilIdle(longestRequest);
  screen.ShowUpdateTips();
  const path = await completeFolder(wanted, releaseOf(manifest));
  // whoever ends the app before has tried nothing yet
  keepTry({ time: Date.now(), version, isAsked: isAwaited });
  await install(path);
}

/**
 * Runs beside the client, and ends the page when there was something new. For a user who has asked for it, it always
 * tries, looks into every file, and says what came of it.
 */
export async function updateClient(modules: readonly string[], screen: UpdateScreen, isAwaited = false): Promise<void> {
  try {
    await update(modules, screen, isAwaited);
  } catch (error) {
    // nothing was changed: the next start may try again
    keepTry(null);
    screen.ProcessError();
    screen.failed(error instanceof Error ? error.message : String(error));
  }
}
