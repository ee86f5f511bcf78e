import { beforeEach, describe, expect, it, vi } from "vitest";
import { type ColumnTree, makeColumnTree } from "../../server/trees.ts";
import { models } from "../../src/app/models.ts";
import { ScriptTimeout } from "../../src/workflow/scripts/scripts.ts";
import { emitEvent, openBlankForm, openCustomForm, startCompanyFormsClient } from "./for-tests/open-form.ts";
import { getInterpreter } from "./interpreter.ts";

const reported = vi.hoisted(() => [] as string[]);
vi.mock("../../src/core/rethrow.ts", async (original) => ({
  ...(await original<object>()),
  rethrowLater: (error: unknown) => reported.push(String(error)),
}));

const warned = vi.spyOn(console, "warn").mockReturnValue();

beforeEach(async () => {
  reported.length = 0;
  warned.mockClear();
  await startCompanyFormsClient();
});

const field = (script?: string, text = ""): ColumnTree => ({
  Value: "double",
  AllowBlank: ["bool", true],
  Processors: script ? { [script]: ["text", text] } : {},
});
/** A scheme with two groups and a list, each with the fields A and B. The script belongs to the field B of `set`. */
const schemeOf = (set: string, script: string, text: string) => {
  const fields = { A: field(), B: field() };
  const sets: Record<string, ColumnTree> = {
    One: { ...fields },
    Two: { ...fields },
    List: { Type: ["dword", 1], ...fields },
  };
  sets[set]!.B = field(script, text);
  return makeColumnTree({ Fields: { 0: sets } });
};

it('the script "On Outer Updated" runs after changes in other groups and lists, not in its own', async () => {
  const options = schemeOf("One", "On Outer Updated", "form.One.B += 1");
  const at = (path: string) => options.GainSubkey(`Fields\\0\\${path}\\Processors`);
  for (const set of ["One", "Two"]) at(`${set}\\A`).WriteString("", "On Inner Updated", "iCfValues.A");
  const { findField: one, findCells } = await openBlankForm(options);
  one("One_B").input(5);
  expect(one("One_B").value).toBe(5);
  one("Two_B").input(1);
  expect(one("One_B").value).toBe(6);
  findCells("List", 0).A!.input(1);
  expect([one("One_B").value, reported]).toEqual([7, []]);
});

it('the script "On Changed" of a result that follows from the initial values runs once, when the user first touches a field', async () => {
  const total = field("On Inner Updated", "iCfValues.Price * 2");
  Object.assign(total.Processors!, { "On Changed": ["text", "form.One.Count += form.One.Total"] });
  const one: ColumnTree = {
    Price: { Value: ["double", 50] },
    Total: total,
    Count: field(),
    Remarks: { Value: "text" },
  };
  const options = makeColumnTree({ Fields: { 0: { One: one } } });
  const { findField: at } = await openBlankForm(options);
  expect([at("One_Total").value, at("One_Count").value]).toEqual([100, 0]);
  for (const text of ["u", "ur", "urgent"]) at("One_Remarks").input(text);
  expect(at("One_Count").value).toBe(100);
  // it runs before the user types, so it can't replace that
  const count = (await openBlankForm(options)).findField("One_Count");
  emitEvent(count, "focus");
  count.input(5);
  expect(count.value).toBe(5);
});

it("formulas get numbers from number fields, and texts from all others and from all cells of rows", async () => {
  const types = {
    Text: "text",
    Whole: "dword",
    Big: "qword",
    Real: "double",
    YesNo: "bool",
    Choice: ["texts", ["a"]],
  } as const;
  const definitions: ColumnTree = {
    ...Object.fromEntries(Object.entries(types).map(([name, value]) => [name, { Value: value }])),
    Editor: { Value: "dword", Processors: { "New Editor": ["text", "({ kind: 'number' })"] } },
    Seen: { Value: "text", Processors: { "On Inner Updated": ["text", "JSON.stringify({ ...iCfValues, Seen: 0 })"] } },
  };
  const options = makeColumnTree({ Fields: { 0: { One: definitions, List: { Type: ["dword", 1], ...definitions } } } });
  const { findField: at, findCells } = await openBlankForm(options);
  const seenOf = (seen: unknown) => Object.values(JSON.parse(String(seen)) as object).slice(0, -1);
  findCells("List", 0).Text!.input("x");
  expect(seenOf(at("One_Seen").value)).toEqual(["", 0, "0", 0, "false", "a", 0]);
  expect(seenOf(findCells("List", 0).Seen!.value)).toEqual(["x", "", "", "", "", "", 0]);
  const input = { Text: "x", Whole: -8, Big: "12", Real: 2.5, YesNo: "true", Choice: "a", Editor: 7 };
  for (const [name, value] of Object.entries(input)) {
    at(`One_${name}`).input(value);
    findCells("List", 0)[name]!.input(value);
  }
  expect(seenOf(at("One_Seen").value)).toEqual(["x", -8, "12", 2.5, "true", "a", 7]);
  expect(seenOf(findCells("List", 0).Seen!.value)).toEqual(["x", "-8", "12", "2.5", "true", "a", 7]);
});

