import { type AsyncComponentLoader, type Component, defineAsyncComponent, h, shallowRef } from "vue";
import { showException } from "../app/boxes.ts";
import { reloadPage } from "../app/leave-page.ts";
import { lpk } from "../app/lpk.ts";
import { isPageOutdated } from "../app/reload.ts";
import { retryLoadingUntilDone } from "../app/retry.ts";
import { withLoadMask } from "../app/screens.ts";
import { runSafely } from "../core/rethrow.ts";
import { layers } from "./layers.ts";
import { startNavigation } from "./pending-navigation.ts";

export const showLoadingError = (error: unknown): void =>
  showException("Unable to accomplish the specified operation", error);

/**
 * Calls `run`, which loads something and then opens it. "Back" cancels this, like any open layer. After each `await`, `run`
 * must check with `isLatest()` whether the user is still waiting.
 */
export async function runCancellable<T>(run: (isLatest: () => boolean) => Promise<T>): Promise<T> {
  const isLatest = startNavigation();
  const close = layers.open({ kind: "page", name: "Waiting", isOpen: isLatest, close() {} });
  try {
    return await run(isLatest);
  } finally {
    close();
  }
}

/** Shows the load mask while `loading` runs, and then calls `open`, unless the user has cancelled it. */
export function openWhenLoaded<T>(loading: Promise<T>, open: (loaded: T) => void): Promise<void> {
  return runCancellable(async (isLatest) => {
    try {
      const loaded = await withLoadMask(loading);
      if (isLatest()) runSafely(() => open(loaded));
    } catch (error) {
      if (isLatest()) showLoadingError(error);
    }
  });
}

/**
 * A part of a view whose script loads when the part is first shown. A failure shows in its place, with a button "Refresh",
 * and loading is also retried automatically.
 */
export function lazyComponent<T extends Component>(load: () => Promise<T | { default: T }>): T {
  const error = shallowRef<unknown>();
  let retry = () => {};

  async function refresh(): Promise<void> {
    const before = error.value;
    error.value = undefined;
    if (await isPageOutdated(before)) reloadPage();
    else retry();
  }
  const button = () => h("button", { type: "button", class: "link-button", onClick: refresh }, lpk("Refresh"));
  // looks like EmptyView
  const failure = () =>
    h("div", { class: "empty small" }, [h("p", lpk("Unable to accomplish the specified operation")), button()]);

  /** Never rejects, so that Vue keeps showing `loadingComponent`, which contains the error. */
  const loader = () =>
    new Promise<T | { default: T }>((resolve) => {
      const attempt = () =>
        load().then(resolve, (reason) => {
          error.value = reason;
          throw reason;
        });
      retry = () => void attempt().catch(() => {});
      void retryLoadingUntilDone(attempt);
    });
  return defineAsyncComponent({
    loader: loader as AsyncComponentLoader<T>,
    loadingComponent: () => error.value && failure(),
  });
}
