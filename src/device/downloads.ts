/** Downloads attachments to the phone, opens them in other apps, and deletes them after a day. */
import { FileTransfer } from "@capacitor/file-transfer";
import { Directory, Filesystem } from "@capacitor/filesystem";
import { FileOpener } from "@capacitor-community/file-opener";
import { removeMediaProxy, serverUrl } from "../app/address.ts";
import { pageUi, withLoadMask } from "../app/page-ui.ts";
import type { AttachedFile } from "../app/phone.ts";
import { readJson } from "../app/web-storage.ts";
import { makeSerialQueue, shareInFlight, shareWorkPerKey } from "../core/shared-work.ts";
import { makeSameSessionCheck, relogin } from "../net/session.ts";
import { currentUser } from "./current-user.ts";
import { readLocal, writeLocal } from "./key-value.ts";
import { attempt, attemptWithTimeout, errorTextOf, withTimeout } from "./native.ts";
import { fileNameOf } from "./saved-texts.ts";

const cacheDirectory = Directory.Cache;
const rootFolder = "qxerp.tmp";
/** Each user has a separate folder, because attachments of different hosts may have the same id. */
const getUserFolder = (): string => `${rootFolder}/${fileNameOf(currentUser.key)}`;
const oneDayMs = 86_400_000;
const halfDayMs = 43_200_000;

export const downloadsKey = "qx_native_attfilepath"; // key under which `DownloadsById` is stored
/** Path and download time of each attachment, by its id. */
type DownloadsById = Record<string, { filePath?: string; time?: number } | null>;

/**
 * Changes run one after the other, so that none is lost. Errors are ignored. If the map can't be read, it isn't
 * changed.
 */
const enqueueChange = makeSerialQueue();
const changeStoredDownloads = (change: (map: DownloadsById) => Promise<unknown> | unknown): Promise<void> =>
  enqueueChange(() =>
    attempt(async () => {
      const downloadsById = readJson<DownloadsById>(await readLocal(downloadsKey)) ?? {};
      await change(downloadsById);
      await writeLocal(downloadsKey, JSON.stringify(downloadsById));
    }),
  );

export const rememberTemporaryFile = (attId: string, filePath: string): Promise<void> =>
  changeStoredDownloads((downloadsById) => {
    downloadsById[attId] = { filePath, time: Date.now() };
  });

export const removeFile = async (path: string): Promise<boolean> =>
  (await attemptWithTimeout(() => Filesystem.deleteFile({ path }).then(() => true))) ?? false;

const removeTemporaryFilesIf = (isOld: (time?: number) => boolean): Promise<void> =>
  changeStoredDownloads(async (downloadsById) => {
    for (const [id, entry] of Object.entries(downloadsById)) {
      if (entry?.filePath && !isOld(entry.time)) continue;
      if (entry?.filePath) await removeFile(entry.filePath);
      delete downloadsById[id];
    }
  });

/** Deletes files that are older than a day. */
export const removeOldTemporaryFiles = (now = Date.now()): Promise<void> =>
  removeTemporaryFilesIf((time = now) => now - time > oneDayMs);

export function removeOldTemporaryFilesRegularly(): void {
  void removeOldTemporaryFiles();
  setInterval(() => removeOldTemporaryFiles(), halfDayMs);
}

/** Deletes all files except unsent voice messages. */
export async function removeAllTemporaryFiles(): Promise<void> {
  await removeTemporaryFilesIf(() => true);
  await attempt(() => Filesystem.rmdir({ path: rootFolder, directory: cacheDirectory, recursive: true }));
}

export const getUserFolderUrl = async (): Promise<string> =>
  `${(await Filesystem.getUri({ path: getUserFolder(), directory: cacheDirectory })).uri}/`;

/** Downloads a file. It has another name until it is complete, so that `path` never contains an incomplete one. */
export async function downloadFile(url: string, path: string): Promise<string> {
  const partPath = `${path}.part`;
  await attemptWithTimeout(() =>
    Filesystem.mkdir({ path: getUserFolder(), directory: cacheDirectory, recursive: true }),
  );
  const startDownload = () => FileTransfer.downloadFile({ url: serverUrl(removeMediaProxy(url)), path: partPath });
  const isSameSession = makeSameSessionCheck();
  await startDownload().catch(async (error) => {
    const isLoggedOut = (error?.data?.httpStatus ?? error?.httpStatus) === 401;
    if (!isLoggedOut || !(await relogin(isSameSession))) throw error;
    await startDownload();
  });
  await removeFile(path);
  await withTimeout(Filesystem.rename({ from: partPath, to: path }));
  return path;
}

/** Throws if the name would lead out of the folder, because names may come from other users. */
function pathOf(fileName: string): string {
  if (/^\.{0,2}$|[\\/\0]/.test(fileName)) throw new Error(`No name of a file: ${fileName}`);
  return `${getUserFolder()}/${fileName}`;
}

const findOrDownload = shareWorkPerKey(shareInFlight, async (fileName: string, url: string): Promise<string> => {
  const fileLocation = { path: pathOf(fileName), directory: cacheDirectory };
  const existingFile = await attemptWithTimeout(() => Filesystem.stat(fileLocation));
  return existingFile && existingFile.size > 0
    ? existingFile.uri
    : downloadFile(url, (await withTimeout(Filesystem.getUri(fileLocation))).uri);
});

/** Downloads the attachment if the phone doesn't have it yet. Returns its address on the phone. */
export const downloadIfNeeded = ({ url, fileName }: Pick<AttachedFile, "url" | "fileName">): Promise<string> =>
  findOrDownload(fileName, url);

export async function viewFile(file: AttachedFile, isLatest = (): boolean => true): Promise<void> {
  try {
    const filePath = await withLoadMask(downloadIfNeeded(file));
    void rememberTemporaryFile(file.attId, filePath);
    if (isLatest()) await FileOpener.open({ filePath, contentType: file.type });
  } catch (error) {
    pageUi.alert(errorTextOf(error));
  }
}
