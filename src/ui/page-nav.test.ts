// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from "vitest";
import { nextTick } from "vue";
import { countEarlierHistoryEntries } from "../app/page-ui.ts";
import { pause } from "../core/pause.ts";
import { layers } from "./layers.ts";
import { runCancellable } from "./lazy-view.ts";
import { getPageNav } from "./page-nav.ts";
import { type ViewPanel, viewport } from "./viewport.ts";

/**
 * Runs the real page navigation against jsdom's history and checks which entry the page stands on
 * after views, layers and presses of "back". The cases share one `CPageNav`, one viewport and one
 * history, so the step before each case returns to the main view and entry 0, though entries above
 * it can remain; the last case loads a second set of modules. Watchers, a timer and asynchronous
 * history moves change the depth late, so the cases wait for a depth before they go on.
 */
const main: ViewPanel = { name: "Main", component: {} };
/** Like a request with unsaved input: "back" asks a question first. */
const request: ViewPanel = { name: "Request", component: {}, depth: 1, GoBack: () => askToSave() };
const list: ViewPanel = { name: "List", component: {}, GoBack: () => viewport.show(main, "back") };

const askToSave = () => layers.open({ kind: "question", name: "Save?", close() {} });
const waitForDepth = (depth: number) => expect.poll(countEarlierHistoryEntries).toBe(depth);

async function pressBack(): Promise<void> {
  // The listener must exist before `history.back()`. `CPageNav` added its own "popstate" listener
  // earlier, so it has handled the press by the time this promise resolves.
  const hasMoved = new Promise((resolve) => window.addEventListener("popstate", resolve, { once: true }));
  history.back();
  await hasMoved;
}

beforeEach(async () => {
  getPageNav();
  viewport.show(main);
  await waitForDepth(0);
});

// `list` needs 1 step + 1 in reserve = entry 2. `request` has depth 1, so 1 + 1 + 1 = 3, and the
// open sheet makes it 4.
it("the main list is on the page's first entry, and each open step on a higher one", async () => {
  viewport.show(list);
  await waitForDepth(2);
  viewport.show(request);
  await waitForDepth(3);
  const close = layers.open({ kind: "sheet", name: "Menu", close() {} });
  await waitForDepth(4);
  close();
  viewport.show(main, "back");
  await waitForDepth(0);
});

it("the address ends with the name of the current view, and is written only when that changes", async () => {
  const write = vi.spyOn(history, "replaceState");
  const hashes: string[] = [];
  const addHash = async (depth: number) => {
    await waitForDepth(depth);
    hashes.push(location.hash);
  };
  document.body.click();
  viewport.show(list);
  await addHash(2);
  viewport.show(request);
  await addHash(3);
  viewport.show(list, "back");
  await nextTick();
  await addHash(3);
  // This tap runs the comparison again with an unchanged name, so the count of `replaceState`
  // calls must stay at 1. That one call came from the step back to the list, which rewrote entry
  // 3.
  document.body.click();
  expect([hashes, write.mock.calls.length]).toEqual([["#List", "#Request", "#List"], 1]);
  viewport.show(main, "back");
  await nextTick();
  expect(location.hash).toBe("#Main");
  await addHash(0);
  expect(hashes.at(-1)).toBe("#Main");
  write.mockRestore();
});

it("third-party code keeps the address and the state that it has set", async () => {
  document.body.click();
  viewport.show(list);
  await waitForDepth(2);
  const state = { view: "Their view", depth: 7 };
  // The given `view` and `depth` override the page's own at the top level of the state. The page's
  // copy under `mobileClient` still says entry 3 and "List", so the next tap finds nothing to
  // rewrite.
  getPageNav().PushState({ state, query: "Theirs" });
  document.body.click();
  expect([location.hash, history.state, countEarlierHistoryEntries()]).toEqual([
    "#Theirs",
    expect.objectContaining(state),
    3,
  ]);
  getPageNav().ReplaceState({ state: { view: "Next" }, query: "Next" });
  document.body.click();
  expect([location.hash, history.state.view, countEarlierHistoryEntries()]).toEqual(["#Next", "Next", 3]);
});

it("if back closes nothing, the page reuses history entries, because browsers would skip new ones", async () => {
  // The return to entry 0 has reset the time of the last tap. In a full run the page therefore
  // moves forward to entry 3, which an earlier case left behind.
  viewport.show(request);
  await waitForDepth(3);
  const add = vi.spyOn(history, "pushState");
  const questions: boolean[] = [];
  for (let left = 4; left > 0; left -= 1) {
    await pressBack();
    questions.push(layers.isOpen("Save?"));
    // The page has to be back on entry 3 before the next press. Presses alternate: one opens the
    // question, the next closes it.
    await waitForDepth(3);
  }
  expect([questions, viewport.active, add.mock.calls.length]).toEqual([[true, false, true, false], request, 0]);
  add.mockRestore();
});

it("if back has led to the main list, pressing it again at once doesn't leave the page", async () => {
  viewport.show(list);
  await waitForDepth(2);
  await pressBack();
  // The list's `GoBack` has shown the main view, but the move from entry 1 to 0 waits 350 ms. The
  // second press uses up that entry instead of leaving the page.
  expect([viewport.active, countEarlierHistoryEntries()]).toEqual([main, 1]);
  await pressBack();
  expect(countEarlierHistoryEntries()).toBe(0);
});

it("back cancels a pending navigation and stays in the view", async () => {
  let finishLoading = () => {};
  const loading = new Promise<void>((resolve) => {
    finishLoading = resolve;
  });
  viewport.show(list);
  await waitForDepth(2);
  const opened = runCancellable(async (isLatest) => {
    await loading;
    return isLatest();
  });
  await waitForDepth(3);
  await pressBack();
  // The press closed the layer of the pending navigation, so the list's own `GoBack` didn't run.
  expect([viewport.active, layers.isEmpty]).toEqual([list, true]);
  finishLoading();
  expect(await opened).toBe(false);
});

it("the history doesn't move while another page loads, because that would cancel the loading", async () => {
  viewport.show(list);
  await waitForDepth(2);
  window.dispatchEvent(new Event("beforeunload"));
  viewport.show(main, "back");
  // Longer than the 350 ms after which the page would otherwise have moved to entry 0.
  await pause(500);
  expect(countEarlierHistoryEntries()).toBe(2);
  // a tap means that the user has stayed on this page
  document.body.click();
  await waitForDepth(0);
});

it("a reloaded page reuses the history entries of the previous one until the user taps", async () => {
  vi.resetModules();
  // Must precede `getPageNav()`, because the constructor's fields read it: without an earlier tap
  // no entries can be added.
  vi.stubGlobal("navigator", { userActivation: { hasBeenActive: false } });
  // earlier versions of the client write and read this form
  history.replaceState({ depth: 1, view: "Main" }, "");
  const add = vi.spyOn(history, "pushState");
  const next = await import("./page-nav.ts");
  const { viewport: nextViewport } = await import("./viewport.ts");
  next.getPageNav();
  nextViewport.show(request);
  // Lets the watcher run. Entry 3 is needed but 1 is the highest known, so the page stays there
  // until the click adds two.
  await Promise.resolve();
  expect([countEarlierHistoryEntries(), add.mock.calls.length]).toEqual([1, 0]);
  document.body.click();
  expect([history.state.depth, countEarlierHistoryEntries()]).toEqual([3, 3]);
  add.mockRestore();
  vi.unstubAllGlobals();
});
