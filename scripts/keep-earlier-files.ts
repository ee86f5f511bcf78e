import { existsSync } from "node:fs";
import { cp, stat } from "node:fs/promises";
import { join } from "node:path";
import { isForDevelopment } from "../server/client-folder.ts";
import { listFiles, listFilesInManifests, manifestFileName, moduleFolderOf } from "./manifests.ts";

/** `npm start` keeps no files of older builds, because each save would add 10 MB. */
const keepOlderBuildsMs = isForDevelopment ? 0 : 24 * 3600_000;

/**
 * Copies files that the new build no longer has into its folder, because pages that are open still load some of them: all
 * files of the previous build, and those of older builds for a day after they were replaced. Otherwise two builds in quick
 * succession would remove the files that people use. A deleted module's files don't stay, because the server takes each
 * folder for an installed module.
 */
export async function keepEarlierFiles(previousFolder: string, newFolder: string): Promise<void> {
  if (!existsSync(join(previousFolder, manifestFileName))) return;
  const previousBuildFiles = new Set(await listFilesInManifests(previousFolder));
  for (const file of await listFiles(previousFolder)) {
    const [previousFile, newFile] = [join(previousFolder, file), join(newFolder, file)];
    if (existsSync(newFile) || file.endsWith(manifestFileName)) continue;
    if (!existsSync(join(newFolder, moduleFolderOf(file)))) continue;
    // these files are replaced only now: the copy gets a new time, and keeps it in later builds
    const isFromPreviousBuild = previousBuildFiles.has(file);
    if (isFromPreviousBuild || Date.now() - (await stat(previousFile)).mtimeMs < keepOlderBuildsMs)
      await cp(previousFile, newFile, { preserveTimestamps: !isFromPreviousBuild });
  }
}
