/*
 * Tests company-defined forms from the scheme's definitions to the stored tree. The tests open a
 * blank or stored form, enter values as a user would, and compare the computed fields and the tree
 * that would be sent. Errors that the client would rethrow later are collected in a shared list,
 * so that a test can show that no formula or script failed. The last test uses the form's model
 * directly, without an opened form.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { CConfig } from "#records";
import { type ColumnTree, makeColumnTree } from "../../server/trees.ts";
import type { Field } from "../../src/workflow/forms/field.ts";
import { CWftCustom } from "./custom-form.ts";
import { emitEvent, openBlankForm, openCustomForm, startCompanyFormsClient } from "./for-tests/open-form.ts";

/**
 * Vitest moves `vi.mock` above the imports, so the list that its factory uses must be hoisted as
 * well.
 */
const reported = vi.hoisted(() => [] as string[]);
// Keeps the module's other exports and replaces just the function that would throw outside the
// test.
vi.mock("../../src/core/rethrow.ts", async (original) => ({
  ...(await original<object>()),
  rethrowLater: (error: unknown) => reported.push(String(error)),
}));

beforeEach(async () => {
  // Empties the list in place, because the mock keeps pushing to this same array.
  reported.length = 0;
  await startCompanyFormsClient();
});

describe("a company-defined form", () => {
  it("shows its fields in order, with the controls and initial values that the scheme defines", async () => {
    const { openedForm, findCells } = await openBlankForm();
    // The trim removes the space that an empty text leaves at the end.
    const shown = (fields: Field[]) => fields.map(({ label, control, text }) => `${label} ${control} ${text}`.trim());
    expect(openedForm.fieldGroups.map(({ title }) => title)).toEqual(["活动", "采购", "差旅"]);
    expect(shown(openedForm.fieldGroups[0]!.fields as Field[])).toEqual([
      "主题 line",
      "类型 combo 团建",
      "日期 day",
      "负责人 user",
      "部门 department",
      "城市 site",
      "场地 place",
      "人数 number 10",
      "人均 number 200.00",
      "汇率 number 0.1375",
      "预算 number 2000",
      "合计 number 0.00",
      "编号 line",
      "说明 line",
    ]);
    expect(shown(Object.values(findCells("采购", 0)))).toEqual([
      "物品 line",
      "规格 choice",
      "按人数 choice",
      "数量 number",
      "单价 number",
      "金额 number",
    ]);
    // Collected errors don't fail a test by themselves, so the list has to be compared.
    expect(reported).toEqual([]);
  });

  it("computes formulas, runs scripts, and keeps equally named columns of two lists apart", async () => {
    const { findField, findRows, findCells } = await openBlankForm();
    // The budget is the amount per person times the number of people: 200 * 20 = 4000. The other
    // type below sets the amount to 80, so the budget falls to 1600.
    findField("活动_人数").input(20);
    expect(findField("活动_预算").text).toBe("4000");
    findField("活动_类型").input("培训");
    expect([findField("活动_人均").value, findField("活动_预算").value]).toEqual([80, 1600]);
    emitEvent(findField("活动_说明"), "focus");
    expect(findField("活动_说明").value).toBe("培训：");

    // Both lists have columns for quantity, price and amount. Different prices show a mix-up: 2 *
    // 12.5 = 25 and 2 * 100.125 = 200.25, together 225.25.
    for (const [set, price] of [
      ["采购", 12.5],
      ["差旅", 100.125],
    ] as const) {
      const line = findCells(set, 0);
      line.数量!.input(2);
      line.单价!.input(price);
    }
    findCells("采购", 0).物品!.input("饮料");
    expect(findCells("采购", 0).规格!.choices.map(({ text }) => text)).toEqual(["瓶", "箱"]);
    expect([findCells("采购", 0).金额!.value, findCells("差旅", 0).金额!.value]).toEqual([25, 200.25]);
    expect(findField("活动_合计").value).toBe(225.25);
    // With this choice, the quantity follows the number of people in the group above, so one
    // change there reaches both lists.
    for (const set of ["采购", "差旅"]) findCells(set, 0).按人数!.input("是");
    findField("活动_人数").input(10);
    expect([findCells("采购", 0).数量!.value, findCells("差旅", 0).数量!.value]).toEqual([10, 10]);
    // 10 * 12.5 + 10 * 100.125 = 125 + 1001.25 = 1126.25.
    expect([findField("活动_合计").text, reported]).toEqual(["1126.25", []]);
    findRows("采购").remove(findRows("采购").rows[0]!);
    // Removing a row must update the total as well, although no cell was edited.
    expect(findField("活动_合计").value).toBe(1001.25);
    // a row that was emptied again has no result
    for (const cell of ["行程", "按人数", "数量", "单价"])
      findCells("差旅", 0)[cell]!.input(cell === "数量" ? null : "");
    findCells("差旅", 0).单价!.input(null);
    // Null and not 0, although `toValueAndText` counts a result without a number as 0 in lists.
    expect(findCells("差旅", 0).金额!.value).toBe(null);
  });

  it("is stored with its types and complete rows, and restored unchanged", async () => {
    const { openedForm, findField, findCells } = await openBlankForm();
    findField("活动_主题").input("春游");
    findField("活动_日期").input("2024-03-05");
    findField("活动_负责人").input(2);
    findCells("采购", 0).物品!.input("水");
    findCells("采购", 0).数量!.input(3);
    findCells("采购", 0).单价!.input(0.375);
    // This row lacks required cells. It must stay out of the stored tree, and its quantity is
    // reported as the first missing cell.
    findCells("采购", 1).物品!.input("half a line");
    const stored = openedForm.toTree();
    const written = stored.toIni().split("\r\n").filter(Boolean);
    expect(written).toEqual(
      expect.arrayContaining(["类型:STRING=团建", "日期:STRING=2024-03-05", "负责人:DWORD=2", "汇率:FLOAT=0.1375"]),
    );
    // Comparing everything from this heading to the end also proves that the incomplete row is
    // absent and that the other list stores only its type. The amount is 3 * 0.375 = 1.125,
    // rounded to 1.13.
    expect(written.slice(written.indexOf("[Fields\\采购]"))).toEqual([
      "[Fields\\采购]",
      "Type:DWORD=1",
      "[Fields\\采购\\0000]",
      "[Fields\\采购\\0000\\Vars]",
      "物品:STRING=水",
      "规格:STRING=",
      "按人数:STRING=",
      "数量:DWORD=3",
      "单价:FLOAT=0.375",
      "金额:FLOAT=1.13",
      "[Fields\\差旅]",
      "Type:DWORD=1",
    ]);
    expect(openedForm.firstMissingCells).toEqual([findCells("采购", 1).数量]);

    const reopened = await openCustomForm(stored);
    expect(reopened.openedForm.toTree().toIni()).toBe(stored.toIni());
    // Only the id 2 was stored for the person, so the name has to be looked up again.
    expect([reopened.findField("活动_日期").value, reopened.findField("活动_负责人").text]).toEqual([
      "2024-03-05",
      "陈悦",
    ]);
    // Only one row was stored, so this second one is a blank row with all six cells.
    expect(Object.keys(reopened.findCells("采购", 1)).length).toBe(6);
    // choices from formulas are there before the first change
    expect(reopened.findCells("采购", 0).规格!.choices.map(({ text }) => text)).toEqual(["瓶", "箱"]);
    // Computing choices while the form opens must not count as an edit by the user.
    expect(reopened.openedForm.isTouched).toBe(false);
  });

  it("uses the definitions of its approval step, and keeps values without a definition", async () => {
    const step = await openCustomForm(new CConfig(), { level: 2 });
    expect(step.openedForm.fieldGroups.map(({ title }) => title)).toEqual(["行政登记"]);
    expect(step.openedForm.check()).toBe(true);
    // With empty options the group has no definition, so it becomes a hidden section. Its number
    // must keep all nine decimals.
    const old = makeColumnTree({ Fields: { Gone: { Type: "dword", Vars: { Sum: ["double", 0.123456789] } } } });
    const { openedForm } = await openCustomForm(old, { options: new CConfig() });
    expect(openedForm.toTree().toIni()).toBe(old.toIni());
  });

  it("finds the definitions of approval steps that were skipped or repeated", async () => {
    const stepWith = (name: string): ColumnTree => ({ Approval: { [name]: { Value: "text" } } });
    const options = makeColumnTree({ Fields: { 1: stepWith("Amount"), 2: stepWith("Budget") } });
    // A read-only form above level 0 also considers the definitions of other steps. For level 1
    // with "Budget", step 1 matches no stored value and step 2 matches one, so step 2 is used. For
    // level 3, which has no definitions, step 1 wins in the same way.
    const labelsOf = async (level: number, name: string) => {
      const stored = makeColumnTree({ Fields: { Approval: { Type: "dword", Vars: { [name]: ["text", "5"] } } } });
      const { openedForm } = await openCustomForm(stored, { options, level, editable: false });
      return (openedForm.fieldGroups[0]!.fields as Field[]).map(({ label, text }) => label + text);
    };
    expect([await labelsOf(1, "Amount"), await labelsOf(1, "Budget"), await labelsOf(3, "Amount")]).toEqual([
      ["Amount5"],
      ["Budget5"],
      ["Amount5"],
    ]);
  });

  it("shows stored texts as they are, also in a field for a day, and the first text of a stored list", async () => {
    // The script changes only the editor to a date; the value's type remains text, so a text in
    // another date format must survive.
    const editor = { "New Editor": ["text", "({ kind: 'date' })"] } as const;
    const definitions: ColumnTree = {
      Day: { Value: "text", Processors: editor },
      City: { Value: ["texts", ["Paris", "Rome"]] },
    };
    const options = makeColumnTree({ Fields: { 0: { Trip: definitions } } });
    // The first text of the list is empty and is skipped, so the city is "Rome", and not the
    // scheme's first choice "Paris".
    const vars: ColumnTree = { Day: ["text", "27.02.2024"], City: ["texts", ["", "Rome"]] };
    const { openedForm, findField } = await openCustomForm(
      makeColumnTree({ Fields: { Trip: { Type: "dword", Vars: vars } } }),
      { options },
    );
    expect([findField("Trip_Day").text, findField("Trip_City").text]).toEqual(["27.02.2024", "Rome"]);
    // The chosen city is written as a single text, although its definition has the type of a list.
    expect(openedForm.toTree().toIni()).toContain("City:STRING=Rome\r\nDay:STRING=27.02.2024");
  });

  it("sends only the type of a group without fields", async () => {
    // In a group, a name that begins with ~ is a stored display text and not a field, so nothing
    // but the type remains.
    const hidden = { Type: ["dword", 2], "~Note": { Value: "text" } } as const;
    const { openedForm } = await openBlankForm(makeColumnTree({ Fields: { 0: { Hidden: hidden } } }));
    expect(openedForm.toTree().toIni().trim()).toBe("[Fields]\r\n\r\n[Fields\\Hidden]\r\nType:DWORD=2");
  });

  it("is sent unchanged if it wasn't edited", async () => {
    const stored = makeColumnTree({
      Fields: {
        活动: { Type: "dword", Vars: { 人均: ["double", 0.123456789], 预算: ["double", 7.125] } },
        采购: {
          Type: ["dword", 1],
          "0000": { Vars: { 物品: ["text", "水"], 数量: ["dword", 1], 单价: ["double", 0.00375] } },
        },
      },
    });
    // These numbers have more decimals than results get, so rounding or computing them again on
    // opening would show up below.
    const { openedForm, findCells } = await openCustomForm(stored);
    expect([findCells("采购", 0).单价!.text, openedForm.isTouched]).toEqual(["0.00375", false]);
    const sent = openedForm.toTree();
    expect(["人均", "预算"].map((name) => sent.ReadDouble("Fields\\活动\\Vars", name))).toEqual([0.123456789, 7.125]);
    expect(sent.ReadDouble("Fields\\采购\\0000\\Vars", "单价")).toBe(0.00375);
  });
});

it("the model returns the effective day and the precursor to third-party code", () => {
  expect([new CWftCustom().GetDay(), new CWftCustom().GetPrecursorTxt()]).toEqual(["", "〈None〉"]);
  // The day is stored in microseconds: 1709596800000000 is the start of 2024-03-05 in UTC.
  const model = new CWftCustom(
    makeColumnTree({ "Basic Info": { Day: ["qword", "1709596800000000"], Precursor: "qword" } }),
  );
  expect(model.GetDayTxt()).toBe("2024-03-05");
  // The cast allows a call without arguments, which clears both values.
  (model.ResetBasicInfo as () => void)();
  expect([model.GetDayTxt(), model.GetPrecursor()]).toEqual(["", "0"]);
  // This is the largest unsigned 64-bit number. It must stay a text throughout, because a
  // JavaScript number is exact only up to 2^53.
  model.ResetBasicInfo({ stDay: "2024-03-06", stPrecursor: "18446744073709551615" });
  const tree = new CConfig();
  model.ExportBasicInfo(tree);
  const sent = ["Day", "Precursor"].map((name) => tree.ReadQWord("Basic Info", name));
  expect(sent).toEqual(["1709683200000000", "18446744073709551615"]);
});
