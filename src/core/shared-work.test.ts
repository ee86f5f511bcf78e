import { expect, it } from "vitest";
import { perKey, once, shareInFlight } from "./shared-work.ts";

it("work is done once for all who ask meanwhile; what comes after an answer or a failure begins anew, or doesn't", async () => {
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

it("many things are asked for side by side, each of them once", async () => {
  const asked: string[] = [];
  const ask = perKey(once, async (name: string, place: number) => asked.push(`${name} at ${place}`));
  expect(await Promise.all([ask("a", 1), ask("b", 2), ask("a", 3)])).toEqual([1, 2, 1]);
  expect(asked).toEqual(["a at 1", "b at 2"]);
});
