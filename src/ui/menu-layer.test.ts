// @vitest-environment jsdom
import { expect, it } from "vitest";
import { createApp, h, KeepAlive, nextTick, shallowRef } from "vue";
import { usePageLayer } from "./menu-layer.ts";
import { pageNav } from "./page-nav.ts";

// The list view can be hidden by KeepAlive while its page stays mounted, so the page's layer is
// tested in three states: open and visible, open but hidden, and gone.
it("back closes a page over a view only while that view shows", async () => {
  const steps: string[] = [];
  const isOpen = shallowRef(false);
  const page = {
    setup() {
      usePageLayer("Details", () => steps.push("page"));
      return () => h("p");
    },
  };
  const list = { render: () => h("main", isOpen.value ? [h(page)] : []) };
  const other = { render: () => h("main") };
  const shown = shallowRef<object>(list);
  createApp({ render: () => h(KeepAlive, () => h(shown.value)) }).mount(document.body);
  pageNav().setView(() => steps.push("view"));
  for (const change of [() => (isOpen.value = true), () => (shown.value = other), () => (shown.value = list)]) {
    change();
    await nextTick();
    // Back is called here while the page is still open in the hidden view, so it must reach the
    // view's handler and record the first step.
    if (shown.value === other) pageNav().GoPrePage();
  }
  // The page's callback only records a step and `isOpen` stays true, so the second call reaches
  // the view only if closing took the page's layer away.
  pageNav().GoPrePage();
  pageNav().GoPrePage();
  expect(steps).toEqual(["view", "page", "view"]);
  // the view comes back without the page
  shown.value = other;
  await nextTick();
  shown.value = list;
  isOpen.value = false;
  await nextTick();
  pageNav().GoPrePage();
  expect(steps.slice(3)).toEqual(["view"]);
});
