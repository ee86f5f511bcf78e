import { expect, it } from "vitest";
import { once, perKey, shareInFlight } from "./shared-work.ts";

it("concurrent calls share a promise; after a success, `once` returns it again, and `shareInFlight` runs again", async () => {
  const answers = [Promise.reject(new Error("lost")), Promise.resolve("a"), Promise.resolve("b")];
  for (const [share, later] of [
    [once, "a"],
    [shareInFlight, "b"],
  ] as const) {
    let count = 0;
    const ask = share(() => answers[count++]!);
    const failed = [ask(), ask()];
    await expect(Promise.any(failed)).rejects.toThrow();
    expect([await Promise.all([ask(), ask()]), await ask()]).toEqual([["a", "a"], later]);
  }
});

it("`perKey` keeps the calls for each key apart", async () => {
  const asked: string[] = [];
  const ask = perKey(once, async (name: string, place: number) => asked.push(`${name} at ${place}`));
  expect(await Promise.all([ask("a", 1), ask("b", 2), ask("a", 3)])).toEqual([1, 2, 1]);
  expect(asked).toEqual(["a at 1", "b at 2"]);
});
