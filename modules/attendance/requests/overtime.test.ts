/** Overtime and special attendance, which share the steps in which the manager and HR confirm the hours. */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { makeTree } from "../../../server/trees.ts";
import { models } from "../../../src/app/models.ts";
import type { LiveForm } from "../../../src/workflow/forms/live-form.ts";
import { lines, type Practice, startPractice, tryForms } from "../for-tests/start-practice.ts";
import { CWftOT, overtimeRequestType } from "./overtime.ts";
import { CWftSpecialCheckAttend, specialAttendanceRequestType } from "./special-attendance.ts";

/**
 * Replaced before each test, so the helpers below read it when they are called and not when the
 * module loads. The tests count the entries of `boxTexts` from zero, which needs a new practice
 * each time.
 */
let practice: Practice;
beforeEach(async () => {
  practice = await startPractice();
});

const tryOvertime = () => tryForms(practice, overtimeRequestType, CWftOT);
const tryAttendance = () => tryForms(practice, specialAttendanceRequestType, CWftSpecialCheckAttend);
/**
 * Calls the request type's event directly. The empty second argument is enough because the handler
 * takes nothing but the form's fields.
 */
const submits = (form: LiveForm) => overtimeRequestType.events!.BeforeSubmit!(form as never, {} as never);
const rules = () => models().mdlHRAMMgr!.getScheduleRuleMgr();

it("special attendance of a deleted employee shows an error that names the employee", async () => {
  const { open } = tryAttendance();
  // The day is stored as microseconds since 1970 in UTC: 1709251200000000 is 2024-03-01. The
  // offsets are minutes after midnight, so 540 to 600 is 09:00 to 10:00. The name saved with the
  // request is what the error can still show.
  const stored = "Date:QWORD=1709251200000000\nBegin Offset:DWORD=540\nEnd Offset:DWORD=600\n!Duration:STRING=";
  const form = await open(`[Attend Info]\nEmployee:DWORD=987654\n!Employee:STRING=王五\n!Dpt:STRING=D\n${stored}`);
  // The employee's record is requested from the server, so the check gives the final answer only
  // after this wait.
  await form.isReadyToSave();
  expect([form.check(), form.focused?.error]).toEqual([false, "王五 has been removed"]);
});

