/*
 * Tests how `sendThroughPhone` ends a request when the connection is dead, the caller aborts or
 * the session changes. The mocked request never succeeds, so each outcome comes from a timeout or
 * from the sending code itself. Fake timers are installed before sending, so that the waits,
 * including the mocked second of file preparation, pass only when a test advances the clock.
 */
import { getEventListeners } from "node:events";
import { afterEach, expect, test, vi } from "vitest";
import { type Phone, setPhone } from "../app/phone.ts";
import { pause } from "../core/pause.ts";
import { setSessionCookie } from "../net/session.ts";
import { networkErrorReply, timeoutReply } from "../net/transport.ts";
import { sendThroughPhone } from "./http.ts";

/** A dead connection: the request ends only by its timeout. */
vi.mock("@capacitor/core", async (original) => ({
  ...(await original<object>()),
  CapacitorHttp: {
    request: ({ readTimeout }: { readTimeout: number }) =>
      new Promise((_, reject) => setTimeout(() => reject(new Error("Timeout")), readTimeout)),
  },
}));
/** Preparing a file takes a second. */
vi.mock("./native.ts", async (original) => ({ ...(await original<object>()), toBase64: () => pause(1000) }));
// The phone, the timers and the stubbed globals are shared state that would otherwise leak into
// the next test.
afterEach(() => {
  setPhone(null);
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("a long poll times out after more than 50 seconds", async () => {
  vi.useFakeTimers();
  vi.stubGlobal("navigator", { languages: ["en"] });
  const ended = vi.fn();
  void sendThroughPhone({ method: "POST", url: "http://erp.example/Wait", isLongPoll: true }).then(ended);
  await vi.advanceTimersByTimeAsync(52_000);
  expect(ended).not.toHaveBeenCalled();
  // 52 + 18 = 70 seconds: the poll must end after the first check but no later than this.
  await vi.advanceTimersByTimeAsync(18_000);
  expect(ended).toHaveBeenCalledWith(timeoutReply);
});

test("an aborted request ends immediately, and finished requests remove their abort listeners", async () => {
  vi.useFakeTimers();
  vi.stubGlobal("navigator", { languages: ["en"] });
  const abort = new AbortController();
  const send = () => sendThroughPhone({ method: "GET", url: "http://erp.example/x", signal: abort.signal });
  const ended = send();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await ended).toBe(timeoutReply);
  // The signal outlives the request, so a listener left behind would pile up with each further
  // request that uses it.
  expect(getEventListeners(abort.signal, "abort")).toEqual([]);
  const givenUp = send();
  // Advancing by 0 ms runs pending promise callbacks, so the abort comes after them but long
  // before the timeout.
  await vi.advanceTimersByTimeAsync(0);
  abort.abort();
  expect(await givenUp).toBe(networkErrorReply);
});

test("a file isn't sent if the app has logged in again while it was prepared: the account may belong to another user", async () => {
  vi.useFakeTimers();
  vi.stubGlobal("navigator", { languages: ["en"] });
  vi.stubGlobal("document", { cookie: "" });
  setPhone({ setCookie: async () => {} } as Partial<Phone> as Phone);
  const upload = () => sendThroughPhone({ method: "POST", url: "http://erp.example/x", body: new Blob(["a"]) });
  const sentReply = upload();
  // One second of preparation plus up to 60 for the timeout. This upload shows that without a new
  // login the file does reach the request.
  await vi.advanceTimersByTimeAsync(61_000);
  expect(await sentReply).toBe(timeoutReply);
  const refusedReply = upload();
  // Runs while the second upload is still being prepared, because the clock hasn't moved since
  // `upload()`.
  await setSessionCookie("");
  await vi.advanceTimersByTimeAsync(60_000);
  // The mocked request can only fail with a timeout, so a 401 shows that the reply didn't come
  // from it.
  expect((await refusedReply).status).toBe(401);
});
