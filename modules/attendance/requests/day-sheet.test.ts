/*
 * Checks how day sheets compute, check, save and show their rows, and how third-party code reads
 * and sets them. Most cases open a blank floating attendance form through `begin`, which can
 * replace the scheme's columns. They then type into cells and compare the shown texts, the missing
 * cells and the saved tree. Formulas run in the real interpreter, and only the timeout cases make
 * its evaluation fail for one or two calls. The last case works on a model made directly from a
 * tree, without opening a form.
 */
import { beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { CConfig } from "#records";
import { type ColumnTree, makeColumnTree } from "../../../server/trees.ts";
import type { Field, Rows } from "../../../src/workflow/forms/field.ts";
import { asFormField } from "../../../src/workflow/forms/form-field.ts";
import { loadScriptRunner, ScriptTimeout } from "../../../src/workflow/scripts/scripts.ts";
import { lines, type Practice, startPractice, tree, tryForms } from "../for-tests/start-practice.ts";
import { CWftFloatCheckAttend, floatingAttendanceRequestType } from "./floating-attendance.ts";
import { CWftFreeCheckAttend, customStatisticsRequestType } from "./free-statistics.ts";

// load the interpreter for formulas before the first test, because this takes some seconds on a busy machine
beforeAll(async () => void (await loadScriptRunner()));

let practice: Practice;
beforeEach(async () => {
  practice = await startPractice();
});

/**
 * Opens a new request with the practice scheme's own columns, or with those in `vars` instead.
 * `cell` looks up the row on each call, so it also finds rows that were added later. The key of a
 * scheme column is its name after "Vars\\".
 */
async function begin(vars?: ColumnTree) {
  const { model, open, exportColumns: asked } = tryForms(practice, floatingAttendanceRequestType, CWftFloatCheckAttend);
  const form = await open(asked(), { isBlank: true, ...(vars && { options: makeColumnTree({ Vars: vars }) }) });
  const sheet = model.fields["Attend Sheet"]!.Grid as unknown as Rows;
  const cell = (row: number, name: string) => (sheet.rows[row] as Record<string, Field>)[name]!;
  return { form, model, sheet, cell, info: model.fields["Attend Info"] as Record<string, Field> };
}

it("each row computes its own results, and must be complete if it has any value", async () => {
  const { form, cell, sheet, info } = await begin();
  // Nobody has typed these two: the rule for the info section fills them from the applicant's
  // record.
  expect([info["!Dpt"]!.text, info["!Site"]!.text]).toEqual(["恒远精密\\销售部", "苏州"]);
  expect([cell(0, "Vars\\工时").label, cell(0, "Vars\\工时").value, cell(0, "Vars\\加班").value]).toEqual([
    "工时",
    8,
    null,
  ]);
  // Together with the default of 8 this gives 合计 = 8 + 2.5 = 10.5 in the saved row below.
  cell(0, "Vars\\加班").input(2.5);
  cell(0, "Employee").input(2);
  // An employee in the last row adds a blank row. That row isn't reported as incomplete while
  // nothing has been entered in it.
  expect(sheet.rows.length).toBe(2);
  expect([form.check(), form.focused?.name]).toEqual([false, "Attend Info_Day"]);
  info.Day!.input("2024-03-01");
  expect([form.check(), form.focused]).toEqual([false, cell(0, "Vars\\班组")]);
  cell(0, "Vars\\班组").input("夜班");
  expect([form.check(), form.firstMissingCells]).toEqual([true, []]);
  // Both sides are sorted, so the order in which values are saved doesn't matter here.
  expect(lines(form.toTree().ObtainSubkey("Attend Sheet\\0000")).sort()).toEqual(
    lines(
      tree(`Employee:DWORD=2
        Remarks:STRING=
        [Vars]
        加班:FLOAT=2.5
        工时:FLOAT=8
        班组:STRING=夜班
        合计:FLOAT=10.5
        工资:FLOAT=315
        评语:STRING=注意休息`),
    ).sort(),
  );
  // a row with a remark needs an employee; a row whose values are cleared counts as empty again
  cell(1, "Remarks").input("x");
  expect(form.firstMissingCells).toEqual([cell(1, "Employee")]);
  cell(1, "Remarks").input("");
  // A number that is typed and then removed must not make the blank row demand an employee.
  cell(1, "Vars\\加班").input(1);
  cell(1, "Vars\\加班").input(null);
  expect(form.firstMissingCells).toEqual([]);
});

describe("the columns of a scheme", () => {
  it("have default values, and are saved with their types", async () => {
    const { form, cell } = await begin({
      Zero: ["double", 0],
      Count: ["dword", 0],
      Big: ["qword", "727415193600000001"],
      Flag: ["bool", true],
      "Early\\Late": ["text", "usual"],
    });
    // A decimal default of 0 leaves the cell empty, while a whole number shows "0". The QWORD is
    // above 2⁵³, so a JavaScript number could not keep its last digit.
    expect(["Zero", "Count", "Big", "Flag", "Early\\Late"].map((name) => cell(0, `Vars\\${name}`).text)).toEqual([
      "",
      "0",
      "727415193600000001",
      "Yes",
      "usual",
    ]);
    cell(0, "Employee").input(2);
    // A typed 0 is a value, unlike the default 0 that shows as empty, and it is saved as such.
    cell(0, "Vars\\Zero").input(0);
    expect(lines(form.toTree().ObtainSubkey("Attend Sheet\\0000\\Vars")).sort()).toEqual(
      [
        "Big:QWORD=727415193600000001",
        "Count:DWORD=0",
        "Early\\Late:STRING=usual",
        "Flag:BOOL=yes",
        "Zero:FLOAT=0",
      ].sort(),
    );
  });

  // Without the "//datatype_string" line a result is saved as a number: 1.234 is rounded to 1.23,
  // "3 h" is shown whole but saved as 3, and a text without a number becomes 0. With that line the
  // text itself is saved. `undefined` marks formulas without a result: 0 / 0 is NaN, "row.A +"
  // doesn't parse, and the last one is empty.
  it.each<[formula: string, text: string, saved: string | undefined]>([
    ["1.234", "1.23", "FLOAT=1.23"],
    ["row.A + ' h'", "3 h", "FLOAT=3"],
    ["'none'", "none", "FLOAT=0"],
    ["row.A > 8 ? 'overtime' : ''", "", "FLOAT=0"],
    ["//datatype_string\nuid + '/' + row.Remarks", "2/late", "STRING=2/late"],
    ["//datatype_string\nrow.A > 8 ? 'overtime' : ''", "", "STRING="],
    // the row is incomplete
    ["(row.A * 0) / 0", "", undefined],
    ["row.A +", "", undefined],
    ["", "", undefined],
  ])("a formula %j shows %j", async (formula, text, saved) => {
    // "Later" stands before the column that it reads, so results must not depend on the order of
    // the columns. It receives the shown text, such as "3 h", and not the saved 3.
    const { form, cell } = await begin({
      A: ["double", 3],
      Later: ["formula", "row.Result || '-'"],
      Result: ["formula", formula],
    });
    cell(0, "Employee").input(2);
    cell(0, "Remarks").input("late");
    expect([cell(0, "Vars\\Result").text, cell(0, "Vars\\Later").text]).toEqual([text, text || "-"]);
    expect(form.firstMissingCells).toEqual(saved === undefined ? [cell(0, "Vars\\Result")] : []);
    const result = lines(form.toTree().getSubkeyOrEmpty("Attend Sheet\\0000\\Vars")).find((one) =>
      one.startsWith("Result:"),
    );
    // For a formula without a result both sides are undefined, which proves that no line was saved
    // for it.
    expect(result).toBe(saved && `Result:${saved}`);
  });

  it("give formulas numbers from decimal and computed columns, and texts from all others", async () => {
    const { form, cell } = await begin({
      "!Real": "double",
      Whole: "dword",
      YesNo: "bool",
      Sum: ["formula", "row['!Real'] + 1"],
      Seen: [
        "formula",
        "//datatype_string\nJSON.stringify([row['!Real'], row.Whole, row.YesNo, row.Sum, row.Employee])",
      ],
    });
    const seen = () => JSON.parse(cell(0, "Vars\\Seen").text);
    cell(0, "Employee").input(2);
    // The empty decimal arrives as the number 0, so the sum is 0 + 1. The whole number and the
    // yes/no value arrive as texts.
    expect(seen()).toEqual([0, "0", "false", 1, 2]);
    cell(0, "Vars\\!Real").input(2.5);
    cell(0, "Vars\\Whole").input(null);
    // An emptied whole number arrives as "" and not as "0"; the sum follows the decimal: 2.5 + 1.
    expect(seen()).toEqual([2.5, "", "false", 3.5, 2]);
    expect(form.firstMissingCells).toEqual([cell(0, "Vars\\Whole")]);
  });

  it("have no result if the formula fails after it has returned an empty text", async () => {
    const { form, cell } = await begin({ A: ["double", 0], Fee: ["formula", "row.A > 8 ? fees[row.A] : ''"] });
    cell(0, "Employee").input(2);
    cell(0, "Vars\\A").input(8);
    expect(form.firstMissingCells).toEqual([]);
    // With 8 the condition is false and the empty text is a valid result. With 9 the formula
    // reaches the undefined name `fees` and throws, and the earlier success must not hide this.
    cell(0, "Vars\\A").input(9);
    expect(form.firstMissingCells).toEqual([cell(0, "Vars\\Fee")]);
  });

  it("without a result say from which columns it follows", async () => {
    // The employee's id is 2, so the lookup gives undefined and the product is NaN. The formula
    // reads `uid`, which is why the error names Employee beside Hours.
    const { cell } = await begin({ Hours: ["double", 3], Pay: ["formula", "row.Hours * ({ 1: 20 })[uid]"] });
    cell(0, "Employee").input(2);
    expect(cell(0, "Vars\\Pay").error).toBe("This is still missing. It follows from: Employee, Hours");
  });
});

it.each([
  ["once is computed again before the form is sent", 1, "2000"],
  ["twice has no result until a field loses the focus", 2, ""],
])("a formula that has timed out %s", async (_, times, sent) => {
  const { form, cell } = await begin({ A: ["double", 0], Twice: ["formula", "row.A * 2"] });
  cell(0, "Employee").input(2);
  cell(0, "Vars\\A").input(10);
  // The spy comes after the first computation, so the failures are used up by the change to 1000.
  // Once they are spent, it calls the real `evaluate` again.
  const evaluate = vi.spyOn(await loadScriptRunner(), "evaluate");
  for (let count = 0; count < times; count += 1) {
    evaluate.mockImplementationOnce(() => {
      throw new ScriptTimeout();
    });
  }
  cell(0, "Vars\\A").input(1000);
  await form.isReadyToSave();
  expect(cell(0, "Vars\\Twice").text).toBe(sent);
  // Leaving the field allows another attempt even after two timeouts. In the first case the result
  // is already there and must stay.
  asFormField(cell(0, "Vars\\A")).emit("blur");
  await form.isReadyToSave();
  expect(cell(0, "Vars\\Twice").text).toBe("2000");
});

it("a formula may return choices; a read-only form computes all results again", async () => {
  const { model, open, exportColumns: asked } = tryForms(practice, customStatisticsRequestType, CWftFreeCheckAttend);
  const form = await open(asked(), { isBlank: true });
  const row = () => (model.fields["Statistics Sheet"]!.Grid as unknown as Rows).rows[0] as Record<string, Field>;
  const offered = () => row()["Vars\\等级"]!.choices.map(({ value }) => value);
  row().Employee!.input(3);
  row()["Vars\\工序"]!.input("组装");
  row()["Vars\\等级"]!.input("C");
  expect([offered(), form.firstMissingCells]).toEqual([["A", "B", "C"], []]);
  // The new value withdraws "C", so the cell that held it is emptied and counts as missing.
  row()["Vars\\工序"]!.input("包装");
  expect([offered(), row()["Vars\\等级"]!.value, form.firstMissingCells]).toEqual([
    ["A", "B"],
    "",
    [row()["Vars\\等级"]],
  ]);

  const other = tryForms(practice, floatingAttendanceRequestType, CWftFloatCheckAttend);
  await other.open(
    "[Attend Info]\nDay:QWORD=1709251200000000\n[Attend Sheet\\0000]\nEmployee:DWORD=2\n[Attend Sheet\\0000\\Vars]\n工时:FLOAT=4\n合计:FLOAT=99\n[Attend Sheet\\0001]\nEmployee:DWORD=3",
    { editable: false },
  );
  // The saved 合计 of 99 gives way to the computed 4. The second row has no saved values, so its sum
  // is 0.
  const shown = (other.model.fields["Attend Sheet"]!.Grid as unknown as Rows).rows as unknown as Record<
    string,
    Field
  >[];
  expect(shown.map((cells) => ["工时", "合计", "评语"].map((name) => cells[`Vars\\${name}`]!.text))).toEqual([
    ["4", "4", "正常"],
    // the column's default isn't shown, because it wasn't saved
    ["", "0", "正常"],
  ]);
});

it("third-party code can read and set the rows", () => {
  const form = tree(`[Attend Info]
    Day:QWORD=1709251200000000
    ~~UserSiteSaveRawValue:STRING=Site then
    [Attend Sheet\\0000]
    Employee:DWORD=2
    Remarks:STRING=x
    [Attend Sheet\\0000\\Vars]
    Hours:FLOAT=4`);
  const model = new CWftFloatCheckAttend(form);
  const [row] = model.readRows() as { nEmployee: number; cfgVars: CConfig; stRemarks: string }[];
  expect([row!.nEmployee, row!.cfgVars.ReadDouble("", "Hours"), row!.stRemarks]).toEqual([2, 4, "x"]);
  // The last name is the misspelled one, and it must lead to the same site as the getter.
  expect([model.GetDay(), model.GetSiteTxt(), model._ReadProperty("iAttendInfo", "stSiteaveRawValue")]).toEqual([
    "1709251200000000",
    "Site then",
    "Site then",
  ]);
  const [written, sheet] = [new CConfig(), form.ObtainSubkey("Attend Sheet")];
  // The constructor adds these methods under names built from the section's name, so the type
  // doesn't know them.
  const named = model as unknown as Record<string, (given: object) => void>;
  // Nothing has been set yet, so the export must not write the section, although the model was
  // made from a tree with rows.
  named.ExportAttendSheet!(written);
  expect(written.IsSubkeyExist("Attend Sheet")).toBe(false);
  named.ResetAttendSheet!({ cfgAttendSheet: sheet });
  named.ExportAttendSheet!(written);
  expect(lines(written.ObtainSubkey("Attend Sheet"))).toEqual(lines(sheet));
});
