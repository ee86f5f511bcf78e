/*
 * Drives the batch overtime request through a practice environment: rows are typed in, saved,
 * reopened and submitted, and the results are read from fields, trees and message boxes. Two
 * groups of tests depend on the "Lock OT Time" option, which decides whether a time typed in one
 * row goes to the others. Some tests replace the server's `CalcOvertimeDuration` to control when
 * and what it answers, so they wait for `isReadyToSave` before they look at durations. The later
 * tests start from one stored request and cover display, drafts and the interface for third-party
 * code.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { makeTree } from "../../../server/trees.ts";
import { models } from "../../../src/app/models.ts";
import { lines, type Practice, startPractice, tree, tryForms } from "../for-tests/start-practice.ts";
import { batchOvertimeRequestType } from "./batch-overtime.ts";
import { CWftBatchOtInfo } from "./batch-sheet.ts";

/**
 * Replaced before each test, so a test can count `boxTexts` from zero.
 */
let practice: Practice;
beforeEach(async () => {
  practice = await startPractice();
});
/**
 * Calls the handler directly, without `form.check()`, so that a test can tell a refusal by the
 * field checks from one by `BeforeSubmit`.
 */
const submits = (form: object) => batchOvertimeRequestType.events!.BeforeSubmit!(form as never, {} as never);
const rules = () => models().mdlHRAMMgr!.getScheduleRuleMgr();

/**
 * Opens a new request. `isBlank` matters: in a form that isn't blank, missing times would become
 * 00:00. Without `options`, the form keeps the defaults of the practice environment, under which
 * the rows share their times.
 */
async function begin(options?: object) {
  const { model, open, exportColumns } = tryForms(practice, batchOvertimeRequestType, CWftBatchOtInfo);
  const form = await open(exportColumns(), { isBlank: true, ...(options && { options: makeTree(options as never) }) });
  const {
    "OT Info": info,
    "OT Sheet": { Grid: sheet },
  } = model.fields;
  // Looks the row up at each call, because the list grows when an employee is entered and moves up
  // when a row is removed.
  const row = (index: number) => sheet.rows[index]!;
  return { form, info, sheet, row };
}

describe("with common times", () => {
  it("a time is copied to all rows, even to rows that are added later; a row that has only times counts as empty", async () => {
    const { form, info, sheet, row } = await begin();
    info.Date.input("2024-03-01");
    info.Reason.input("盘点");
    row(0).Employee.input(1);
    row(0)["Begin Offset"].input(1080);
    row(0)["End Offset"].input(1200);
    row(1).Employee.input(2);
    // The third row was added when the second got its employee, after 1080 had been typed. It took
    // the time from the first row.
    expect(sheet.rows.map((one) => one["Begin Offset"].value)).toEqual([1080, 1080, 1080]);
    // Typing in the empty last row changes the other rows too: 1260 - 1080 = 180 minutes, or 3
    // hours. The last row has no employee, so its duration stays empty.
    row(2)["End Offset"].input(1260);
    await form.isReadyToSave();
    expect(sheet.rows.map(({ Duration }) => Duration.text)).toEqual(["3 hours", "3 hours", ""]);
    // Two rows count as filled although three have times. The check stops at the first required
    // cell that is still empty.
    expect([sheet.filled.length, form.check(), form.focused]).toEqual([2, false, row(0)["OT Type"]]);
    for (const one of sheet.filled) {
      one["OT Type"].input(2);
      one["MA Type"].input(0);
      one["Present Type"].input("在公司 [P]");
    }
    expect([form.check(), submits(form), form.firstMissingCells]).toEqual([true, true, []]);
    sheet.remove(row(0));
    // Row names are given anew on saving: after the first row is removed, employee 2 is saved as
    // 0000.
    expect(lines(form.toTree().ObtainSubkey("OT Sheet\\0000"))).toEqual(
      expect.arrayContaining([
        ...["Employee:DWORD=2", "Begin Offset:DWORD=1080", "Duration:DWORD=180"],
        "Present Type:STRING=在公司 [P]",
      ]),
    );
  });

  it("the rows are computed one after the other from the last to the first, and again if the time changes", async () => {
    const { form, info, row } = await begin();
    const requested: { UID: number; EndOffset: number; answer: (minutes: number) => void }[] = [];
    // Each answer stays pending until the test gives it, which makes the order of the requests
    // visible.
    rules().CalcOvertimeDuration = ({ UID, EndOffset }: { UID: number; EndOffset: number }) =>
      new Promise((resolve) => requested.push({ UID, EndOffset, answer: (value) => resolve({ bOk: true, value }) }));
    const waitForRequests = (count: number) => vi.waitFor(() => expect(requested.length).toBe(count));
    for (const [index, id] of [1, 2, 3].entries()) row(index).Employee.input(id);
    info.Date.input("2024-03-01");
    row(0)["Begin Offset"].input(1080);
    row(0)["End Offset"].input(1200);
    // One request, not three: each row waits for the row below it, so employee 3 is asked about
    // first.
    await waitForRequests(1);
    requested[0]!.answer(120);
    await waitForRequests(2);
    // The time changes while the request for employee 2 is pending. Its late answer of 120 must
    // not remain, and the computation starts again with the last row.
    row(1)["End Offset"].input(1260);
    requested[1]!.answer(120);
    for (const count of [3, 4, 5]) {
      await waitForRequests(count);
      requested[count - 1]!.answer(180);
    }
    await form.isReadyToSave();
    // Employee 1 is never asked about with 1200, because the new time came before that row's turn.
    expect(requested.map(({ UID, EndOffset }) => [UID, EndOffset])).toEqual([
      [3, 1200],
      [2, 1200],
      [3, 1260],
      [2, 1260],
      [1, 1260],
    ]);
    expect([0, 1, 2].map((index) => row(index).Duration.value?.minutes)).toEqual([180, 180, 180]);
  });
});

