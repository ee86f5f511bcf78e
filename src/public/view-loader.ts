/** Loads the scripts of the modules' views. They download in parallel, and run after the libraries that they share. */
import { makeLoadingFailure, type RetryResult } from "../app/retry.ts";
import type { ModuleView } from "./module-view.ts";

export const viewLoader = {
  /** Loads and runs a script. The shell replaces this function. */
  load: async (_address: string): Promise<void> => {},
  /** The views, by the addresses of their scripts. */
  views: new Map<string, Pick<ModuleView, "isRegistered" | "markAsFailed">>(),
};

/** Loads a view. After a failure, the next tap on the module retries. */
export async function loadView(address: string): Promise<RetryResult> {
  const view = viewLoader.views.get(address)!;
  let hasRun = false;
  try {
    await viewLoader.load(address);
    hasRun = true;
    if (!view.isRegistered) throw new Error(`The view has not registered: ${address}`);
    return { bOk: true };
  } catch (error) {
    view.markAsFailed(error, () => void loadView(address));
    // a script runs only once
    return hasRun ? { bOk: false, isFinal: true } : makeLoadingFailure(error);
  }
}

/** Retries all views that failed to load. Their scripts also register things for other views, such as request types. */
export async function retryFailedViews(): Promise<RetryResult> {
  const failedViews = [...viewLoader.views].filter(([, view]) => !view.isRegistered);
  const results = await Promise.all(failedViews.map(([address]) => loadView(address)));
  const failures = results.filter(({ bOk }) => !bOk);
  return { bOk: failures.length === 0, isFinal: failures.every(({ isFinal }) => isFinal) };
}
