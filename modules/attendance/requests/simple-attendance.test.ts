/*
 * Checks the request in which an employee explains late or absent hours: a range of days is
 * entered, the form loads the attendance record of each day, and the days become rows with a state
 * and an explanation. The list request is replaced by a mock that returns the newest day first,
 * while the form shows the oldest first. The tests cover failures at each stage of loading,
 * loading in pages, submitted requests and trees with older names. They share the practice, the
 * forms and the mock, which are set up again before each test.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { models } from "../../../src/app/models.ts";
import { CWorkFlow } from "../../../src/workflow/model/workflow.ts";
import { CPartAttendantLog } from "../day-record.ts";
import { CAttendantLogMgr } from "../days.ts";
import { lines, type Practice, startPractice, tree, tryForms } from "../for-tests/start-practice.ts";
import { CWftSimpleCheckAttend, simpleAttendanceRequestType } from "./simple-attendance.ts";

let practice: Practice;
let forms: ReturnType<typeof tryForms<CWftSimpleCheckAttend>>;
/** Replaces the request for the list of days. Returns the newest day first, as the server does. */
const list = vi.fn();
/**
 * Counts the days down: "A", "N", "NE" become 2024-03-03, 2024-03-02 and 2024-03-01. The day has a
 * single digit, so there can be at most nine states.
 */
const recorded = (...states: string[]) =>
  states.map((stStateDesc, index) => {
    const day = new CPartAttendantLog();
    return Object.assign(day, { stStateDesc, stAttendantDay: `2024-03-0${states.length - index}` });
  });

beforeEach(async () => {
  practice = await startPractice(4);
  forms = tryForms(practice, simpleAttendanceRequestType, CWftSimpleCheckAttend);
  const days = new CAttendantLogMgr();
  models().mdlHRAMMgr!.attendanceDayMgr = days;
  // The mock outlives the tests, so the reset drops the calls and responses of the previous one.
  // Otherwise the call counts below would be wrong.
  list.mockReset().mockResolvedValue({ bOk: true, value: recorded("A", "N", "NE") });
  days.RetriveList = list;
});

const head = () => forms.model.fields["Attend Info"];
const sheet = () => forms.model.fields["Attend Sheet"].Grid.rows;
/**
 * These are getters, as loading replaces the rows and opening a form may replace the model.
 */
const texts = () => sheet().map((day) => [day.Day.text, day["!StateDesc"].text, day.Regular.text]);

async function begin() {
  const form = await forms.open(forms.exportColumns(), { isBlank: true });
  head()["Begin Day"].input("2024-03-01");
  head()["End Day"].input("2024-03-03");
  await form.isReadyToSave();
  return form;
}

it("the days of the range are listed; those with late or absent hours can be explained", async () => {
  const form = await begin();
  // 1709424000000000 is 2024-03-03, the last day of the range. The limit of 3 is the number of
  // days from the first to the last, both included.
  expect(list.mock.lastCall![0]).toMatchObject({ nEmployee: 4, nLastDay: "1709424000000000", nLimit: 3 });
  expect(texts()).toEqual([
    ["2024-03-01", "Normal, Late", ""],
    ["2024-03-02", "Normal", ""],
    ["2024-03-03", "Absent", ""],
  ]);
  // The normal day has nothing to explain, so its fields are read-only.
  expect(sheet().map(({ Regular, Remarks }) => [Regular.readOnly, Remarks.readOnly])).toEqual([
    [false, false],
    [true, true],
    [false, false],
  ]);
  // The explanation changes the shown state from "Normal, Late" to "Normal", but the stored state
  // stays "NE".
  sheet()[0]!.Regular.input(true);
  sheet()[0]!.Remarks.input("traffic");
  expect([texts()[0], form.check()]).toEqual([["2024-03-01", "Normal", "Regular"], true]);
  expect(lines(form.toTree().ObtainSubkey("Attend Sheet\\000")).sort()).toEqual([
    "!StateDesc:STRING=NE",
    "Day:QWORD=1709251200000000",
    "Regular:BOOL=yes",
    "Remarks:STRING=traffic",
  ]);
});

