import { onActivated, onBeforeUnmount, onMounted, type ShallowRef } from "vue";

/**
 * Keeps a conversation scrolled to its latest message while pictures load, messages arrive or the keyboard opens. Stops when
 * the user scrolls up.
 */
export function useStickToBottom(box: Readonly<ShallowRef<HTMLElement | null>>): { scrollToBottom(): void } {
  let isScrolledToEnd = true;
  let lastScrollTop = 0;
  const scrollToBottom = () => {
    isScrolledToEnd = true;
    if (!box.value) return;
    box.value.scrollTop = box.value.scrollHeight;
    lastScrollTop = box.value.scrollTop;
  };
  const onResize = () => isScrolledToEnd && scrollToBottom();
  const onScroll = () => {
    const { scrollTop = 0, scrollHeight = 0, clientHeight = 0 } = box.value ?? {};
    // content may have been added before this event, so only a smaller position means that the user has left the end
    const isStillAtEnd = isScrolledToEnd && scrollTop >= lastScrollTop;
    lastScrollTop = scrollTop;
    isScrolledToEnd = isStillAtEnd || scrollHeight - scrollTop - clientHeight < 60;
  };
  const sizeObserver = new ResizeObserver(onResize);
  onMounted(() => {
    const element = box.value!;
    element.addEventListener("scroll", onScroll, { passive: true });
    sizeObserver.observe(element);
    if (element.firstElementChild) sizeObserver.observe(element.firstElementChild);
    scrollToBottom();
  });
  // elements lose their scroll position when they are removed from the page
  onActivated(() => {
    if (isScrolledToEnd) scrollToBottom();
    else if (box.value) box.value.scrollTop = lastScrollTop;
  });
  onBeforeUnmount(() => sizeObserver.disconnect());
  return { scrollToBottom };
}
