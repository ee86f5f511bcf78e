import { Capacitor } from "@capacitor/core";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { listeners, pressBack, SetPreventBackButton } from "./buttons.ts";

const page = { isAtHome: () => false, goBack: vi.fn() };
beforeEach(() => {
  vi.spyOn(Capacitor, "getPlatform").mockReturnValue("android");
});
afterEach(() => {
  vi.restoreAllMocks();
  listeners.back.length = 0;
});

test("the back button goes to the previous page, unless a listener or a lock prevents it", () => {
  const calls: string[] = [];
  page.goBack.mockImplementation(() => calls.push("page"));
  listeners.back.push(
    () => calls.push("first"),
    () => {
      throw new Error("of another module");
    },
  );
  pressBack(page);
  listeners.back.push(() => false);
  pressBack(page);
  SetPreventBackButton("a", true);
  SetPreventBackButton("b", true);
  SetPreventBackButton("a", false);
  pressBack(page);
  SetPreventBackButton("b", false);
  pressBack(page);
  expect(calls).toEqual(["first", "page", "first", "first"]);
});
