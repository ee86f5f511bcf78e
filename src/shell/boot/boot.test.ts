// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { environment } from "../../app/address.ts";
import { type BoxContent, pageUi } from "../../app/page-ui.ts";
import { networkErrorReply, type Reply, setTransport } from "../../net/transport.ts";
import { AsyncBatchLoadJs, BatchLoadCss, BatchLoadJs } from "./loaders.ts";

const requested: string[] = [];
let missing = (_address: string): boolean => false;
const boxes: BoxContent[] = [];
const visited: string[] = [];

beforeEach(() => {
  requested.length = boxes.length = visited.length = 0;
  missing = () => false;
  environment.isNative = false;
  environment.clientRootUrl = "";
  pageUi.showBox = (box) => boxes.push(box);
  pageUi.goTo = (address) => visited.push(address);
  vi.stubGlobal("fetch", async (address: string) => {
    requested.push(address);
    return new Response("text", { status: missing(address) ? 404 : 200 });
  });
  vi.spyOn(document.head, "append").mockImplementation((...nodes) => {
    setTimeout(() => (nodes[0] as Element).dispatchEvent(new Event("load")), 10);
  });
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  setTransport(null);
});

const listOf = (address: string): string[] =>
  new URL(address, "http://a").searchParams.get("file_list")?.split("|") ?? [address];
const files = (name: string, count: number) => Array.from({ length: count }, (_, index) => `/${name}/${index}.js`);

describe("loading scripts", () => {
  it("requests all files at once, and after a failure in chunks of 10; a failed chunk is reported, and the others load", async () => {
    const list = files("chunks", 23);
    missing = (address) => listOf(address).includes("/chunks/12.js");
    const done = vi.fn();
    await AsyncBatchLoadJs(list, 7, done);
    expect(requested.map((address) => listOf(address).length)).toEqual([23, 10, 10, 3]);
    expect(requested.slice(1).flatMap(listOf)).toEqual(list);
    expect(boxes.map(({ markup }) => markup)).toEqual([expect.stringContaining("/chunks/12.js")]);
    expect(done).toHaveBeenCalledOnce();
  });

  it("loads each address once, and retries one that has failed", async () => {
    missing = () => true;
    await expect(BatchLoadJs(["/once.js"], 1)).rejects.toThrow("/once.js");
    missing = () => false;
    await BatchLoadJs(["/once.js"], 1);
    requested.length = 0;
    await BatchLoadJs(["/once.js"], 1);
    expect(requested).toEqual([]);
  });

  it("loads single files in the phone app, and completes if one is missing", async () => {
    Object.assign(environment, { isNative: true, clientRootUrl: "/root" });
    missing = (address) => address.endsWith("/phone/0.js");
    const done = vi.fn();
    await AsyncBatchLoadJs(files("phone", 3), 1, done);
    expect(requested).toEqual(["/root/phone/0.js", "/root/phone/1.js", "/root/phone/2.js"]);
    expect([boxes.length, done.mock.calls.length]).toEqual([1, 1]);
    await BatchLoadCss(["/a.css"], 5);
    expect(requested.at(-1)).toBe("/root/a.css?ver=5");
  });
});

it.each([
  [false, ["http://localhost:3000/mobile/login.html"]],
  [true, []],
])("small screens go to the mobile login page, a tablet only in portrait (landscape: %s)", async (matches, places) => {
  vi.resetModules();
  vi.stubGlobal("navigator", { platform: "iPad", userAgent: "" });
  vi.stubGlobal("matchMedia", () => ({ matches }));
  vi.stubGlobal("screen", { width: 768, height: 1024 });
  const { CheckIsInMobile } = await import("../../public/globals/small-screen.ts");
  (await import("../../app/page-ui.ts")).pageUi.goTo = (address) => visited.push(address);
  CheckIsInMobile();
  expect(visited).toEqual(places);
  vi.unstubAllGlobals();
});

describe("the server's version", () => {
  const reply = (status: number, text = ""): Reply => ({ ...networkErrorReply, status, text });
  async function probe(...replies: Reply[]) {
    vi.resetModules();
    const { loadServerVersion } = await import("./version.ts");
    const transport = await import("../../net/transport.ts");
    const fresh = (await import("../../app/page-ui.ts")).pageUi;
    fresh.goTo = (address) => visited.push(address);
    const send = vi.fn(async () => replies.shift() ?? reply(600));
    transport.setTransport(send);
    return { loadServerVersion, send };
  }

  it.each([
    ["a valid response", reply(200, "Version:DWORD=432015772"), 432015772, false],
    ["another program's response", reply(200, "Version:STRING=2"), 0, true],
    ["a response without it", reply(200, "Title:STRING=Shop"), 0, true],
    ["an empty response", reply(200), 0, false],
    ["a captive portal", reply(200, "<html>"), 0, false],
    ["a refused service", reply(410, "javascript:alert(1)"), 0, true],
    ["a failure", reply(500), 0, false],
    ["no connection", networkErrorReply, 0, false],
  ])("is read from %s", async (_, response, version, isWrongHost) => {
    const { loadServerVersion } = await probe(response);
    expect(await loadServerVersion()).toEqual({ version, isWrongHost });
    expect(visited).toEqual([]);
  });

  it("is random if the server stays busy; later requests aren't retried", async () => {
    const { loadServerVersion, send } = await probe();
    const { version } = await loadServerVersion();
    expect([send.mock.calls.length, version > 0 && version < 10000]).toEqual([6, true]);
    await loadServerVersion();
    expect(send).toHaveBeenCalledTimes(7);
  });
});
