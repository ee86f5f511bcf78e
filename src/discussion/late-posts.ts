/** A long thread is built from its end on; older posts come when their reader gets near them. */
import { computed, nextTick, onBeforeUnmount, type Ref, ref, watch } from "vue";
import { scrollerOf } from "../ui/scroller.ts";
import type { Post } from "./discuss.ts";

const atOnce = 15;
const eachTime = 6;

/** `top` stands above the posts of the record. */
export function useLatePosts(record: () => string, posts: () => readonly Post[], top: Readonly<Ref<Element | null>>) {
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

  /** A new one tells at the next frame whether its reader is near. */
  function observe(): void {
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
  onBeforeUnmount(() => observer?.disconnect());
  return computed(() => posts().slice(first.value));
}
