import { expect, it, vi } from "vitest";
import { companySettings, loadSettings } from "./settings.ts";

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
  await expect(companySettings()).rejects.toThrow("503");
  await expect(companySettings()).rejects.toThrow("Unable to load");
  const found = [await companySettings(), await companySettings().catch(loadSettings), await companySettings()];
  vi.unstubAllGlobals();
  expect(found.map(({ schemeTag }) => schemeTag)).toEqual(["QX01", "AB02", "AB02"]);
});
