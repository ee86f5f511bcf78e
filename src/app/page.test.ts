// @vitest-environment jsdom
import { afterEach, expect, it, vi } from "vitest";
import { GetLocale, SetLocale } from "./locale.ts";
import { loadPageTexts, RemoveCookieVarible, RetriveCookieVarible, SetCookieVarible } from "./page.ts";

afterEach(() => vi.unstubAllGlobals());

it("cookies are found by their whole name, and returned as they are stored", () => {
  SetCookieVarible("xappver", "1");
  SetCookieVarible("appver", "2 3");
  SetCookieVarible("empty", "");
  // "ver" ends both stored names but finds nothing, because a cookie part must start with the name
  // and "=". The space comes back as "%20": values are encoded on writing and not decoded on
  // reading.
  expect(["appver", "xappver", "ver", "empty", ""].map(RetriveCookieVarible)).toEqual(["2%203", "1", "", "", ""]);
  RemoveCookieVarible("appver");
  expect([RetriveCookieVarible("appver"), RetriveCookieVarible("xappver")]).toEqual(["", "1"]);
});

it("a lost connection doesn't change the language", async () => {
  // The rejection ends as a reply with status 0, so the error's cause isn't 404 and `isNotFound`
  // doesn't take the pack for missing.
  vi.stubGlobal("fetch", () => Promise.reject(new TypeError("Failed to fetch")));
  SetLocale("jp");
  await expect(loadPageTexts("main")).rejects.toThrow("Unable to load /lpk/jp/main.json");
  expect(GetLocale()).toBe("jp");
});

it.each([
  ["the chosen language, also one that the company has added", "jp", "jp"],
  ["the nearest one if the chosen one has no texts", "cht", "chs"],
  ["English if no language is set", "", "en"],
])("texts are in %s", async (_, locale, expected) => {
  // For "cht", the 404 leads to a second request for "chs", and the locale changes only after that
  // pack has loaded.
  vi.stubGlobal("fetch", async (address: string) => new Response("{}", { status: /cht/.test(address) ? 404 : 200 }));
  SetLocale(locale);
  await loadPageTexts("main");
  expect(GetLocale()).toBe(expected);
});
