import { beforeEach, describe, expect, it, vi } from "vitest";
import { models } from "../../../src/app/models.ts";
import { CWftLeave, leave } from "./leave.ts";
import { lines, type Practice, startPractice, tryForms } from "./try-form.ts";

let practice: Practice;
let model: CWftLeave;
let open: ReturnType<typeof tryForms<CWftLeave>>["open"];
let columns: string;

beforeEach(async () => {
  practice = await startPractice();
  const forms = tryForms(practice, leave, CWftLeave);
  ({ model, open } = forms);
  columns = forms.columns();
});

const info = () => model.fields["Leave Info"];
const settle = () => new Promise((resolve) => setTimeout(resolve, 5));

describe("somebody who asks for leave", () => {
  it("is offered what they have left, and sees the length that the server computes", async () => {
    const form = await open(columns, { isBlank: true });
    const { Employee, "Vacation Type": type, "Begin Day": begin, "End Day": end, "!Duration": length } = info();
    expect([Employee.text, info()["!Dpt"].text]).toEqual(["林悦", "恒远精密\\销售部"]);
    expect(type.choices.map(({ text }) => text)).toEqual(["年假", "婚假", "-".repeat(24), "事假"]);
    type.input(1);
    begin.input("2024-03-01");
    end.input("2024-03-04");
    await form.settled();
    expect(length.text).toBe("2 Days (16 hours total)");
    expect(form.check()).toBe(true);
    const sent = form.export().ObtainSubkey("Leave Info");
    expect(["!Duration", "!Vacation Type", "!Employee"].map((name) => sent.ReadString("", name))).toEqual([
      "960,8",
      "年假",
      "林悦",
    ]);
    // whole days have no times of their own
    type.input(2);
    await form.settled();
    expect([length.text, info()["Begin Offset"].readOnly]).toEqual(["4 Days (96 hours total)", true]);
    type.input(-1);
    expect([type.value, info()["Begin Offset"].readOnly]).toEqual([null, false]);
  });

  it.each([
    ["", "2024-03-04", null],
    ["2024-03-05", "2024-03-01", -4320],
    ["2024-03-02", "2024-03-02", 0],
  ])("cannot submit from %j to %j", async (begin, end, minutes) => {
    const form = await open(columns, { isBlank: true });
    info()["Vacation Type"].input(minutes === -4320 ? 2 : 1);
    info()["Begin Day"].input(begin);
    info()["End Day"].input(end);
    await form.settled();
    expect(info()["!Duration"].value?.minutes ?? null).toBe(minutes);
    expect(await leave.events!.BeforeSubmit!(form as never, {} as never)).toBe(false);
    expect(practice.boxes.length).toBe(1);
  });

  it("gets an end that lies before the begin of the same day emptied, and no length with it", async () => {
    const form = await open(columns, { isBlank: true });
    const { "Begin Offset": begin, "End Offset": end } = info();
    end.input(540);
    begin.input(840);
    expect(end.value).toBe(540);
    info()["Vacation Type"].input(1);
    for (const day of [info()["Begin Day"], info()["End Day"]]) day.input("2024-03-01");
    begin.input(870);
    await form.settled();
    expect([end.value, info()["!Duration"].value]).toEqual([null, null]);
  });

  it("gets no length of an earlier choice, and none while the server fails", async () => {
    const form = await open(columns, { isBlank: true });
    const answers: ((minutes: number) => void)[] = [];
    const rules = models().mdlHRAMMgr!.GetSchdRuleMgr();
    rules.CalcWorkingDuration = () => new Promise((resolve) => answers.push((value) => resolve({ bOk: true, value })));
    info()["Vacation Type"].input(1);
    info()["Begin Day"].input("2024-03-01");
    info()["End Day"].input("2024-03-01");
    await vi.waitFor(() => expect(answers.length).toBe(1));
    info()["End Day"].input("2024-03-04");
    await vi.waitFor(() => expect(answers.length).toBe(2));
    answers[1]!(960);
    answers[0]!(480);
    await form.settled();
    expect(info()["!Duration"].value?.minutes).toBe(960);
    rules.CalcWorkingDuration = async () => ({ bOk: false, stErrId: "err.network", stErrMsg: "" });
    info()["End Day"].input("2024-03-05");
    await settle();
    expect(form.export().ReadString("Leave Info", "!Duration")).toBe("0,0");
  });

  it("takes nothing along from one employee to the next", async () => {
    // who may see what others have left
    practice.server.userId = 4;
    const form = await open(columns, { isBlank: true });
    info()["Vacation Type"].input(1);
    info()["Begin Day"].input("2024-03-01");
    info()["End Day"].input("2024-03-01");
    info().Precursor.preset("727415193600000001");
    info().Employee.input(12);
    expect([info()["!Dpt"].text, info()["Vacation Type"].value, info()["!Duration"].value]).toEqual(["", null, null]);
    expect([info().Precursor.text, info().Precursor.readOnly, info().Precursor.query.nTarget]).toEqual([
      "〈None〉",
      false,
      12,
    ]);
    await form.settled();
    await vi.waitFor(() => expect(info()["!Duration"].text).toBe("1 Days (8 hours total)"));
    expect([info()["!Dpt"].text, info()["Vacation Type"].text]).toEqual(["恒远精密\\研发部", "年假"]);
    practice.server.refused.add("POST /KVB/LCore/User/Get");
    info().Employee.input(5);
    await vi.waitFor(() => expect(practice.boxes.length).toBe(1));
    expect([info()["!Dpt"].text, info()["Vacation Type"].choices, info()["!Duration"].value]).toEqual(["", [], null]);
  });
});

it("HR takes off an hour, and an open adjustment is no answer", async () => {
  const stored = columns.replace("Vacation Type:DWORD=0", "Vacation Type:DWORD=1\r\n!Duration:STRING=480,8");
  await open(stored, { editable: false });
  const step = await open("[HR Confirm]\nAdj. Mintues:DWORD=0\nRemarks:STRING=", { level: 2, isBlank: true });
  const { "Adj. Mintues": adjustment, "!AdjResult": result } = model.fields["HR Confirm"];
  expect([result.text, step.check()]).toEqual(["8 hours", false]);
  adjustment.input(-60);
  expect([adjustment.text, result.text, step.check()]).toEqual(["-1", "7 hours", true]);
  const sent = step.export().ObtainSubkey("HR Confirm");
  expect(lines(sent)).toEqual(["Adj. Mintues:DWORD=-60", "!AdjResult:STRING=420,0", "Remarks:STRING="]);
});
