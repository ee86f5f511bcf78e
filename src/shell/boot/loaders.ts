/** Loads lists of scripts and style sheets for third-party code, in their order. */
import { clientFileUrl, environment, versionedFileUrl } from "../../app/address.ts";
import { ShowError } from "../../app/boxes.ts";
import { loadScript, loadStyle, requestedScripts } from "../../app/lazy-loading.ts";
import { lpk } from "../../app/lpk.ts";
import { runSafely } from "../../core/rethrow.ts";
import { canRunScriptsNow, isLoaded, runScriptNow } from "../../public/globals/blocking-scripts.ts";
import { makeBatchUrl } from "./batch-url.ts";

const pathsPerRequest = 10;

function splitIntoBatches(paths: readonly string[]): string[][] {
  const batchCount = Math.ceil(paths.length / pathsPerRequest);
  return Array.from({ length: batchCount }, (_, index) =>
    paths.slice(index * pathsPerRequest, (index + 1) * pathsPerRequest),
  );
}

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
    for (const batch of splitIntoBatches(paths)) await tryToLoad(makeBatchUrl(batch, version), batch);
  }
  return failedBatches;
}

const loadAndRememberRequest: typeof loadInBatches = (...args) => {
  const loadingPromise = loadInBatches(...args);
  requestedScripts.set(loadingPromise, loadingPromise);
  return loadingPromise;
};

const loadScriptOnce = async (address: string): Promise<void> => {
  if (!isLoaded(address)) await loadScript(address);
};

/** `loadInBatches` for scripts that must have run when this function returns. In a browser it throws after a failure. */
function runInBatches(paths: readonly string[], version: string | number): void {
  if (environment.isNative) {
    for (const path of paths) runSafely(() => runScriptNow(clientFileUrl(path)));
    return;
  }
  try {
    runScriptNow(makeBatchUrl(paths, version));
  } catch {
    for (const batch of splitIntoBatches(paths)) runScriptNow(makeBatchUrl(batch, version));
  }
}

async function runInBatchesLater(paths: readonly string[], version: string | number): Promise<void> {
  const failedBatches = await loadAndRememberRequest(loadScriptOnce, paths, version);
  if (failedBatches.length > 0) throw new Error(failedBatches.flat().join("\n"));
}

/** The scripts have run when this function returns. If the page's policy forbids that, they run later. */
export function BatchLoadJs(paths: readonly string[], version: string | number = environment.version): Promise<void> {
  return canRunScriptsNow() ? Promise.resolve(runInBatches(paths, version)) : runInBatchesLater(paths, version);
}

/** Never rejects: shows an error box for files that can't be loaded, and loads the others. */
export async function AsyncBatchLoadJs(
  paths: readonly string[],
  version: string | number,
  fnDone?: () => void,
): Promise<void> {
  const failedBatches = await loadAndRememberRequest(loadScriptOnce, paths, version);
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
