/** Loads lists of scripts and style sheets, in their order. */
import { fileUrl, place, versionedUrl } from "../../app/address.ts";
import { ShowError } from "../../app/boxes.ts";
import { loadScript, loadStyle, requestedScripts } from "../../app/lazy-loading.ts";
import { lpk } from "../../app/lpk.ts";
import { batchUrl } from "./batch-url.ts";

/** What scripts have complained of while they ran, by their whole addresses. */
const scriptErrors = new Map<string, string>();
/** Firefox names the place where an error was made, however late it is thrown: only the script that runs tells whose it is. */
export const runningScript = (): string => (document.currentScript as HTMLScriptElement | null)?.src ?? "";
globalThis.addEventListener?.("error", ({ message }) => scriptErrors.set(runningScript(), message), true);
export const scriptErrorOf = (address: string): string | undefined =>
  scriptErrors.get(new URL(address, location.href).href);

const chunkSize = 10;

/** In a browser many files come in one answer, or in chunks when that fails. Gives the lists that could not be loaded. */
async function loadInOrder(
  load: (address: string) => Promise<void>,
  paths: readonly string[],
  version: string | number,
): Promise<string[][]> {
  const failed: string[][] = [];
  const attempt = async (address: string, list: string[]) => {
    await load(address).catch(() => failed.push(list));
  };
  if (place.isNative) {
    for (const path of paths) await attempt(fileUrl(path), [path]);
    return failed;
  }
  try {
    await load(batchUrl(paths, version));
  } catch {
    for (let start = 0; start < paths.length; start += chunkSize) {
      const chunk = paths.slice(start, start + chunkSize);
      await attempt(batchUrl(chunk, version), chunk);
    }
  }
  return failed;
}

const loadAll: typeof loadInOrder = (...given) => {
  const loading = loadInOrder(...given);
  requestedScripts.set(loading, loading);
  return loading;
};

export async function BatchLoadJs(paths: readonly string[], version: string | number = place.version): Promise<void> {
  const failed = await loadAll(loadScript, paths, version);
  if (failed.length > 0) throw new Error(failed.flat().join("\n"));
}

/** Reports what cannot be loaded, goes on with the rest and always completes. */
export async function AsyncBatchLoadJs(
  paths: readonly string[],
  version: string | number,
  fnDone?: () => void,
): Promise<void> {
  const failed = await loadAll(loadScript, paths, version);
  if (failed.length > 0) ShowError(lpk("Error"), `Load JS ERROR<br/>${failed.flat().join("\n")}`);
  fnDone?.();
}

export async function BatchLoadCss(paths: readonly string[], version: string | number = place.version): Promise<void> {
  if (place.isNative) await Promise.allSettled(paths.map((path) => loadStyle(versionedUrl(path, version))));
  else await loadAll(loadStyle, paths, version);
}
