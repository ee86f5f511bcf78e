import { copyFile, mkdir, readFile, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { listFiles, writeManifests } from "../scripts/manifests.ts";

const nextId = "0next000";

/** Returns the id of the build in `dist/`, which may also contain files of earlier builds. */
export async function readBuildId(): Promise<string> {
  const page = await readFile("dist/mobile/main.html", "utf8");
  return JSON.parse(/id="buildInfo">(.*?)</.exec(page)![1]!).id;
}

/** Copies built files as if they had been built again after a change: texts and module scripts have another build's id. */
export async function copyAsNextBuild(from: string, root: string, folder = ""): Promise<void> {
  const id = await readBuildId();
  for (const file of await listFiles(from)) {
    const target = join(root, folder, file.replace(id, nextId));
    await mkdir(dirname(target), { recursive: true });
    if (file.endsWith(".html")) {
      const html = await readFile(join(from, file), "utf8");
      await writeFile(target, html.replace(id, nextId));
    } else await copyFile(join(from, file), target);
  }
  await writeManifests(root);
}
