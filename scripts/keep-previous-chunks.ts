import { existsSync } from "node:fs";
import { cp, readdir, stat } from "node:fs/promises";
import { join } from "node:path";

const assets = "mobile/assets";
/** In ms. Scripts that are older than the page by more than this belong to an earlier build. */
const maxBuildTime = 10 * 60_000;

/**
 * Copies the scripts of the previous build into the new one, for pages that are open and load some of them later. Scripts
 * from older builds are dropped.
 */
export async function keepPreviousChunks(before: string, now: string): Promise<void> {
  const page = await stat(join(before, "mobile/main.html")).catch(() => null);
  if (!page) return;
  for (const name of await readdir(join(before, assets))) {
    const [old, target] = [join(before, assets, name), join(now, assets, name)];
    const { mtimeMs } = await stat(old);
    if (page.mtimeMs - mtimeMs < maxBuildTime && !existsSync(target))
      await cp(old, target, { preserveTimestamps: true });
  }
}
