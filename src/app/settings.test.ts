import { expect, it, vi } from "vitest";
import { companySettings, loadSettings } from "./settings.ts";

it("a company's settings are asked for again after a server that was busy; a login doesn't do without them", async () => {
  const answers = [503, 503, 200].map((status) => new Response('{ "schemeTag": "AB02" }', { status }));
  vi.stubGlobal("fetch", async () => answers.shift());
  await expect(companySettings()).rejects.toThrow("503");
  const found = [await companySettings().catch(loadSettings), await companySettings()];
  vi.unstubAllGlobals();
  expect(found.map(({ schemeTag }) => schemeTag)).toEqual(["AB02", "AB02"]);
});
