// @vitest-environment jsdom
import { afterEach, expect, it, vi } from "vitest";
import { fetchText } from "./network.ts";
import { networkErrorReply } from "./reply.ts";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it("a request that an unloading page has aborted fails only if the page stays", async () => {
  vi.useFakeTimers();
  vi.stubGlobal("fetch", () => Promise.reject(new TypeError("aborted")));
  const callback = vi.fn();
  window.dispatchEvent(new Event("beforeunload"));
  void fetchText("/a", {}).then(callback);
  // The timeout in unload.ts is 20,000 ms from `beforeunload`. After 5000 ms the failure must
  // still be held back; after 65,000 ms in all, the page evidently stays, so the caller must get
  // it.
  await vi.advanceTimersByTimeAsync(5000);
  expect(callback).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(callback).toHaveBeenCalledWith(networkErrorReply);
});
