/*
 * Sends short scripts through the runner and checks what arrives back on the page: plain values,
 * results of page functions, changed inputs and errors. Config trees stay on the page, and the
 * interpreter reads them through numbered tables, so several tests compare the script's copy with
 * the page's tree afterwards. Calls within one task share an interpreter until one throws, which
 * the test about global variables needs and the last test deliberately waits out.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { CConfig } from "../../core/config.ts";
import { loadScriptRunner, type ScriptRunner } from "./scripts.ts";

let scripts: ScriptRunner;
// The engines outlive a test, but loading again also replaces the broken ones. So a test starts
// with two usable engines even if the previous one has stopped a script within a step.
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
    ["0 / 0", Number.NaN],
    ["2n ** 64n", "18446744073709551616"],
  ])("%s", (script, expected) => {
    // The input `text` would end a string literal and throw if inputs were pasted into the code;
    // as JSON it stays data. `args` matters only for scripts whose value is a function: `twice` is
    // called with 5 and gives 10.
    const run = () => scripts.run(script, { n: 5, text: "');throw 1//\u2028" }, { args: ["n"] }).value;
    if (expected === Error) expect(run).toThrow();
    else expect(run()).toEqual(expected);
  });

  it.each([
    ["console.log(n); n", 5],
    ["(1234.5).toLocaleString('en-US')", "1,234.5"],
    ["['李', '王', '陈'].sort((a, b) => a.localeCompare(b, 'zh')).join('')", "陈李王"],
    ["new Date(2024, 2, 5).toLocaleDateString('zh-CN')", "2024/3/5"],
    ["new Date(2024, 2, 5).Format('yyyy/MM/dd')", "2024/03/05"],
    ["'1.234.500'.replaceAll('\\\\.', '')", "1234500"],
    ["['4', '5'].IndexOf(n)", 1],
    // times are those of the phone's clock
    ["new Date(2024, 2, 0)", new Date(2024, 2, 0)],
    ["({ at: [new Date(2024, 1, 29, 13, 30), new Date('x')] })", { at: ["2024-02-29 13:30", null] }],
    ["new Date('x')", new Date("x")],
  ])("can use functions of a web page: %s", (script, expected) => {
    // A date that is itself the result comes back as a Date, even an invalid one. Dates inside an
    // object become local time texts, or null if invalid.
    expect(scripts.evaluate(script, { n: 5 })).toEqual(expected);
  });

  it("can use a table that is larger than the interpreter's memory, as if it were copied", () => {
    const tree = new CConfig();
    for (let id = 0; id < 100_000; id += 1) tree.WriteDouble("Wages", `E${id}`, id);
    // Written from 60 down to 1, yet expected in ascending order below, because JavaScript objects
    // list integer-like names first and by size. "new" therefore comes last.
    for (let id = 60; id > 0; id -= 1) tree.WriteDouble(`Rates\\${id}`, "Rate", id);
    // 7 from the wages plus 9 from the rates. The names differ in case from the written ones, and
    // just the needed entries have to be fetched.
    expect(scripts.evaluate("tree.ReadDouble('wages', 'e7') + tree.ReadDouble('Rates\\\\9', 'rate')", { tree })).toBe(
      16,
    );
    const script = `
      const rates = tree.ObtainSubkey("Rates");
      rates.WriteDouble("9", "Rate", 0.5);
      rates.RemoveSubkey("8");
      rates.WriteDouble("new", "Rate", 1);
      [rates.GetAllSubkeys().join(" "), tree.ReadDouble("rates\\\\9", "Rate"), tree.IsSubkeyExist("Rates\\\\8")]`;
    const names = Array.from({ length: 60 }, (_, index) => index + 1).filter((id) => id !== 8);
    expect(scripts.evaluate(script, { tree })).toEqual([[...names, "new"].join(" "), 0.5, false]);
    // The script wrote 0.5 into its own copy, so the page's tree keeps 9.
    expect(tree.ReadDouble("Rates\\9", "Rate")).toBe(9);
  });

  it("finds keys and values of a tree by ids, which are numbers", () => {
    const tree = new CConfig();
    tree.WriteDouble("Wages\\2", "7", 20);
    expect(scripts.evaluate("tree.GainSubkey('Wages').ReadDouble(team, uid)", { tree, team: 2, uid: 7 })).toBe(20);
  });

  it("can keep a table in a global variable for later scripts", () => {
    const tree = new CConfig();
    for (let id = 0; id < 60; id += 1) {
      tree.WriteDouble("Rates", `E${id}`, id);
      tree.WriteDouble("Prices", `E${id}`, 1000 + id);
    }
    // `rates` isn't among the inputs, so the assignment creates a global variable. Its table gets
    // "E2" from the page during the next run, so the numbers of earlier trees must remain valid:
    // 1001 + 2 = 1003.
    scripts.run("rates = tree.GainSubkey('Rates'); rates.ReadDouble('', 'E1')", { tree });
    const script = "tree.ReadDouble('Prices', 'E1') + rates.ReadDouble('', 'E2')";
    expect(scripts.evaluate(script, { tree })).toBe(1003);
  });

  it("works on copies of trees, and returns the requested ones", () => {
    const form = new CConfig();
    // This is 2 ** 64 - 1, which a JavaScript number can't hold exactly, so it has to travel as
    // text.
    form.WriteQWord("Leave Info", "Day", "18446744073709551615");
    form.WriteVStr("Leave Info", "Days", ["Mon", "Tue"]);
    // On an ordinary object this name would reach the prototype instead of becoming an entry.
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
    // "Day", the new "Reason" and "__proto__" are left after "Days" is removed.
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
    // Without `args` the function isn't called, and JSON drops a function, so no value is
    // returned.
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
    // An error whose message starts with "Aborted" would mean that the WebAssembly program itself
    // gave up, instead of the script being stopped in an orderly way.
    expect(() => scripts.evaluate(script, { tree: new CConfig() })).toThrow(/^(?!Aborted)/);
    // The failed run has closed its interpreter. If its engine broke as well, the second one moves
    // up at once, without waiting for a replacement.
    expect(scripts.evaluate("a + 1", { a: 1 })).toBe(2);
  });

  it("can't change what later scripts find", async () => {
    scripts.run("Array.prototype.at = 0; left = 1", {});
    // The interpreter is closed by a timer of 0 ms, which can't fire before the test yields.
    await new Promise((resolve) => setTimeout(resolve, 5));
    expect(scripts.evaluate("typeof left + typeof [].at", {})).toBe("undefinedfunction");
  });
});