it("without common times each row has its own times; a missing or negative duration prevents submitting, 0 doesn't", async () => {
  const { form, info, row } = await begin({ "Lock OT Time": false, "Present Type": ["在家"] });
  info.Date.input("2024-03-01");
  info.Reason.input("盘点");
  for (const [index, id] of [1, 2].entries()) {
    row(index).Employee.input(id);
    row(index)["OT Type"].input(0);
    row(index)["MA Type"].input(1);
    row(index)["Present Type"].input("在家");
  }
  const calc = vi.spyOn(rules(), "CalcOvertimeDuration");
  row(0)["Begin Offset"].input(1080);
  row(0)["End Offset"].input(1200);
  await form.isReadyToSave();
  // A begin time alone sends no request, and without common times the second row's end stays
  // empty.
  expect([calc.mock.calls.length, row(1)["End Offset"].value]).toEqual([1, null]);
  // A failed answer leaves the duration missing, so the field check itself fails, and one message
  // box is shown.
  calc.mockResolvedValue({ bOk: false, stErrId: "", stErrMsg: "" });
  row(1)["Begin Offset"].input(0);
  row(1)["End Offset"].input(60);
  await form.isReadyToSave();
  expect([form.check(), form.focused, practice.boxTexts.length]).toEqual([false, row(1).Duration, 1]);
  // A duration of 0 is accepted here because the first row still has one that isn't 0.
  calc.mockResolvedValue({ bOk: true, value: 0 });
  row(1)["End Offset"].input(30);
  await form.isReadyToSave();
  expect([form.check(), submits(form)]).toEqual([true, true]);
  // The field check accepts -30; it is `BeforeSubmit` that refuses it, shows the second box and
  // marks the field.
  calc.mockResolvedValue({ bOk: true, value: -30 });
  row(1)["End Offset"].input(60);
  await form.isReadyToSave();
  expect([form.check(), submits(form), form.focused]).toEqual([true, false, row(1).Duration]);
  // a row that has only a remark counts as empty
  row(2).Remarks.input("x");
  expect([form.check(), form.firstMissingCells]).toEqual([true, []]);
  // The first row still counts as filled through its other cells, so its employee is reported
  // missing. Submitting fails again because of the other row's -30, and `submits` runs before the
  // boxes are counted, which makes three.
  row(0).Employee.input(null);
  expect([form.firstMissingCells, submits(form), practice.boxTexts.length]).toEqual([[row(0).Employee], false, 3]);
});

/**
 * The durations deliberately differ from the times: 90 minutes for 00:00 to 00:00, and 330 for
 * 18:05 to 24:00, which are 355 minutes apart. A test can thus tell a saved duration from a
 * computed one. Only the first row has a presence type.
 */
