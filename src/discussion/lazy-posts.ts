/** Renders only the last posts of a long thread. Older ones are rendered when the user scrolls near them. */
import { computed, nextTick, onBeforeUnmount, type Ref, ref, watch } from "vue";
import { scrollerOf } from "../ui/scroller.ts";
import type { Post } from "./discuss.ts";

const firstPosts = 15;
const postsPerStep = 6;

/** Returns the posts that must be rendered. `top` is an element above them. */
export function useLazyPosts(record: () => string, posts: () => readonly Post[], top: Readonly<Ref<Element | null>>) {
  const firstShown = ref(0);
  let observer: IntersectionObserver | undefined;

  async function showOlder(): Promise<void> {
    const scroller = scrollerOf(top.value);
    const before = scroller?.scrollHeight ?? 0;
    firstShown.value = Math.max(0, firstShown.value - postsPerStep);
    await nextTick();
    // keep the visible posts at their place
    if (scroller) scroller.scrollTop += scroller.scrollHeight - before;
  }

  /** Posts grow when their pictures load. If they are above the screen, scroll by the same amount. */
  const heights = new WeakMap<Element, number>();
  const sizeObserver = new ResizeObserver((changed) => {
    const boxOf = (post: Element) => post.getBoundingClientRect();
    // from top to bottom, because each post moves those below it
    for (const post of changed.map(({ target }) => target).sort((a, b) => boxOf(a).top - boxOf(b).top)) {
      const { bottom, height } = boxOf(post);
      // a post has no height while its thread is hidden
      if (height === 0) continue;
      const growth = height - heights.get(post)!;
      heights.set(post, height);
      if (growth !== 0 && bottom - growth < 60) scrollerOf(post)!.scrollTop += growth;
    }
  });

  /** Calls `showOlder` when `top` comes near the screen. A new observer also reports this if it is already there. */
  function observe(): void {
    const newest = [...(top.value?.parentElement?.children ?? [])].slice(1, 1 + firstPosts);
    for (const post of newest) {
      if (heights.has(post)) continue;
      heights.set(post, post.getBoundingClientRect().height);
      sizeObserver.observe(post);
    }
    observer?.disconnect();
    if (!top.value || firstShown.value === 0) return;
    const onIntersection = ([entry]: IntersectionObserverEntry[]) => void (entry?.isIntersecting && showOlder());
    observer = new IntersectionObserver(onIntersection, { root: scrollerOf(top.value), rootMargin: "1000px 0px" });
    observer.observe(top.value);
  }

  const showLastPosts = () => {
    firstShown.value = Math.max(0, posts().length - firstPosts);
  };
  watch(record, showLastPosts, { immediate: true });
  watch([firstShown, top], observe, { flush: "post" });
  onBeforeUnmount(() => {
    observer?.disconnect();
    sizeObserver.disconnect();
  });
  return computed(() => posts().slice(firstShown.value));
}
