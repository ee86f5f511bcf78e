/** Reading values from saved requests and schemes' columns into a form, and saving them. */
import { beforeEach, describe, expect, it } from "vitest";
import { parseTree as ini, linesOf } from "../../../server/for-tests/ini.ts";
import { openForm } from "../../../server/for-tests/open-form.ts";
import { startPracticeClient } from "../../../server/for-tests/try-forms.ts";
import { models } from "../../app/models.ts";
import { CConfig } from "../../core/config.ts";
import { CWorkFlow } from "../model/workflow.ts";
import { createRecordPicker } from "./company-pickers.ts";
import type { Field, FieldSet, FieldTypes } from "./field.ts";
import * as k from "./field-types.ts";
import type { FormField } from "./form-field.ts";
import { defineFormModel } from "./form-model.ts";
import { yesNoField } from "./scheme-fields.ts";

beforeEach(() => startPracticeClient());

const tree = (text: string) => ini(`[A]\n${text.trim()}`);

async function open<F extends FieldTypes>(fields: F | FieldSet<F>, text: string, isNew = false) {
  const A = "order" in fields ? (fields as FieldSet<F>) : k.fieldSet("A", fields as F);
  const model = new (defineFormModel({ A }))();
  const form = await openForm({}, model, tree(text), { isBlank: isNew });
  return { form, model, fields: model.fields.A, sent: () => form.toTree().ObtainSubkey("A") };
}

describe("a value", () => {
  const big = "9223372036854775807";
  it.each<[string, FieldTypes[string], string, unknown, string]>([
    ["a large amount", k.number("double", "V"), "V:FLOAT=3000000000.5", 3000000000.5, "V:FLOAT=3000000000.5"],
    ["a telephone number", k.number("double", "V"), "V:STRING=13800000001", 13800000001, "V:FLOAT=13800000001"],
    ["a negative whole number", k.number("dword", "V"), "V:DWORD=-60", -60, "V:DWORD=-60"],
    ["an id of 64 bits", k.choice("qword", "V"), `V:QWORD=${big}`, big, `V:QWORD=${big}`],
    [
      "a day that was saved as text",
      k.date("V", { legacyNames: "Old" }),
      "Old:STRING=1970-01-01",
      "1970-01-01",
      "V:QWORD=0",
    ],
    ["a time between half hours", k.timeOfDay("V"), "V:DWORD=555", 555, "V:DWORD=555"],
    ["the end of a day", k.endTime("V"), "V:DWORD=1440", 1440, "V:DWORD=1440"],
    ["a time beside a number of that name", k.timeOfDay("V"), "!V:DWORD=540\nV:DWORD=0", 0, "V:DWORD=0"],
    [
      "an employee with a large id",
      k.userField("V", { savedText: false }),
      "V:DWORD=-294967296",
      4e9,
      "V:DWORD=4000000000",
    ],
    ["a yes that was saved as a number", yesNoField("V"), "V:DWORD=1", "true", "V:STRING=true"],
    ["a yes that was saved as text", yesNoField("V"), "V:STRING=1", "true", "V:STRING=true"],
    ["a yes that was saved in Chinese", yesNoField("V"), "V:STRING=是", "是", "V:STRING=是"],
    ["an unanswered field", k.choice("id", "V"), "V:DWORD=0", null, "V:DWORD=0"],
    ['"<None>"', k.choice("id", "V", { none: true }), "V:DWORD=0", 0, "V:DWORD=0"],
  ])("%s is read and saved", async (_, type, stored, value, written) => {
    const { fields, sent } = await open({ V: type }, stored);
    const field = fields.V as Field;
    expect(field.value).toBe(value);
    expect(linesOf(sent())).toEqual([stored.startsWith("V") ? stored : written]);
    field.input(value);
    expect(linesOf(sent())).toEqual([written]);
  });
});

it("names of values can have backslashes, in the section and in a subkey", async () => {
  const stored = "Keys\\Cards:DWORD=2\n[A\\Items]\nPen\\Ink:DWORD=3";
  const count = k.number("dword", "");
  const { fields, form } = await open({ "Keys\\Cards": count, "Items\\Pen\\Ink": count }, stored);
  const [own, deeper] = [fields["Keys\\Cards"], fields["Items\\Pen\\Ink"]];
  expect([own.value, deeper.value, linesOf(form.toTree())]).toEqual([2, 3, linesOf(tree(stored))]);
  own.input(4);
  deeper.input(5);
  expect(linesOf(form.toTree())).toEqual(linesOf(tree(stored.replace("=2", "=4").replace("=3", "=5"))));
});

