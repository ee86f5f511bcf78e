/** A long thread is built from its end on, a few posts at a time: the page stays free, and nobody waits for the first ones. */
import { computed, nextTick, type Ref, ref, watch } from "vue";
import { scrollerOf } from "../ui/scroller.ts";
import type { Post } from "./discuss.ts";

const atOnce = 15;
const eachTime = 6;

export function useLatePosts(posts: () => readonly Post[], root: Readonly<Ref<HTMLElement | null>>) {
  const first = ref(0);

  async function buildAbove(): Promise<void> {
    const scroller = scrollerOf(root.value);
    const before = scroller?.scrollHeight ?? 0;
    first.value = Math.max(0, first.value - eachTime);
    await nextTick();
    // what somebody reads stays where it is
    if (scroller) scroller.scrollTop += scroller.scrollHeight - before;
  }

  async function build(thread: Post | undefined): Promise<void> {
    first.value = Math.max(0, posts().length - atOnce);
    while (first.value > 0) {
      await new Promise((resolve) => setTimeout(resolve, 16));
      if (posts()[0] !== thread || !root.value) return;
      await buildAbove();
    }
  }

  watch(() => posts()[0], build, { immediate: true });
  return computed(() => posts().slice(first.value));
}
