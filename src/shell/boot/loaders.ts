/** Loads lists of scripts and style sheets for third-party code, in their order. */
import { clientFileUrl, environment, versionedFileUrl } from "../../app/address.ts";
import { ShowError } from "../../app/boxes.ts";
import { loadScript, loadStyle, requestedScripts } from "../../app/lazy-loading.ts";
import { lpk } from "../../app/lpk.ts";
import { makeBatchUrl } from "./batch-url.ts";

/** Errors that scripts have thrown when they first ran, by the scripts' full addresses. */
const scriptErrors = new Map<string, string>();
/** Returns the address of the running script. Don't use the error event's file name: in Firefox it can be another file. */
export const getRunningScriptUrl = (): string => (document.currentScript as HTMLScriptElement | null)?.src ?? "";
globalThis.addEventListener?.("error", ({ message }) => scriptErrors.set(getRunningScriptUrl(), message), true);
export const scriptErrorOf = (address: string): string | undefined =>
  scriptErrors.get(new URL(address, location.href).href);

const pathsPerRequest = 10;

/** Loads all files in one request, after a failure in chunks, in the phone app one by one. Returns the paths that failed. */
async function loadInBatches(
  load: (address: string) => Promise<void>,
  paths: readonly string[],
  version: string | number,
): Promise<string[][]> {
  const failedBatches: string[][] = [];
  const tryToLoad = async (address: string, batch: string[]) => {
    await load(address).catch(() => failedBatches.push(batch));
  };
  if (environment.isNative) {
    for (const path of paths) await tryToLoad(clientFileUrl(path), [path]);
    return failedBatches;
  }
  try {
    await load(makeBatchUrl(paths, version));
  } catch {
    for (let start = 0; start < paths.length; start += pathsPerRequest) {
      const batch = paths.slice(start, start + pathsPerRequest);
      await tryToLoad(makeBatchUrl(batch, version), batch);
    }
  }
  return failedBatches;
}

const loadAndRememberRequest: typeof loadInBatches = (...args) => {
  const loadingPromise = loadInBatches(...args);
  requestedScripts.set(loadingPromise, loadingPromise);
  return loadingPromise;
};

export async function BatchLoadJs(
  paths: readonly string[],
  version: string | number = environment.version,
): Promise<void> {
  const failedBatches = await loadAndRememberRequest(loadScript, paths, version);
  if (failedBatches.length > 0) throw new Error(failedBatches.flat().join("\n"));
}

/** Never rejects: shows an error box for files that can't be loaded, and loads the others. */
export async function AsyncBatchLoadJs(
  paths: readonly string[],
  version: string | number,
  fnDone?: () => void,
): Promise<void> {
  const failedBatches = await loadAndRememberRequest(loadScript, paths, version);
  if (failedBatches.length > 0) ShowError(lpk("Error"), `Load JS ERROR<br/>${failedBatches.flat().join("\n")}`);
  fnDone?.();
}

export async function BatchLoadCss(
  paths: readonly string[],
  version: string | number = environment.version,
): Promise<void> {
  if (environment.isNative) await Promise.allSettled(paths.map((path) => loadStyle(versionedFileUrl(path, version))));
  else await loadAndRememberRequest(loadStyle, paths, version);
}