describe("an overtime request", () => {
  it("offers the scheme's types, and shows the duration that the server computes", async () => {
    const { model, open, exportColumns } = tryOvertime();
    const form = await open(exportColumns(), { isBlank: true });
    const info = model.fields["OT Info"];
    // The type starts as 0, irregular, which this scheme doesn't offer, so its text is empty and
    // the user has to choose.
    expect([info.Employee.text, info["!Dpt"].text, info["OT Type"].text, info["MA Type"].text]).toEqual([
      "林悦",
      "恒远精密\\销售部",
      "",
      "Without Allowance",
    ]);
    expect(info["OT Type"].choices.map(({ text }) => text)).toEqual(["Shift", "Paid"]);
    expect(info["Present Type"].choices.map(({ text }) => text)).toEqual(["在公司", "在家"]);
    // The spy passes the call on, so the duration still comes from the practice server, and the
    // arguments can be compared.
    const count = vi.spyOn(rules(), "CalcOvertimeDuration");
    info.Date.input("2024-03-01");
    // 1080 is 18:00. The end isn't entered and keeps its start value of 1440, which is 24:00, so
    // the duration is 1440 - 1080 = 360 minutes, or 6 hours.
    info["Begin Offset"].input(1080);
    await form.isReadyToSave();
    expect(count.mock.lastCall![0]).toEqual({
      UID: 1,
      Date: "1709251200000000",
      BeginOffset: 1080,
      EndOffset: 1440,
      bCalcDoubleEnd: true,
    });
    // The two conditions are independent: 6 hours are enough for the submit event, but the check
    // still fails because the type, the presence and the reason are empty.
    expect([info["!Duration"].text, submits(form), form.check()]).toEqual(["6 hours", true, false]);
    info["OT Type"].input(2);
    info["Present Type"].input("在公司 [P]");
    info.Reason.input("盘点");
    expect(form.check()).toBe(true);
    // The tree holds the values and not the shown texts: 360 instead of "6 hours", the presence
    // with its "[P]", and 2 for "Paid".
    const sent = form.toTree().ObtainSubkey("OT Info");
    expect(["!Duration", "Present Type", "OT Type"].map((name) => String(sent.ReadRawValue("", name)))).toEqual([
      "360",
      "在公司 [P]",
      "2",
    ]);
  });

  // Each case has the scheme's letters, the computed minutes and the type values that are then
  // offered. The minutes lie just below an hour, below zero and at zero, and null stands for a
  // failed computation.
  it.each<[string, number | null, number[]]>([
    ["", 59, [0, 1, 2]],
    ["SP", -60, [1, 2]],
    ["P", 0, [2]],
    ["x", null, []],
  ])("with the scheme's types %j can't be submitted with %j minutes", async (letters, minutes, offered) => {
    const { model, open, exportColumns } = tryOvertime();
    // The empty second presence type doesn't count as a choice, so "At Company" is the only one
    // and gets selected without input.
    const options = makeTree({ "OT Type": letters, "Present Type": ["At Company [P]", ""] });
    const stored = `${exportColumns()}!Duration:STRING=${minutes ?? ""}`;
    // The response has the same minutes as the saved duration, so the outcome doesn't depend on
    // whether opening the form computes the duration again.
    rules().CalcOvertimeDuration = async () =>
      minutes === null ? { bOk: false, stErrId: "", stErrMsg: "" } : { bOk: true, value: minutes };
    const form = await open(stored, { options });
    const info = model.fields["OT Info"];
    expect(info["OT Type"].choices.map(({ value }) => value)).toEqual(offered);
    // a type that is no longer offered has no text, but keeps its value until the user chooses another one
    expect([info["OT Type"].text, info["OT Type"].value]).toEqual([offered.includes(0) ? "Irregular" : "", 0]);
    expect([info["Present Type"].text, info["Present Type"].value]).toEqual(["At Company", "At Company [P]"]);
    // The refusal shows one message box. The count of 1 also proves that opening the form, even
    // with the failed response, showed none.
    expect([submits(form), practice.boxTexts.length]).toEqual([false, 1]);
  });

  it("ignores responses for earlier times, and has no duration while a time is missing", async () => {
    const { model, open, exportColumns } = tryOvertime();
    const form = await open(exportColumns(), { isBlank: true });
    const { Date: day, "End Offset": end, "!Duration": duration } = model.fields["OT Info"];
    const answers: ((minutes: number) => void)[] = [];
    // Keeps the resolver of each request, in the order of the requests, so that the test decides
    // when and in which order the responses arrive.
    rules().CalcOvertimeDuration = () =>
      new Promise((resolve) => answers.push((value) => resolve({ bOk: true, value })));
    // The offsets already have start values, so the date alone causes request 0 for the whole day.
    // The new end of 21:00 causes request 1, which makes request 0 outdated.
    day.input("2024-03-01");
    end.input(1260);
    answers[1]!(60);
    // saving doesn't wait for the outdated response
    await form.isReadyToSave();
    // The late 360 minutes for the earlier times must not replace the 60 minutes for the current
    // ones. 60 is also the smallest duration that may be submitted.
    answers[0]!(360);
    await form.isReadyToSave();
    expect([duration.value?.minutes, submits(form)]).toEqual([60, true]);
    // Another date removes the duration at once, before request 2 is answered, so a saved form
    // never pairs the new date with the old duration. The missing duration is written as 0.
    day.input("2024-03-04");
    expect([duration.value, form.toTree().ReadString("OT Info", "!Duration")]).toEqual([null, "0"]);
    // Without an end there is nothing to compute. Request 2 is outdated by this input, so its 240
    // minutes are dropped and the submit event refuses the form.
    end.input(null);
    answers[2]!(240);
    await form.isReadyToSave();
    expect([duration.value, submits(form)]).toEqual([null, false]);
  });
});

/**
 * A saved request for 18:00 to 20:00 with 120 minutes. The confirmations below take their first
 * values from it.
 */
