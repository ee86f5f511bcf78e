// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { environment } from "../../app/address.ts";
import { type BoxContent, pageUi } from "../../app/page-ui.ts";
import { networkErrorReply, type Reply, setTransport } from "../../net/transport.ts";
import { AsyncBatchLoadJs, BatchLoadCss, BatchLoadJs } from "./loaders.ts";

const requested: string[] = [];
/**
 * Tests replace this function to choose which addresses fail. The stubs call it at each request,
 * so a change works at once, even between two loads of one test.
 */
let missing = (_address: string): boolean => false;
const boxes: BoxContent[] = [];
const visited: string[] = [];
const messages: string[] = [];

beforeEach(() => {
  // Emptied in place, because the arrays are constants that the functions below keep writing to.
  requested.length = boxes.length = visited.length = messages.length = 0;
  missing = () => false;
  environment.isNative = false;
  environment.clientRootUrl = "";
  pageUi.showBox = (box) => boxes.push(box);
  pageUi.goTo = (address) => visited.push(address);
  pageUi.alert = (text) => messages.push(text);
  vi.stubGlobal("fetch", async (address: string) => {
    requested.push(address);
    return new Response("text", { status: missing(address) ? 404 : 200 });
  });
  // Nothing is inserted into the page here: the first node merely gets its load event 10 ms later,
  // which is enough for a loader that waits for that event. No script runs.
  vi.spyOn(document.head, "append").mockImplementation((...nodes) => {
    setTimeout(() => (nodes[0] as Element).dispatchEvent(new Event("load")), 10);
  });
});
afterEach(() => {
  vi.restoreAllMocks();
  // Restoring the mocks doesn't bring back stubbed globals, so they need a call of their own.
  vi.unstubAllGlobals();
  setTransport(null);
});

/**
 * Turns a request back into its files: a `file_list` of "/a.js|/b.js" gives two paths, and an
 * address without that parameter gives itself as the only entry. The host is there only because
 * `URL` can't parse a relative address alone.
 */
const listOf = (address: string): string[] =>
  new URL(address, "http://a").searchParams.get("file_list")?.split("|") ?? [address];
const files = (name: string, count: number) => Array.from({ length: count }, (_, index) => `/${name}/${index}.js`);

describe("loading scripts", () => {
  it("requests all files at once, and after a failure in chunks of 10; a failed chunk is reported, and the others load", async () => {
    const list = files("chunks", 23);
    // One missing file fails each batch that contains it, as a batch has a single status.
    missing = (address) => listOf(address).includes("/chunks/12.js");
    const done = vi.fn();
    await AsyncBatchLoadJs(list, 7, done);
    // The first request has all 23 files and fails because of number 12. The chunks are then 0 to
    // 9, 10 to 19 and 20 to 22. The second one fails again, yet the third is still requested.
    expect(requested.map((address) => listOf(address).length)).toEqual([23, 10, 10, 3]);
    expect(requested.slice(1).flatMap(listOf)).toEqual(list);
    expect(boxes.map(({ markup }) => markup)).toEqual([expect.stringContaining("/chunks/12.js")]);
    expect(done).toHaveBeenCalledOnce();
  });

  it("loads single files in the phone app, and completes if one is missing", async () => {
    Object.assign(environment, { isNative: true, clientRootUrl: "/root" });
    missing = (address) => address.endsWith("/phone/0.js");
    const done = vi.fn();
    await AsyncBatchLoadJs(files("phone", 3), 1, done);
    expect(requested).toEqual(["/root/phone/0.js", "/root/phone/1.js", "/root/phone/2.js"]);
    // The missing file causes one box, and `done` is still called once.
    expect([boxes.length, done.mock.calls.length]).toEqual([1, 1]);
    await BatchLoadCss(["/a.css"], 5);
    expect(requested.at(-1)).toBe("/root/a.css?ver=5");
  });
});

