import { beforeEach, describe, expect, it } from "vitest";
import { CConfig } from "../../core/config.ts";
import { loadScriptRunner, type ScriptRunner } from "./scripts.ts";

let scripts: ScriptRunner;
beforeEach(async () => {
  scripts = await loadScriptRunner();
});

describe("a script", () => {
  it.each([
    ["1 + 1", 2],
    ["//datatype_string\nn + 'x' // as text", "5x"],
    ["let sum = 0; for (const one of [1, 2]) sum += one; sum", 3],
    ["JSON.parse(text)", Error],
    ["{ a: n }", { a: 5 }],
    ["function twice(x) { return x * 2 }", 10],
    ["(x) => { if (x === 5) return false }", false],
    ["", undefined],
    ["0", 0],
    ["((", Error],
    ["nobody.home", Error],
    ["0 / 0", null],
    ["2n ** 64n", "18446744073709551616"],
  ])("%s", (script, expected) => {
    const run = () => scripts.run(script, { n: 5, text: "');throw 1//\u2028" }, { args: ["n"] }).value;
    if (expected === Error) expect(run).toThrow();
    else expect(run()).toEqual(expected);
  });

  it("works on copies of trees, and returns the requested ones", () => {
    const form = new CConfig();
    form.WriteQWord("Leave Info", "Day", "18446744073709551615");
    form.WriteVStr("Leave Info", "Days", ["Mon", "Tue"]);
    form.WriteDouble("", "__proto__", 0.1);
    const event = { cfgFormData: form, nWfID: "7" };
    const script = `(event) => {
      const names = [];
      event.cfgFormData.EnumValue((tree, name) => names.push(name));
      event.cfgFormData.GainSubkey("leave info").WriteString("", "Reason", names.join() + event.nWfID);
      event.cfgFormData.RemoveValue("Leave Info", "days");
      return event.cfgFormData.GetAllValues().length;
    }`;
    const { value, inputs } = scripts.run(script, { event }, { args: ["event"], returnInputs: ["event"] });
    expect(value).toBe(3);
    const tree = inputs.event!.cfgFormData;
    expect(tree).toBeInstanceOf(CConfig);
    expect(tree.ReadString("Leave Info", "Reason")).toBe("__proto__7");
    expect(tree.ReadQWord("Leave Info", "Day")).toBe("18446744073709551615");
    expect(tree.ReadDouble("", "__proto__")).toBe(0.1);
    expect(form.IsValueExist("Leave Info", "Reason")).toBe(false);
    expect(form.ReadVStr("Leave Info", "Days")).toEqual(["Mon", "Tue"]);
  });

  it("can change inputs; the outcome says whether the script is a function", () => {
    expect(scripts.run("total = total + 1", { total: 1 }, { returnInputs: ["total"] }).inputs).toEqual({ total: 2 });
    expect(scripts.run("(x) => x", {})).toEqual({ isFunction: true, inputs: {}, readNames: [] });
  });

  it.each([
    ["is endless", "for (;;);"],
    ["is endless and catches the timeout", "for (;;) try { for (;;); } catch {}"],
    ["calls itself endlessly", "function f() { return f() + 1 }; f()"],
    ["uses up the memory", "const all = []; for (;;) all.push('x'.repeat(100000) + all.length)"],
    ["joins an endless array", "Array(Number('4294967295')).join('-').length"],
    ["searches an endless list", "[].indexOf.call({ length: 2 ** 53 }, 1)"],
    ["searches a long text in a long text", "'a'.repeat(3e6).indexOf('a'.repeat(15e5) + 'b')"],
    ["computes with a million digits", "String(7n ** (7n ** 8n)).length"],
    ["has an endless regular expression", `/^(a+)+$/.test("${"a".repeat(40)}b")`],
    ["returns too many levels", "let all = {}; for (let i = 0; i < 3e4; i++) all = { all }; all"],
    ["puts a tree into itself", "tree.Insert('a', tree); tree"],
    ["accesses the page", "document.cookie + fetch('/')"],
    ["tries to leave the sandbox", "(() => {}).constructor('return process')().exit(1)"],
  ])("that %s fails, and others still run", (_, script) => {
    expect(() => scripts.evaluate(script, { tree: new CConfig() })).toThrow(/^(?!Aborted)/);
    expect(scripts.evaluate("a + 1", { a: 1 })).toBe(2);
  });

  it("can't change what later scripts find", async () => {
    scripts.run("Array.prototype.at = 0; left = 1", {});
    await new Promise((resolve) => setTimeout(resolve, 5));
    expect(scripts.evaluate("typeof left + typeof [].at", {})).toBe("undefinedfunction");
  });
});
