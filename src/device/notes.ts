/** Small texts that outlive the app, a file each: whole or not there, and taking one away needs no room. */
import { Directory, Encoding, Filesystem } from "@capacitor/filesystem";
import { serialQueue } from "../core/shared-work.ts";
import { attempt, inTime, promptly } from "./native.ts";

const options = { directory: Directory.Library, encoding: Encoding.UTF8 };

/** Names hold addresses, and a.b is another host than a-b. */
export const fileNameOf = (name: string): string => name.replaceAll("-", "--").replace(/[^\w-]+/g, "-");
const pathOf = (name: string): string => `notes/${fileNameOf(name)}`;

/** "" when there is none. */
export async function readNote(name: string): Promise<string> {
  const found = await promptly(() => Filesystem.readFile({ path: pathOf(name), ...options }));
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

/** The phone works at several files at once. */
const next = serialQueue();

/** "" takes it away. When it rejects, the text before is still there. */
export const writeNote = (name: string, text: string): Promise<void> =>
  inTime(next(() => inTime(replace(pathOf(name), text))));
