import { ref } from "vue";

const changes = ref(0);
globalThis.document?.addEventListener("visibilitychange", () => {
  changes.value += 1;
});

/** Nobody looks at the page: the app is in the background, or another tab shows. Whoever watches it hears of each change. */
export const isAway = (): boolean => changes.value >= 0 && globalThis.document?.visibilityState === "hidden";
