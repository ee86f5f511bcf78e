/**
 * Uploads that continue after a reload. Their files are kept in the browser's database, by owner and upload token. All errors
 * are ignored: without the database an upload works until its page ends.
 */
import { pause } from "../core/pause.ts";
import { models } from "./models.ts";
import { phone } from "./phone.ts";
import { collectUnsavedInput, userKey } from "./unsaved-input.ts";

const table = "files";
const oneDay = 86_400_000;
/** In ms. */
const timeout = 10_000;
/** In ms: the user waits for it while logging out. */
const removalTimeout = 2000;
/** In bytes. */
const maxCopySize = 20_000_000;

const resultOf = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

function open(): Promise<IDBDatabase> {
  const request = indexedDB.open("on their way", 1);
  request.onupgradeneeded = () => request.result.createObjectStore(table);
  return resultOf(request);
}

/** Stays open, because an unloading page has no time to open it. */
let database: Promise<IDBDatabase> | null = null;

/** Runs one step on the database; null if it fails. */
async function access<T>(step: (files: IDBObjectStore) => IDBRequest<T>): Promise<T | null> {
  const run = async () => {
    database ??= open();
    const transaction = (await database).transaction(table, "readwrite");
    const request = step(transaction.objectStore(table));
    // Commit explicitly: auto-commit waits for the request's event, which an unloading page no longer handles.
    transaction.commit();
    return resultOf(request);
  };
  const timedOut = pause(timeout).then(() => Promise.reject(new Error("The database doesn't respond")));
  try {
    return await Promise.race([run(), timedOut]);
  } catch {
    // phones close the database when they need memory
    database = null;
    return null;
  }
}

/** Saved as JSON with the input to which the file belongs. */
export interface PendingUpload {
  stToken: string;
  name: string;
  /** Path of a voice recording, which stays in the phone's own files. */
  path?: string;
}

/** Files whose bytes had to be copied; also those of an earlier version of the client. */
interface Copy {
  content: ArrayBuffer;
  type: string;
}

type Key = [owner: string, stToken: string];
const keyOf = ({ stToken }: PendingUpload): Key => [userKey(models().GetAppMgr().GetLoginUserId()), stToken];

/** Removes files of closed tabs. */
async function removeOld(): Promise<void> {
  // tokens begin with their time
  const oldest = (Date.now() - oneDay).toString(36);
  const keys = (await access((files) => files.getAllKeys())) as (Key | string)[] | null;
  for (const key of keys ?? []) {
    const token = typeof key === "string" ? key : key[1];
    if (token < oldest) void access((files) => files.delete(key));
  }
}

async function readFile(upload: PendingUpload): Promise<File | null> {
  const { name, path, stToken } = upload;
  if (path !== undefined) {
    const sound = await phone()?.readClip?.(path);
    return sound ? new File([sound], name, { type: "audio/mpeg" }) : null;
  }
  const read = (key: Key | string) => access<File | Copy | undefined>((files) => files.get(key));
  // an earlier version of the client used the token alone as key
  const found = (await read(keyOf(upload))) ?? (await read(stToken));
  if (!found) return null;
  return new File(["content" in found ? found.content : found], name, { type: found.type });
}

async function removeFile(upload: PendingUpload): Promise<void> {
  if (upload.path !== undefined) {
    await phone()?.deleteClip?.(upload.path);
    return;
  }
  await access((files) => {
    files.delete(upload.stToken);
    return files.delete(keyOf(upload));
  });
}

/** The pending uploads of one request, comment or conversation, which saves their list with its unsaved input. */
export class PendingUploads<U extends PendingUpload = PendingUpload> extends Set<U> {
  start(upload: U, file: File): void {
    this.add(upload);
    void this.keep(upload, file);
  }

  private async keep(upload: U, file: File): Promise<void> {
    const store = (value: File | Copy) => access((files) => files.put(value, keyOf(upload)));
    const isStored = (await store(file)) !== null;
    // private windows on iPhones store bytes, but no files
    if (!isStored && file.size <= maxCopySize) {
      const content = await file.arrayBuffer().catch(() => null);
      if (content && this.has(upload)) await store({ content, type: file.type });
    }
    await removeOld();
  }

  /** Returns the file of an upload that an earlier page has started; null if the file is gone. */
  async resume(upload: U): Promise<File | null> {
    this.add(upload);
    const file = await readFile(upload);
    if (!file) this.delete(upload);
    return file;
  }

  /** Call it when the upload has arrived or was given up. */
  finish(upload: U): void {
    if (this.delete(upload)) void removeFile(upload);
  }
}

/** At logout: removes the user's files of all tabs. Takes 2 seconds at most. */
export async function removePendingUploads(user: number): Promise<void> {
  const owner = userKey(user);
  const { message } = collectUnsavedInput() as { message?: { clips?: PendingUpload[] } };
  const recordings = (message?.clips ?? []).filter(({ path }) => path !== undefined);
  const all = access((files) => files.delete(IDBKeyRange.bound([owner], [owner, []])));
  await Promise.race([Promise.allSettled([all, ...recordings.map(removeFile)]), pause(removalTimeout)]);
}
