import { onBeforeUnmount, onMounted, type Ref, ref } from "vue";

/** Returns how many px of the page the phone's keyboard covers. */
export function useKeyboardHeight(): Readonly<Ref<number>> {
  const coveredHeight = ref(0);
  const updateHeight = () => {
    const visibleArea = globalThis.visualViewport;
    // zooming also makes the visible part of the page smaller
    if (visibleArea?.scale !== 1) return;
    coveredHeight.value = Math.max(0, Math.round(innerHeight - visibleArea.height));
    if (coveredHeight.value > 0) scrollTo(0, 0);
  };
  onMounted(() => {
    updateHeight();
    globalThis.visualViewport?.addEventListener("resize", updateHeight);
  });
  onBeforeUnmount(() => globalThis.visualViewport?.removeEventListener("resize", updateHeight));
  return coveredHeight;
}
