/*
 * Runs computeFields with real scripts and compares what it shows. The helper collects results and
 * a failure flag in one object.
 */
import { describe, expect, it } from "vitest";
import { computeFields } from "./computed-fields.ts";
import { loadScriptRunner } from "./scripts.ts";

async function compute(formulas: Record<string, string>, values: Record<string, unknown>) {
  const shown: Record<string, unknown> = {};
  const fields = Object.entries(formulas).map(([name, expression]) => ({ name, expression }));
  const show = ({ name }: { name: string }, result: unknown) => {
    shown[name] = result;
    return result;
  };
  const scripts = await loadScriptRunner();
  try {
    computeFields(scripts, { fields, inputs: { nApplicant: 1, values }, values: "values", show });
  } catch {
    // Results shown before the throw stay, so a test can expect them next to the flag.
    shown.hasFailed = true;
  }
  return shown;
}

describe("computed fields", () => {
  // In the second case b runs before c has a value; then c = 5 + 1 = 6 updates b to 7, and d
  // follows with 8.
  it.each([
    ["in any order", { total: "values.net * 1.2", net: "values.price * values.count" }, { total: 24, net: 20 }],
    ["through a third field", { b: "values.c + 1", c: "values.price + 1", d: "values.b + 1" }, { b: 7, c: 6, d: 8 }],
    ["from a list", { list: "['x', 'y']", size: "values.list.length" }, { list: ["x", "y"], size: 2 }],
    ["until one formula fails", { good: "1 + nApplicant", bad: "nobody.home" }, { good: 2, hasFailed: true }],
  ])("use each other's results: %s", async (_, formulas, expected) => {
    expect(await compute(formulas, { price: 5, count: 4 })).toEqual(expected);
  });

  it("stop when they depend on each other in a circle", async () => {
    const circle = { a: "Number(values.b) + 1", b: "Number(values.a) + 1" };
    // Two fields allow two passes. The values grow with each computation, so only the keys are
    // compared, which also excludes hasFailed.
    expect(Object.keys(await compute(circle, { a: 0, b: 0 }))).toEqual(["a", "b"]);
  });

  it("stop when they are too slow together, after each was computed once", async () => {
    // The random result changes each time, so passes don't end early. Names match as plain
    // substrings, such as "a" in "Date", so many formulas count as dependent and use up the shared
    // 2000 ms.
    const slow = "for (const end = Date.now() + 100; Date.now() < end; ); Math.random()";
    const formulas = Object.fromEntries([..."abcdefgh"].map((name) => [name, slow]));
    const begin = Date.now();
    expect(await compute({ ...formulas, last: "1" }, {})).toMatchObject({ last: 1, hasFailed: true });
    expect(Date.now() - begin).toBeLessThan(5000);
  });
});
