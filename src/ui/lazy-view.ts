import { type AsyncComponentLoader, type Component, defineAsyncComponent, h, shallowRef } from "vue";
import { showException } from "../app/boxes.ts";
import { reloadPage } from "../app/leave-page.ts";
import { lpk } from "../app/lpk.ts";
import { withLoadMask } from "../app/page-ui.ts";
import { isPageOutdated } from "../app/reload.ts";
import { retryLoadingUntilDone } from "../app/retry.ts";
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
  const isLatestNavigation = startNavigation();
  const closeLayer = layers.open({ kind: "page", name: "Waiting", isOpen: isLatestNavigation, close() {} });
  try {
    return await run(isLatestNavigation);
  } finally {
    closeLayer();
  }
}

/** Shows the load mask while `loading` runs, and then calls `open`, unless the user has cancelled it. */
export function openWhenLoaded<T>(loading: Promise<T>, open: (loadedValue: T) => void): Promise<void> {
  return runCancellable(async (isLatest) => {
    try {
      const loadedValue = await withLoadMask(loading);
      if (isLatest()) runSafely(() => open(loadedValue));
    } catch (error) {
      if (isLatest()) showLoadingError(error);
    }
  });
}

/**
 * A part of a view whose script loads when the part is first shown. A failure shows in its place, with a button "Refresh",
 * and loading is also retried automatically.
 */
export function makeLazyComponent<T extends Component>(load: () => Promise<T | { default: T }>): T {
  const loadingError = shallowRef<unknown>();
  let retryLoading = () => {};

  async function onRefreshTap(): Promise<void> {
    const previousError = loadingError.value;
    loadingError.value = undefined;
    if (await isPageOutdated(previousError)) reloadPage();
    else retryLoading();
  }
  const renderRefreshButton = () =>
    h("button", { type: "button", class: "link-button", onClick: onRefreshTap }, lpk("Refresh"));
  // looks like EmptyView
  const renderFailure = () =>
    h("div", { class: "empty small" }, [
      h("p", lpk("Unable to accomplish the specified operation")),
      renderRefreshButton(),
    ]);

  /** Never rejects, so that Vue keeps showing `loadingComponent`, which contains the error. */
  const loadUntilDone = () =>
    new Promise<T | { default: T }>((resolve) => {
      const tryToLoad = () =>
        load().then(resolve, (reason) => {
          loadingError.value = reason;
          throw reason;
        });
      retryLoading = () => void tryToLoad().catch(() => {});
      void retryLoadingUntilDone(tryToLoad);
    });
  return defineAsyncComponent({
    loader: loadUntilDone as AsyncComponentLoader<T>,
    loadingComponent: () => loadingError.value && renderFailure(),
  });
}
