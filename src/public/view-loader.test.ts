/*
 * Checks `retryFailedViews` together with `retryUntilDone`: network failures are retried as time
 * passes, but a script that ran without registering its view is not. That one loads again only
 * through the function given to `markAsFailed`. The tests share `viewLoader`, so its views are
 * cleared after each.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { retryUntilDone } from "../app/retry.ts";
import { retryFailedViews, viewLoader } from "./view-loader.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  viewLoader.views.clear();
});

it.each([
  ["registers with the third attempt, after two network failures", [false, false, true], true, 3],
  ["runs, but doesn't register: only a tap on the module tries again", [true], false, 1],
])("a view that %s", async (_, isLoaded, registers, attempts) => {
  const view = { isRegistered: false, markAsFailed: vi.fn() };
  viewLoader.views.set("/view.js", view);
  viewLoader.load = vi.fn(async () => {
    // The running call is already counted, so the first attempt reads entry 0.
    if (!isLoaded[vi.mocked(viewLoader.load).mock.calls.length - 1]) throw new Error("network");
    view.isRegistered = registers;
  });
  const isDone = retryUntilDone(retryFailedViews);
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect([await isDone, vi.mocked(viewLoader.load).mock.calls.length]).toEqual([registers, attempts]);
  if (registers) return;
  const [, retry] = view.markAsFailed.mock.calls[0]!;
  retry();
  expect(viewLoader.load).toHaveBeenCalledTimes(attempts + 1);
});
