/*
 * Tests the content security policy built from a page's HTML and the settings, by cutting single
 * directives out of its text and comparing their sources.
 */
import { createHash } from "node:crypto";
import { expect, it } from "vitest";
import type { Settings } from "../src/app/settings.ts";
import { makeContentSecurityPolicy } from "./page-policy.ts";

/**
 * The space after the name keeps `script-src` from matching a longer name such as
 * `script-src-elem`. From "script-src 'self' data:" it returns "'self'" and "data:". The directive
 * must exist.
 */
const sources = (policy: string, name: string) =>
  policy
    .split("; ")
    .find((part) => part.startsWith(`${name} `))!
    .split(" ")
    .slice(1);

it("allows the page's own inline script and no other", () => {
  const html = `<script>\n first("中") </script><script type="module" src="a.js"></script>`;
  // The hash covers the exact text between the tags, including the line break and spaces.
  const digest = createHash("sha256").update(`\n first("中") `).digest("base64");
  expect(sources(makeContentSecurityPolicy(html), "script-src")).toEqual([
    "'self'",
    "'wasm-unsafe-eval'",
    `'sha256-${digest}'`,
  ]);
});

it("allows `eval` only if the company does", () => {
  const mayEval = (settings?: Partial<Settings>) =>
    sources(makeContentSecurityPolicy("", settings), "script-src").includes("'unsafe-eval'");
  expect([mayEval(), mayEval({ allowEval: false }), mayEval({ allowEval: true })]).toEqual([false, false, true]);
});

it("allows requests to the map service of the settings and ignores invalid hosts", () => {
  // `{s}` becomes the wildcard `*`, and port 8443 stays. The second search address contains a
  // semicolon, which would begin another directive, so it must be left out entirely.
  const settings: object = {
    mapTiles: "https://{s}.tiles.example/{z}/{x}/{y}.png?key=1",
    mapSearch: ["//places.example:8443/find", "https://x; script-src *"],
    productSite: "https://shop.example",
    mapZoom: 5,
  };
  const allowedSources = sources(makeContentSecurityPolicy("", settings), "connect-src");
  expect(allowedSources).toEqual(["'self'", "data:", "blob:", "*.tiles.example", "places.example:8443"]);
});
