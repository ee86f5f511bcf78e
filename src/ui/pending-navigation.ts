import { shallowRef } from "vue";
import { pageUi } from "../app/page-ui.ts";
import { LatestOnly } from "../core/latest-only.ts";

/**
 * Cancels a pending navigation when the user taps something else, goes back or types, so that a slow response doesn't
 * replace what they are doing. Views start one with `runCancellable` or `openWhenLoaded`.
 */
export const { cancel: cancelNavigation, start: startNavigation } = new LatestOnly(shallowRef({}));

/** Also hides the load mask. Used by "back", so that the user can go on at once. */
export function cancelNavigationAndMask(): void {
  cancelNavigation();
  pageUi.loadMask.forceHide();
}

globalThis.document?.addEventListener("input", ({ isTrusted }) => {
  if (isTrusted) cancelNavigation();
});
