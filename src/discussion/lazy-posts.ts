/** A long thread is built from its end on; older posts come when their reader gets near them. */
import { computed, nextTick, onBeforeUnmount, type Ref, ref, watch } from "vue";
import { scrollerOf } from "../ui/scroller.ts";
import type { Post } from "./discuss.ts";

const atOnce = 15;
const eachTime = 6;

/** `top` stands above the posts of the record. */
export function useLazyPosts(record: () => string, posts: () => readonly Post[], top: Readonly<Ref<Element | null>>) {
  const first = ref(0);
  let observer: IntersectionObserver | undefined;

  async function buildAbove(): Promise<void> {
    const scroller = scrollerOf(top.value);
    const before = scroller?.scrollHeight ?? 0;
    first.value = Math.max(0, first.value - eachTime);
    await nextTick();
    // what somebody reads stays where it is
    if (scroller) scroller.scrollTop += scroller.scrollHeight - before;
  }

  /** Pictures make posts grow when they come: what one reads below them stays where it is. */
  const heights = new WeakMap<Element, number>();
  const sizes = new ResizeObserver((changed) => {
    const boxOf = (post: Element) => post.getBoundingClientRect();
    // from the first one on: each moves those behind it
    for (const post of changed.map(({ target }) => target).sort((a, b) => boxOf(a).top - boxOf(b).top)) {
      const { bottom, height } = boxOf(post);
      // nobody sees the thread
      if (height === 0) continue;
      const growth = height - heights.get(post)!;
      heights.set(post, height);
      if (growth !== 0 && bottom - growth < 60) scrollerOf(post)!.scrollTop += growth;
    }
  });

  /** A new one tells at the next frame whether its reader is near. */
  function observe(): void {
    const newest = [...(top.value?.parentElement?.children ?? [])].slice(1, 1 + atOnce);
    for (const post of newest) {
      if (heights.has(post)) continue;
      heights.set(post, post.getBoundingClientRect().height);
      sizes.observe(post);
    }
    observer?.disconnect();
    if (!top.value || first.value === 0) return;
    const told = ([entry]: IntersectionObserverEntry[]) => void (entry?.isIntersecting && buildAbove());
    observer = new IntersectionObserver(told, { root: scrollerOf(top.value), rootMargin: "1000px 0px" });
    observer.observe(top.value);
  }

  const begin = () => {
    first.value = Math.max(0, posts().length - atOnce);
  };
  watch(record, begin, { immediate: true });
  watch([first, top], observe, { flush: "post" });
  onBeforeUnmount(() => {
    observer?.disconnect();
    sizes.disconnect();
  });
  return computed(() => posts().slice(first.value));
}
