import { onBeforeUnmount, onMounted, type Ref, ref } from "vue";

/** How much of the page's foot the phone's keyboard covers. */
export function useKeyboardHeight(): Readonly<Ref<number>> {
  const covered = ref(0);
  const follow = () => {
    const view = globalThis.visualViewport;
    // a page that somebody has enlarged is no page with a keyboard
    if (view?.scale !== 1) return;
    covered.value = Math.max(0, Math.round(innerHeight - view.height));
    if (covered.value > 0) scrollTo(0, 0);
  };
  onMounted(() => {
    follow();
    globalThis.visualViewport?.addEventListener("resize", follow);
  });
  onBeforeUnmount(() => globalThis.visualViewport?.removeEventListener("resize", follow));
  return covered;
}