const request = `[OT Info]
  OT Type:DWORD=1
  Employee:DWORD=1
  Date:QWORD=1709251200000000
  Begin Offset:DWORD=1080
  End Offset:DWORD=1200
  !Duration:STRING=120`;
/**
 * These are functions because `tryOvertime` needs the practice, which doesn't exist yet when the
 * module loads. Step 0 has the manager's columns and step 1 has HR's. The cast is needed because
 * `map` returns an array and not a pair.
 */
const [managerColumns, hrColumns] = [0, 1].map((step) => () => tryOvertime().exportColumns(step)) as [
  () => string,
  () => string,
];

describe("the manager's confirmation", () => {
  const shown = ({ model }: ReturnType<typeof tryOvertime>) => {
    const fields = model.fields["Manager Confirm"];
    return (["Date", "Begin Offset", "End Offset", "!MCDuration"] as const).map((name) => fields[name].text);
  };

  it("starts with the requested times, and a change recomputes the duration", async () => {
    const forms = tryOvertime();
    // The request has to be opened first, read-only, because the manager's section takes its times
    // and duration from the fields of that form.
    await forms.open(request, { editable: false });
    const step = await forms.open(managerColumns(), { level: 1, isBlank: true });
    // The 2 hours are copied from the request. The recorded calls prove that the server isn't
    // asked until the manager changes something.
    expect([shown(forms), practice.server.calls.some((call) => call.includes("CalcOvertime"))]).toEqual([
      ["2024-03-01", "18:00", "20:00", "2 hours"],
      false,
    ]);
    // 1260 is 21:00, so the duration grows from 120 to 180 minutes.
    forms.model.fields["Manager Confirm"]["End Offset"].input(1260);
    await step.isReadyToSave();
    expect(lines(step.toTree().ObtainSubkey("Manager Confirm"))).toEqual([
      "Date:QWORD=1709251200000000",
      "Begin Offset:DWORD=1080",
      "End Offset:DWORD=1260",
      "!MCDuration:STRING=180",
      "Remarks:STRING=",
    ]);
    forms.model.fields["Manager Confirm"].Date.input("");
    expect(step.check()).toBe(false);
  });

  it("can't be sent without the duration, and requests it again", async () => {
    const forms = tryOvertime();
    await forms.open(request, { editable: false });
    const step = await forms.open(managerColumns(), { level: 1, isBlank: true });
    // The server refuses this call until the set is cleared, so the changed end leaves the section
    // without a duration.
    practice.server.refusedCalls.add("PUT /KVB/DAPI/HR/AM/SchdRule/CalcOvertimeDuration");
    forms.model.fields["Manager Confirm"]["End Offset"].input(1260);
    await step.isReadyToSave();
    practice.server.refusedCalls.clear();
    // The refusal is over, but the check still fails, since clearing the set doesn't repeat the
    // request.
    expect([step.check(), practice.boxTexts.length]).toEqual([false, 1]);
    // A second attempt to save sends the request again. It succeeds, and 18:00 to 21:00 gives 3
    // hours.
    await step.isReadyToSave();
    expect([step.check(), shown(forms)[3]]).toEqual([true, "3 hours"]);
  });

  // A begin of 0 counts as midnight if the end isn't 0, as in the first case. If both are 0, the
  // times are missing and those of the request show. A saved duration of 0 is a value, while one
  // that isn't in the tree is replaced by the requested 2 hours.
  it.each([
    [
      "a begin at 00:00, and a duration of 0",
      "Begin Offset:DWORD=0\nEnd Offset:DWORD=60\n!MCDuration:STRING=0",
      "00:00",
      "01:00",
      "0 hours",
    ],
    ["no times", "Begin Offset:DWORD=0\nEnd Offset:DWORD=0\n!MCDuration:STRING=90", "18:00", "20:00", "1.5 hours"],
    ["no duration", "Begin Offset:DWORD=1080\nEnd Offset:DWORD=0", "18:00", "20:00", "2 hours"],
  ])("shows the saved values, or the requested ones if they are missing: %s", async (_, saved, ...expected) => {
    const forms = tryOvertime();
    await forms.open(request, { editable: false });
    // The saved date of 0 means that there is none, so 2024-03-01 from the request is expected in
    // each case.
    await forms.open(`[Manager Confirm]\nDate:QWORD=0\n${saved}`, { level: 1, editable: false });
    expect(shown(forms)).toEqual(["2024-03-01", ...expected]);
  });
});

