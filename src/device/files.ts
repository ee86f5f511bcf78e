/** Attachments on the phone: downloaded, kept for a day, opened by other apps. */

import { FileTransfer } from "@capacitor/file-transfer";
import { Directory, Filesystem } from "@capacitor/filesystem";
import { FileOpener } from "@capacitor-community/file-opener";
import { serverUrl, unproxiedUrl } from "../app/address.ts";
import type { AttachedFile } from "../app/phone.ts";
import { screens, withLoadMask } from "../app/screens.ts";
import { readJson } from "../app/web-storage.ts";
import { perKey, serialQueue, shareInFlight } from "../core/shared-work.ts";
import { currentSession, relogin } from "../net/session.ts";
import { currentUser } from "./current-user.ts";
import { readLocal, writeLocal } from "./key-value.ts";
import { attempt, inTime, promptly, reasonOf } from "./native.ts";
import { fileNameOf } from "./notes.ts";

const directory = Directory.Cache;
const root = "qxerp.tmp";
/** Each user has their own: ids of attachments are the same for all. */
const folder = (): string => `${root}/${fileNameOf(currentUser.key)}`;
const oneDay = 86_400_000;
const twiceADay = 43_200_000;

/** Under this key: where each attachment is, and since when. */
export const stAttFileCachePath = "qx_native_attfilepath";
type CacheMap = Record<string, { filePath?: string; time?: number } | null>;

/** One change of the map after the other: none is lost. What only remembers stops nobody, and forgets nothing. */
const next = serialQueue();
const changeMap = (change: (map: CacheMap) => Promise<unknown> | unknown): Promise<void> =>
  next(() =>
    attempt(async () => {
      const map = readJson<CacheMap>(await readLocal(stAttFileCachePath)) ?? {};
      await change(map);
      await writeLocal(stAttFileCachePath, JSON.stringify(map));
    }),
  );

export const rememberFile = (attId: string, filePath: string): Promise<void> =>
  changeMap((map) => {
    map[attId] = { filePath, time: Date.now() };
  });

export const removeFile = async (path: string): Promise<boolean> =>
  (await promptly(() => Filesystem.deleteFile({ path }).then(() => true))) ?? false;

const removeOld = (isOld: (time?: number) => boolean): Promise<void> =>
  changeMap(async (map) => {
    for (const [id, entry] of Object.entries(map)) {
      if (entry?.filePath && !isOld(entry.time)) continue;
      if (entry?.filePath) await removeFile(entry.filePath);
      delete map[id];
    }
  });

/** Takes away what is older than a day. */
export const sweepFiles = (now = Date.now()): Promise<void> => removeOld((time = now) => now - time > oneDay);

export function keepFilesSwept(): void {
  void sweepFiles();
  setInterval(() => sweepFiles(), twiceADay);
}

/** All that users have left, but for what they have said and not sent: whoever comes back finds it. */
export async function removeFiles(): Promise<void> {
  await removeOld(() => true);
  await attempt(() => Filesystem.rmdir({ path: root, directory, recursive: true }));
}

export const folderAddress = async (): Promise<string> =>
  `${(await Filesystem.getUri({ path: folder(), directory })).uri}/`;

/** The whole file or nothing: until it is complete it has another name. */
export async function download(url: string, path: string): Promise<string> {
  const unfinished = `${path}.part`;
  await promptly(() => Filesystem.mkdir({ path: folder(), directory, recursive: true }));
  const load = () => FileTransfer.downloadFile({ url: serverUrl(unproxiedUrl(url)), path: unfinished });
  const isNewest = currentSession();
  await load().catch(async (error) => {
    const isLoggedOut = (error?.data?.httpStatus ?? error?.httpStatus) === 401;
    if (!isLoggedOut || !(await relogin(isNewest))) throw error;
    await load();
  });
  await removeFile(path);
  await inTime(Filesystem.rename({ from: unfinished, to: path }));
  return path;
}

/** Names may come from what others have written: none leads out of the folder. */
function inFolder(fileName: string): string {
  if (/^\.{0,2}$|[\\/\0]/.test(fileName)) throw new Error(`No name of a file: ${fileName}`);
  return `${folder()}/${fileName}`;
}

const fetchFile = perKey(shareInFlight, async (fileName: string, url: string): Promise<string> => {
  const file = { path: inFolder(fileName), directory };
  const found = await promptly(() => Filesystem.stat(file));
  return found && found.size > 0 ? found.uri : download(url, (await inTime(Filesystem.getUri(file))).uri);
});

/** The address of the attachment on the phone; two taps load it once. */
export const fileOnPhone = ({ url, fileName }: Pick<AttachedFile, "url" | "fileName">): Promise<string> =>
  fetchFile(fileName, url);

export async function viewFile(file: AttachedFile, isWanted = (): boolean => true): Promise<void> {
  try {
    const filePath = await withLoadMask(fileOnPhone(file));
    void rememberFile(file.attId, filePath);
    if (isWanted()) await FileOpener.open({ filePath, contentType: file.type });
  } catch (error) {
    screens.alert(reasonOf(error));
  }
}
