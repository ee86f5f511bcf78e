/** Keeps the client's files on the phone equal to the server's. */
import { place, serverUrl } from "../app/address.ts";
import { HexSha1 } from "../core/sha1.ts";
import { send } from "../net/transport.ts";
import {
  type FileEntry,
  fillFolder,
  install,
  installedFiles,
  listName,
  removeOldFolders,
  withHashes,
} from "./client-files.ts";
import { attempt } from "./native.ts";

/** What the user sees of it. */
export interface UpdateScreen {
  ShowUpdateTips(): void;
  ProcessError(): void;
  /** The update has failed; the client goes on as it is. */
  failed(reason: string): void;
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

const lastTry = "update";
const anHour = 3_600_000;

/** A phone that doesn't take the new files would otherwise load them at every start, for ever. */
function wasJustTried(wanted: string): boolean {
  const [time, tried] = (localStorage.getItem(lastTry) ?? "").split(" ");
  return tried === wanted && Date.now() - Number(time) < anHour;
}

const releaseOf = ({ time }: Manifest): object => ({
  name: "qxerp",
  content_url: place.serverBase,
  manifest_url: place.serverBase,
  ios_identifier: "",
  android_identifier: "",
  update: "resume",
  release: `v${time}`,
  min_native_interface: 1,
});

/** Runs beside the client, and ends the page when there was something new. */
export async function updateClient(modules: readonly string[], screen: UpdateScreen): Promise<void> {
  try {
    void attempt(removeOldFolders);
    const installed = await installedFiles();
    const manifest = await readAll(modules, installed);
    if (!manifest || manifest.files.length === 0) {
      screen.ProcessError();
      return;
    }
    const wanted = await withHashes(manifest.files, place.serverBase);
    const version = fingerprint(wanted);
    if (version === fingerprint(installed) || wasJustTried(version)) return;
    await fillFolder(wanted, installed, place.serverBase);
    localStorage.setItem(lastTry, `${Date.now()} ${version}`);
    screen.ShowUpdateTips();
    await install(wanted, releaseOf(manifest));
  } catch (error) {
    screen.ProcessError();
    screen.failed(error instanceof Error ? error.message : String(error));
  }
}
