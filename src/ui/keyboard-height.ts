import { onBeforeUnmount, onMounted, type Ref, ref } from "vue";

/** Returns how many px of the page the phone's keyboard covers. */
export function useKeyboardHeight(): Readonly<Ref<number>> {
  const covered = ref(0);
  const update = () => {
    const view = globalThis.visualViewport;
    // zooming also makes the visible part of the page smaller
    if (view?.scale !== 1) return;
    covered.value = Math.max(0, Math.round(innerHeight - view.height));
    if (covered.value > 0) scrollTo(0, 0);
  };
  onMounted(() => {
    update();
    globalThis.visualViewport?.addEventListener("resize", update);
  });
  onBeforeUnmount(() => globalThis.visualViewport?.removeEventListener("resize", update));
  return covered;
}
