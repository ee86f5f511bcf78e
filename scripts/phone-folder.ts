import { copyFile, mkdir, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import { listFilesInManifests, writePhoneAppFileList } from "./manifests.ts";

/** Copies the built client for the phone app, with the host selection as its first page. */
export async function makePhoneAppFolder(clientFolder: string, phoneFolder: string): Promise<void> {
  await rm(phoneFolder, { recursive: true, force: true });
  for (const file of await listFilesInManifests(clientFolder)) {
    await mkdir(dirname(join(phoneFolder, file)), { recursive: true });
    await copyFile(join(clientFolder, file), join(phoneFolder, file));
  }
  await copyFile(join(phoneFolder, "local_select_host.html"), join(phoneFolder, "index.html"));
  await writePhoneAppFileList(phoneFolder);
}
