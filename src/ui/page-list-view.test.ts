// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createApp, h, ref } from "vue";
import PageListView from "./PageListView.vue";
import { PageList } from "./page-list.ts";
import SearchBox from "./SearchBox.vue";

/** Reports each observed element as visible, as on a screen that is never full. */
class TallScreen {
  private readonly run: (entries: object[]) => void;
  private isOn = true;
  constructor(run: (entries: object[]) => void) {
    this.run = run;
  }
  observe(target: Element): void {
    // The report comes from a timer, so it runs only when a test advances the fake clock, and not
    // inside `observe`. The flag is read when the timer fires, so a disconnect in between cancels
    // the report.
    setTimeout(() => this.isOn && this.run([{ isIntersecting: true, target }]));
  }
  disconnect(): void {
    this.isOn = false;
  }
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal("IntersectionObserver", TallScreen);
  document.body.innerHTML = "<main></main>";
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

/**
 * Mounts the view over a list of `length` numbered rows. The returned offsets are a live array
 * that later loads extend, and `fails` is asked at each request, so a test can switch the server
 * off and on midway.
 */
function show(length: number, fails: (nOffset: number) => boolean = () => false) {
  const offsets: number[] = [];
  const list = new PageList<number>({
    async load({ nOffset, nLimit }) {
      offsets.push(nOffset);
      if (fails(nOffset)) return { bOk: false, stErrId: "err.network", stErrMsg: "" };
      const all = Array.from({ length }, (_, index) => index);
      return { bOk: true, value: all.slice(nOffset, nOffset + nLimit) };
    },
    id: String,
    failed() {},
  });
  // The slot returns the bare number, so the rows appear in the page's text as plain digits.
  createApp({ render: () => h(PageListView as never, { list }, { default: ({ row }: { row: number }) => row }) }).mount(
    "main",
  );
  return { list, offsets };
}
const button = () => document.querySelector<HTMLButtonElement>(".link-button");

it("loads pages until the screen is full", async () => {
  const { list, offsets } = show(50);
  await list.load();
  await vi.advanceTimersByTimeAsync(1000);
  // A page below starts at the last loaded row: 20 rows give offset 0 + 20 - 1 = 19, then 40 rows
  // give 39. That last request returns 11 rows of the 21 wanted, which ends the list.
  expect([list.rows.length, offsets]).toEqual([50, [0, 19, 39]]);
});

it("loads a failed page again only after a tap", async () => {
  let isDown = true;
  const { list, offsets } = show(30, (nOffset) => isDown && nOffset === 19);
  await list.load();
  await vi.advanceTimersByTimeAsync(1000);
  // The observer would report the end of the list as visible again, yet a whole second adds no
  // third request.
  expect([offsets, button()?.parentElement?.nextElementSibling?.className]).toEqual([[0, 19], ""]);
  isDown = false;
  button()!.click();
  await vi.advanceTimersByTimeAsync(1000);
  expect([list.rows.length, button()]).toEqual([30, null]);
});

it.each([
  [2, "err.networkRefresh01"],
  [0, "err.networkRefresh"],
])("after a failed refresh, a list of %i rows shows the reason and a retry button above them", async (length, text) => {
  let isDown = false;
  const { list } = show(length, () => isDown);
  await list.load();
  isDown = true;
  await list.load();
  // Advancing by 0 ms lets the pending render finish without moving the clock on.
  await vi.advanceTimersByTimeAsync(0);
  // The text follows document order, so it also proves the position: reason, button label, then
  // rows 0 and 1 as "01".
  expect(document.body.textContent).toBe(text);
});

it("a search box searches once the user stops typing", async () => {
  const [text, searches] = [ref(""), [] as string[]];
  const onSearch = () => searches.push(text.value);
  const change = (typed: string) => {
    text.value = typed;
  };
  createApp({
    render: () => h(SearchBox, { modelValue: text.value, "onUpdate:modelValue": change, onSearch }),
  }).mount("main");
  const input = document.querySelector("input")!;
  // The pauses of 200 ms are shorter than the wait before a search, so each input must start that
  // wait anew. Otherwise "2" or "20" would be recorded too.
  for (const typed of ["2", "20", "203"]) {
    input.value = typed;
    input.dispatchEvent(new Event("input"));
    await vi.advanceTimersByTimeAsync(200);
  }
  await vi.advanceTimersByTimeAsync(1000);
  expect(searches).toEqual(["203"]);
});
