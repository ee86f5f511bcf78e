// @vitest-environment jsdom
import { afterEach, expect, it } from "vitest";
import { environment } from "../app/address.ts";
import { MarkDownMakeHtml } from "./markdown.ts";
import { sanitize } from "./markup.ts";

afterEach(() => {
  // The tests change this shared object, and a server address left in it would alter which hosts
  // the next test treats as the server.
  Object.assign(environment, { serverBaseUrl: "", mediaProxyUrl: "" });
});

/**
 * Returns null if sanitize has removed the attribute. Parsing the result decodes its entities, so
 * the address can be compared with the original text.
 */
const source = (address: string) =>
  new DOMParser().parseFromString(sanitize(`<img src="${address}">`), "text/html").images[0]!.getAttribute("src");

// These are spellings of addresses below /KVB/ on the page's host. For example, "/%254bVB" becomes
// "/%4bVB" in the first decoding round and "/KVB" in the second. The path that starts like an
// attachment climbs three levels and ends at /KVB/Auth/LoginBegin. "%zz" can't be decoded, but the
// path still begins with /KVB/.
it.each([
  "/KVB/Auth/LoginBegin",
  "/kvb/auth/LoginBegin?x=1",
  "../KVB/Auth/LoginBegin",
  "/./KVB//Auth/LoginBegin",
  "//localhost/KVB/Auth/LoginBegin",
  "http://localhost:8080/KVB/Auth/LoginBegin",
  "\\KVB\\Auth\\LoginBegin",
  "/%4b%56%42/Auth/LoginBegin",
  "/%254bVB/Auth/LoginBegin",
  "/x/%2e%2e/KVB/Auth/LoginBegin",
  "/x%2f..%2fKVB/Auth/LoginBegin",
  "/KVB/GEN/ATT/Retrive/../../../Auth/LoginBegin",
  "/KVB/%zz",
])("a picture may not have the address %s", (address) => {
  expect(source(address)).toBeNull();
});

// The query isn't part of the compared path, and /KVB/ on a foreign host is no call to this
// server.
it.each([
  "/KVB/GEN/ATT/Retrive?att_id=5",
  "http://localhost/KVB/GEN/ATT/Retrive?att_id=5",
  "https://pictures.example/KVB/a.png",
  "/images/logo.png",
  "data:image/png;base64,AAAA",
])("a picture may have the address %s", (address) => {
  expect(source(address)).toBe(address);
});

it("a pasted picture of many MB doesn't block the page", () => {
  const start = process.cpuUsage();
  // The address has 4 × 5,000,000 characters, about 20 MB.
  const address = `data:image/png;base64,${"QUJD".repeat(5e6)}`;
  expect(source(address)).toBe(address);
  // The processor time is in microseconds, hence the division. Unlike elapsed time, it doesn't
  // grow while other processes run.
  expect(process.cpuUsage(start).user / 1e6).toBeLessThan(2.5);
});

it("addresses that the phone's media proxy would request are checked, too", () => {
  Object.assign(environment, { serverBaseUrl: "https://erp.example", mediaProxyUrl: "/_fetch_?u=" });
  expect(source("/_fetch_?u=https%3A%2F%2Ferp.example%2FKVB%2FAuth%2FLoginBegin")).toBeNull();
  // The proxied address is found although it isn't the first parameter and the path only begins
  // like the proxy's.
  expect(source("/_fetch_x?a=1&amp;u=https%3A%2F%2Ferp.example%2FKVB%2FAuth%2FLoginBegin")).toBeNull();
  const picture = "/_fetch_?u=https%3A%2F%2Ferp.example%2FKVB%2FGEN%2FATT%2FRetrive%3Fatt_id%3D5";
  expect(source(picture)).toBe(picture);
});

it("the styles of a drawing refer only to its own parts", () => {
  const drawing = (mask: string) => sanitize(`<svg><rect mask='${mask}'></rect></svg>`);
  // The second mask has a space before its quote, and the third writes the "u" of "url" as a CSS
  // escape. Any backslash is enough to drop the attribute.
  for (const mask of [
    "url(/KVB/Auth/LoginBegin#a)",
    'url( "https://spy.example/a#b")',
    "\\75rl(/x#a)",
    'image-set("/x" 1x)',
  ]) {
    expect(drawing(mask)).not.toContain("mask");
  }
  expect(drawing("url(#a)")).toContain("url(#a)");
});

it("all addresses that load without a tap are checked, also in posts and for the phone app's server", () => {
  environment.serverBaseUrl = "https://erp.example";
  const call = "https://erp.example/KVB/Auth/LoginBegin";
  expect(source(call)).toBeNull();
  expect(source("/KVB/Auth/LoginBegin")).toBeNull();
  // The forbidden address is the second one in the srcset, so a check of the first alone would
  // miss it.
  const markup = `<img srcset="/a.png, ${call} 2x"><video poster="${call}"></video><svg><image href="${call}"/></svg>`;
  expect(sanitize(markup)).not.toContain("KVB");
  expect(MarkDownMakeHtml({ stStr: "![x](/KVB/Auth/LoginBegin) ![y](/KVB/Auth/LoginBegin =9x9)" })).not.toContain(
    "KVB",
  );
  // a link is requested only after a tap
  expect(sanitize(`<a href="${call}">x</a>`)).toContain(call);
});