it("unanswered fields of a draft are still unanswered when the draft is opened again", async () => {
  const o = { required: true };
  const fields = {
    Result: k.choice("dword", "R", { ...o, choices: () => [{ value: 0, text: "Good" }] }),
    Renew: k.choice("bool", "R", o),
    Amount: k.number("double", "A", o),
    Begin: k.timeOfDay("B", o),
    End: k.endTime("E", o),
    Who: k.userField("W", o),
    Course: k.choice("qword", "C", { ...o, none: true }),
    Size: k.choice("dword", "S"),
  };
  const columns =
    "Result:DWORD=0\nRenew:BOOL=false\nAmount:FLOAT=0\nBegin:DWORD=0\nEnd:DWORD=0\nWho:DWORD=0\nCourse:QWORD=0\nSize:DWORD=0";
  const draft = (await open(fields, columns, true)).sent().toIni();
  const again = await open(fields, draft);
  const { Course, Size, ...others } = again.fields;
  expect(Object.values(others).map(({ value }) => value)).toEqual([null, null, null, null, null, null]);
  expect([Course.text, Size.value]).toEqual(["", 0]);
  expect([again.form.check(), again.sent().toIni()]).toEqual([false, draft]);
  Course.input("0");
  expect((await open(fields, again.sent().toIni())).fields.Course.text).toBe("〈None〉");
  again.fields.Result.input(0);
  expect(again.sent().GetValueType("", "Result")).toBe(CConfig.TYPE_DWORD);
});

it("whole numbers that can't be saved are invalid", async () => {
  const { form, fields } = await open({ V: k.number("dword", "V") }, "V:DWORD=0");
  const isRight = [2 ** 31 - 1, 2 ** 31, 1.5].map((value) => {
    fields.V.input(value);
    return form.check();
  });
  expect(isRight).toEqual([true, false, false]);
});

it("an end time that was saved as 0 is 24:00, and is saved as such", async () => {
  const { fields, sent } = await open({ V: k.endTime("V") }, "V:DWORD=0");
  expect([fields.V.text, linesOf(sent())]).toEqual(["24:00", ["V:DWORD=1440"]]);
});

it("if an earlier version saved only a value's text, the value is found by its text, or the text is kept", async () => {
  const state = k.choice("dword", "S", { savedText: ["", "~Old"], choices: () => [{ value: 1, text: "one" }] });
  const saveAgain = async (text: string) => linesOf((await open({ State: state }, text)).sent());
  expect(await saveAgain("~~Old:STRING=one")).toEqual(["State:DWORD=1"]);
  expect(await saveAgain("~~Old:STRING=renamed")).toEqual(["~~Old:STRING=renamed"]);
});

it("a saved row without a value means <None>, if the cell offers that", async () => {
  const lines = k.rowList(
    { Loan: k.requestPicker("L", {}, { start: () => "" }), Note: k.textBox("N") },
    { allColumns: true },
  );
  const { fields } = await open({ Grid: lines }, "[A\\0000]\nNote:STRING=x");
  expect(fields.Grid.rows.map(({ Loan }) => Loan.text)).toEqual(["〈None〉", ""]);
});

it("the scheme's values are the initial values, except lists, 0 and missing days", async () => {
  const { fields } = await open(
    {
      Text: k.textBox("T", { start: () => "own" }),
      Hours: k.number("dword", "H", { start: () => 8 }),
      Day: k.date("D", { start: () => "2024-03-05" }),
      List: k.textBox("L"),
      Yes: k.checkBox("Y"),
    },
    "Text:STRING=from the scheme\nHours:DWORD=0\nDay:QWORD=-62135596800000000\nList:STRING_SET=a|b|\nYes:BOOL=true",
    true,
  );
  expect(Object.values(fields).map(({ value }) => value)).toEqual(["from the scheme", 8, "2024-03-05", "", true]);
});

