// @vitest-environment jsdom
import { expect, it, vi } from "vitest";
import { SetCookieVarible } from "../../app/page.ts";
import { ReadLocalData, SaveLocalData } from "./local-data.ts";

it("a browser stores values, but no part of a saved login", async () => {
  await SaveLocalData({ stKey: "seen", mixValue: true });
  // Without the phone app, a key of the saved login is skipped without an error, so reading it
  // gives an empty text.
  await SaveLocalData({ stKey: "uname", mixValue: "kim" });
  expect([await ReadLocalData({ stKey: "seen" }), await ReadLocalData({ stKey: "uname" })]).toEqual(["true", ""]);
  // The cookie exists but isn't read, because localStorage is available.
  SetCookieVarible("session", "1");
  expect(await ReadLocalData({ stKey: "session" })).toBe("");
  const done = vi.fn();
  // An empty key returns before the callback.
  await SaveLocalData({ stKey: "", mixValue: 1, fnCb: done });
  expect(done).not.toHaveBeenCalled();
});