it("formulas get computed days as texts, as they get days that users choose", async () => {
  const monthEnd = "var day = new Date(iCfValues.From); new Date(day.getFullYear(), day.getMonth() + 1, 0)";
  const editor = { "New Editor": ["text", "({ kind: 'date' })"] } as const;
  const one: ColumnTree = {
    From: { Value: "text", Processors: editor },
    To: { Value: "text", Processors: { ...editor, "On Inner Updated": ["text", monthEnd] } },
    Period: { Value: "text", Processors: { "On Inner Updated": ["text", "iCfValues.From + ' – ' + iCfValues.To"] } },
  };
  const { findField: at } = await openBlankForm(makeColumnTree({ Fields: { 0: { One: one } } }));
  at("One_From").input("2024-02-10");
  expect(at("One_Period").text).toBe("2024-02-10 – 2024-02-29");
});

describe("a result that is a text with a number", () => {
  it.each([
    ["v.toFixed(2) + ' EUR'", "6.67 EUR", 6.67],
    ["'¥' + v.toFixed(1)", "¥6.7", 6.7],
    ["'1.234,5 EUR'", "1.234,5 EUR", 6.67],
    ["'Q1: ' + v.toFixed(1)", "Q1: 6.7", 6.67],
    ["Math.round(v)", "7", 7],
  ])("shows the text, and the number is saved: %s", async (render, text, saved) => {
    const cost: ColumnTree = {
      Value: "double",
      Processors: { "On Inner Updated": ["text", "iCfValues.A / 3"], "New Render": ["text", `(v) => ${render}`] },
    };
    const options = makeColumnTree({ Fields: { 0: { One: { A: field(), Cost: cost } } } });
    const { openedForm, findField: at } = await openBlankForm(options);
    at("One_A").input(20);
    const sent = openedForm.toTree().ReadDouble("Fields\\One\\Vars", "Cost");
    expect([at("One_Cost").text, openedForm.check(), sent]).toEqual([text, true, saved]);
  });
});

it.each<[set: string, value: ColumnTree[string], formula: string, shown: string, saved: string, read: string]>([
  ["One", "double", "-15 / 2", "-7.5", "FLOAT=-7.5", "-7.50"],
  ["List", "double", "-15 / 2", "-7.5", "FLOAT=-7.5", "-7.50"],
  ["List", "double", "10 / 3", "3.33", "FLOAT=3.33", "3.33"],
  ["List", "double", "'none'", "none", "FLOAT=0", "0.00"],
  ["List", "dword", "5 / 2", "2.5", "DWORD=2", "2"],
  ["List", "dword", "4.35 * 100", "435", "DWORD=435", "435"],
  ["One", ["texts", ["a"]], "'b'", "b", "STRING=b", "b"],
  ["List", ["texts", ["a"]], "'b'", "b", "STRING=b", "b"],
])("in %s, a field with %j shows the result of %s as %s, saves %s, and approvers read %s", async (...given) => {
  const [set, value, formula, shown, saved, read] = given;
  const options = schemeOf(set, "On Inner Updated", formula);
  options.Import("Fields\\0", makeColumnTree({ [set]: { B: { Value: value } } }));
  const { openedForm, findField, findCells } = await openBlankForm(options);
  const at = (name: string) => (set === "List" ? findCells(set, 0)[name]! : findField(`${set}_${name}`));
  at("A").input(1);
  expect([at("B").text, openedForm.check()]).toEqual([shown, true]);
  const sent = openedForm.toTree();
  expect(sent.toIni()).toContain(`B:${saved}\r\n`);
  const reader = await openCustomForm(sent, { options, editable: false });
  expect((set === "List" ? reader.findCells(set, 0).B! : reader.findField(`${set}_B`)).text).toBe(read);
});

