/**
 * Uploads that continue after a reload. Their files are kept in the browser's database, by owner and upload token.
 * Errors of the database are ignored: without it, uploads work, but don't survive a reload.
 */
import { pause } from "../core/pause.ts";
import { models } from "./models.ts";
import { phone } from "./phone.ts";
import { collectUnsavedInput, userKeyOf } from "./unsaved-input.ts";

const objectStoreName = "files";
const oneDayMs = 86_400_000;
/** Timeout in ms for each operation of the database. */
const databaseTimeoutMs = 10_000;
/** In ms. Short, because the user waits for it while logging out. */
const fileRemovalTimeoutMs = 2000;
/** In bytes. If the browser can't store files, larger ones don't survive a reload. */
const maxBytesStoredAsCopy = 20_000_000;

const resultOf = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

function openDatabase(): Promise<IDBDatabase> {
  const request = indexedDB.open("on their way", 1);
  request.onupgradeneeded = () => request.result.createObjectStore(objectStoreName);
  return resultOf(request);
}

/** The database stays open, because an unloading page has no time to open it again. */
let database: Promise<IDBDatabase> | null = null;

/** Runs `operation` on the database. Returns null if it fails. */
async function runOnDatabase<T>(operation: (files: IDBObjectStore) => IDBRequest<T>): Promise<T | null> {
  const runOperation = async () => {
    database ??= openDatabase();
    const transaction = (await database).transaction(objectStoreName, "readwrite");
    const request = operation(transaction.objectStore(objectStoreName));
    // Commit explicitly: auto-commit waits for the request's event, which an unloading page no longer handles.
    transaction.commit();
    // on a full phone, the transaction may fail after the request has succeeded
    await new Promise((resolve, reject) => {
      transaction.oncomplete = resolve;
      transaction.onabort = () => reject(transaction.error);
    });
    return request.result;
  };
  const timeoutRejection = pause(databaseTimeoutMs).then(() =>
    Promise.reject(new Error("The database doesn't respond")),
  );
  try {
    return await Promise.race([runOperation(), timeoutRejection]);
  } catch {
    // phones close the database when they need memory
    database = null;
    return null;
  }
}

/** Saved as JSON, together with the unsaved input to which the file belongs. */
export interface PendingUpload {
  stToken: string;
  name: string;
  /** Path of a voice recording, which stays in the phone's own files. */
  path?: string;
}

/** The last version of the client also reads and writes this form. */
interface StoredFile {
  /** The bytes if the browser can't store files. */
  content: File | ArrayBuffer;
  /** MIME type. */
  type: string;
}

type StoredFileKey = [owner: string, stToken: string];
const keyOf = ({ stToken }: PendingUpload): StoredFileKey => [
  userKeyOf(models().getLoggedInUserMgr().GetLoginUserId()),
  stToken,
];

/** Removes files that are older than a day: their tabs were closed before the upload had finished. */
async function removeOldStoredFiles(): Promise<void> {
  const oldestTokenToKeep = (Date.now() - oneDayMs).toString(36);
  const keys = (await runOnDatabase((files) => files.getAllKeys())) as (StoredFileKey | string)[] | null;
  for (const key of keys ?? []) {
    const uploadToken = typeof key === "string" ? key : key[1]; // begins with the time when it was made
    if (uploadToken < oldestTokenToKeep) void runOnDatabase((files) => files.delete(key));
  }
}

async function readFile(upload: PendingUpload): Promise<File | null> {
  const { name, path, stToken } = upload;
  if (path !== undefined) {
    const sound = await phone()?.readClip?.(path);
    return sound ? new File([sound], name, { type: "audio/mpeg" }) : null;
  }
  const readStoredFile = (key: StoredFileKey | string) =>
    runOnDatabase<StoredFile | File | undefined>((files) => files.get(key));
  // an earlier version of the client stored the file itself, with the token alone as key
  const storedFile = (await readStoredFile(keyOf(upload))) ?? (await readStoredFile(stToken));
  if (!storedFile) return null;
  return new File(["content" in storedFile ? storedFile.content : storedFile], name, { type: storedFile.type });
}

async function removeStoredFile(upload: PendingUpload): Promise<void> {
  if (upload.path !== undefined) {
    await phone()?.deleteClip?.(upload.path);
    return;
  }
  await runOnDatabase((files) => {
    files.delete(upload.stToken);
    return files.delete(keyOf(upload));
  });
}

/** The pending uploads of one request, comment or conversation. Their list is saved together with its unsaved input. */
export class PendingUploads<U extends PendingUpload = PendingUpload> extends Set<U> {
  addAndStore(upload: U, file: File): void {
    this.add(upload);
    void this.storeFile(upload, file);
  }

  private async storeFile(upload: U, file: File): Promise<void> {
    const { type } = file;
    const storeContent = (content: File | ArrayBuffer) =>
      runOnDatabase((files) => files.put({ content, type } satisfies StoredFile, keyOf(upload)));
    const isStored = (await storeContent(file)) !== null;
    // private windows on iPhones store bytes, but no files
    if (!isStored && file.size <= maxBytesStoredAsCopy) {
      const content = await file.arrayBuffer().catch(() => null);
      if (content && this.has(upload)) await storeContent(content);
    }
    await removeOldStoredFiles();
  }

  /**
   * Returns the file of an upload that was started before a reload. Returns null if the file doesn't exist any more.
   */
  async restoreFile(upload: U): Promise<File | null> {
    this.add(upload);
    const file = await readFile(upload);
    if (!file) this.delete(upload);
    return file;
  }

  /** Call this when the upload has succeeded, or won't be continued. */
  forget(upload: U): void {
    if (this.delete(upload)) void removeStoredFile(upload);
  }
}

/** Removes the user's files of all tabs. Called at logout. Takes 2 seconds at most. */
export async function removePendingUploads(userId: number): Promise<void> {
  const owner = userKeyOf(userId);
  const { message } = collectUnsavedInput() as { message?: { clips?: PendingUpload[] } };
  const recordings = (message?.clips ?? []).filter(({ path }) => path !== undefined);
  const fileRemovalPromise = runOnDatabase((files) => {
    // files of an earlier version, whose keys are tokens: their owners aren't known
    files.delete(IDBKeyRange.upperBound([]));
    return files.delete(IDBKeyRange.bound([owner], [owner, []]));
  });
  await Promise.race([
    Promise.allSettled([fileRemovalPromise, ...recordings.map(removeStoredFile)]),
    pause(fileRemovalTimeoutMs),
  ]);
}
