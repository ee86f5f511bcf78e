/** Files on their way outlive the page, by the tokens that they are sent with. What can't be kept stops nobody. */
import { once } from "../core/shared-work.ts";
import { phone } from "./phone.ts";

const table = "files";
const aDay = 86_400_000;
/** Tokens begin with their time. */
const old = (): IDBKeyRange => IDBKeyRange.upperBound((Date.now() - aDay).toString(36));

const answerTo = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

const opened = once(async () => {
  const request = indexedDB.open("on their way", 1);
  request.onupgradeneeded = () => request.result.createObjectStore(table);
  return answerTo(request);
});

async function ask<T>(step: (files: IDBObjectStore) => IDBRequest<T>): Promise<T | null> {
  try {
    return await answerTo(step((await opened()).transaction(table, "readwrite").objectStore(table)));
  } catch {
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

export async function keepFile({ stToken }: KeptFile, file: File): Promise<void> {
  await ask((files) => files.put(file, stToken));
  // of tabs that nobody came back to
  await ask((files) => files.delete(old()));
}

/** null when it is there no more. */
export async function readKept({ stToken, name, path }: KeptFile): Promise<File | null> {
  if (path === undefined) return (await ask<File>((files) => files.get(stToken))) ?? null;
  const sound = await phone()?.readClip?.(path);
  return sound ? new File([sound], name, { type: "audio/mpeg" }) : null;
}

export async function removeKept({ stToken, path }: KeptFile): Promise<void> {
  if (path === undefined) await ask((files) => files.delete(stToken));
  else await phone()?.deleteClip?.(path);
}
