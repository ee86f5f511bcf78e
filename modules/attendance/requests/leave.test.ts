/*
 * Runs leave requests through the real form rules against a practice server. Before each test a
 * new company is started, and `open` builds a form from column text in the shared `model`. Most
 * tests type into the fields, wait with `isReadyToSave` for loading and computing, and then
 * compare fields, message boxes or the saved tree. Failures are made by adding a path to
 * `refusedCalls`. The tests of the HR step first open the leave itself read-only, because the
 * second form computes from its duration.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { requestStoreOf } from "../../../server/requests.ts";
import { makeTree } from "../../../server/trees.ts";
import { models } from "../../../src/app/models.ts";
import { lines, type Practice, startPractice, tryForms } from "../for-tests/start-practice.ts";
import { CWftLeave, leaveRequestType } from "./leave.ts";

let practice: Practice;
let model: CWftLeave;
let open: ReturnType<typeof tryForms<CWftLeave>>["open"];
let columns: string;

beforeEach(async () => {
  practice = await startPractice();
  const forms = tryForms(practice, leaveRequestType, CWftLeave);
  ({ model, open } = forms);
  columns = forms.exportColumns();
});

/**
 * Looks the fields up at each call, because `model` is assigned anew before each test and sections
 * are added as forms are opened.
 */
const info = () => model.fields["Leave Info"];

describe("a leave request", () => {
  it("offers the types with a balance, and shows the duration that the server computes", async () => {
    const form = await open(columns, { isBlank: true });
    const { Employee, "Vacation Type": type, "Begin Day": begin, "End Day": end, "!Duration": duration } = info();
    expect([Employee.text, info()["!Dpt"].text]).toEqual(["林悦", "恒远精密\\销售部"]);
    expect(type.choices.map(({ text }) => text)).toEqual(["年假", "婚假", "-".repeat(24), "事假"]);
    type.input(1);
    begin.input("2024-03-01");
    end.input("2024-03-04");
    await form.isReadyToSave();
    // Friday to Monday holds two working days of 8 hours: 2 × 480 = 960 minutes. They are saved
    // together with the day length, as "960,8".
    expect(duration.text).toBe("2 Days (16 hours total)");
    expect(form.check()).toBe(true);
    const sent = form.toTree().ObtainSubkey("Leave Info");
    expect(["!Duration", "!Vacation Type", "!Employee"].map((name) => sent.ReadString("", name))).toEqual([
      "960,8",
      "年假",
      "林悦",
    ]);
    // this type counts whole days, so the times are read-only
    type.input(2);
    await form.isReadyToSave();
    // Whole days are counted without the server and include both ends: 3 × 1440 between the two
    // dates plus 1440 gives 5760 minutes, which is 96 hours.
    expect([duration.text, info()["Begin Offset"].readOnly]).toEqual(["4 Days (96 hours total)", true]);
    // -1 is the separator line. The rule sets the field back to null and then finds no type, so it
    // leaves the lock of the times as the previous type set it.
    type.input(-1);
    expect([type.value, info()["Begin Offset"].readOnly]).toEqual([null, true]);
    type.input(1);
    expect([info()["Begin Offset"].readOnly, info()["End Offset"].value]).toEqual([false, 1440]);
  });

  // `minutes` is the expected duration. An end before the begin is treated like a missing end, so
  // there is none. March 2 is a Saturday: the server answers 0, which is a valid duration and not
  // a missing one.
  it.each([
    ["", "2024-03-04", null],
    ["2024-03-05", "2024-03-01", null],
    ["2024-03-02", "2024-03-02", 0],
  ])("can't be submitted from %j to %j", async (begin, end, minutes) => {
    const form = await open(columns, { isBlank: true });
    info()["Vacation Type"].input(1);
    info()["Begin Day"].input(begin);
    info()["End Day"].input(end);
    await form.isReadyToSave();
    expect(info()["!Duration"].value?.minutes ?? null).toBe(minutes);
    // The event is called directly and reads nothing but the form's `fields`, so an empty second
    // argument is enough. It has to refuse a duration of 0 although `form.check()` accepts it.
    expect(await leaveRequestType.events!.BeforeSubmit!(form as never, {} as never)).toBe(false);
    expect(practice.boxTexts.length).toBe(1);
    // a missing day gets the focus
    expect([form.check(), form.focused?.label]).toEqual(
      minutes === 0 ? [true, undefined] : [false, begin === "" ? "Begin Day:" : "End Day:"],
    );
  });

  // The columns are the mode of the type, the mode of the scheme, and the minutes. Mode 0 gives 2
  // × 480 = 960, mode 2 counts the weekend too and gives 4 × 480 = 1920. The scheme's mode matters
  // only in the last row, where the type has -1.
  it.each([
    ["as the vacation type says", 0, 2, 960],
    ["as the vacation type says", 2, 0, 1920],
    ["as the scheme says, if the vacation type leaves it to that", -1, 2, 1920],
  ])("counts holidays %s: %i, %i", async (_, modeOfType, modeOfScheme, minutes) => {
    models().mdlHRAMMgr!.getVacationTypeMgr().GetEntityById(1)!.nHolidayAlgorithm = modeOfType;
    const form = await open(columns, { isBlank: true, options: makeTree({ "Holiday Algorithm": modeOfScheme }) });
    info()["Vacation Type"].input(1);
    info()["Begin Day"].input("2024-03-01");
    info()["End Day"].input("2024-03-04"); // from Friday to Monday
    await form.isReadyToSave();
    expect(info()["!Duration"].value?.minutes).toBe(minutes);
  });

  // Two computations overlap and are answered in reverse order. The late 480 belongs to the
  // earlier end day and must not replace 960.
  it("never shows the duration of an earlier choice, and has no duration after an error", async () => {
    const form = await open(columns, { isBlank: true });
    const answers: ((minutes: number) => void)[] = [];
    const rules = models().mdlHRAMMgr!.getScheduleRuleMgr();
    // Each call stays pending until the test resolves it through `answers`, in the order that the
    // test chooses.
    rules.CalcWorkingDuration = () => new Promise((resolve) => answers.push((value) => resolve({ bOk: true, value })));
    info()["Vacation Type"].input(1);
    info()["Begin Day"].input("2024-03-01");
    info()["End Day"].input("2024-03-01");
    // The first call must be under way before the end day changes again, or there would be no
    // outdated answer to ignore.
    await vi.waitFor(() => expect(answers.length).toBe(1));
    info()["End Day"].input("2024-03-04");
    await vi.waitFor(() => expect(answers.length).toBe(2));
    answers[1]!(960);
    answers[0]!(480);
    await form.isReadyToSave();
    expect(info()["!Duration"].value?.minutes).toBe(960);
    rules.CalcWorkingDuration = async () => ({ bOk: false, stErrId: "err.network", stErrMsg: "" });
    info()["End Day"].input("2024-03-05");
    await form.isReadyToSave();
    // A failed computation leaves no duration, not the 960 of before. It is saved as zero minutes
    // with a day length of zero.
    expect(form.toTree().ReadString("Leave Info", "!Duration")).toBe("0,0");
  });

  it("clears department, type, precursor and duration when the employee changes", async () => {
    // this user may see the balances of others
    practice.server.userId = 4;
    const form = await open(columns, { isBlank: true });
    info()["Vacation Type"].input(1);
    info()["Begin Day"].input("2024-03-01");
    info()["End Day"].input("2024-03-01");
    info().Precursor.preset("727415193600000001");
    info().Employee.input(12);
    // Checked without waiting: the old employee's values must be gone before the new record
    // arrives.
    expect([info()["!Dpt"].text, info()["Vacation Type"].value, info()["!Duration"].value]).toEqual(["", null, null]);
    expect([info().Precursor.text, info().Precursor.readOnly, info().Precursor.query.nTarget]).toEqual([
      "〈None〉",
      false,
      12,
    ]);
    await form.isReadyToSave();
    // The rules remember type 1 and choose it again once employee 12 turns out to have it too.
    // That starts a new computation, so the text may appear later than the type.
    await vi.waitFor(() => expect(info()["!Duration"].text).toBe("1 Days (8 hours total)"));
    expect([info()["!Dpt"].text, info()["Vacation Type"].text]).toEqual(["恒远精密\\研发部", "年假"]);
    practice.server.refusedCalls.add("POST /KVB/LCore/User/Get");
    info().Employee.input(5);
    await vi.waitFor(() => expect(practice.boxTexts.length).toBe(1));
    expect([info()["!Dpt"].text, info()["Vacation Type"].choices, info()["!Duration"].value]).toEqual(["", [], null]);
  });
});

