// @vitest-environment jsdom
import { expect, it, vi } from "vitest";
import { ReadLocalData, SaveLocalData } from "./local-data.ts";
import { RemoveCookieVarible, RetriveCookieVarible, SetCookieVarible } from "./page.ts";

it("cookies are found by their whole name and stay as they were written", () => {
  SetCookieVarible("xappver", "1");
  SetCookieVarible("appver", "2 3");
  SetCookieVarible("empty", "");
  expect(["appver", "xappver", "ver", "empty", ""].map(RetriveCookieVarible)).toEqual(["2%203", "1", "", "", ""]);
  RemoveCookieVarible("appver");
  expect([RetriveCookieVarible("appver"), RetriveCookieVarible("xappver")]).toEqual(["", "1"]);
});

it("values stay in the browser, but never half a saved login", async () => {
  await SaveLocalData({ stKey: "seen", mixValue: true });
  await SaveLocalData({ stKey: "uname", mixValue: "kim" });
  expect([await ReadLocalData({ stKey: "seen" }), await ReadLocalData({ stKey: "uname" })]).toEqual(["true", ""]);
  SetCookieVarible("session", "1");
  expect(await ReadLocalData({ stKey: "session" })).toBe("");
  const done = vi.fn();
  await SaveLocalData({ stKey: "", mixValue: 1, fnCb: done });
  expect(done).not.toHaveBeenCalled();
});
