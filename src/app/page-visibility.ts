import { ref } from "vue";

const changes = ref(0);
globalThis.document?.addEventListener("visibilitychange", () => {
  changes.value += 1;
});

/** True if the app is in the background or another tab is active. Reactive. */
export const isPageHidden = (): boolean => changes.value >= 0 && globalThis.document?.visibilityState === "hidden";
