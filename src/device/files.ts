/** Attachments on the phone: downloaded, kept for a day, opened by other apps. */

import { FileTransfer } from "@capacitor/file-transfer";
import { Directory, Filesystem } from "@capacitor/filesystem";
import { FileOpener } from "@capacitor-community/file-opener";
import { addressBehind, serverUrl } from "../app/address.ts";
import type { AttachedFile } from "../app/phone.ts";
import { screens } from "../app/screens.ts";
import { inTurn } from "../core/shared-work.ts";
import { renewSession, sessionAge } from "../net/session.ts";
import { readLocal, writeLocal } from "./key-value.ts";
import { attempt } from "./native.ts";
import { fileNameOf } from "./notes.ts";
import { reader } from "./reader.ts";

const directory = Directory.Cache;
const root = "qxerp.tmp";
/** Each reader has their own: ids of attachments are the same for all. */
const folder = (): string => `${root}/${fileNameOf(reader.now)}`;
const oneDay = 86_400_000;
const twiceADay = 43_200_000;

/** Under this key: where each attachment is, and since when. */
export const stAttFileCachePath = "qx_native_attfilepath";
type CacheMap = Record<string, { filePath?: string; time?: number } | null>;

async function readMap(): Promise<CacheMap> {
  try {
    return JSON.parse((await readLocal(stAttFileCachePath)) ?? "{}") ?? {};
  } catch {
    return {};
  }
}

/** One change of the map after the other: none is lost. */
const next = inTurn();
const changeMap = (change: (map: CacheMap) => Promise<unknown> | unknown): Promise<void> =>
  next(async () => {
    const map = await readMap();
    await change(map);
    await writeLocal(stAttFileCachePath, JSON.stringify(map));
  });

export const rememberFile = (attId: string, filePath: string): Promise<void> =>
  changeMap((map) => {
    map[attId] = { filePath, time: Date.now() };
  });

export const removeFile = async (path: string): Promise<boolean> =>
  (await attempt(() => Filesystem.deleteFile({ path }).then(() => true))) ?? false;

/** Takes away what is older than a day. */
export function sweepFiles(now = Date.now()): Promise<void> {
  return changeMap(async (map) => {
    for (const [id, entry] of Object.entries(map)) {
      const isOld = entry?.time !== undefined && now - entry.time > oneDay;
      if (entry?.filePath && !isOld) continue;
      if (entry?.filePath) await removeFile(entry.filePath);
      delete map[id];
    }
  });
}

export function keepFilesSwept(): void {
  const sweep = () => void attempt(() => sweepFiles());
  sweep();
  setInterval(sweep, twiceADay);
}

/** All that readers have left, but for what they have said and not sent: whoever comes back finds it. */
export async function removeFiles(): Promise<void> {
  await attempt(() =>
    changeMap(async (map) => {
      for (const [id, entry] of Object.entries(map)) {
        if (entry?.filePath) await removeFile(entry.filePath);
        delete map[id];
      }
    }),
  );
  await attempt(() => Filesystem.rmdir({ path: root, directory, recursive: true }));
}

export const folderAddress = async (): Promise<string> =>
  `${(await Filesystem.getUri({ path: folder(), directory })).uri}/`;

/** The whole file or nothing: until it is complete it has another name. */
export async function download(url: string, path: string): Promise<string> {
  const unfinished = `${path}.part`;
  await attempt(() => Filesystem.mkdir({ path: folder(), directory, recursive: true }));
  const load = () => FileTransfer.downloadFile({ url: serverUrl(addressBehind(url)), path: unfinished });
  const age = sessionAge();
  await load().catch(async (error) => {
    const isLoggedOut = (error?.data?.httpStatus ?? error?.httpStatus) === 401;
    if (!isLoggedOut || !(await renewSession(age))) throw error;
    await load();
  });
  await removeFile(path);
  await Filesystem.rename({ from: unfinished, to: path });
  return path;
}

/** Names may come from what others have written: none leads out of the folder. */
function inFolder(fileName: string): string {
  if (/^\.{0,2}$|[\\/\0]/.test(fileName)) throw new Error(`No name of a file: ${fileName}`);
  return `${folder()}/${fileName}`;
}

const underWay = new Map<string, Promise<string>>();

/** The address of the attachment on the phone; two taps load it once. */
export async function fileOnPhone({ url, fileName }: Pick<AttachedFile, "url" | "fileName">): Promise<string> {
  const file = { path: inFolder(fileName), directory };
  const found = await attempt(() => Filesystem.stat(file));
  if (found && found.size > 0) return found.uri;
  const load = async () => download(url, (await Filesystem.getUri(file)).uri);
  const loading = underWay.get(fileName) ?? load().finally(() => underWay.delete(fileName));
  underWay.set(fileName, loading);
  return loading;
}

export const reasonOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

export async function viewFile(file: AttachedFile, isWanted = (): boolean => true): Promise<void> {
  screens.loadMask.Show(isWanted);
  try {
    const filePath = await fileOnPhone(file);
    if (isWanted()) await FileOpener.open({ filePath, contentType: file.type });
    await rememberFile(file.attId, filePath);
  } catch (error) {
    screens.alert(reasonOf(error));
  } finally {
    screens.loadMask.Hide(isWanted);
  }
}
