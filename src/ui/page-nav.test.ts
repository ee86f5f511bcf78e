// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from "vitest";
import { nextTick } from "vue";
import { pause } from "../core/pause.ts";
import { layers } from "./layers.ts";
import { answerTap } from "./lazy-view.ts";
import { pageNav } from "./page-nav.ts";
import { type CardPanel, viewport } from "./viewport.ts";

const main: CardPanel = { name: "Main", component: {} };
/** One request, which isn't left before somebody has answered its question. */
const request: CardPanel = { name: "Request", component: {}, depth: 1, GoBack: () => ask() };
const list: CardPanel = { name: "List", component: {}, GoBack: () => viewport.show(main, "back") };

const ask = () => layers.open({ kind: "question", name: "Save?", close() {} });
const depth = (): number => history.state?.depth ?? 0;
const standsAt = (wanted: number) => expect.poll(depth).toBe(wanted);

async function press(): Promise<void> {
  const arrives = new Promise((resolve) => window.addEventListener("popstate", resolve, { once: true }));
  history.back();
  await arrives;
}

beforeEach(async () => {
  pageNav();
  viewport.show(main);
  await standsAt(0);
});

it("the main list stands on the page's first entry, and what is opened over it higher", async () => {
  viewport.show(list);
  await standsAt(2);
  viewport.show(request);
  await standsAt(3);
  const close = layers.open({ kind: "sheet", name: "Menu", close() {} });
  await standsAt(4);
  close();
  viewport.show(main, "back");
  await standsAt(0);
});

it("the address names the view that shows, whichever entry it stands on, and is written once for each", async () => {
  const write = vi.spyOn(history, "replaceState");
  const seen: string[] = [];
  const note = async (wanted: number) => {
    await standsAt(wanted);
    seen.push(location.hash);
  };
  document.body.click();
  viewport.show(list);
  await note(2);
  viewport.show(request);
  await note(3);
  viewport.show(list, "back");
  await nextTick();
  await note(3);
  document.body.click();
  expect([seen, write.mock.calls.length]).toEqual([["#List", "#Request", "#List"], 1]);
  // pages of others name their places
  pageNav().PushState({ query: "Theirs" });
  document.body.click();
  expect(location.hash).toBe("#Theirs");
  viewport.show(main, "back");
  await nextTick();
  expect(location.hash).toBe("#Main");
  await note(0);
  expect(seen.at(-1)).toBe("#Main");
  write.mockRestore();
});

it("what a press doesn't close has its entry again, without a new one: browsers would pass over it", async () => {
  viewport.show(request);
  await standsAt(3);
  const add = vi.spyOn(history, "pushState");
  const seen: boolean[] = [];
  for (let left = 4; left > 0; left -= 1) {
    await press();
    seen.push(layers.isOpen("Save?"));
    await standsAt(3);
  }
  expect([seen, viewport.active, add.mock.calls.length]).toEqual([[true, false, true, false], request, 0]);
  add.mockRestore();
});

it("a second press that comes before anybody has seen the main list doesn't leave the page", async () => {
  viewport.show(list);
  await standsAt(2);
  await press();
  expect([viewport.active, depth()]).toEqual([main, 1]);
  await press();
  expect(depth()).toBe(0);
});

it("a tap that is being answered is a step: back ends the waiting and leaves the view, and nothing opens later", async () => {
  let arrive = () => {};
  const arrival = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  viewport.show(list);
  await standsAt(2);
  const opened = answerTap(async (isWanted) => {
    await arrival;
    return isWanted();
  });
  await standsAt(3);
  await press();
  expect([viewport.active, layers.isEmpty]).toEqual([list, true]);
  arrive();
  expect(await opened).toBe(false);
});

it("who leaves the page is left alone: a step in the history would break that off", async () => {
  viewport.show(list);
  await standsAt(2);
  window.dispatchEvent(new Event("beforeunload"));
  viewport.show(main, "back");
  await pause(500);
  expect(depth()).toBe(2);
  // but is still here
  document.body.click();
  await standsAt(0);
});

it("a page that begins anew stands on the entries of the one before, until somebody taps", async () => {
  vi.resetModules();
  vi.stubGlobal("navigator", { userActivation: { hasBeenActive: false } });
  history.replaceState({ depth: 1 }, "");
  const add = vi.spyOn(history, "pushState");
  const next = await import("./page-nav.ts");
  const { viewport: nextViewport } = await import("./viewport.ts");
  next.pageNav();
  nextViewport.show(request);
  await Promise.resolve();
  expect([depth(), add.mock.calls.length]).toEqual([1, 0]);
  document.body.click();
  expect(depth()).toBe(3);
  add.mockRestore();
  vi.unstubAllGlobals();
});
