import { ref } from "vue";

const visibilityChanges = ref(0);
globalThis.document?.addEventListener("visibilitychange", () => {
  visibilityChanges.value += 1;
});

/** True if the app is in the background or another tab is active. Reactive. */
export const isPageHidden = (): boolean =>
  visibilityChanges.value >= 0 && globalThis.document?.visibilityState === "hidden";