it("fields with the option `with` need that column, and optional columns aren't saved if the scheme lacks them", async () => {
  const fields = {
    Who: k.userField("W", { optionalColumn: true }),
    "!Dpt": k.readOnlyText("D", { with: "Who" }),
    Note: k.textBox("N"),
  };
  expect(linesOf((await open(fields, "Other:DWORD=1")).sent())).toEqual(["Note:STRING="]);
  const { form, sent } = await open(fields, "Who:DWORD=2");
  expect(form.fieldGroups[0]!.fields.map(({ name }) => name)).toEqual(["A_Who", "A_!Dpt"]);
  expect(linesOf(sent())).toEqual(["Who:DWORD=2", "!Who:STRING=陈悦", "!Dpt:STRING=", "Note:STRING="]);
});

it("fields that a scheme defines keep their order, and can be in a subkey", async () => {
  const list = k.fieldSet("A", [
    ["Vars\\b", k.number("double", "b", { decimals: 2 })],
    ["10", k.textBox("ten")],
    ["2", k.textBox("two")],
  ]);
  const { form, fields, sent } = await open(list, "10:STRING=x\n2:STRING=y\n[A\\Vars]\nb:FLOAT=1.5");
  expect(form.fieldGroups[0]!.fields.map(({ label }) => label)).toEqual(["b", "ten", "two"]);
  const inner = fields["Vars\\b"] as Field;
  expect([inner.value, inner.text]).toEqual([1.5, "1.50"]);
  inner.input(2.5);
  expect(sent().ReadDouble("Vars", "b")).toBe(2.5);
});

it("cells of a row can be in a subkey", async () => {
  const lines = k.rowList({
    Employee: k.userField("E", { required: true }),
    "Vars\\Employee": k.number("double", "Own"),
  });
  const stored = "Employee:DWORD=0\n[A\\0000]\nEmployee:DWORD=2\n[A\\0000\\Vars]\nEmployee:FLOAT=1.5";
  const { fields, sent } = await open({ Grid: lines }, stored);
  const [first, next] = fields.Grid.rows;
  expect([first!.Employee.value, first!["Vars\\Employee"].value, next!["Vars\\Employee"].present]).toEqual([
    2,
    1.5,
    true,
  ]);
  next!.Employee.input(3);
  next!["Vars\\Employee"].input(2.25);
  expect([sent().ReadDouble("0000\\Vars", "Employee"), sent().ReadDouble("0001\\Vars", "Employee")]).toEqual([
    1.5, 2.25,
  ]);
  expect(sent().ReadDWord("0001", "Employee")).toBe(3);
});

it("the text of a value is that of its choice, or what `show` returns", async () => {
  const state = k.choice("dword", ["Months", 1], {
    choices: () => [{ value: 1, text: "one" }],
    show: (value) => ["Former ", { text: `#${value}`, tone: "no" }],
    none: true,
  });
  const { fields } = await open({ State: state }, "State:DWORD=7");
  expect([fields.State.text, fields.State.label]).toEqual(["Former #7", "Months"]);
  fields.State.value = 1;
  expect(fields.State.text).toBe("one");
  fields.State.value = 0;
  expect(fields.State.text).toBe("〈None〉");
});

it("a model can read a section without its request, and given texts have priority over looked-up ones", () => {
  const model = new (defineFormModel({
    A: k.fieldSet("A", {
      Who: k.userField("W"),
      Kind: k.choice("text", "K", { choices: ({ request }) => [{ value: request.stId, text: "" }] }),
    }),
  }))(tree("Who:DWORD=2\nKind:STRING=k"));
  expect([model.fields.A.Who.text, model.fields.A.Kind.text]).toEqual(["陈悦", "k"]);
  model.ResetA({ stWho: "Somebody", nWho: 3 });
  expect([model.iA.stWho, model.iA.nWho]).toEqual(["Somebody", 3]);
});

