/** Saves small texts as files. Unlike web storage, they can be deleted on a full phone, and are never incomplete. */
import { Directory, Encoding, Filesystem } from "@capacitor/filesystem";
import { makeSerialQueue } from "../core/shared-work.ts";
import { attempt, attemptWithTimeout, withTimeout } from "./native.ts";

const options = { directory: Directory.Library, encoding: Encoding.UTF8 };

/** Replaces characters that aren't allowed. Names contain hosts, so "a.b" and "a-b" must give different file names. */
export const fileNameOf = (name: string): string => name.replaceAll("-", "--").replace(/[^\w-]+/g, "-");
const pathOf = (name: string): string => `notes/${fileNameOf(name)}`;

/** Returns "" if there is no such text. */
export async function readSavedText(name: string): Promise<string> {
  const found = await attemptWithTimeout(() => Filesystem.readFile({ path: pathOf(name), ...options }));
  return String(found?.data ?? "");
}

async function replace(path: string, data: string): Promise<void> {
  const unfinished = `${path}.part`;
  if (data === "") {
    await attempt(() => Filesystem.deleteFile({ path, ...options }));
  } else {
    await Filesystem.writeFile({ path: unfinished, data, ...options, recursive: true });
    await Filesystem.rename({ from: unfinished, to: path, ...options });
  }
}

/** Writes run one after the other, because the phone may reorder parallel ones. */
const queue = makeSerialQueue();

/** Saves a text; "" deletes it. If this fails, the old text is still there. */
export const writeSavedText = (name: string, text: string): Promise<void> =>
  withTimeout(queue(() => withTimeout(replace(pathOf(name), text))));
