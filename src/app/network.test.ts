/*
 * Checks when requests are repeated, which attempt wins and which ones are aborted. The first test
 * uses a real server and real time; the others run on fake time. `sendTo` turns one call of
 * retryOnTimeout into a log such as "abort 1 7": attempt 1 was aborted after 7 seconds. The tables
 * compare these logs with the expected ones. What one request learns about the network's speed
 * affects later ones, so it is reset before each test.
 */
import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { fetchClientFile, retryOnTimeout, timeouts } from "./network.ts";
import { networkErrorReply, type Reply, timeoutReply } from "./reply.ts";

/**
 * Read before a test changes it, so that afterEach can restore the shared object.
 */
const { beforeRetry } = timeouts;
beforeEach(() => {
  vi.useFakeTimers();
  // A slow response in one test would otherwise delay the retries in the next.
  globalThis.sharedNetworkData!.isSlow = false;
});

afterEach(() => {
  timeouts.beforeRetry = beforeRetry;
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it("a file is requested again if its connection dies after the first data", async () => {
  vi.useRealTimers();
  timeouts.beforeRetry = 1000;
  let requests = 0;
  const listener: RequestListener = (_, response) => {
    requests += 1;
    // The first response stops here and is never ended; only later ones are complete. The expected
    // text has a single "half ", so the piece from the dead attempt must be dropped.
    response.write("half ");
    if (requests > 1) response.end("and half");
  };
  const server = createServer(listener);
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const { text } = await fetchClientFile(`http://127.0.0.1:${(server.address() as AddressInfo).port}/file`);
  // The first response is still open, and close() alone would wait for its connection.
  server.closeAllConnections();
  server.close();
  expect([text, requests > 1]).toEqual(["half and half", true]);
});

// Each row has the address, the texts that successive requests get, and the cache modes after the
// first request's "default". null means silence until the abort. The last text is the expected
// result.
it.each([
  ["the text of a JSON file is used, also if a retry has loaded it", "/main.json?ver=1", [null, "{}"], ["no-store"]],
  ["a script that a retry has loaded gets into the cache", "/a.js", [null, "a()", "a()"], ["no-store", "reload"]],
  ["a proxy's page in the cache is replaced by the file", "/main.json", ["<html>", "{}"], ["reload"]],
  ["a proxy's response to a retry is ignored", "/main.json", [null, "<html>", "{}"], ["no-store", "reload"]],
])("%s", async (_, address, texts, laterCacheModes) => {
  const cacheModes: unknown[] = [];
  vi.stubGlobal("fetch", async (_url: string, { method, cache, signal }: RequestInit) => {
    // Answered without being counted, so that only requests for the file itself use up a text.
    if (method === "HEAD") return new Response();
    // push returns the new length, so the first request gets texts[0]. A request beyond the end of
    // the list fails, and its mode makes the comparison fail too.
    const text = texts[cacheModes.push(cache) - 1];
    if (text === undefined) throw new TypeError("no connection");
    return text ? new Response(text) : new Promise((_resolve, reject) => signal!.addEventListener("abort", reject));
  });
  const reply = fetchClientFile(address);
  await vi.advanceTimersByTimeAsync(10_000);
  expect([(await reply).text, cacheModes]).toEqual([texts.at(-1), ["default", ...laterCacheModes]]);
});

const ok: Reply = { ...networkErrorReply, status: 200 };

/** Sends requests that are answered after `delays[n]` seconds, or never. */
function sendTo(delays: readonly (number | [number, Reply] | undefined)[]) {
  const log: string[] = [];
  const started = Date.now();
  const note = (text: string) => log.push(`${text} ${Math.round((Date.now() - started) / 1000)}`);
  const reply = retryOnTimeout(({ signal, onData }) => {
    // Counts from 0, to index `delays`; the log counts attempts from 1.
    const number = log.filter((line) => line.startsWith("send")).length;
    // A plain 8 becomes [8], a pair stays a pair, and a missing entry becomes [], whose undefined
    // delay means no answer.
    const [delay, givenReply] = [delays[number] ?? []].flat() as [number?, Reply?];
    note("send");
    return new Promise((resolve) => {
      signal!.addEventListener("abort", () => {
        note(`abort ${number + 1}`);
        resolve(networkErrorReply);
      });
      if (delay === undefined) return;
      setTimeout(() => {
        // Only a successful answer reports data first. A given reply stands for a failure, in
        // which no data has arrived.
        if (!givenReply) onData!();
        resolve(givenReply ?? ok);
      }, delay * 1000);
    });
  });
  void reply.then(({ status }) => note(`status ${status}`));
  return log;
}

// With [undefined, 1], attempt 1 stays silent, attempt 2 is sent at 6 and answers at 7, and this
// aborts attempt 1. With [8], the first attempt still wins at 8, and the retry is aborted.
it.each<[string, Parameters<typeof sendTo>[0], string[]]>([
  ["a fast response", [1], ["send 0", "status 200 1"]],
  ["a slow response", [8], ["send 0", "send 6", "abort 2 8", "status 200 8"]],
  ["a dead connection", [undefined, 1], ["send 0", "send 6", "abort 1 7", "status 200 7"]],
  [
    "two dead connections",
    [undefined, undefined, 1],
    ["send 0", "send 6", "send 12", "abort 1 13", "abort 2 13", "status 200 13"],
  ],
  ["no network", [[1, networkErrorReply]], ["send 0", "status 0 1"]],
  ["no network for the first retry", [10, [0, networkErrorReply]], ["send 0", "send 6", "status 200 10"]],
  [
    "no response at all",
    [[60, timeoutReply]],
    ["send 0", "send 6", "send 12", "abort 2 60", "abort 3 60", "status 0 60"],
  ],
])("%s", async (_, delays, expected) => {
  const log = sendTo(delays);
  await vi.advanceTimersByTimeAsync(100_000);
  expect(log).toEqual(expected);
});

// The answer after 7 seconds counts as slow, so the next request waits 17 seconds without a retry.
// The answer after 1 second ends this, and a retry starts at 6 again.
it("retries start later after a slow response, but not after the next fast one", async () => {
  sendTo([7]);
  await vi.advanceTimersByTimeAsync(7000);
  const afterSlow = sendTo([17]);
  await vi.advanceTimersByTimeAsync(17_000);
  sendTo([1]);
  await vi.advanceTimersByTimeAsync(1000);
  const afterFast = sendTo([7]);
  await vi.advanceTimersByTimeAsync(7000);
  expect([afterSlow, afterFast]).toEqual([
    ["send 0", "status 200 17"],
    ["send 0", "send 6", "abort 2 7", "status 200 7"],
  ]);
});

it("a late response of an aborted attempt has no effect, because the phone app can't cancel its requests", async () => {
  const attempts: (() => void)[] = [];
  const reply = retryOnTimeout(
    ({ onData }) =>
      new Promise((resolve) => {
        const text = `response ${attempts.length + 1}`;
        attempts.push(() => {
          onData!();
          setTimeout(resolve, 1000, { ...ok, text });
        });
      }),
  );
  await vi.advanceTimersByTimeAsync(6000);
  // Two attempts are open by now, and neither listens to its signal. The first one reports data
  // first and wins; the second still resolves, which must not change the result.
  for (const respond of attempts) respond();
  await vi.advanceTimersByTimeAsync(1000);
  expect((await reply).text).toBe("response 1");
});

it.each([
  ["is aborted before each retry if the browser has no free connection", false, ["abort 1 8", "abort 2 14"]],
  ["continues if the browser has a free connection", true, []],
])("the oldest of several silent requests %s", async (_, hasFreeConnection, aborted) => {
  // `sendTo` never calls fetch, so this answers only what retryOnTimeout itself sends to look for
  // a free connection.
  vi.stubGlobal("fetch", async (_url: string, { signal }: RequestInit) => {
    if (hasFreeConnection) return new Response();
    return new Promise((_resolve, reject) => signal!.addEventListener("abort", reject));
  });
  const logs = Array.from({ length: 8 }, () => sendTo([30, 30]));
  await vi.advanceTimersByTimeAsync(29_000);
  // The list joins all eight logs, so just one of the requests gives up attempts, and the other
  // seven keep theirs.
  expect(logs.flat().filter((line) => line.startsWith("abort"))).toEqual(aborted);
  // Lets the open attempts finish here, before the next test.
  await vi.advanceTimersByTimeAsync(30_000);
});

it("a request that can't be sent fails at once and isn't repeated", async () => {
  // Connection failures arrive as replies with status 0. A rejection means that sending itself
  // failed, so it is passed on unchanged.
  const send = vi.fn(async () => Promise.reject(new TypeError("invalid header")));
  await expect(retryOnTimeout(send)).rejects.toThrow("invalid header");
  await vi.advanceTimersByTimeAsync(100_000);
  expect(send).toHaveBeenCalledOnce();
});
