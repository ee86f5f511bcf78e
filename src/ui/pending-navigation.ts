import { shallowRef } from "vue";
import { screens } from "../app/screens.ts";
import { LatestOnly } from "../core/latest-only.ts";

/**
 * The one rule for all that opens late, such as a record that is still on its way: it opens only for who is still
 * waiting for it. Whoever has tapped something else meanwhile, gone back or begun to type has gone on.
 * `wish` is taken when the user taps; showing a view fulfils it and ends it.
 */
export const { cancel: cancelNavigation, start: startNavigation } = new LatestOnly(shallowRef({}));

/** Whoever goes back waits for nothing any more: what shows then can be used at once. */
export function cancelNavigationAndMask(): void {
  cancelNavigation();
  screens.loadMask.EnsureHide();
}

globalThis.document?.addEventListener("input", ({ isTrusted }) => {
  if (isTrusted) cancelNavigation();
});
