import { ref } from "vue";

const visibilityChangeCount = ref(0);
globalThis.document?.addEventListener("visibilitychange", () => {
  visibilityChangeCount.value += 1;
});

/** True if the app is in the background or another tab is active. Reactive. */
export const isPageHidden = (): boolean =>
  visibilityChangeCount.value >= 0 && globalThis.document?.visibilityState === "hidden";
