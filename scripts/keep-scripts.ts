import { existsSync } from "node:fs";
import { cp, readdir, stat } from "node:fs/promises";
import { join } from "node:path";

const assets = "mobile/assets";
const oneBuild = 10 * 60_000;

/**
 * Pages that are open while the client is built anew load some of their scripts later, by the names of their own build.
 * Files that the build before had kept from an older one are dropped.
 */
export async function keepScripts(before: string, now: string): Promise<void> {
  const page = await stat(join(before, "mobile/main.html")).catch(() => null);
  if (!page) return;
  for (const name of await readdir(join(before, assets))) {
    const [old, kept] = [join(before, assets, name), join(now, assets, name)];
    const { mtimeMs } = await stat(old);
    if (page.mtimeMs - mtimeMs < oneBuild && !existsSync(kept)) await cp(old, kept, { preserveTimestamps: true });
  }
}
