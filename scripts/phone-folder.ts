import { copyFile, cp, rm } from "node:fs/promises";
import { writeWholeManifest } from "./manifests.ts";

/** What the phone app carries: the built client, with the host selection as its first page. */
export async function makePhoneFolder(client: string, folder: string): Promise<void> {
  await rm(folder, { recursive: true, force: true });
  await cp(client, folder, { recursive: true });
  await copyFile(`${folder}/local_select_host.html`, `${folder}/index.html`);
  await writeWholeManifest(folder);
}
