import { beforeEach, describe, expect, it, vi } from "vitest";
import { values } from "../../../server/trees.ts";
import { models } from "../../../src/app/models.ts";
import { lines, type Practice, startPractice, tree, tryForms } from "../for-tests/start-practice.ts";
import { batchOvertime } from "./batch-overtime.ts";
import { CWftBatchOtInfo } from "./batch-sheet.ts";

let practice: Practice;
beforeEach(async () => {
  practice = await startPractice();
});
const submits = (form: object) => batchOvertime.events!.BeforeSubmit!(form as never, {} as never);
const rules = () => models().mdlHRAMMgr!.GetSchdRuleMgr();

async function begin(options?: object) {
  const { model, open, columns } = tryForms(practice, batchOvertime, CWftBatchOtInfo);
  const form = await open(columns(), { isBlank: true, ...(options && { options: values(options as never) }) });
  const {
    "OT Info": info,
    "OT Sheet": { Grid: sheet },
  } = model.fields;
  const line = (index: number) => sheet.rows[index]!;
  return { form, info, sheet, line };
}

describe("with times that all have in common", () => {
  it("a time reaches all lines, also those that come later, and makes no line by itself", async () => {
    const { form, info, sheet, line } = await begin();
    info.Date.input("2024-03-01");
    info.Reason.input("盘点");
    line(0).Employee.input(1);
    line(0)["Begin Offset"].input(1080);
    line(0)["End Offset"].input(1200);
    line(1).Employee.input(2);
    expect(sheet.rows.map((one) => one["Begin Offset"].value)).toEqual([1080, 1080, 1080]);
    line(2)["End Offset"].input(1260);
    await form.isReadyToSave();
    expect(sheet.rows.map(({ Duration }) => Duration.text)).toEqual(["3 hours", "3 hours", ""]);
    expect([sheet.filled.length, form.check(), form.focused]).toEqual([2, false, line(0)["OT Type"]]);
    for (const one of sheet.filled) {
      one["OT Type"].input(2);
      one["MA Type"].input(0);
      one["Present Type"].input("在公司 [P]");
    }
    expect([form.check(), submits(form), form.firstMissingCells]).toEqual([true, true, []]);
    sheet.remove(line(0));
    expect(lines(form.export().ObtainSubkey("OT Sheet\\0000"))).toEqual(
      expect.arrayContaining([
        ...["Employee:DWORD=2", "Begin Offset:DWORD=1080", "Duration:DWORD=180"],
        "Present Type:STRING=在公司 [P]",
      ]),
    );
  });

  it("all are counted one after the other from the last on, and anew when the time changes meanwhile", async () => {
    const { form, info, line } = await begin();
    const asked: { UID: number; EndOffset: number; answer: (minutes: number) => void }[] = [];
    rules().CalcOvertimeDuration = ({ UID, EndOffset }: { UID: number; EndOffset: number }) =>
      new Promise((resolve) => asked.push({ UID, EndOffset, answer: (value) => resolve({ bOk: true, value }) }));
    const waiting = (count: number) => vi.waitFor(() => expect(asked.length).toBe(count));
    for (const [index, id] of [1, 2, 3].entries()) line(index).Employee.input(id);
    info.Date.input("2024-03-01");
    line(0)["Begin Offset"].input(1080);
    line(0)["End Offset"].input(1200);
    await waiting(1);
    asked[0]!.answer(120);
    await waiting(2);
    line(1)["End Offset"].input(1260);
    asked[1]!.answer(120);
    for (const count of [3, 4, 5]) {
      await waiting(count);
      asked[count - 1]!.answer(180);
    }
    await form.isReadyToSave();
    expect(asked.map(({ UID, EndOffset }) => [UID, EndOffset])).toEqual([
      [3, 1200],
      [2, 1200],
      [3, 1260],
      [2, 1260],
      [1, 1260],
    ]);
    expect([0, 1, 2].map((index) => line(index).Duration.value?.minutes)).toEqual([180, 180, 180]);
  });
});

