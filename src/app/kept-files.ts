/**
 * Files on their way outlive the page: in the browser's database, by their owners and the tokens that they are sent with.
 * What can't be kept stops nobody, and a database that never answers holds up nobody.
 */
import { pause } from "../core/pause.ts";
import { begunInput, ownerOf } from "./begun.ts";
import { models } from "./models.ts";
import { phone } from "./phone.ts";

const table = "files";
const aDay = 86_400_000;
const longest = 10_000;
/** For who waits to leave. */
const longestRemoval = 2000;

const answerTo = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

function open(): Promise<IDBDatabase> {
  const request = indexedDB.open("on their way", 1);
  request.onupgradeneeded = () => request.result.createObjectStore(table);
  return answerTo(request);
}

/** It stays open: a page that is being closed has time for one step, and not to open it. */
let database: Promise<IDBDatabase> | null = null;

async function ask<T>(step: (files: IDBObjectStore) => IDBRequest<T>): Promise<T | null> {
  const answer = async () => {
    database ??= open();
    const change = (await database).transaction(table, "readwrite");
    const request = step(change.objectStore(table));
    // by itself it would end only after the answer, of which a page that is being closed hears no more
    change.commit();
    return answerTo(request);
  };
  const tooLate = pause(longest).then(() => Promise.reject(new Error("The database doesn't answer")));
  try {
    return await Promise.race([answer(), tooLate]);
  } catch {
    // phones close it when they need the room
    database = null;
    return null;
  }
}

/** As plain JSON. */
export interface KeptFile {
  stToken: string;
  name: string;
  /** Of a recording: the phone has it. */
  path?: string;
}

interface Content {
  content: ArrayBuffer;
  type: string;
}

type Key = [owner: string, stToken: string];
const keyOf = ({ stToken }: KeptFile): Key => [ownerOf(models().GetAppMgr().GetLoginUserId()), stToken];

/** Of tabs that nobody came back to. */
async function removeOld(): Promise<void> {
  // tokens begin with their time
  const newest = (Date.now() - aDay).toString(36);
  const keys = (await ask((files) => files.getAllKeys())) as Key[] | null;
  for (const key of keys ?? []) if (key[1] < newest) void ask((files) => files.delete(key));
}

async function keepFile(kept: KeptFile, file: File): Promise<void> {
  // a private window on an iPhone keeps bytes, but no files
  const content = await file.arrayBuffer().catch(() => null);
  const { type } = file;
  if (content) await ask((files) => files.put({ content, type }, keyOf(kept)));
  await removeOld();
}

async function readKept(kept: KeptFile): Promise<File | null> {
  const { name, path } = kept;
  if (path === undefined) {
    const found = await ask<Content | undefined>((files) => files.get(keyOf(kept)));
    return found ? new File([found.content], name, found) : null;
  }
  const sound = await phone()?.readClip?.(path);
  return sound ? new File([sound], name, { type: "audio/mpeg" }) : null;
}

async function removeKept(kept: KeptFile): Promise<void> {
  if (kept.path === undefined) await ask((files) => files.delete(keyOf(kept)));
  else await phone()?.deleteClip?.(kept.path);
}

/** Those that leave one place, such as a request: what it keeps of itself has their list for the next page. */
export class LeavingFiles<F extends KeptFile = KeptFile> extends Set<F> {
  begin(kept: F, file: File): void {
    this.add(kept);
    void keepFile(kept, file);
  }

  /** null when it is there no more. */
  async goOn(kept: F): Promise<File | null> {
    this.add(kept);
    const file = await readKept(kept);
    if (!file) this.delete(kept);
    return file;
  }

  /** It has arrived, or was given up. */
  end(kept: F): void {
    if (this.delete(kept)) void removeKept(kept);
  }
}

/** All that somebody has left here, in whichever tab: they log out. It is done soon, or given up. */
export async function removeKeptFiles(user: number): Promise<void> {
  const owner = ownerOf(user);
  const { message } = begunInput() as { message?: { clips?: KeptFile[] } };
  const recordings = (message?.clips ?? []).filter(({ path }) => path !== undefined);
  const all = ask((files) => files.delete(IDBKeyRange.bound([owner], [owner, []])));
  await Promise.race([Promise.allSettled([all, ...recordings.map(removeKept)]), pause(longestRemoval)]);
}