describe("a list that is computed from a group of fields", () => {
  const fields = (formulas: Record<string, ColumnTree>): ColumnTree => ({
    Type: ["dword", 1],
    A: field(),
    ...formulas,
  });
  const total = (set: string) => `form.One.B = form.${set}.reduce((sum, line) => sum + line.Sum, 0)`;
  const schemeWith = (list: ColumnTree, total: string) =>
    makeColumnTree({
      Fields: {
        0: {
          One: { A: field("On Inner Updated", "0"), Rate: field(), B: field("On Outer Updated", total) },
          List: list,
        },
      },
    });
  const rate = field("On Outer Updated", "for (const line of form.List) line.Rate = form.One.Rate");
  const sum = field("On Inner Updated", "iCfValues.A * iCfValues.Rate");

  it("has the right total with 200 rows, and without incomplete rows", async () => {
    const options = schemeWith(fields({ Rate: rate, Sum: sum, Name: { Value: "text" } }), total("List"));
    const { openedForm, findField: at, findRows, findCells } = await openBlankForm(options);
    const line = { "Vars\\A": 1, "Vars\\Name": "n" };
    findRows("List").set(Array.from({ length: 200 }, () => line) as never);
    at("One_Rate").input(20);
    expect([at("One_B").value, findCells("List", 199).Sum!.value]).toEqual([4000, 20]);
    findCells("List", 199).Name!.input("");
    expect([openedForm.toTree().ReadDouble("Fields\\One\\Vars", "B"), at("One_B").value, reported]).toEqual([
      3980,
      4000,
      [],
    ]);
  });

  it.each([
    ["sorts", "form.List.sort((a, b) => a.A - b.A)[0]?.A"],
    ["filters", "(form.List = form.List.filter(({ A }) => A < 5))[0]?.A"],
    ["copies", "(form.List = form.List.map((line) => ({ ...line, Rate: 7 })))[1]?.A"],
  ])("keeps its rows in order when a script %s them", async (_, cheapest) => {
    const { findField: at, findCells } = await openBlankForm(
      schemeWith(fields({ Rate: field() }), `form.One.B = ${cheapest}`),
    );
    for (const [line, price] of [9, 2, 6].entries()) findCells("List", line).A!.input(price);
    expect([0, 1, 2].map((line) => findCells("List", line).A!.value)).toEqual([9, 2, 6]);
    expect([at("One_B").value, reported]).toEqual([2, []]);
  });
});

describe("a value that can't be sent", () => {
  it.each([
    ["that is empty", "iCfValues.Hours || null", "This is still missing. It follows from: Hours"],
    ["above the limit", "1e10 - iCfValues.Hours * 5e9", "This number is too large to be sent. It follows from: Hours"],
  ])("shows the reason and the source fields: a result %s", async (_, formula, problem) => {
    const isNeeded: ColumnTree = { Value: "dword", AllowBlank: "bool", Readonly: ["bool", true] };
    const result = { ...field("On Inner Updated", formula), ...isNeeded };
    const options = makeColumnTree({ Fields: { 0: { One: { Hour: field(), Hours: field(), Result: result } } } });
    const { openedForm, findField: at } = await openBlankForm(options);
    at("One_Hours").input(0);
    expect([openedForm.check(), openedForm.focused?.error]).toEqual([false, problem]);
    at("One_Hours").input(2);
    expect(openedForm.check()).toBe(true);
  });

  it("can be a choice that is no longer offered", async () => {
    const { openedForm, findCells } = await openBlankForm();
    findCells("采购", 0).物品!.input("饮料");
    findCells("采购", 0).规格!.input("瓶");
    findCells("采购", 0).物品!.input("桌子");
    expect([findCells("采购", 0).规格!.error, openedForm.check()]).toEqual(["This is no longer offered", false]);
  });
});

it("an empty number is stored as 0", async () => {
  const options = schemeOf("One", "On Blur", "form.One.B = 1");
  const { openedForm, findField: at, findCells } = await openBlankForm(options);
  at("One_A").input(3);
  findCells("List", 0).A!.input(5);
  const sent = openedForm.toTree();
  expect(sent.toIni()).toContain("[Fields\\One\\Vars]\r\nA:FLOAT=3\r\nB:FLOAT=0\r\n");
  expect(sent.toIni()).toContain("[Fields\\List\\0000\\Vars]\r\nA:FLOAT=5\r\nB:FLOAT=0\r\n");
  const reopened = await openCustomForm(sent, { options });
  expect(reopened.openedForm.toTree().toIni()).toBe(sent.toIni());
});

it("a place keeps its name when the draft is opened again", async () => {
  const { findField: at, openedForm } = await openBlankForm();
  const { listPlaceChoices: places } = models().getSiteAndPlaceMgr();
  const [id, , , , , path] = places.call(models().getSiteAndPlaceMgr()).find(([, , , , above]) => above !== "")!;
  at("活动_场地").input(id, path);
  expect((await openCustomForm(openedForm.toTree())).findField("活动_场地").text).toBe(path);
});

