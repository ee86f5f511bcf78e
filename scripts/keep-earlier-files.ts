import { existsSync } from "node:fs";
import { cp, stat } from "node:fs/promises";
import { join } from "node:path";
import { filesIn, listedFiles, listName } from "./manifests.ts";

const oneDay = 24 * 3600_000;

/**
 * Copies files that the new build no longer has into its folder, because pages that are open still load some of them: all
 * files of the previous build, and those of older builds for a day after they were replaced. Otherwise two builds in quick
 * succession would remove the files that people use.
 */
export async function keepEarlierFiles(before: string, now: string): Promise<void> {
  if (!existsSync(join(before, listName))) return;
  const previous = new Set(await listedFiles(before));
  for (const file of await filesIn(before)) {
    const [old, target] = [join(before, file), join(now, file)];
    if (existsSync(target) || file.endsWith(listName)) continue;
    // the copy of a file that is replaced now is new, and keeps its time in later builds
    const isReplacedNow = previous.has(file);
    if (isReplacedNow || Date.now() - (await stat(old)).mtimeMs < oneDay)
      await cp(old, target, { preserveTimestamps: !isReplacedNow });
  }
}
