import { onActivated, onBeforeUnmount, onMounted, type ShallowRef } from "vue";

/** Keeps the latest message in view while pictures load, the keyboard opens and more comes; not while somebody reads above. */
export function useStayAtEnd(box: Readonly<ShallowRef<HTMLElement | null>>): { toEnd(): void } {
  let isAtEnd = true;
  let place = 0;
  const toEnd = () => {
    isAtEnd = true;
    if (!box.value) return;
    box.value.scrollTop = box.value.scrollHeight;
    place = box.value.scrollTop;
  };
  const follow = () => isAtEnd && toEnd();
  const watchScroll = () => {
    const { scrollTop = 0, scrollHeight = 0, clientHeight = 0 } = box.value ?? {};
    // told late, when more has come meanwhile: one leaves the end upwards only
    const hasStayed = isAtEnd && scrollTop >= place;
    place = scrollTop;
    isAtEnd = hasStayed || scrollHeight - scrollTop - clientHeight < 60;
  };
  const sizes = new ResizeObserver(follow);
  onMounted(() => {
    const element = box.value!;
    element.addEventListener("scroll", watchScroll, { passive: true });
    sizes.observe(element);
    if (element.firstElementChild) sizes.observe(element.firstElementChild);
    toEnd();
  });
  // out of the page it has forgotten where it was
  onActivated(() => {
    if (isAtEnd) toEnd();
    else if (box.value) box.value.scrollTop = place;
  });
  onBeforeUnmount(() => sizes.disconnect());
  return { toEnd };
}