describe("a script or formula", () => {
  it.each([
    ["never ends", "On Changed", "for (;;);", "InternalError: interrupted"],
    ["accesses the page", "On Changed", "document.title = 'x'", "ReferenceError: 'document' is not defined"],
    ["changes its own value again and again", "On Changed", "form.One.B += 1", "Error: The scripts of this form go on"],
    ["assigns an invalid value", "On Changed", "form = 5", undefined],
    ["is a formula that throws", "On Inner Updated", "nobody.home", undefined],
    ["is a formula that never ends", "On Inner Updated", "for (;;);", undefined],
  ])("that %s leaves the form usable, and is reported at most once", async (_, script, text, error) => {
    const { openedForm, findField: at } = await openBlankForm(schemeOf("One", script, text));
    for (const value of [1, 2, 3, 4, 5, 6, 7, 8]) {
      at("One_A").input(value);
      at("One_B").input(value);
    }
    expect(reported.length).toBe(error ? 1 : 0);
    if (error) expect(reported[0]).toContain(error);
    expect([at("One_A").value, openedForm.toTree().ReadDouble("Fields\\One\\Vars", "A")]).toEqual([8, 8]);
  });

  it("that was stopped is retried in all rows when a field loses the focus", async () => {
    const { findCells, openedForm } = await openBlankForm(
      schemeOf("List", "On Inner Updated", "while (iCfValues.A === '1'); iCfValues.A"),
    );
    for (const [line, value] of [1, 1, 5].entries()) findCells("List", line).A!.input(value);
    // wait, because the interpreter may have to restart
    await openedForm.isReadyToSave();
    expect(findCells("List", 2).B!.value).toBe(null);
    emitEvent(findCells("List", 0).A!, "blur");
    expect(findCells("List", 2).B!.value).toBe(5);
  });

  it.each([
    ["once is computed before the form is sent", "iCfValues.A * 2", 2000],
    [
      "repeatedly isn't run any more, and its outdated result isn't sent",
      "while (iCfValues.A > 10); iCfValues.A * 2",
      0,
    ],
  ])("that was stopped %s", async (_, formula, sent) => {
    const { openedForm, findField: at } = await openBlankForm(schemeOf("One", "On Inner Updated", formula));
    at("One_A").input(10);
    expect(at("One_B").value).toBe(20);
    vi.spyOn(getInterpreter(), "evaluate").mockImplementationOnce(() => {
      throw new ScriptTimeout();
    });
    at("One_A").input(1000);
    await openedForm.isReadyToSave();
    expect(openedForm.toTree().ReadDouble("Fields\\One\\Vars", "B")).toBe(sent);
  });

  it("that never ends is run only twice", async () => {
    const { findField: at } = await openBlankForm(schemeOf("One", "On Changed", "for (;;);"));
    const run = vi.spyOn(getInterpreter(), "run");
    for (const value of [1, 2, 3, 4]) {
      at("One_B").input(value);
      emitEvent(at("One_B"), "blur");
    }
    expect(run).toHaveBeenCalledTimes(2);
    run.mockRestore();
  });

  it("that was stopped runs after every change again once it has ended normally", async () => {
    const script = "while (form.One.B === 1); form.One.A = form.One.B * 2";
    const { findField: at } = await openBlankForm(schemeOf("One", "On Changed", script));
    for (const value of [1, 12, 1]) at("One_B").input(value);
    await vi.waitFor(() => {
      at("One_B").input(at("One_B").value === 20 ? 15 : 20);
      expect(at("One_A").value).toBe(Number(at("One_B").value) * 2);
    });
  });

  it.each([
    ["nobody.home", "ReferenceError: 'nobody' is not defined"],
    ["throw 'Too much'", "Error: Too much"],
  ])("that throws logs the error with the field's name: %s", async (formula, error) => {
    const { findField: at } = await openBlankForm(schemeOf("One", "On Inner Updated", formula));
    at("One_A").input(1);
    expect(warned.mock.calls).toEqual([[`Error: B: ${error}`]]);
  });

  it("that returns an unknown editor makes the form fail with an error", async () => {
    const { openedForm } = await openBlankForm(schemeOf("One", "New Editor", "() => ({ kind: 'slider' })"));
    expect([openedForm.state, reported]).toEqual([
      "failed",
      ["Error: The scheme describes no editor that this form knows: slider"],
    ]);
  });

  it("that throws in a list is reported, but not for empty rows", async () => {
    const { findCells } = await openBlankForm(schemeOf("List", "On Inner Updated", "JSON.parse(iCfValues.A) * 2"));
    emitEvent(findCells("List", 0).A!, "blur");
    expect(reported).toEqual([]);
    findCells("List", 0).A!.input(2.25);
    expect([findCells("List", 0).B!.value, reported.length]).toEqual([4.5, 0]);
  });
});
