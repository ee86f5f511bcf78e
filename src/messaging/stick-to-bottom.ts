import { onActivated, onBeforeUnmount, onMounted, type ShallowRef } from "vue";

/**
 * Keeps a conversation scrolled to its latest message while pictures load, messages arrive or the keyboard opens. Stops when
 * the user scrolls up.
 */
export function useStickToBottom(box: Readonly<ShallowRef<HTMLElement | null>>): { scrollToBottom(): void } {
  let isAtEnd = true;
  let lastTop = 0;
  const scrollToBottom = () => {
    isAtEnd = true;
    if (!box.value) return;
    box.value.scrollTop = box.value.scrollHeight;
    lastTop = box.value.scrollTop;
  };
  const onResize = () => isAtEnd && scrollToBottom();
  const watchScroll = () => {
    const { scrollTop = 0, scrollHeight = 0, clientHeight = 0 } = box.value ?? {};
    // content may have been added before this event, so only a smaller position means that the user has left the end
    const hasStayed = isAtEnd && scrollTop >= lastTop;
    lastTop = scrollTop;
    isAtEnd = hasStayed || scrollHeight - scrollTop - clientHeight < 60;
  };
  const sizes = new ResizeObserver(onResize);
  onMounted(() => {
    const element = box.value!;
    element.addEventListener("scroll", watchScroll, { passive: true });
    sizes.observe(element);
    if (element.firstElementChild) sizes.observe(element.firstElementChild);
    scrollToBottom();
  });
  // elements lose their scroll position when they are removed from the page
  onActivated(() => {
    if (isAtEnd) scrollToBottom();
    else if (box.value) box.value.scrollTop = lastTop;
  });
  onBeforeUnmount(() => sizes.disconnect());
  return { scrollToBottom };
}