describe("HR's confirmation", () => {
  const manager = "[Manager Confirm]\nDate:QWORD=1709251200000000\nBegin Offset:DWORD=0\nEnd Offset:DWORD=60";
  // The adjustment is 90 minutes in each case. The manager's 60 minutes give 60 + 90 = 150. If the
  // manager's duration is 0 or absent, the requested 120 minutes give 120 + 90 = 210.
  it.each([
    ["the manager's duration", `${manager}\n!MCDuration:STRING=60`, "2.5 hours", "150"],
    ["the requested duration if the manager's is 0", `${manager}\n!MCDuration:STRING=0`, "3.5 hours", "210"],
    ["the requested duration if no manager confirms", "", "3.5 hours", "210"],
  ])("adds the adjustment to %s", async (_, confirmed, shown, minutes) => {
    const { model, open } = tryOvertime();
    await open(request, { editable: false });
    if (confirmed) await open(confirmed, { level: 1, editable: false });
    const step = await open(hrColumns(), { level: 2, isBlank: true });
    const { "Adj. Mintues": adjustment, "!HRCDuration": result } = model.fields["HR Confirm"];
    expect(adjustment.value).toBe(0);
    adjustment.input(90);
    expect([result.text, lines(step.toTree().ObtainSubkey("HR Confirm")).slice(0, 2)]).toEqual([
      shown,
      ["Adj. Mintues:DWORD=90", `!HRCDuration:STRING=${minutes}`],
    ]);
  });

  it("may be in the same step as the manager's; a change by the manager then updates HR's duration", async () => {
    const { model, open } = tryOvertime();
    await open(request, { editable: false });
    const step = await open(managerColumns() + hrColumns(), { level: 1, isBlank: true });
    // The adjustment may be negative. The manager's new end of 19:00 gives 60 minutes, and 60 - 30
    // leaves 30 for HR. HR's duration must follow although it was adjusted first.
    model.fields["HR Confirm"]["Adj. Mintues"].input(-30);
    model.fields["Manager Confirm"]["End Offset"].input(1140);
    await step.isReadyToSave();
    expect(step.toTree().ReadString("HR Confirm", "!HRCDuration")).toBe("30");
  });
});

describe("special attendance", () => {
  it("may end on the next day, and selects the only presence type", async () => {
    const { model, open, exportColumns } = tryAttendance();
    const form = await open(exportColumns(), { isBlank: true });
    const info = model.fields["Attend Info"];
    expect([info["Present Type"].text, info["Present Type"].value]).toEqual(["忘记打卡", "忘记打卡 [P]"]);
    const count = vi.spyOn(rules(), "CalcWorkingDurationInSingleDay");
    // 22:00 to 02:00. An end before the begin belongs to the next day, so `EndDay` is 2024-03-02.
    // The date comes last, and the complete list of calls shows that nothing was requested before
    // it was there.
    info["Begin Offset"].input(1320);
    info["End Offset"].input(120);
    info.Date.input("2024-03-01");
    await form.isReadyToSave();
    expect(count.mock.calls.map(([asked]) => asked)).toEqual([
      { UID: 1, BeginDay: "1709251200000000", BeginOffset: 1320, EndDay: "1709337600000000", EndOffset: 120 },
    ]);
    // a duration of 0 is valid: the times are outside the working hours
    expect([info["!Duration"].text, form.check()]).toEqual(["0 hours", true]);
  });

  it("can't be submitted if the scheme has no presence types", async () => {
    const { open, exportColumns } = tryAttendance();
    // An empty tree offers no presence types. The field is required, so the check fails and moves
    // the focus to it.
    const form = await open(exportColumns(), { isBlank: true, options: makeTree({}) });
    expect([form.check(), form.focused?.name]).toEqual([false, "Attend Info_Present Type"]);
  });
});
