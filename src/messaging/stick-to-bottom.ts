import { onActivated, onBeforeUnmount, onMounted, type ShallowRef } from "vue";

/**
 * Keeps a conversation scrolled to its latest message while pictures load, messages arrive or the keyboard opens. Stops when
 * the user scrolls up.
 */
export function useStickToBottom(box: Readonly<ShallowRef<HTMLElement | null>>): { scrollToBottom(): void } {
  let isAtEnd = true;
  let place = 0;
  const scrollToBottom = () => {
    isAtEnd = true;
    if (!box.value) return;
    box.value.scrollTop = box.value.scrollHeight;
    place = box.value.scrollTop;
  };
  const follow = () => isAtEnd && scrollToBottom();
  const watchScroll = () => {
    const { scrollTop = 0, scrollHeight = 0, clientHeight = 0 } = box.value ?? {};
    // The event may come after new content has made the box higher. Only scrolling up leaves the bottom.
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
    scrollToBottom();
  });
  // elements lose their scroll position while they are out of the document
  onActivated(() => {
    if (isAtEnd) scrollToBottom();
    else if (box.value) box.value.scrollTop = place;
  });
  onBeforeUnmount(() => sizes.disconnect());
  return { scrollToBottom };
}
