import { copyFile, mkdir, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import { listedFiles, writeWholeManifest } from "./manifests.ts";

/** Copies the built client for the phone app, with the host selection as its first page. */
export async function makePhoneFolder(client: string, folder: string): Promise<void> {
  await rm(folder, { recursive: true, force: true });
  for (const file of await listedFiles(client)) {
    await mkdir(dirname(join(folder, file)), { recursive: true });
    await copyFile(join(client, file), join(folder, file));
  }
  await copyFile(join(folder, "local_select_host.html"), join(folder, "index.html"));
  await writeWholeManifest(folder);
}
