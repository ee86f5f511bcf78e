// @vitest-environment jsdom
import { expect, it, vi } from "vitest";
import { createApp, h, shallowRef } from "vue";
import { useStickToBottom } from "./stick-to-bottom.ts";

it("the latest message stays visible while pictures load, until the user scrolls up", () => {
  // Filled by the stub's constructor; calling it plays the part of the browser reporting a new
  // size.
  let resized = () => {};
  class Sizes {
    constructor(run: () => void) {
      resized = run;
    }
    observe() {}
    disconnect() {}
  }
  vi.stubGlobal("ResizeObserver", Sizes);
  const size = { scrollHeight: 1000, clientHeight: 500 };
  let top = 0;
  const box = document.createElement("div");
  // The fake position needs the same upper limit as a real one, because the code scrolls by
  // assigning the full height and reads back what came of it.
  Object.defineProperties(box, {
    scrollHeight: { get: () => size.scrollHeight },
    clientHeight: { get: () => size.clientHeight },
    scrollTop: { get: () => top, set: (y: number) => (top = Math.min(y, size.scrollHeight - size.clientHeight)) },
  });
  const scroll = () => box.dispatchEvent(new Event("scroll"));
  const setup = () => {
    useStickToBottom(shallowRef(box));
    return () => h("p");
  };
  createApp({ setup }).mount(document.createElement("div"));
  expect(top).toBe(500);

  // the scroll event of the first step arrives after a picture has made the content higher
  size.scrollHeight = 1400;
  // 600 is above the stored 500, so the distance of 300 to the end, far over the limit of 60,
  // doesn't matter.
  top += 100;
  scroll();
  resized();
  expect(top).toBe(900);

  // Moving from 900 up to 300 ends the following, and the growth to 1500 leaves the position
  // alone.
  top = 300;
  scroll();
  size.scrollHeight = 1500;
  resized();
  expect(top).toBe(300);
});