it("if the employee can't be loaded, no types are offered, and the next tap on the field loads them again", async () => {
  practice.server.refusedCalls.add("POST /KVB/LCore/User/Get");
  const form = await open(columns, { isBlank: true });
  expect([info()["Vacation Type"].choices, practice.boxTexts.length]).toEqual([[], 1]);
  practice.server.refusedCalls.clear();
  // Stands for the tap. The leave rules load the employee on this event if that has not succeeded
  // yet.
  (info()["Vacation Type"] as unknown as { emit(event: "focus"): void }).emit("focus");
  await form.isReadyToSave();
  // Four choices are three types and the separator line.
  expect([info()["Vacation Type"].choices.length, info()["!Dpt"].text]).toEqual([4, "恒远精密\\销售部"]);
});

it("if a draft's employee could not be loaded, the next change loads the record again", async () => {
  practice.server.refusedCalls.add("POST /KVB/LCore/User/Get");
  // Midnight UTC of 2024-03-01 in microseconds, the unit in which days are saved.
  const friday = 1_709_251_200_000_000;
  const form = await open(`[Leave Info]
    Employee:DWORD=1
    Vacation Type:DWORD=1
    Begin Day:QWORD=${friday}
    End Day:QWORD=${friday}
    End Offset:DWORD=1440
    !Duration:STRING=480,8`);
  info()["End Day"].input("2024-03-04");
  await form.isReadyToSave();
  // Opening the draft and changing the day each try to load the record, and each failure shows a
  // message. Without the hours per day the saved 480 minutes are dropped, too.
  expect([info()["!Duration"].value, practice.boxTexts.length]).toEqual([null, 2]);
  practice.server.refusedCalls.clear();
  info()["End Day"].input("2024-03-05");
  await form.isReadyToSave();
  // Friday, Monday and Tuesday: 3 × 480 = 1440 minutes.
  expect(info()["!Duration"].value).toEqual({ minutes: 1440, dayLength: 8 });
});

