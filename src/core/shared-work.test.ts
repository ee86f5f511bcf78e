/*
 * Checks with promises prepared in advance that concurrent calls share one run, that a failure
 * isn't kept, and that keys are kept apart.
 */
import { expect, it } from "vitest";
import { once, shareInFlight, shareWorkPerKey } from "./shared-work.ts";

it("concurrent calls share a promise; after a success, `once` returns it again, and `shareInFlight` runs again", async () => {
  const results = [Promise.reject(new Error("lost")), Promise.resolve("a"), Promise.resolve("b")];
  for (const [share, later] of [
    [once, "a"],
    [shareInFlight, "b"],
  ] as const) {
    let count = 0;
    const call = share(() => results[count++]!);
    // Both calls must get the rejected promise. If the second ran the work again, it would get
    // "a", and `Promise.any` would succeed.
    const failed = [call(), call()];
    await expect(Promise.any(failed)).rejects.toThrow();
    expect([await Promise.all([call(), call()]), await call()]).toEqual([["a", "a"], later]);
  }
});

it("`perKey` shares a promise only between calls with the same key", async () => {
  const calls: string[] = [];
  // `push` returns the new length, so the result tells which run answered: the third call gets 1
  // from "a at 1", and its place 3 is never used.
  const call = shareWorkPerKey(once, async (name: string, place: number) => calls.push(`${name} at ${place}`));
  expect(await Promise.all([call("a", 1), call("b", 2), call("a", 3)])).toEqual([1, 2, 1]);
  expect(calls).toEqual(["a at 1", "b at 2"]);
});
