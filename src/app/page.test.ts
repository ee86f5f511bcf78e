// @vitest-environment jsdom
import { expect, it } from "vitest";
import { RemoveCookieVarible, RetriveCookieVarible, SetCookieVarible } from "./page.ts";

it("cookies are found by their whole name and stay as they were written", () => {
  SetCookieVarible("xappver", "1");
  SetCookieVarible("appver", "2 3");
  SetCookieVarible("empty", "");
  expect(["appver", "xappver", "ver", "empty", ""].map(RetriveCookieVarible)).toEqual(["2%203", "1", "", "", ""]);
  RemoveCookieVarible("appver");
  expect([RetriveCookieVarible("appver"), RetriveCookieVarible("xappver")]).toEqual(["", "1"]);
});