it("without them a line has its own times; one that the server did not count stops the submit, 0 does not", async () => {
  const { form, info, line } = await begin({ "Lock OT Time": false, "Present Type": ["在家"] });
  info.Date.input("2024-03-01");
  info.Reason.input("盘点");
  for (const [index, id] of [1, 2].entries()) {
    line(index).Employee.input(id);
    line(index)["OT Type"].input(0);
    line(index)["MA Type"].input(1);
    line(index)["Present Type"].input("在家");
  }
  const calc = vi.spyOn(rules(), "CalcOvertimeDuration");
  line(0)["Begin Offset"].input(1080);
  line(0)["End Offset"].input(1200);
  await form.isReadyToSave();
  expect([calc.mock.calls.length, line(1)["End Offset"].value]).toEqual([1, null]);
  calc.mockResolvedValue({ bOk: false, stErrId: "", stErrMsg: "" });
  line(1)["Begin Offset"].input(0);
  line(1)["End Offset"].input(60);
  await form.isReadyToSave();
  expect([form.check(), form.focused, practice.boxes.length]).toEqual([false, line(1).Duration, 1]);
  calc.mockResolvedValue({ bOk: true, value: 0 });
  line(1)["End Offset"].input(30);
  await form.isReadyToSave();
  expect([form.check(), submits(form)]).toEqual([true, true]);
  // only a remark: nobody's line
  line(2).Remarks.input("x");
  expect([form.check(), form.firstMissingCells]).toEqual([true, []]);
  line(0).Employee.input(null);
  expect([form.firstMissingCells, submits(form), practice.boxes.length]).toEqual([[line(0).Employee], false, 2]);
});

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

it("a stored request shows the columns that any line has, and times as they were", async () => {
  const { model, open } = tryForms(practice, batchOvertime, CWftBatchOtInfo);
  await open(stored, { editable: false });
  const rows = model.fields["OT Sheet"].Grid.rows.map((line) => Object.values(line).map(({ text }) => text));
  expect(rows).toEqual([
    [expect.any(String), "00:00", "00:00", "1.5Hours", "Paid", "在公司"],
    [expect.any(String), "18:05", "24:00", "5.5Hours", "Irregular", ""],
  ]);
});

it("somebody who has been removed is called by their line's question when nobody knows the name", async () => {
  const { open } = tryForms(practice, batchOvertime, CWftBatchOtInfo);
  const form = await open(stored.replace("Employee:DWORD=2", "Employee:DWORD=987654").replace("=90", "=0"));
  await form.isReadyToSave();
  expect([form.check(), form.focused?.text, form.focused?.error]).toEqual([
    false,
    "〈Invalid〉",
    "Employee has been removed",
  ]);
});

it("a draft whose last line was removed still knows its columns", async () => {
  const { model, open } = tryForms(practice, batchOvertime, CWftBatchOtInfo);
  const sheet = () => model.fields["OT Sheet"].Grid;
  let form = await open(stored);
  const columns = Object.keys(sheet().rows[0]!);
  while (sheet().filled.length > 0) sheet().remove(sheet().filled[0]!);
  form = await open(form.export().SaveIni());
  expect([sheet().filled.length, Object.keys(sheet().rows[0]!)]).toEqual([0, columns]);
  expect(model.IsOTSheetUsePresentType()).toBe(true);
});

it("other code reads the lines and fills them by their names", () => {
  const [read, written, form] = [new CWftBatchOtInfo(tree(stored)), new CWftBatchOtInfo(), tree("")];
  const { giData } = read.iOTSheet as { giData: { Employee: number }[] };
  expect(giData[1]).toMatchObject({ ID: "0001", Employee: 3, BeginOffset: "18:05", Duration: 330 });
  expect([read.IsOTSheetUseMAType(), read.IsOTSheetUsePresentType(), read.GetDate()]).toEqual([
    false,
    true,
    "1709251200000000",
  ]);
  written.ResetOTSheet({ giData });
  written.ExportOTSheet(form);
  // a line with gaps, too: its type and its present type are open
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
  read.ResetOTSheet({ giData: [{ ...giData[1], PresentType: "" }] });
  read.ExportOTSheet(form);
  expect(lines(form.ObtainSubkey("OT Sheet\\0000"))).toContain("Present Type:STRING=");
});
