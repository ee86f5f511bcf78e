/*
 * Feeds a fixed sequence of responses to `fetch` and checks which results are kept: failures and a
 * 404 are not, a loaded file is.
 */
import { expect, it, vi } from "vitest";
import { loadHostSettings, loadSettings } from "./settings.ts";

it("the settings are requested again after a failure; only a missing file means default settings", async () => {
  const settingsFile = '{ "schemeTag": "AB02" }';
  const responses = [
    new Response("", { status: 503 }),
    // the same call requests the file again without the cache, and gets the captive portal's page again
    new Response("<html>"),
    new Response("<html>"),
    new Response("404 page not found", { status: 404 }),
    new Response("", { status: 503 }),
    new Response(settingsFile),
  ];
  vi.stubGlobal("fetch", async () => responses.shift());
  await expect(loadHostSettings()).rejects.toThrow("503");
  await expect(loadHostSettings()).rejects.toThrow("Unable to load");
  // The 404 gives the default "QX01". Then the 503 rejects and `loadSettings` reads the file; the
  // last call gets "AB02" without a response left.
  const found = [await loadHostSettings(), await loadHostSettings().catch(loadSettings), await loadHostSettings()];
  vi.unstubAllGlobals();
  expect(found.map(({ schemeTag }) => schemeTag)).toEqual(["QX01", "AB02", "AB02"]);
});
