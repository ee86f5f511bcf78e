import { pause } from "../core/pause.ts";

/** If the next page hasn't come by then (ms), the navigation has failed, and the page stays. */
const navigationTimeout = 20_000;

let isStaying: Promise<void> | undefined;
globalThis.window?.addEventListener("beforeunload", () => {
  isStaying = pause(navigationTimeout);
});

/**
 * Returns the failure of a request, but late if the page is unloading. Firefox and Safari then abort all requests while the
 * page is still shown, and the user would see errors.
 */
export async function unlessUnloading<T>(failure: T): Promise<T> {
  await isStaying;
  return failure;
}
