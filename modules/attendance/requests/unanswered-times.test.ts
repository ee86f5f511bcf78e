/** Times and durations that a saved request lacks, or that don't belong together any more. */
import { expect, it } from "vitest";
import { CConfig } from "#records";
import { lines, startPractice, tryForms } from "../for-tests/start-practice.ts";
import { batchOvertimeRequestType } from "./batch-overtime.ts";
import { CWftBatchOtInfo } from "./batch-sheet.ts";
import { CWftLeave, leaveRequestType } from "./leave.ts";
import { CWftOT, overtimeRequestType } from "./overtime.ts";
import { CWftSpecialCheckAttend, specialAttendanceRequestType } from "./special-attendance.ts";
import { CWftTravel, travelRequestType } from "./travel.ts";

/**
 * Midnight UTC at the start of Friday, 2024-03-01, in microseconds.
 */
const friday = 1_709_251_200_000_000;
/**
 * From 09:00 to 18:00, which is 540 minutes. A trip counts all of them, while the leave cases
 * below expect 480 working minutes.
 */
const oneDay = `Begin Day:QWORD=${friday}\nBegin Offset:DWORD=540\nEnd Day:QWORD=${friday}\nEnd Offset:DWORD=1080`;

// These three types keep their times in differently named sections, and overtime has one Date
// instead of two days.
it.each([
  {
    type: leaveRequestType,
    model: CWftLeave,
    section: "Leave Info",
    stored: `${oneDay}\nVacation Type:DWORD=1\n!Duration:STRING=480,8`,
  },
  { type: travelRequestType, model: CWftTravel, section: "Travel Info", stored: `${oneDay}\n!Duration:STRING=540` },
  {
    type: overtimeRequestType,
    model: CWftOT,
    section: "OT Info",
    stored: `Date:QWORD=${friday}\nBegin Offset:DWORD=540\nEnd Offset:DWORD=1080\nOT Type:DWORD=1\n!Duration:STRING=540`,
  },
])(
  "an end time that the form has cleared is still unanswered when the draft is opened again: $section",
  async ({ type, model, section, stored }) => {
    const practice = await startPractice();
    // The cast lets one test body serve three models. It relies on them sharing the field names
    // used below.
    const forms = tryForms(practice, type, model as new () => CWftLeave);
    // This is a function because forms.model has to be read again after the draft is reopened. A
    // stored reference would still point to the fields of the first form.
    const times = () => (forms.model.fields as unknown as Record<string, CWftLeave["fields"]["Leave Info"]>)[section]!;
    const draft = await forms.open(`[${section}]\nEmployee:DWORD=1\n!Dpt:STRING=D\n${stored}`);
    // The begin moves to 19:00, after the end at 18:00, so leave and trip clear the end
    // themselves. The next line empties it by hand for overtime, where this test doesn't count on
    // the form to do so.
    times()["Begin Offset"].input(1140);
    if (section === "OT Info") times()["End Offset"].input(null);
    await draft.isReadyToSave();
    expect(times()["End Offset"].value).toBeNull();
    const saved = draft.toTree();
    // An empty time is saved as 0, the same number as 00:00. The reopened form must still take it
    // as unanswered, or a required field would pass the check with a time nobody entered.
    expect(saved.ReadDWord(section, "End Offset")).toBe(0);
    const reopened = await forms.open(saved.toIni());
    expect([times()["End Offset"].value, times()["!Duration"].value]).toEqual([null, null]);
    expect([reopened.check(), reopened.focused?.name.endsWith("End Offset")]).toEqual([false, true]);
  },
);

it("an optional end time of a trip without days is still unanswered when the draft is opened again", async () => {
  const forms = tryForms(await startPractice(), travelRequestType, CWftTravel);
  const end = () => forms.model.fields["Travel Info"]["End Offset"];
  const draft = await forms.open(forms.exportColumns(), { isBlank: true });
  // A trip without days doesn't require times, so the end may stay empty. Reopening must not bring
  // back the start value of 24:00.
  end().input(null);
  await forms.open(draft.toTree().toIni());
  expect(end().value).toBeNull();
});

/**
 * In these tests type 1 is counted in working hours, and type 2 is a type that counts whole days
 * now.
 */
const leaveOf = (type: number) =>
  `[Leave Info]\nEmployee:DWORD=1\n!Dpt:STRING=D\nVacation Type:DWORD=${type}\n${oneDay}`;
/**
 * From 18:00 to 20:00, which is 120 minutes.
 */
const overtime = `[OT Info]\nEmployee:DWORD=1\nDate:QWORD=${friday}\nBegin Offset:DWORD=1080\nEnd Offset:DWORD=1200`;

