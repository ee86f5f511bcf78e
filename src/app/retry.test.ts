/*
 * Checks the background retries with fake timers, so that an hour of waiting passes at once. Each
 * test counts the attempts or records their times. The last test ends the session, which is module
 * state that a later call can't reset after a logout, so tests that need retries must come before
 * it.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { type RetryResult, refreshWithRetry, retryUntilDone } from "./retry.ts";
import { recordSessionEnd } from "./session-end.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());
const anHour = () => vi.advanceTimersByTimeAsync(3_600_000);

const [success, failure, refusal]: RetryResult[] = [{ bOk: true }, { bOk: false }, { bOk: false, isFinal: true }];

// The third row waits 1, 2, 4, 8, 16 and 32 s, then 60 s each time. That gives 7 attempts up to
// second 63 and 58 more within the hour, 65 in all, and the promise stays pending.
it.each([
  ["until it succeeds", [failure, failure, success], 3, true],
  ["until the server refuses", [failure, refusal, success], 2, false],
  ["about once a minute while it fails", [], 65, undefined],
])("an attempt is repeated %s", async (_, results, times, outcome) => {
  // The current call is already counted, hence the -1. When the list is used up, the attempt
  // fails.
  const attempt = vi.fn(async () => results[attempt.mock.calls.length - 1] ?? failure!);
  const ended = vi.fn();
  void retryUntilDone(attempt).then(ended);
  await anHour();
  expect([attempt.mock.calls.length, ended.mock.calls[0]?.[0]]).toEqual([times, outcome]);
});

it("when the network is back, the next retry comes at once, and the delays begin anew", async () => {
  const page = new EventTarget();
  vi.stubGlobal("addEventListener", page.addEventListener.bind(page));
  vi.stubGlobal("removeEventListener", page.removeEventListener.bind(page));
  const times: number[] = [];
  const started = Date.now();
  void retryUntilDone(async () => {
    times.push((Date.now() - started) / 1000);
    return failure!;
  });
  await vi.advanceTimersByTimeAsync(20_000);
  // The next attempt was due at 31 s. The event brings it forward to 20 s, and the delays of 1 and
  // 2 s follow.
  page.dispatchEvent(new Event("online"));
  await vi.advanceTimersByTimeAsync(4000);
  vi.unstubAllGlobals();
  expect(times).toEqual([0, 1, 3, 7, 15, 20, 21, 23]);
});

it("a refresh returns the result of its first attempt, and only the latest call is retried", async () => {
  const calls: [string, boolean][] = [];
  const read = refreshWithRetry(async (what: string, isRetry) => {
    calls.push([what, isRetry]);
    // The fourth call succeeds, which ends the retries of "two".
    return { ...(calls.length > 3 ? success! : failure!), what };
  });
  expect([await read("one"), await read("two")]).toMatchObject([{ what: "one" }, { what: "two" }]);
  await anHour();
  expect(calls).toEqual([
    ["one", false],
    ["two", false],
    ["two", true],
    ["two", true],
  ]);
});

it("there are no retries after logging out", async () => {
  const attempt = vi.fn(async () => failure!);
  void retryUntilDone(attempt);
  recordSessionEnd("loggedOut");
  await anHour();
  expect(attempt).toHaveBeenCalledOnce();
});