describe("loading scripts that must have run on the next line", () => {
  const scripts: Record<string, string> = {};
  const readGlobal = (name: string) => (globalThis as Record<string, unknown>)[name];
  beforeEach(() => {
    // Spying on a method that is already spied returns the existing spy, so this removes the mock
    // of the outer `beforeEach`, which has run before. Here the scripts must really be inserted
    // and run.
    vi.spyOn(document.head, "append").mockRestore();
    class FakeRequest {
      status = 0;
      responseText = "";
      getResponseHeader = () => "text/javascript";
      /**
       * The whole answer is ready when `open` returns, so `send` has nothing to do. A batch gets
       * the texts of its files in the order of the list, and a path without a text adds an empty
       * line.
       */
      open(_method: string, address: string, isAsync: boolean) {
        if (isAsync) throw new Error("The page doesn't wait for this request");
        requested.push(address);
        const isMissing = missing(address);
        this.status = isMissing ? 404 : 200;
        if (!isMissing)
          this.responseText = listOf(address)
            .map((path) => scripts[path] ?? "")
            .join("\n");
      }
      send() {}
    }
    vi.stubGlobal("XMLHttpRequest", FakeRequest);
  });

  it("shares the names that a script declares, and runs it once", () => {
    // A `const` or a class at the top of a script doesn't become a property of the global object
    // by itself, so reading `visits` there shows that the loader shares it. The text ends in a
    // line comment, which would swallow any code appended to the same line.
    scripts["/names.js"] = `"use strict";
      var loadCount = (globalThis.loadCount ?? 0) + 1;
      function countUp() { loadCount += 1; }
      class Visit {}
      const visits = [new Visit()]; // the class for visits`;
    void BatchLoadJs(["/names.js"], 1);
    void BatchLoadJs(["/names.js"], 1);
    (readGlobal("countUp") as () => void)();
    // The single run sets the count to 1 and `countUp` makes it 2. Had the second load run the
    // script again, the count would be 3.
    expect([readGlobal("loadCount"), readGlobal("visits")]).toEqual([2, [expect.any(readGlobal("Visit") as never)]]);
  });

  it("reports an exception in a script, and the caller goes on", () => {
    scripts["/broken.js"] = "first = 1; throw new Error('broken'); first = 2;";
    void BatchLoadJs(["/broken.js"], 1);
    // `first` stays 1 because the exception ends the script. The message names both the file and
    // the error.
    expect([readGlobal("first"), messages]).toEqual([1, [expect.stringMatching(/broken\.js.*broken/s)]]);
  });

  it("requests all files at once, after a failure in chunks of 10, and throws if one of them fails", () => {
    const list = files("now", 23);
    missing = (address) => listOf(address).includes("/now/12.js");
    expect(() => BatchLoadJs(list, 7)).toThrow("404");
    missing = () => false;
    void BatchLoadJs(list, 7);
    // The first load asks for 23 files, then for 0 to 9, then for 10 to 19, where it throws, so
    // the last chunk is never requested. The second load starts again with all 23 and succeeds.
    expect(requested.map((address) => listOf(address).length)).toEqual([23, 10, 10, 23]);
  });

  it("skips a missing file in the phone app, where only Capacitor's own function can send such a request", () => {
    Object.assign(environment, { isNative: true, clientRootUrl: "/root" });
    const { open } = XMLHttpRequest.prototype;
    vi.stubGlobal("CapacitorWebXMLHttpRequest", { open });
    // Stands for a patched `open` that makes every request asynchronous, which `FakeRequest`
    // refuses with an exception. The load therefore succeeds only through the original `open`,
    // kept under Capacitor's name.
    XMLHttpRequest.prototype.open = function (method: string, address: string | URL) {
      open.call(this, method, address, true);
    };
    scripts["/root/b.js"] = "phoneScript = 1";
    missing = (address) => address === "/root/a.js";
    vi.useFakeTimers(); // the failure is reported later
    void BatchLoadJs(["/a.js", "/b.js"], 1);
    // The error is thrown inside a timer, so it surfaces here and not in `BatchLoadJs`; the second
    // script has run all the same.
    expect(() => vi.runAllTimers()).toThrow("/root/a.js");
    vi.useRealTimers();
    expect([requested, readGlobal("phoneScript")]).toEqual([["/root/a.js", "/root/b.js"], 1]);
  });
});

it.each([
  [false, ["http://localhost:3000/mobile/login.html"]],
  [true, []],
])("small screens go to the mobile login page, a tablet only in portrait (landscape: %s)", async (matches, places) => {
  // Modules are loaded afresh after the globals are stubbed. That also makes a new `pageUi`, so
  // its `goTo` has to be replaced again: the one set in `beforeEach` belongs to the old copy.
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
    // `loadServerVersion` behaves differently after its first call, so each test needs a fresh
    // copy, along with the transport and `pageUi` that this copy uses.
    vi.resetModules();
    const { loadServerVersion } = await import("./version.ts");
    const transport = await import("../../net/transport.ts");
    const fresh = (await import("../../app/page-ui.ts")).pageUi;
    fresh.goTo = (address) => visited.push(address);
    // Replies are used up in order; after the last one, each request gets status 600, which the
    // test below treats as a busy server.
    const send = vi.fn(async () => replies.shift() ?? reply(600));
    transport.setTransport(send);
    return { loadServerVersion, send };
  }

  // A readable answer without a numeric version means a wrong host, and so does status 410. An
  // empty text, HTML or a failure says nothing about the host, so only the version is 0.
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
    // No answer may lead the page elsewhere, not even the one whose text is a `javascript:`
    // address.
    expect(visited).toEqual([]);
  });

  it("is random if the server stays busy; later requests aren't retried", async () => {
    const { loadServerVersion, send } = await probe();
    const { version } = await loadServerVersion();
    // The first call sends six requests before it settles for a random version from 1 to 9999; the
    // next call adds just one, which makes seven.
    expect([send.mock.calls.length, version > 0 && version < 10000]).toEqual([6, true]);
    await loadServerVersion();
    expect(send).toHaveBeenCalledTimes(7);
  });
});