it("third-party code can fill in a section, with times as texts, and saved texts", () => {
  const A = k.fieldSet("A", {
    Who: k.userField("W"),
    "!Dpt": k.readOnlyText("D", { with: "Who" }),
    "Begin Offset": k.timeOfDay("B"),
  });
  const model = new (defineFormModel({ A }))();
  model.ResetA({ stWhoSaveRawValue: "Name then", nWho: 3, stDptSaveRawValue: "Sales", nBeginOffset: "09:15" });
  const written = new CConfig();
  model.ExportA(written);
  expect(linesOf(written.ObtainSubkey("A"))).toEqual([
    "Who:DWORD=3",
    "!Who:STRING=Name then",
    "!Dpt:STRING=Sales",
    "Begin Offset:DWORD=555",
  ]);
});

it("a section that third-party code fills in without reading it has the columns of the current request", () => {
  const A = k.fieldSet("A", {
    Keep: k.choice("bool", "K", { optionalColumn: true, start: () => true }),
    Payer: k.departmentField("P", { optionalColumn: true }),
    Other: k.textBox("O", { optionalColumn: true }),
  });
  models()
    .GetWorkFlowMgr()
    .setCurrentRequest(new CWorkFlow("7", ini("[Form\\A]\nKeep:BOOL=true\nPayer:STRING=1\n!Payer:STRING=x")));
  const [model, written] = [new (defineFormModel({ A }))(), new CConfig()];
  model.ResetA({ bKeep: false, stPayer: "11" });
  model.ExportA(written);
  expect(linesOf(written.ObtainSubkey("A"))).toEqual([
    "Keep:BOOL=no",
    "Payer:STRING=11",
    "!Payer:STRING=恒远精密\\销售部",
  ]);
  expect([model.IsNeedCol("A", "Payer"), model.IsNeedCol("A", "Other")]).toEqual([true, false]);
});

it("third-party code gives rows as a tree, also for hidden sections", () => {
  const A = k.fieldSet("A", { "Pay Type": k.choice("dword", "T"), Grid: k.rowList({ Sum: k.number("double", "S") }) });
  const Travel = k.hiddenSection({ Precursor: k.requestPicker("P", {}) });
  const stored =
    "[A]\nPay Type:DWORD=0\nSum:FLOAT=0\n[A\\0000]\nSum:FLOAT=1\n[Travel]\nPrecursor:QWORD=7\n[Travel\\000]\nTo:STRING=here";
  const model = new (defineFormModel({ A, Travel }))(ini(stored));
  const sent = () => {
    const form = new CConfig();
    model.ExportA(form);
    model.ExportTravel(form);
    return linesOf(form).filter(Boolean);
  };
  model.ResetA({ PayType: 1, cfgDetail: ini("Sum:FLOAT=0\n[0000]\nSum:FLOAT=2") });
  model.ResetTravel({ stPrecursor: "9", cfgTravel: ini("[000]\nTo:STRING=there") });
  expect(sent().join()).toBe(
    "[A],Pay Type:DWORD=1,Sum:FLOAT=0,[A\\0000],Sum:FLOAT=2,[Travel],Precursor:QWORD=9,[Travel\\000],To:STRING=there",
  );
  expect(model.iA.PayType).toBe(1);
  model.ResetA({});
  model.ResetTravel({});
  expect(sent().join()).toBe("[A],Pay Type:DWORD=0,[Travel],Precursor:QWORD=0");
});

it("people are picked from the whole company, or from the field's own choices", async () => {
  const { fields } = await open(
    {
      Any: k.userField("Any", { none: true }),
      Two: k.userField("Two", { choices: () => [{ value: 2, text: "Two" }] }),
      Nobody: k.departmentField("Nobody", { choices: () => [] }),
    },
    "Any:DWORD=0\nTwo:DWORD=2\nNobody:STRING=",
  );
  const listOf = (field: unknown) => {
    const own = field as FormField<unknown>;
    const picker = createRecordPicker(own, (value, text) => own.input(value, text))!;
    picker.open();
    return picker;
  };
  const all = listOf(fields.Any);
  expect(all.state.matches.length).toBeGreaterThan(20);
  all.choose(all.state.matches[1]!);
  expect(fields.Any.value).toBe(1);
  all.choose(all.state.matches[0]!);
  expect([fields.Any.value, fields.Any.text]).toEqual([0, "〈None〉"]);
  expect(listOf(fields.Two).state.matches).toEqual([[2, "Two", ""]]);
  expect(listOf(fields.Nobody).state.matches).toEqual([]);
});
