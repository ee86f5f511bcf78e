/** Saves small texts as files. Unlike web storage, they can be deleted on a full phone, and are never incomplete. */
import { Directory, Encoding, Filesystem } from "@capacitor/filesystem";
import { makeSerialQueue } from "../core/shared-work.ts";
import { attempt, attemptWithTimeout, withTimeout } from "./native.ts";

const fileOptions = { directory: Directory.Library, encoding: Encoding.UTF8 };

/** Replaces characters that aren't allowed. Names contain hosts, so "a.b" and "a-b" must give different file names. */
export const fileNameOf = (name: string): string => name.replaceAll("-", "--").replace(/[^\w-]+/g, "-");
const pathOfText = (name: string): string => `notes/${fileNameOf(name)}`;

/** Returns "" if there is no such text. */
export async function readSavedText(name: string): Promise<string> {
  const savedFile = await attemptWithTimeout(() => Filesystem.readFile({ path: pathOfText(name), ...fileOptions }));
  return String(savedFile?.data ?? "");
}

async function replaceFile(path: string, data: string): Promise<void> {
  const partPath = `${path}.part`;
  if (data === "") {
    await attempt(() => Filesystem.deleteFile({ path, ...fileOptions }));
  } else {
    await Filesystem.writeFile({ path: partPath, data, ...fileOptions, recursive: true });
    await Filesystem.rename({ from: partPath, to: path, ...fileOptions });
  }
}

/** Writes run one after the other, because the phone may reorder parallel ones. */
const writeQueue = makeSerialQueue();

/** Saves a text; "" deletes it. If this fails, the old text is still there. */
export const writeSavedText = (name: string, text: string): Promise<void> =>
  withTimeout(writeQueue(() => withTimeout(replaceFile(pathOfText(name), text))));
