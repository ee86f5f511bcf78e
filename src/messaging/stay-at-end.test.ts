// @vitest-environment jsdom
import { expect, it, vi } from "vitest";
import { createApp, h, shallowRef } from "vue";
import { useStayAtEnd } from "./stay-at-end.ts";

it("pictures that come all at once push nobody from the latest message, and a finger does", () => {
  // The stub's constructor stores the observer's callback here, so the test can report a resize
  // whenever it likes.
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
  // The setter clamps as a browser does: assigning 1000 to a box of 1000 with 500 visible leaves
  // 500.
  Object.defineProperties(box, {
    scrollHeight: { get: () => size.scrollHeight },
    clientHeight: { get: () => size.clientHeight },
    scrollTop: { get: () => top, set: (y: number) => (top = Math.min(y, size.scrollHeight - size.clientHeight)) },
  });
  const scroll = () => box.dispatchEvent(new Event("scroll"));
  const setup = () => {
    useStayAtEnd(shallowRef(box));
    return () => h("p");
  };
  createApp({ setup }).mount(document.createElement("div"));
  expect(top).toBe(500);

  // the browser tells of the first step only now, and has moved on with what grew above
  size.scrollHeight = 1400;
  // Now 600, not less than the remembered 500, so it still counts as the end although 300 pixels
  // lie below. The resize then moves it to 1400 - 500 = 900.
  top += 100;
  scroll();
  resized();
  expect(top).toBe(900);

  // Less than 900 and 600 pixels from the end: the user has left, so later growth must not move
  // the box.
  top = 300;
  scroll();
  size.scrollHeight = 1500;
  resized();
  expect(top).toBe(300);
});
