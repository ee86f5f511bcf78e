// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createApp, h, ref } from "vue";
import PageListView from "./PageListView.vue";
import { PageList } from "./page-list.ts";
import SearchBox from "./SearchBox.vue";

/** A screen that is never full: whatever is watched is in sight. */
class TallScreen {
  private readonly run: (entries: object[]) => void;
  private isOn = true;
  constructor(run: (entries: object[]) => void) {
    this.run = run;
  }
  observe(target: Element): void {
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

function show(length: number, isLost: (nOffset: number) => boolean = () => false) {
  const asked: number[] = [];
  const list = new PageList<number>({
    async load({ nOffset, nLimit }) {
      asked.push(nOffset);
      if (isLost(nOffset)) return { bOk: false, stErrId: "err.network", stErrMsg: "" };
      const all = Array.from({ length }, (_, index) => index);
      return { bOk: true, value: all.slice(nOffset, nOffset + nLimit) };
    },
    id: String,
    failed() {},
  });
  createApp({ render: () => h(PageListView as never, { list }) }).mount("main");
  return { list, asked };
}
const button = () => document.querySelector<HTMLButtonElement>(".ask-again");

it("loads on while full pages leave the screen unfilled", async () => {
  const { list, asked } = show(50);
  await list.load();
  await vi.advanceTimersByTimeAsync(1000);
  expect([list.rows.length, asked]).toEqual([50, [0, 19, 39]]);
});

it("asks for a lost page again at a tap, and not by itself", async () => {
  let isDown = true;
  const { list, asked } = show(30, (nOffset) => isDown && nOffset === 19);
  await list.load();
  await vi.advanceTimersByTimeAsync(1000);
  expect([asked, button()?.nextElementSibling?.className]).toEqual([[0, 19], ""]);
  isDown = false;
  button()!.click();
  await vi.advanceTimersByTimeAsync(1000);
  expect([list.rows.length, button()]).toEqual([30, null]);
});

it("offers a lost refresh above the rows that are still there", async () => {
  let isDown = false;
  const { list } = show(10, () => isDown);
  await list.load();
  isDown = true;
  await list.load();
  await vi.advanceTimersByTimeAsync(0);
  expect(button()?.nextElementSibling?.className).toContain("page-list-row");
});

it("a search asks once for what was typed in one go", async () => {
  const [text, asked] = [ref(""), [] as string[]];
  const onSearch = () => asked.push(text.value);
  const change = (typed: string) => {
    text.value = typed;
  };
  createApp({
    render: () => h(SearchBox, { modelValue: text.value, "onUpdate:modelValue": change, onSearch }),
  }).mount("main");
  const input = document.querySelector("input")!;
  for (const typed of ["2", "20", "203"]) {
    input.value = typed;
    input.dispatchEvent(new Event("input"));
    await vi.advanceTimersByTimeAsync(200);
  }
  await vi.advanceTimersByTimeAsync(1000);
  expect(asked).toEqual(["203"]);
});
