/** Loads lists of scripts and style sheets for third-party code, in their order. */
import { environment, fileUrl, versionedUrl } from "../../app/address.ts";
import { ShowError } from "../../app/boxes.ts";
import { loadScript, loadStyle, requestedScripts } from "../../app/lazy-loading.ts";
import { lpk } from "../../app/lpk.ts";
import { batchUrl } from "./batch-url.ts";

/** Errors that scripts have thrown when they first ran, by the scripts' full addresses. */
const scriptErrors = new Map<string, string>();
/** Returns the address of the running script. Don't use the error event's file name: in Firefox it can be another file. */
export const runningScript = (): string => (document.currentScript as HTMLScriptElement | null)?.src ?? "";
globalThis.addEventListener?.("error", ({ message }) => scriptErrors.set(runningScript(), message), true);
export const scriptErrorOf = (address: string): string | undefined =>
  scriptErrors.get(new URL(address, location.href).href);

const chunkSize = 10;

/** Loads all files in one request, after a failure in chunks, in the phone app one by one. Returns the paths that failed. */
async function loadInOrder(
  load: (address: string) => Promise<void>,
  paths: readonly string[],
  version: string | number,
): Promise<string[][]> {
  const failed: string[][] = [];
  const attempt = async (address: string, list: string[]) => {
    await load(address).catch(() => failed.push(list));
  };
  if (environment.isNative) {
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

const loadAll: typeof loadInOrder = (...args) => {
  const loading = loadInOrder(...args);
  requestedScripts.set(loading, loading);
  return loading;
};

export async function BatchLoadJs(
  paths: readonly string[],
  version: string | number = environment.version,
): Promise<void> {
  const failed = await loadAll(loadScript, paths, version);
  if (failed.length > 0) throw new Error(failed.flat().join("\n"));
}

/** Never rejects: shows an error box for files that can't be loaded, and loads the others. */
export async function AsyncBatchLoadJs(
  paths: readonly string[],
  version: string | number,
  fnDone?: () => void,
): Promise<void> {
  const failed = await loadAll(loadScript, paths, version);
  if (failed.length > 0) ShowError(lpk("Error"), `Load JS ERROR<br/>${failed.flat().join("\n")}`);
  fnDone?.();
}

export async function BatchLoadCss(
  paths: readonly string[],
  version: string | number = environment.version,
): Promise<void> {
  if (environment.isNative) await Promise.allSettled(paths.map((path) => loadStyle(versionedUrl(path, version))));
  else await loadAll(loadStyle, paths, version);
}
