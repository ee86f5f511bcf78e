import { beforeEach, describe, expect, it, vi } from "vitest";
import { CConfig } from "#records";
import shellPack from "../../../lpk/en/main/shell.json";
import workflowPack from "../../../lpk/en/main/workflow.json";
import workflowArea from "../../../server/areas/workflow-area.ts";
import { answerInProcess, type InProcess } from "../../../server/in-process.ts";
import { requestsOf } from "../../../server/requests.ts";
import { setMainPack } from "../../../src/app/lpk.ts";
import { models, setModels } from "../../../src/app/models.ts";
import { screens } from "../../../src/app/screens.ts";
import { CLangPack } from "../../../src/core/lang-pack.ts";
import { CModelMgr } from "../../../src/model/model-mgr.ts";
import { LiveForm } from "../../../src/workflow/forms/engine.ts";
import type { Setting } from "../../../src/workflow/forms/field.ts";
import { CWorkFlow } from "../../../src/workflow/model/workflow.ts";
import { withWorkflowModels } from "../../../src/workflow/model/workflow-models.ts";
import pack from "../lpk/en/requests.json";
import { CHRAMModelMgr } from "../model-mgr.ts";
import attendanceArea from "../practice.ts";
import { CWftLeave, leave } from "./leave.ts";

let server: InProcess;
let model: CWftLeave;
const boxes: string[] = [];

beforeEach(async () => {
  setMainPack(new CLangPack({ ...shellPack, ...workflowPack, ...pack }));
  server = answerInProcess([workflowArea, attendanceArea]);
  server.userId = 1;
  const root = withWorkflowModels(new CModelMgr());
  setModels(Object.assign(root, { mdlHRAMMgr: new CHRAMModelMgr() }));
  await models().GetAppMgr().GetSelfInfo();
  await models().BatchRetriveList();
  await models().mdlHRAMMgr?.BatchRetriveList();
  const scheme = requestsOf(server.company).schemes.find(({ type }) => type === leave.id)!;
  await models().GetWFSMgr().GetWfsById(scheme.id);
  model = new CWftLeave();
  boxes.length = 0;
  screens.showBox = ({ markup }) => boxes.push(markup);
});

function tree(text: string): CConfig {
  const config = new CConfig();
  config.OpenIni(text.trim().replace(/\n\s*/g, "\r\n"));
  return config;
}

const columns = `[Leave Info]
  Precursor:QWORD=0
  Employee:DWORD=0
  Vacation Type:DWORD=0
  Begin Day:QWORD=0
  Begin Offset:DWORD=0
  End Day:QWORD=0
  End Offset:DWORD=0
  Reason:STRING=`;

async function open(text: string, o: Partial<Setting> & { isBlank?: boolean } = {}) {
  const { isBlank = false, ...rest } = o;
  const setting = { isNew: isBlank, editable: true, level: 0, options: new CConfig(), request: CWorkFlow.begin(1) };
  const at = { ...setting, models: models(), trees: [tree(text)], ...rest };
  const form = new LiveForm(leave as never, model as never, at, "");
  await form.build(isBlank);
  await form.settled();
  return form;
}
const lines = (section: CConfig): string[] => section.SaveIni().trim().split("\r\n");

describe("a stored leave request", () => {
  const current = `[Leave Info]
    Precursor:QWORD=727415193600000001
    Employee:DWORD=2
    !Employee:STRING=Name then
    Vacation Type:DWORD=1
    !Vacation Type:STRING=Type then
    Begin Day:QWORD=1709251200000000
    Begin Offset:DWORD=555
    End Day:QWORD=1709251200000000
    End Offset:DWORD=0
    !Duration:STRING=480,8
    !Dpt:STRING=Department then
    Reason:STRING=travel`;
  const older = `[Leave Info]
    Precursor:QWORD=727415193600000001
    Employee:DWORD=2
    ~~Leave Info_EmployeeSaveRawValue:STRING=Name then
    Vacation Type:DWORD=1
    ~~Leave Info_Vacation TypeSaveRawValue:STRING=Type then
    Begin Day:QWORD=1709251200000000
    Begin Offset:DWORD=555
    End Day:QWORD=1709251200000000
    End Offset:DWORD=0
    ~~LeaveDurationSaveRawValue:STRING=one day, as written then
    ~~LeaveInfo_LeaveDurationSaveValue:DWORD=480
    ~~UserDptSaveRawValue:STRING=Department then
    Reason:STRING=travel`;

  it.each([
    ["current", current, "1 Days (8 hours total)"],
    ["older", older, "one day, as written then"],
  ])(
    "of %s clients opens with its texts, and comes back value by value under the current names",
    async (_, text, shown) => {
      const read = new CWftLeave(tree(text));
      expect([read.GetDuration(), read.GetDurationDayLen(), read.GetDurationTxt()]).toEqual([480, 8, shown]);
      expect([read.GetBeginDayTxt(), read.GetBeginOffsetTxt(), read.GetEndOffsetTxt()]).toEqual([
        "2024-03-01",
        "09:15",
        "24:00",
      ]);
      expect([read.GetDptTxt(), read.GetReason(), read.iLeaveInfo.stEmployeeSaveRawValue]).toEqual([
        "Department then",
        "travel",
        "Name then",
      ]);
      const written = new CConfig();
      read.ExportLeaveInfo(written);
      const now = current.replace("End Offset:DWORD=0", "End Offset:DWORD=1440");
      expect(lines(written).sort()).toEqual(lines(tree(now)).sort());
    },
  );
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
    expect(boxes.length).toBe(1);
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
    server.userId = 4;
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
    server.refused.add("POST /KVB/LCore/User/Get");
    info().Employee.input(5);
    await vi.waitFor(() => expect(boxes.length).toBe(1));
    expect([info()["!Dpt"].text, info()["Vacation Type"].choices, info()["!Duration"].value]).toEqual(["", [], null]);
  });
});

it("HR takes off an hour, and an open adjustment is no answer", async () => {
  const stored = columns.replace("Vacation Type:DWORD=0", "Vacation Type:DWORD=1\n!Duration:STRING=480,8");
  await open(stored, { editable: false });
  const step = await open("[HR Confirm]\nAdj. Mintues:DWORD=0\nRemarks:STRING=", { level: 2, isBlank: true });
  const { "Adj. Mintues": adjustment, "!AdjResult": result } = model.fields["HR Confirm"];
  expect([result.text, step.check()]).toEqual(["8 hours", false]);
  adjustment.input(-60);
  expect([adjustment.text, result.text, step.check()]).toEqual(["-1", "7 hours", true]);
  const sent = step.export().ObtainSubkey("HR Confirm");
  expect(lines(sent)).toEqual(["Adj. Mintues:DWORD=-60", "!AdjResult:STRING=420,0", "Remarks:STRING="]);
});