const stored = `[OT Info]
  Date:QWORD=1709251200000000
  [OT Sheet\\0000]
  Employee:DWORD=2
  Begin Offset:DWORD=0
  End Offset:DWORD=0
  OT Type:DWORD=2
  Present Type:STRING=在公司 [P]
  Duration:DWORD=90
  [OT Sheet\\0001]
  Employee:DWORD=3
  Begin Offset:DWORD=1085
  End Offset:DWORD=1440
  OT Type:DWORD=0
  Duration:DWORD=330`;

it("a saved request shows all columns that at least one row has, and its saved times", async () => {
  const { model, open } = tryForms(practice, batchOvertimeRequestType, CWftBatchOtInfo);
  await open(stored, { editable: false });
  const rows = model.fields["OT Sheet"].Grid.rows.map((row) => Object.values(row).map(({ text }) => text));
  // The second row shows an empty presence type because the first row's value brings in the column
  // for both. 90 / 60 gives 1.5 and 330 / 60 gives 5.5.
  expect(rows).toEqual([
    [expect.any(String), "00:00", "00:00", "1.5Hours", "Paid", "在公司"],
    [expect.any(String), "18:05", "24:00", "5.5Hours", "Irregular", ""],
  ]);
});

it("the error about a deleted employee has the field's label if the name is unknown", async () => {
  const { open } = tryForms(practice, batchOvertimeRequestType, CWftBatchOtInfo);
  // `replace` with a string changes the first match only, so the second row keeps its employee and
  // duration.
  const form = await open(stored.replace("Employee:DWORD=2", "Employee:DWORD=987654").replace("=90", "=0"));
  await form.isReadyToSave();
  expect([form.check(), form.focused?.text, form.focused?.error]).toEqual([
    false,
    "〈Invalid〉",
    "Employee has been removed",
  ]);
});

it("a draft without rows keeps its columns", async () => {
  const { model, open } = tryForms(practice, batchOvertimeRequestType, CWftBatchOtInfo);
  // A function, because the draft is opened a second time below and the sheet must be read anew.
  const sheet = () => model.fields["OT Sheet"].Grid;
  let form = await open(stored);
  const columns = Object.keys(sheet().rows[0]!);
  // Takes the first filled row anew each time, since every removal changes the list.
  while (sheet().filled.length > 0) sheet().remove(sheet().filled[0]!);
  form = await open(form.toTree().toIni());
  expect([sheet().filled.length, Object.keys(sheet().rows[0]!)]).toEqual([0, columns]);
  expect(model.IsOTSheetUsePresentType()).toBe(true);
});

it("third-party code can read and set the rows", () => {
  // `read` has the stored columns, `written` starts without a tree, and `form` receives what both
  // export.
  const [read, written, form] = [new CWftBatchOtInfo(tree(stored)), new CWftBatchOtInfo(), tree("")];
  const { giData } = read.iOTSheet as { giData: { Employee: number }[] };
  expect(giData[1]).toMatchObject({ ID: "0001", Employee: 3, BeginOffset: "18:05", Duration: 330 });
  expect([read.IsOTSheetUseMAType(), read.IsOTSheetUsePresentType(), read.GetDate()]).toEqual([
    false,
    true,
    "1709251200000000",
  ]);
  // `written` has no optional columns, so the presence type in `giData` is dropped.
  written.ResetOTSheet({ giData });
  written.ExportOTSheet(form);
  // incomplete rows are also saved
  expect(lines(form.ObtainSubkey("OT Sheet")).sort()).toEqual(
    lines(
      tree(`[0000]
        Employee:DWORD=2
        Begin Offset:DWORD=0
        End Offset:DWORD=0
        OT Type:DWORD=2
        Duration:DWORD=90
        [0001]
        Employee:DWORD=3
        Begin Offset:DWORD=1085
        End Offset:DWORD=1440
        OT Type:DWORD=0
        Duration:DWORD=330`),
    ).sort(),
  );
  // The single row is saved as 0000 although its ID says 0001, since names come from the position.
  // Its empty presence type is written because `read` has that column.
  read.ResetOTSheet({ giData: [{ ...giData[1], PresentType: "" }] });
  read.ExportOTSheet(form);
  expect(lines(form.ObtainSubkey("OT Sheet\\0000"))).toContain("Present Type:STRING=");
});