it("without a balance no types are offered, unless an approver decides on the type", async () => {
  const balances = practice.server.company.people.get(1)!.sections.ObtainSubkey("#user.hr.vacation.");
  for (const type of balances.listSubkeyNames(false)) {
    balances.WriteDWord(type, "_Remaining Minutes", 0);
    balances.WriteDWord(type, "_Used Times", 1);
  }
  // Opens a new form each time, since the choices are worked out when the employee's record is
  // loaded.
  const offered = async () => {
    await open(columns, { isBlank: true });
    return info()["Vacation Type"].choices.map(({ text }) => text);
  };
  // No separator line comes first, because no type with a usable balance precedes it.
  expect(await offered()).toEqual(["事假"]);
  const { steps } = requestStoreOf(practice.server.company).schemes.find(({ type }) => type === leaveRequestType.id)!;
  steps[0]!.args = makeTree({ "Binding Vacation Type": true });
  expect(await offered()).toEqual(["事假"]);
  // A step without arguments doesn't decide on the type, so types without a balance are no longer
  // offered either.
  steps[0]!.args = undefined;
  expect(await offered()).toEqual([]);
});

it("if an employee's types can't be loaded, the employee is cleared", async () => {
  practice.server.userId = 4;
  const form = await open(columns, { isBlank: true });
  // The types of the current user come from the table without this call. Only another employee,
  // here 12, gets the form to the failure.
  practice.server.refusedCalls.add("POST /KVB/DAPI/HR/AM/VA/Type/RetriveList");
  info().Employee.input(12);
  await form.isReadyToSave();
  const { Employee, "Vacation Type": type, Precursor } = info();
  expect([Employee.value, type.value, type.choices, Precursor.query.nTarget]).toEqual([null, null, [], 0]);
  expect([practice.boxTexts.length, form.check(), form.focused?.name]).toEqual([1, false, "Leave Info_Employee"]);
});

it("HR enters the adjustment in days if the type counts whole days; a saved confirmation shows its saved text", async () => {
  // Puts a saved duration of three whole days, 3 × 1440 = 4320 minutes, behind a type that counts
  // whole days.
  const inDays = columns.replace("Vacation Type:DWORD=0", "Vacation Type:DWORD=2\r\n!Duration:STRING=4320,24");
  await open(inDays, { editable: false });
  const step = await open("[HR Confirm]\nAdj. Mintues:DWORD=0", { level: 2, isBlank: true });
  const { "Adj. Mintues": adjustment, "!AdjResult": result } = model.fields["HR Confirm"];
  adjustment.input(-1440);
  // The field shows days but holds minutes: -1440 is "-1". The result is 4320 - 1440 = 2880
  // minutes, and its day length of 0 makes it appear in hours alone.
  expect([adjustment.text, result.text]).toEqual(["-1", "48 hours"]);
  expect(step.toTree().ReadString("HR Confirm", "!AdjResult")).toBe("2880,0");
  await open("[HR Confirm]\nAdj. Mintues:DWORD=-1440\n~~HRConfirm_LeaveDurationSaveRawValue:STRING=two days", {
    level: 2,
    editable: false,
  });
  const shown = model.fields["HR Confirm"];
  // The saved text wins over the sum, which would read "48 hours".
  expect([shown["Adj. Mintues"].text, shown["!AdjResult"].text]).toEqual(["-1", "two days"]);
});

it("HR must enter an adjustment, and a negative one shortens the leave", async () => {
  const stored = columns.replace("Vacation Type:DWORD=0", "Vacation Type:DWORD=1\r\n!Duration:STRING=480,8");
  await open(stored, { editable: false });
  const step = await open("[HR Confirm]\nAdj. Mintues:DWORD=0\nRemarks:STRING=", { level: 2, isBlank: true });
  const { "Adj. Mintues": adjustment, "!AdjResult": result } = model.fields["HR Confirm"];
  // The saved 0 counts as unanswered, so the check fails. The result already shows the full 480
  // minutes.
  expect([result.text, step.check()]).toEqual(["8 hours", false]);
  adjustment.input(-60);
  expect([adjustment.text, result.text, step.check()]).toEqual(["-1", "7 hours", true]);
  const sent = step.toTree().ObtainSubkey("HR Confirm");
  // The type counts hours, so "-1" stands for -60 minutes. Minutes are saved whatever the unit:
  // 480 - 60 = 420.
  expect(lines(sent)).toEqual(["Adj. Mintues:DWORD=-60", "!AdjResult:STRING=420,0", "Remarks:STRING="]);
});