// The first two drafts have a duration text but no minutes, so the minutes come from the times.
// The third has minutes that no longer fit its type: whole days turn 480 minutes of an 8-hour day
// into 1440 minutes of a 24-hour day.
it.each([
  ["leave", leaveRequestType, CWftLeave, `${leaveOf(1)}\n~~LeaveDurationSaveRawValue:STRING=1 day`, "480,8"],
  [
    "trip",
    travelRequestType,
    CWftTravel,
    `[Travel Info]\n${oneDay}\nEmployee:DWORD=1\n~~TravelDurationSaveRawValue:STRING=9 hours`,
    "540",
  ],
  [
    "leave whose type counts whole days now",
    leaveRequestType,
    CWftLeave,
    `${leaveOf(2)}\n!Duration:STRING=480,8`,
    "1440,24",
  ],
])(
  "the duration of a draft is computed again if it is out of date or has no minutes: %s",
  async (_, type, model, stored, duration) => {
    const forms = tryForms<object>(await startPractice(), type, model);
    // The request's own section is the first one in the model, so its name needn't be listed in
    // the table.
    const [section = ""] = Object.keys((forms.model as CWftLeave).fields);
    expect((await forms.open(stored)).toTree().ReadString(section, "!Duration")).toBe(duration);
  },
);

// The expected minutes are computed from the times, since the requests hold just a text: 480
// working minutes for the leave, and 1200 - 1080 = 120 for the overtime. HR adjusts by 0, so they
// are confirmed unchanged.
it.each([
  [
    "leave",
    leaveRequestType,
    CWftLeave,
    `${leaveOf(1)}\n~~LeaveDurationSaveRawValue:STRING=1 day`,
    "!AdjResult:STRING=480,0",
  ],
  [
    "overtime",
    overtimeRequestType,
    CWftOT,
    `${overtime}\n~~OTDurationSaveRawValue:STRING=2 hours`,
    "!HRCDuration:STRING=120",
  ],
])("HR confirms the computed duration if the request has no minutes: %s", async (_, type, model, stored, confirmed) => {
  const forms = tryForms<object>(await startPractice(4), type, model);
  // The request is opened before HR's step, which takes its duration from there. It can't be
  // edited any more at that point.
  await forms.open(stored, { editable: false });
  const step = await forms.open("[HR Confirm]\nAdj. Mintues:DWORD=0", { level: 1, isBlank: true });
  expect(lines(step.toTree())).toContain(confirmed);
});

const belowZero = "The confirmed duration can't be below 0";
// An empty error means that any adjustment passes: without a duration there is no limit to compare
// with. The overtime case has times of 120 minutes but a saved duration of 480, and the saved one
// is the limit.
it.each([
  ["leave", leaveRequestType, CWftLeave, `${leaveOf(1)}\n!Duration:STRING=480,8`, belowZero],
  ["leave without a duration", leaveRequestType, CWftLeave, leaveOf(1), ""],
  ["overtime", overtimeRequestType, CWftOT, `${overtime}\n!Duration:STRING=480`, belowZero],
  [
    "special attendance",
    specialAttendanceRequestType,
    CWftSpecialCheckAttend,
    "[Attend Info]\nEmployee:DWORD=1\n!Duration:STRING=480",
    belowZero,
  ],
])("HR can't take away more than the whole duration: %s", async (_, type, model, stored, error) => {
  const forms = tryForms<object>(await startPractice(4), type, model);
  await forms.open(stored, { editable: false });
  const step = await forms.open("[HR Confirm]\nAdj. Mintues:DWORD=0", { level: 1, isBlank: true });
  const adjustment = (forms.model as CWftLeave).fields["HR Confirm"]["Adj. Mintues"];
  // Taking away all 480 minutes leaves exactly 0, which is allowed. With -540 the result would be
  // -60, so the check fails.
  adjustment.input(-480);
  expect(step.check()).toBe(true);
  adjustment.input(-540);
  expect([step.check(), adjustment.error]).toEqual([error === "", error]);
});

it("a finished step shows the confirmed duration, also if its text wasn't saved", async () => {
  const forms = tryForms(await startPractice(), leaveRequestType, CWftLeave);
  await forms.open(`${leaveOf(1)}\n!Duration:STRING=480,8`, { editable: false });
  // The step holds the adjustment but no result, so the text has to be derived: 480 - 60 = 420
  // minutes, or 7 hours.
  await forms.open("[HR Confirm]\nAdj. Mintues:DWORD=-60", { level: 1, editable: false });
  expect(forms.model.fields["HR Confirm"]["!AdjResult"].text).toBe("7 hours");
});

it("a saved row of batch overtime without times has 00:00", async () => {
  const forms = tryForms(await startPractice(), batchOvertimeRequestType, CWftBatchOtInfo);
  const stored = `[OT Info]\nDate:QWORD=${friday}\n[OT Sheet\\0000]\nEmployee:DWORD=2\nOT Type:DWORD=1`;
  const draft = await forms.open(stored, { options: new CConfig() });
  const { rows } = forms.model.fields["OT Sheet"].Grid;
  // The stored row has no times and shows 00:00, while the second, unsaved row is empty. The two
  // must stay distinguishable.
  expect(rows.map((row) => row["Begin Offset"].text)).toEqual(["00:00", ""]);
  // The row must also survive saving, although its times are not answered.
  expect(draft.toTree().IsSubkeyExist("OT Sheet\\0000")).toBe(true);
});
