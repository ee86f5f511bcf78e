import { expect, it, vi } from "vitest";
import { loadSettings } from "./settings.ts";

it("a company's settings are asked for again after a server that was busy", async () => {
  const answers = [new Response("", { status: 503 }), new Response('{ "schemeTag": "AB02" }')];
  vi.stubGlobal("fetch", async () => answers.shift());
  const found = [await loadSettings(), await loadSettings(), await loadSettings()];
  vi.unstubAllGlobals();
  expect(found.map(({ schemeTag }) => schemeTag)).toEqual(["QX01", "AB02", "AB02"]);
});
