import { pause } from "../core/pause.ts";

/** In ms. If the page still exists after this time, the navigation has failed. */
const navigationTimeoutMs = 20_000;

let navigationTimeout: Promise<void> | undefined;
globalThis.window?.addEventListener("beforeunload", () => {
  navigationTimeout = pause(navigationTimeoutMs);
});

/**
 * Returns the failure of a request. If the page is unloading, it waits until the navigation has failed. Otherwise the
 * user would see errors in Firefox and Safari, which abort all requests of an unloading page.
 */
export async function delayFailureWhileUnloading<T>(failure: T): Promise<T> {
  await navigationTimeout;
  return failure;
}