it("another employee or range clears the list at once, and it stays empty after an error", async () => {
  const form = await begin();
  const fails = { bOk: false, stErrId: "err.network", stErrMsg: "" };
  const users = models().GetUserMgr();
  vi.spyOn(users, "loadUser").mockResolvedValueOnce(fails as never);
  head().Employee.input(1);
  // Checked before any wait: the rows of the previous employee must not remain while the next ones
  // load.
  expect(sheet()).toEqual([]);
  await form.isReadyToSave();
  // The only list request is the one from `begin`. As the user couldn't be loaded, no second one
  // was sent, and one message was shown.
  expect([sheet(), list.mock.calls.length, practice.boxTexts.length]).toEqual([[], 1, 1]);
  head().Employee.input(2);
  await form.isReadyToSave();
  expect([sheet().length, list.mock.lastCall![0].nEmployee]).toEqual([3, 2]);
  list.mockResolvedValue(fails);
  head()["Begin Day"].input("2024-03-02");
  await form.isReadyToSave();
  expect([sheet(), practice.boxTexts.at(-1)]).toEqual([[], expect.stringContaining("loading the attendance records")]);
  // The days are computed before they are listed. If that fails, the list isn't requested, and the
  // third message appears.
  vi.spyOn(models().mdlHRAMMgr!.attendanceDayMgr, "computeAttendanceDays").mockResolvedValue(fails as never);
  list.mockClear();
  head()["Begin Day"].input("2024-03-01");
  await form.isReadyToSave();
  expect([list.mock.calls.length, practice.boxTexts.length]).toEqual([0, 3]);
  // Saved while the list is empty, with the range from 2024-03-01 to 2024-03-03. It is opened
  // again below.
  const draft = form.toTree().toIni();
  // The begin is now after the end. Such a range loads nothing and shows no message, so the count
  // stays at 3.
  head()["Begin Day"].input("2024-03-04");
  await form.isReadyToSave();
  expect(practice.boxTexts.length).toBe(3);
  vi.restoreAllMocks();
  list.mockResolvedValue({ bOk: true, value: recorded("A", "N", "NE") });
  // A draft that was saved without rows loads them when it is opened.
  await forms.open(draft);
  expect(texts().length).toBe(3);
});

it("a long range is loaded in pages, without the days before it", async () => {
  list.mockImplementation(async ({ nOffset, nLimit }) => ({
    bOk: true,
    // the newest two days have no record yet
    value: recorded(..."NNNNNNNN").slice(nOffset, nOffset + Math.min(2, nLimit)),
  }));
  await forms.open(forms.exportColumns(), { isBlank: true });
  head()["Begin Day"].input("2024-03-04");
  head()["End Day"].input("2024-03-10");
  // Several responses follow one another, so the test waits for the number of rows. Of the seven
  // days, the 9th and 10th have no record, which leaves five.
  await vi.waitFor(() => expect(sheet().length).toBe(5));
  expect([sheet()[0]!.Day.value, sheet()[4]!.Day.value]).toEqual(["2024-03-04", "2024-03-08"]);
});

/**
 * The third row, 2024-02-27, lies outside the range, so no loaded record can match it.
 */
const stored = `[Attend Info]
  Employee:DWORD=4
  Begin Day:QWORD=1709251200000000
  End Day:QWORD=1709424000000000
  [Attend Sheet\\000]
  Day:QWORD=1709251200000000
  !StateDesc:STRING=NE
  Regular:BOOL=no
  [Attend Sheet\\001]
  Day:QWORD=1709337600000000
  !StateDesc:STRING=N
  Regular:BOOL=no
  [Attend Sheet\\002]
  Day:QWORD=1708992000000000
  !StateDesc:STRING=L
  Regular:BOOL=no`;

it.each([
  [true, "Special"],
  [false, "Normal, Late"],
])("a submitted request shows the current states if they can be loaded: %j", async (bOk, first) => {
  // The records are "S" for 2024-03-01, "H" for 2024-03-02 and "N" for 2024-03-03. They replace
  // the saved states of the first two rows. The third row has no record and keeps "Leave", and
  // after a failure all rows keep their saved states.
  list.mockResolvedValue(bOk ? { bOk, value: recorded("N", "H", "S") } : { bOk, stErrId: "", stErrMsg: "" });
  const request = new CWorkFlow("7", tree("State:DWORD=2"));
  await forms.open(stored, { editable: false, request });
  expect(texts()).toEqual([
    ["2024-03-01", first, "Absent"],
    ["2024-03-02", bOk ? "Holiday" : "Normal", ""],
    ["2024-02-27", "Leave", ""],
  ]);
});

it("requests of earlier versions can be read, and third-party code can set the rows", () => {
  // Renames the two columns to their earlier names, which the model must still read.
  const older = tree(stored.replaceAll("!StateDesc", "~~StateDesc").replaceAll("Regular", "~~AttendantOption"));
  const [model, form] = [new CWftSimpleCheckAttend(older), tree("")];
  const rows = model.GetAttendSheetGridInfo();
  expect(rows[0]).toEqual(["000", 4, "2024-03-01", "NE", false, ""]);
  // The rows go back in the form in which they were read. The export then writes them under the
  // current names, and with an empty remark that the older tree didn't have.
  model.ResetAttendSheet({ ggmixData: rows });
  model.ExportAttendSheet(form);
  expect(lines(form.ObtainSubkey("Attend Sheet\\002")).sort()).toEqual([
    "!StateDesc:STRING=L",
    "Day:QWORD=1708992000000000",
    "Regular:BOOL=no",
    "Remarks:STRING=",
  ]);
});
