// @vitest-environment jsdom
import { afterEach, expect, it, vi } from "vitest";
import { type Phone, setPhone } from "../app/phone.ts";
import { CopyMenu } from "./copy-menu.ts";

vi.useFakeTimers();
afterEach(() => setPhone(null));

const at = (top: number) => ({ getBoundingClientRect: () => ({ left: 100, width: 100, top, bottom: top + 40 }) });
/**
 * Ends the press after `time` ms. At 999 the timer is still pending and gets cleared; at 1000 it
 * has already fired, so cancelling no longer matters.
 */
const press = (menu: CopyMenu, top: number, time: number) => {
  menu.openAfterLongPress(at(top) as HTMLElement, "text");
  vi.advanceTimersByTime(time);
  menu.cancelOpening();
};

it("a long press in the phone app shows a button for copying, above or below the message", async () => {
  const menu = new CopyMenu();
  press(menu, 300, 1000);
  expect(menu.state.text).toBeNull();
  setPhone({} as Phone);
  press(menu, 300, 999);
  expect(menu.state.text).toBeNull();
  press(menu, 300, 1000);
  // The centre 100 + 100 / 2 = 150 less 40 gives left 110, and 300 - 48 gives top 252.
  expect(menu.state).toEqual({ text: "text", left: 110, top: 252, isBelow: false });
  press(menu, 60, 1000);
  // Above the message, top would be 60 - 48 = 12, which is less than 48, so the button goes below:
  // bottom 100 + 8 = 108.
  expect(menu.state).toEqual({ text: "text", left: 110, top: 108, isBelow: true });
  const writeText = vi.fn();
  vi.stubGlobal("navigator", { clipboard: { writeText } });
  await menu.copyText();
  expect([writeText.mock.calls, menu.state.text]).toEqual([[["text"]], null]);
});
