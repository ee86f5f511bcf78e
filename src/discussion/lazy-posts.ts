/** Renders only the last posts of a long thread. Older ones are rendered when the user scrolls near them. */
import { computed, nextTick, onBeforeUnmount, type Ref, ref, watch } from "vue";
import { findScrollingParentOf } from "../ui/scroller.ts";
import type { Post } from "./discuss.ts";

const initialPostCount = 15;
const olderPostsPerStep = 6;

/** Returns the posts that must be rendered. `top` is an element above them. */
export function useLazyPosts(
  recordKey: () => string,
  posts: () => readonly Post[],
  top: Readonly<Ref<Element | null>>,
) {
  const firstShownPostIndex = ref(0);
  let scrollObserver: IntersectionObserver | undefined;

  async function showOlderPosts(): Promise<void> {
    const scrollingElement = findScrollingParentOf(top.value);
    const heightBefore = scrollingElement?.scrollHeight ?? 0;
    firstShownPostIndex.value = Math.max(0, firstShownPostIndex.value - olderPostsPerStep);
    await nextTick();
    // keep the visible posts at their place
    if (scrollingElement) scrollingElement.scrollTop += scrollingElement.scrollHeight - heightBefore;
  }

  /** Posts grow when their pictures load. If they are above the screen, scroll by the same amount. */
  const postHeights = new WeakMap<Element, number>();
  const sizeObserver = new ResizeObserver((changed) => {
    const boundsOf = (post: Element) => post.getBoundingClientRect();
    // from top to bottom, because each post moves those below it
    for (const post of changed.map(({ target }) => target).sort((a, b) => boundsOf(a).top - boundsOf(b).top)) {
      const { bottom, height } = boundsOf(post);
      // a post has no height while its thread is hidden
      if (height === 0) continue;
      const heightChange = height - postHeights.get(post)!;
      postHeights.set(post, height);
      if (heightChange !== 0 && bottom - heightChange < 60) findScrollingParentOf(post)!.scrollTop += heightChange;
    }
  });

  /** Calls `showOlderPosts` when `top` comes near the screen. A new observer also reports this if it is already there. */
  function observeNewestPosts(): void {
    const newestPosts = [...(top.value?.parentElement?.children ?? [])].slice(1, 1 + initialPostCount);
    for (const postElement of newestPosts) {
      if (postHeights.has(postElement)) continue;
      postHeights.set(postElement, postElement.getBoundingClientRect().height);
      sizeObserver.observe(postElement);
    }
    scrollObserver?.disconnect();
    if (!top.value || firstShownPostIndex.value === 0) return;
    const onIntersection = ([entry]: IntersectionObserverEntry[]) => void (entry?.isIntersecting && showOlderPosts());
    scrollObserver = new IntersectionObserver(onIntersection, {
      root: findScrollingParentOf(top.value),
      rootMargin: "1000px 0px",
    });
    scrollObserver.observe(top.value);
  }

  const showLastPosts = () => {
    firstShownPostIndex.value = Math.max(0, posts().length - initialPostCount);
  };
  watch(recordKey, showLastPosts, { immediate: true });
  watch([firstShownPostIndex, top], observeNewestPosts, { flush: "post" });
  onBeforeUnmount(() => {
    scrollObserver?.disconnect();
    sizeObserver.disconnect();
  });
  return computed(() => posts().slice(firstShownPostIndex.value));
}
