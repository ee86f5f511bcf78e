// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createApp, h, nextTick, shallowRef } from "vue";
import { type LayerKind, layers } from "./layers.ts";
import { useMenuLayer, usePageLayer } from "./menu-layer.ts";
import { goBack } from "./page-nav.ts";
import { type ViewPanel, viewport } from "./viewport.ts";

/** Names of the layers that have closed, and "view" for a step back in the view. */
const closed: string[] = [];
const view = (name: string): ViewPanel => ({ name, component: {}, GoBack: () => closed.push("view") });
const [list, other] = [view("list"), view("other")];
/** Opens a layer whose element is a button, which can have the focus. */
function openLayer(kind: LayerKind, name: string, place: Element = document.body): () => boolean {
  const button = Object.assign(document.createElement("button"), { id: name });
  place.append(button);
  // closeTop takes the layer off the stack before it calls this, so the button is still in the
  // page, with the focus, when removeLayer decides whether to give the focus back.
  const close = () => {
    button.remove();
    closed.push(name);
  };
  return layers.open({ kind, name, close, element: () => button });
}
const reachable = () =>
  [...document.querySelectorAll("button")].filter((one) => !one.closest("[inert]")).map(({ id }) => id);
/**
 * Not for Enter or Space: the capturing listener in key-guard.ts gets the event too and would call
 * matches on its target, here the document, which has no such method.
 */
const press = (key: string) => document.dispatchEvent(new KeyboardEvent("keydown", { key }));

beforeEach(async () => {
  document.body.innerHTML = '<div id="app"><main><button id="row"></button></main></div>';
  viewport.show(list);
});
afterEach(() => {
  // Must run before the list is emptied, because closing adds names to it.
  while (layers.closeTop());
  closed.length = 0;
});

it("only the top layer can be used; it gets the focus, which returns to where it was when the layer closes", async () => {
  document.querySelector<HTMLElement>("#row")!.focus();
  const steps = [reachable()];
  const addStep = async () => {
    // open has queued its update on the same promise earlier, so the inert elements and the focus
    // are settled when this continues.
    await nextTick();
    // The last item is the focused element, the others are the reachable buttons.
    steps.push([...reachable(), document.activeElement!.id]);
  };
  // Inside main, only the row beside the layer becomes inert, since main and #app contain the
  // layer. The menu and the box go into the body, so they make #app inert as a whole.
  openLayer("page", "record", document.querySelector("main")!);
  await addStep();
  // the list below can still add rows
  document.querySelector("main")!.append(Object.assign(document.createElement("button"), { id: "new" }));
  await addStep();
  openLayer("sheet", "menu");
  await addStep();
  openLayer("question", "box");
  await addStep();
  for (let left = 3; left > 0; left -= 1) {
    press("Escape");
    await addStep();
  }
  expect(steps).toEqual([
    ["row"],
    ["record", "record"],
    ["record", "record"],
    ["menu", "menu"],
    ["box", "box"],
    ["menu", "menu"],
    ["record", "record"],
    ["row", "new", "row"],
  ]);
  expect(closed).toEqual(["box", "menu", "record"]);
});

it("another view closes the sheets and questions over the previous one, but not its pages, and not unread errors", () => {
  for (const kind of ["news", "page", "sheet", "question"] as const) openLayer(kind, kind);
  viewport.show(other);
  expect(closed).toEqual(["question", "sheet"]);
  // The first step closes the news, which shows over any view. The page belongs to the list, so
  // the second step finds no layer and reaches the view.
  goBack();
  goBack();
  viewport.show(list);
  goBack();
  expect(closed.slice(2)).toEqual(["news", "view", "page"]);
});

it("back closes boxes before sheets before pages, whichever opened last, even if one of them throws", () => {
  vi.useFakeTimers();
  for (const kind of ["question", "sheet", "page"] as const) openLayer(kind, kind);
  const fail = () => {
    throw new Error("broken");
  };
  layers.open({ kind: "sheet", name: "", close: fail });
  const isOpen = vi.fn(fail);
  layers.open({ kind: "third-party", name: "", isOpen, close() {} });
  // The second step meets the failing sheet, and closeTop goes on to the other sheet in the same
  // step. So four steps are enough for question, sheet, page and view.
  for (let left = 4; left > 0; left -= 1) goBack();
  expect(closed).toEqual(["question", "sheet", "page", "view"]);
  expect(() => vi.runAllTimers()).toThrow("broken");
  // runAllTimers stops at the first error, so timers that are left must go before the real ones
  // return.
  vi.clearAllTimers();
  vi.useRealTimers();
  // closeTop doesn't remove a layer that has isOpen, so this one stays in the stack for the next
  // test and must report itself closed without throwing.
  isOpen.mockImplementation((() => false) as never);
});

it("a component is a layer as long as it is mounted, or until it closes itself", async () => {
  const isOpen = shallowRef(true);
  let leave = () => {};
  const sheet = {
    setup() {
      ({ leave } = useMenuLayer("PopMenu", () => closed.push("sheet")));
      return () => h("p", { tabindex: 0 });
    },
  };
  const page = {
    setup() {
      usePageLayer("Details", () => closed.push("page"));
      return () => h(sheet);
    },
  };
  createApp({ render: () => isOpen.value && h(page) }).mount(document.querySelector("main")!);
  await nextTick();
  expect([layers.isOpen("PopMenu"), document.activeElement?.tagName]).toEqual([true, "P"]);
  leave();
  leave();
  expect([layers.isOpen("PopMenu"), layers.isOpen("Details")]).toEqual([false, true]);
  isOpen.value = false;
  await nextTick();
  // "sheet" is there once although leave ran twice, and "page" is missing: unmounting removes the
  // page's layer without calling its callback.
  expect([layers.isEmpty, closed]).toEqual([true, ["sheet"]]);
});
