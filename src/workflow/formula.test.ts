/*
 * Runs expressions in the interpreter that loadFormulas resolves to, first directly and then
 * through computeFields, which evaluates a list of named expressions over form values. The direct
 * calls check the copied config tree, the isolation and the time limit; the others check order,
 * circles and failures.
 */
import { describe, expect, it } from "vitest";
import { CConfig } from "../core/config.ts";
import { computeFields } from "./computed-fields.ts";
import { loadFormulas } from "./formula.ts";

const inputs = (iAdValues: Record<string, unknown>) => ({ nApplicant: 1, cfgWfs: new CConfig(), iAdValues });

describe("formulas", () => {
  it("compute from data and the scheme, and reach nothing of the page", async () => {
    const evaluate = await loadFormulas();
    const cfgWfs = new CConfig();
    cfgWfs.WriteDWord("CUST\\Rates", "Day", 80);
    // Tree names are lower-cased on both sides, so the path finds "CUST\\Rates": 80 * 2 + 1 = 161.
    expect(evaluate("cfgWfs.ReadDWord('cust\\\\rates', 'DAY') * 2 + n", { cfgWfs, n: 1 })).toBe(161);
    expect(evaluate("typeof fetch + typeof document + typeof process", {})).toBe("undefinedundefinedundefined");
    // Inputs travel as JSON inside a string literal, so a quote or line separator can't end it.
    expect(evaluate("text", { text: "');throw 1//\u2028" })).toBe("');throw 1//\u2028");
    // The interrupt deadline of 100 ms ends the loop.
    expect(() => evaluate("(() => { for (;;); })()", {})).toThrow();
    expect(() => evaluate("missing.value", {})).toThrow();
  });

  it("follow each other in one go, whatever their order", async () => {
    const fields = [
      { name: "total", expression: "iAdValues.net * 1.2" },
      { name: "net", expression: "iAdValues.price * iAdValues.count" },
    ];
    // "total" stands before "net" but needs its result: 5 * 4 = 20, then 20 * 1.2 = 24.
    expect(await computeFields(fields, inputs({ price: 5, count: 4, total: "", net: "" }))).toEqual({
      total: 24,
      net: 20,
    });
  });

  it("end when they depend on each other in a circle, and keep what stood before a failure", async () => {
    const circle = [
      { name: "a", expression: "Number(iAdValues.b) + 1" },
      { name: "b", expression: "Number(iAdValues.a) + 1" },
    ];
    expect(Object.keys(await computeFields(circle, inputs({ a: 0, b: 0 })))).toEqual(["a", "b"]);
    const broken = [
      { name: "good", expression: "1 + 1" },
      { name: "bad", expression: "nobody.home" },
    ];
    // A failed field gets no key at all.
    expect(await computeFields(broken, inputs({}))).toEqual({ good: 2 });
  });
});
