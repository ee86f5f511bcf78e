/*
 * Drives `handleBackButton` with a fake page that isn't at home, and records in one list which
 * listeners ran and whether the page went back.
 */
import { Capacitor } from "@capacitor/core";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { deviceListeners, handleBackButton, setBackButtonBlocked } from "./buttons.ts";

const page = { isAtHome: () => false, goBack: vi.fn() };
beforeEach(() => {
  // Locks count only on Android, so the platform has to be faked for them to work.
  vi.spyOn(Capacitor, "getPlatform").mockReturnValue("android");
});
afterEach(() => {
  vi.restoreAllMocks();
  // The listener list is shared by the whole module, so it is emptied in place.
  deviceListeners.back.length = 0;
});

test("the back button goes to the previous page, unless a listener or a lock prevents it", () => {
  const calls: string[] = [];
  page.goBack.mockImplementation(() => calls.push("page"));
  deviceListeners.back.push(
    () => calls.push("first"),
    () => {
      throw new Error("of another module");
    },
  );
  handleBackButton(page);
  deviceListeners.back.push(() => false);
  handleBackButton(page);
  setBackButtonBlocked("a", true);
  setBackButtonBlocked("b", true);
  setBackButtonBlocked("a", false);
  handleBackButton(page);
  setBackButtonBlocked("b", false);
  handleBackButton(page);
  // The first press passes the throwing listener and reaches the page; the second stops at the
  // listener that returns false. The third does nothing, since lock "b" still holds after "a" is
  // released; the fourth runs "first" again.
  expect(calls).toEqual(["first", "page", "first", "first"]);
});
