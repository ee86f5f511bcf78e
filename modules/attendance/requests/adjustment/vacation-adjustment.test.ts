/*
 * Exercises the vacation adjustment form from the applicant's draft to the approval steps, against
 * a practice server whose balances, schemes and sample requests the tests prepare. A typical test
 * opens a form from INI text, enters values through the model's fields, waits with `isReadyToSave`
 * for what the rules load, and compares the shown texts or the tree that would be sent. The form,
 * the server data and the app's managers are shared through `practice` and `forms`, so data and
 * mocks must be in place before the input that triggers a load. The last tests hold back replies
 * on purpose, to check that late ones are ignored.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { CConfig } from "#records";
import { requestStoreOf } from "../../../../server/requests.ts";
import { makeTree } from "../../../../server/trees.ts";
import { models } from "../../../../src/app/models.ts";
import { findRequestsToLink } from "../../../../src/workflow/forms/request-picker.ts";
import { lines, type Practice, startPractice, tree, tryForms } from "../../for-tests/start-practice.ts";
import { CWftChangeVacation } from "./model.ts";
import { vacationAdjustmentRequestType } from "./vacation-adjustment.ts";

let practice: Practice;
let forms: ReturnType<typeof tryForms<CWftChangeVacation>>;
// The tests change balances, scheme options and manager methods, so a new practice and form tester
// are made before every test. Nothing may depend on a form that an earlier test opened.
beforeEach(async () => {
  practice = await startPractice();
  forms = tryForms(practice, vacationAdjustmentRequestType, CWftChangeVacation);
});

/**
 * This and the next helper are functions because `forms` has no value until `beforeEach` has run.
 * Reading the section at the moment of use also avoids holding on to fields of an earlier form.
 */
const info = () => forms.model.fields["Vacation Info"];
const balance = () => forms.model.fields["Vacation Adj."];
const schemeOf = (name: string) => requestStoreOf(practice.server.company).schemes.find((one) => one.name === name)!;
/**
 * Opens a blank form with the scheme's own columns. `sections` appends INI text of further
 * sections, such as those of an approval step, so that one form can test the rules between both.
 */
const begin = (name: string, sections = "") => forms.open(schemeOf(name).columns.toIni() + sections, { isBlank: true });
/**
 * The order matters to callers that use an index or slice: 0 is the balance before, 1 the balance
 * after, 2 the roll-in balance before and 3 the roll-in balance after.
 */
const shown = () =>
  (
    [
      "!Before Adj Remaining Minutes",
      "!AdjDurationsResult",
      "!Before Adj Roll Minutes",
      "!AdjRollDurationsResult",
    ] as const
  ).map((name) => balance()[name].text);

/**
 * Writes to the server's record of employee 1, so call it before the form that should show these
 * numbers is opened. A test that changes them midway opens a new form afterwards.
 */
function setTimesOfType7({ remaining, used }: { remaining: number; used: number }): void {
  const balances = practice.server.company.people.get(1)!.sections.GainSubkey("#user.hr.vacation.");
  balances.WriteDWord("7", "_Remaining Times", remaining);
  balances.WriteDWord("7", "_Used Times", used);
}

describe("a manual adjustment", () => {
  it("shows the balance before and after the adjustment", async () => {
    // The employee is filled in already, but without a vacation type there is no balance to show,
    // so all four texts are empty.
    const form = await begin("假期调整");
    expect([info().Employee.text, info()["Vacation Type"].choices.length, ...shown()]).toEqual([
      "林悦",
      7,
      "",
      "",
      "",
      "",
    ]);
    info()["Vacation Type"].input(1);
    expect(shown()).toEqual([
      "5 Days (40 hours total)",
      "5 Days (40 hours total)",
      "1 Days (8 hours total)",
      "1 Days (8 hours total)",
    ]);
    // Type 1 has no limited number of times, so the remaining times read as any number and the
    // adjustment of times is locked.
    expect([balance()["!Remaining Times"].text, balance()["!AdjTimes"].readOnly]).toEqual(["〈Any〉", true]);
    // Taking 2100 of 2400 minutes leaves 300. The roll-in part can't be larger than the whole
    // balance, so its 480 minutes are lowered to 300 as well, which is the adjustment of -180
    // expected below.
    balance()["Remaining Minutes Detla"].input(-35 * 60);
    expect([balance()["Roll-in Minutes Detla"].value, ...shown()]).toEqual([
      -180,
      "5 Days (40 hours total)",
      "5 hours",
      "1 Days (8 hours total)",
      "5 hours",
    ]);
    info().Reason.input("更正");
    expect(form.check()).toBe(true);
    // The lines are sorted on both sides because only the content counts, not the order in which
    // the form writes it. Durations are sent twice: as plain minutes (-2100) and as a text with
    // its unit ("-35,h"). The balances are sent as minutes with the hours per day ("2400,8").
    expect(lines(form.toTree().ObtainSubkey("Vacation Adj.")).sort()).toEqual(
      lines(
        tree(`!Before Adj Remaining Minutes:STRING=2400,8
          Remaining Minutes Detla:DWORD=-2100
          !AdjDurations:STRING=-35,h
          !AdjDurationsResult:STRING=300,8
          !Before Adj Roll Minutes:STRING=480,8
          Roll-in Minutes Detla:DWORD=-180
          !AdjRollDurations:STRING=-3,h
          !AdjRollDurationsResult:STRING=300,8
          !Remaining Times:STRING=-2147483648
          !AdjTimes:STRING=
          !AdjTimesResult:STRING=-2147483648
          Remaining Times Detla:DWORD=-1
          Remarks:STRING=`),
      ).sort(),
    );
    // the balance is large enough again, so the roll-in adjustment has the value that the user entered
    balance()["Remaining Minutes Detla"].input(0);
    expect([balance()["Roll-in Minutes Detla"].value, shown()[3]]).toEqual([0, "1 Days (8 hours total)"]);
  });

  it("is in days for types that count whole days; manually granted types also have a number of times", async () => {
    setTimesOfType7({ remaining: 3, used: 1 });
    const form = await begin("假期调整");
    info()["Vacation Type"].input(2);
    // Type 2 counts 24 hours as a day. Its 10 days are 14400 minutes, and 720 less leaves 13680,
    // which is 228 hours or 9 days and 12 hours. Half a day is still accepted although the unit is
    // 1440.
    balance()["Remaining Minutes Detla"].input(-720);
    expect([balance()["Remaining Minutes Detla"].unit, shown()[1]]).toEqual([
      1440,
      "9 Days and 12 hours (228 hours total)",
    ]);
    expect(form.toTree().ReadString("Vacation Adj.", "!AdjDurations")).toBe("-0.5,d");
    // Another type discards the adjustment entered for the previous one, so the value is 0 again.
    info()["Vacation Type"].input(7);
    expect([balance()["Remaining Minutes Detla"].value, balance()["Roll-in Minutes Detla"].readOnly]).toEqual([
      0,
      true,
    ]);
    balance()["!AdjTimes"].input(-3);
    expect([balance()["!AdjTimesResult"].text, balance()["Remaining Times Detla"].value]).toEqual(["0 Times", 0]);
    // With 3 times remaining, -4 gives -1, which stands for any number of times. That is the
    // lowest possible result, so -5 is raised to -4.
    balance()["!AdjTimes"].input(-5);
    expect([balance()["!AdjTimes"].value, balance()["!AdjTimesResult"].text]).toEqual([-4, "〈Any〉"]);
    // `anyNumber` is declared further down in this `describe`. That works because the test body
    // runs only after the whole `describe` callback has finished.
    setTimesOfType7({ remaining: anyNumber, used: 1 });
    await begin("假期调整");
    info()["Vacation Type"].input(7);
    expect([balance()["!Remaining Times"].text, balance()["Remaining Times Detla"].value]).toEqual(["〈Any〉", -1]);
  });

  // The columns are the type, the adjustment in minutes, the roll-in minutes and the number of
  // times. A 0 or null in the last two means that the test leaves the field alone. In "more than
  // remains" the roll-in adjustment is therefore the one that the form lowered by itself.
  it.each([
    ["hours", 1, -120, 60, null],
    ["more than remains", 1, -2100, 0, null],
    ["whole days", 2, 1440, 0, null],
    ["a number of times", 7, 60, 0, 2],
  ])("is unchanged in a draft that is opened and saved again: %s", async (_, type, remaining, rollIn, times) => {
    const form = await begin("假期调整");
    info()["Vacation Type"].input(type);
    balance()["Remaining Minutes Detla"].input(remaining);
    if (rollIn) balance()["Roll-in Minutes Detla"].input(rollIn);
    if (times) balance()["!AdjTimes"].input(times);
    const saved = form.toTree();
    const reopened = await forms.open(saved.toIni());
    // Saving must be repeatable: opening a draft recomputes the balances, and this must not alter
    // what the user entered.
    expect(lines(reopened.toTree()).sort()).toEqual(lines(saved).sort());
  });

  // This is -1 as an unsigned 32-bit number, the form in which the server's record stores "any
  // number".
  const anyNumber = 4294967295;
  // The columns are the permission, the remaining times, the adjustment, the shown result and the
  // sent result. Without the permission the form counts from 0 instead of revealing the 3: adding
  // 2 shows "2 Times" but sends 5, and taking 2 shows "0 Times" but sends 1. If any number of
  // times remains, it stays so whatever is added.
  it.each([
    [false, 3, 2, "2 Times", 5],
    [true, 3, 2, "5 Times", 5],
    [false, 3, -2, "0 Times", 1],
    [false, 3, -4, "〈Any〉", -1],
    [false, anyNumber, 2, "2 Times", -1],
  ])(
    "shows a balance that was never used only to people who manage vacations: %s, %i times and %i more",
    async (...row) => {
      const [mayManage, remaining, adjustment, shownTimes, sentTimes] = row;
      setTimesOfType7({ remaining, used: 0 });
      // The mock gives the same answer for whichever permission is asked about. It is set before
      // the form opens, because the balance is shown according to it.
      vi.spyOn(models().getLoggedInUserMgr(), "HasPermission").mockReturnValue(mayManage);
      const form = await begin("假期调整");
      info()["Vacation Type"].input(7);
      balance()["!AdjTimes"].input(adjustment);
      expect([balance()["!AdjTimes"].value, balance()["!AdjTimesResult"].text]).toEqual([adjustment, shownTimes]);
      // the server needs the real sum
      expect(form.toTree().ReadDWord("Vacation Adj.", "Remaining Times Detla") | 0).toBe(sentTimes);
    },
  );

  it("is cleared when the employee changes", async () => {
    const form = await begin("假期调整");
    info()["Vacation Type"].input(1);
    const { sections } = practice.server.company.people.get(2)!;
    sections.WriteDWord("#user.hr.vacation.\\1", "_Remaining Minutes", 60);
    info().Employee.input(2);
    // The old employee's values are gone at once, before the new ones have been loaded, so the
    // form never shows one person's balance next to another's name.
    expect([info()["Vacation Type"].value, ...shown()]).toEqual([null, "", "", "", ""]);
    await form.isReadyToSave();
    // Employee 2 also has type 1, so the earlier choice comes back, now with the 60 minutes
    // written above.
    expect([info()["Vacation Type"].value, shown()[0]]).toEqual([1, "1 hours"]);
    const types = models().mdlHRAMMgr!.getVacationTypeMgr();
    // From here on, loading the types fails. The form then has to stay without choices and balance
    // and show one message, rather than keep those of employee 2.
    types.loadVacationTypesOfEmployee = (async () => ({ bOk: false, stErrId: "", stErrMsg: "" })) as never;
    info().Employee.input(3);
    await form.isReadyToSave();
    expect([
      info()["Vacation Type"].value,
      info()["Vacation Type"].choices,
      shown()[0],
      practice.boxTexts.length,
    ]).toEqual([null, [], "", 1]);
  });

  it("shows today's balance in a draft, and the saved balance in an approval step", async () => {
    const saved = `[Vacation Info]
      Employee:DWORD=1
      Vacation Type:DWORD=1
      [Vacation Adj.]
      Remaining Minutes Detla:DWORD=120
      !AdjDurations:STRING=2,h
      !Before Adj Remaining Minutes:STRING=480,8
      !AdjDurationsResult:STRING=600,8
      Roll-in Minutes Detla:DWORD=-60
      !Before Adj Roll Minutes:STRING=240,8`;
    // A draft ignores the saved 480 minutes and uses today's 2400, so the saved adjustment of 120
    // now leads to 2520 minutes, or 42 hours.
    await forms.open(saved);
    expect([balance()["Remaining Minutes Detla"].value, ...shown().slice(0, 2)]).toEqual([
      120,
      "5 Days (40 hours total)",
      "5 Days and 2 hours (42 hours total)",
    ]);
    // In an approval step the saved 480 minutes count, so the result is 600. When the approver
    // enters 60 instead, it becomes 540, and the saved roll-in adjustment of -60 is left as it is.
    await forms.open(saved, { level: 1 });
    expect(shown().slice(0, 2)).toEqual(["1 Days (8 hours total)", "1 Days and 2 hours (10 hours total)"]);
    balance()["Remaining Minutes Detla"].input(60);
    expect(shown()[1]).toBe("1 Days and 1 hours (9 hours total)");
    expect(balance()["Roll-in Minutes Detla"].value).toBe(-60);
  });
});

it("a step can't be approved if the balance could not be loaded; the attempt to approve it loads the balance again", async () => {
  // This first form supplies the employee and type as an earlier, read-only part of the request;
  // the step opened below builds on it.
  await forms.open("[Vacation Info]\nEmployee:DWORD=1\nVacation Type:DWORD=1", { editable: false });
  // Only the next call fails. Later calls reach the real method again, which lets the second
  // attempt succeed.
  vi.spyOn(models().GetUserMgr(), "loadUser").mockResolvedValueOnce({
    bOk: false,
    stErrId: "",
    stErrMsg: "",
  } as never);
  const form = await forms.open(schemeOf("销假").steps[0]!.fields!.toIni(), { level: 1, isBlank: true });
  balance()["Remaining Minutes Detla"].input(60);
  // The array is evaluated from left to right, so the two lengths are the message counts before
  // and after `check`. The failed load showed the first message and the refused approval the
  // second.
  expect([shown()[1], practice.boxTexts.length, form.check(), practice.boxTexts.length]).toEqual(["", 1, false, 2]);
  // The check has started a new load, and this waits for it. The result is then 2400 + 60 = 2460
  // minutes, or 41 hours.
  await form.isReadyToSave();
  expect([shown()[1], form.check()]).toEqual(["5 Days and 1 hours (41 hours total)", true]);
});

it("a compensation that an approver enters doesn't change the applicant's adjustment", async () => {
  const first = "[Vacation Adj.]\nRemaining Minutes Detla:DWORD=60\n!Before Adj Remaining Minutes:STRING=480,8";
  await forms.open(`[Vacation Info]\nEmployee:DWORD=1\nVacation Type:DWORD=1\n${first}`, { editable: false });
  await forms.open("[Compensation Info]\nComp. Minutes:DWORD=0", { level: 1, isBlank: true });
  // Without the separation, the rule that copies a compensation into the adjustment would replace
  // the applicant's 60 with 120.
  forms.model.fields["Compensation Info"]["Comp. Minutes"].input(120);
  expect([balance()["Remaining Minutes Detla"].value, shown()[0]]).toEqual([60, "1 Days (8 hours total)"]);
});

// An empty answer and an entered 0 must remain different after saving: the first still fails the
// check, the second is a valid answer.
it("an unanswered compensation is still unanswered when the draft is opened again", async () => {
  const columns = "[Compensation Info]\nComp. Minutes:DWORD=0";
  const compensation = () => forms.model.fields["Compensation Info"]["Comp. Minutes"];
  const form = await forms.open(columns, { isBlank: true });
  const reopened = await forms.open(form.toTree().toIni());
  expect([compensation().value, reopened.check()]).toEqual([null, false]);
  compensation().input(0);
  await forms.open(reopened.toTree().toIni());
  expect(compensation().value).toBe(0);
});

describe("an adjustment after a leave", () => {
  const leave = () => forms.model.fields["Leave Info"];
  const adjusted = () => schemeOf("销假").steps[0]!.fields!.toIni();
  // Adds a leave of employee 1 from 2024-03-01 to 2024-03-03 and returns its id. Days are in
  // microseconds since 1970, so 172,800,000,000 is two days, and the end offset of 1440 minutes is
  // the end of the last day. `days` is the raw duration, minutes and hours per day: "480,8" is one
  // day of 8 hours.
  const createLeave = (type: number, days: string) => {
    const scheme = schemeOf("请假");
    const day = 1_709_251_200_000_000n;
    const span = { "Begin Day": day, "End Day": day + 172_800_000_000n, "End Offset": 1440 };
    const form = { Employee: 1, "Vacation Type": type, ...span, "!Duration": days };
    return requestStoreOf(practice.server.company).addSampleRequest({
      scheme,
      applicantId: 1,
      state: 3,
      daysAgo: 9,
      form: { "Leave Info": form },
    }).id;
  };

  it("is the difference between planned and actual duration, and is cleared when the employee changes", async () => {
    const form = await begin("销假", adjusted());
    // The type is locked because it comes from the picked leave.
    expect([info()["Vacation Type"].readOnly, leave().Precursor.query]).toEqual([
      true,
      expect.objectContaining({ nExportFor: 4, nTarget: undefined, nState: 3 }),
    ]);
    leave().Precursor.input(createLeave(1, "480,8"));
    await form.isReadyToSave();
    expect([info()["Vacation Type"].text, leave()["!Begin Day"].text, leave()["!LeaveDuration"].text]).toEqual([
      "年假",
      "2024-03-01",
      "1 Days (8 hours total)",
    ]);
    // From 09:00 (540) to 17:00 (1020) on one day are 480 minutes, of which 420 count as leave.
    // The planned leave took 480, so the employee gets 60 minutes back.
    for (const day of [leave()["Begin Day"], leave()["End Day"]]) day.input("2024-03-01");
    leave()["Begin Offset"].input(540);
    leave()["End Offset"].input(1020);
    await form.isReadyToSave();
    expect([leave()["!AdjLeaveDuration"].text, balance()["Remaining Minutes Detla"].value]).toEqual(["7 hours", 60]);
    const sent = form.toTree().ObtainSubkey("Leave Info");
    expect([sent.ReadString("", "!LeaveDuration"), sent.ReadString("", "!AdjLeaveDuration")]).toEqual([
      "480,8",
      "420,8",
    ]);
    // A second, independent form opens the draft, so `form` keeps its values for the steps that
    // follow.
    const secondForm = tryForms(practice, vacationAdjustmentRequestType, CWftChangeVacation);
    const draft = await secondForm.open(form.toTree().toIni());
    expect(draft.toTree().ObtainSubkey("Leave Info").toIni()).toBe(sent.toIni());
    // 08:00 is before the begin at 09:00 on the same day, so this end isn't kept. The draft saved
    // after it reopens with an unanswered end offset, not with 0 or 480.
    secondForm.model.fields["Leave Info"]["End Offset"].input(480);
    await secondForm.open(draft.toTree().toIni());
    expect(secondForm.model.fields["Leave Info"]["End Offset"].value).toBeNull();
    // an end before the begin is cleared
    leave()["Begin Day"].input("2024-03-02");
    await form.isReadyToSave();
    expect([
      leave()["End Day"].value,
      leave()["!AdjLeaveDuration"].value,
      balance()["Remaining Minutes Detla"].value,
    ]).toEqual(["", null, 0]);
    info().Employee.input(2);
    await form.isReadyToSave();
    expect([leave().Precursor.value, leave()["!Begin Day"].value, info()["Vacation Type"].value]).toEqual([
      "",
      "",
      null,
    ]);
    // For another employee the picker has to ask for that person's leaves, so the query now names
    // employee 2 as its target.
    expect(leave().Precursor.query).toMatchObject({ nExportFor: 3, nTarget: 2 });
  });

  it("counts holidays as the leave's scheme says if the vacation type leaves it to that, also in a saved draft", async () => {
    // With -1 the vacation type leaves the counting of holidays to the scheme of the leave, whose
    // option is set on the next line.
    models().mdlHRAMMgr!.getVacationTypeMgr().GetEntityById(1)!.nHolidayAlgorithm = -1;
    schemeOf("请假").options = makeTree({ "Holiday Algorithm": 2 });
    const form = await begin("销假", adjusted());
    leave().Precursor.input(createLeave(1, "480,8"));
    await form.isReadyToSave();
    leave()["Begin Day"].input("2024-03-01");
    leave()["Begin Offset"].input(0);
    leave()["End Offset"].input(1440);
    leave()["End Day"].input("2024-03-04"); // from Friday to Monday
    await form.isReadyToSave();
    // Friday to Monday are four days of 480 minutes, so the weekend is counted. The draft must
    // still know the leave's scheme: up to Sunday it gives three days, or 1440 minutes.
    expect(leave()["!AdjLeaveDuration"].value?.minutes).toBe(1920);
    const draft = await forms.open(form.toTree().toIni());
    leave()["End Day"].input("2024-03-03");
    await draft.isReadyToSave();
    expect(leave()["!AdjLeaveDuration"].value?.minutes).toBe(1440);
  });

  it("may be in whole days; picking a request that can't be loaded or isn't a leave changes nothing", async () => {
    const form = await begin("销假", adjusted());
    // The planned leave has 4320 minutes, three days of 24 hours. The actual two days take 2880,
    // and the remaining 1440 are the one day that is given back.
    leave().Precursor.input(createLeave(2, "4320,24"));
    await form.isReadyToSave();
    expect([leave()["Begin Offset"].readOnly, leave()["End Offset"].value]).toEqual([true, 1440]);
    leave()["Begin Day"].input("2024-05-01");
    leave()["End Day"].input("2024-05-02");
    await form.isReadyToSave();
    const texts = () => [
      leave().Precursor.value,
      leave()["!AdjLeaveDuration"].text,
      balance()["Remaining Minutes Detla"].text,
    ];
    const before = texts();
    expect(before.slice(1)).toEqual(["2 Days (48 hours total)", "1 Days"]);
    // No request has this id. The picker returns to the previous leave, the computed values stay,
    // and one message is shown.
    leave().Precursor.input("12345");
    await form.isReadyToSave();
    expect([texts(), info()["Vacation Type"].text, practice.boxTexts.length]).toEqual([before, "婚假", 1]);
    // This request exists but its scheme isn't a leave, so it is refused in the same way, with a
    // second message.
    const request = { scheme: schemeOf("计件统计"), applicantId: 1, state: 3, daysAgo: 9, form: {} };
    leave().Precursor.input(requestStoreOf(practice.server.company).addSampleRequest(request).id);
    await form.isReadyToSave();
    expect([texts(), info()["Vacation Type"].text, practice.boxTexts.length]).toEqual([before, "婚假", 2]);
  });

  it("is the initial value in a step whose approver enters the adjustment", async () => {
    await forms.open(
      `[Vacation Info]
      Employee:DWORD=1
      Vacation Type:DWORD=1
      [Leave Info]
      Actual Dur.:QWORD=0
      !LeaveDuration:STRING=480,8
      !AdjLeaveDuration:STRING=420,8`,
      { editable: false },
    );
    // The approver's blank section starts with the difference of the saved durations, 480 - 420 =
    // 60. No balance was saved with the request, so the result builds on today's 2400 minutes.
    await forms.open(adjusted(), { level: 1, isBlank: true });
    expect([balance()["Remaining Minutes Detla"].value, shown()[1]]).toEqual([
      60,
      "5 Days and 1 hours (41 hours total)",
    ]);
  });
});

it("the adjustment after a trip is the trip's number of days", async () => {
  const form = await begin("出差补休", schemeOf("出差补休").steps[0]!.fields!.toIni());
  const travel = forms.model.fields["Travel Info"];
  info()["Vacation Type"].input(1);
  // Both the first and the last day count, so May 1 to May 3 are 3 days of 1440 minutes. Type 1
  // shows these 4320 minutes as 72 hours and type 2 as 3 days. A change of type recomputes the
  // adjustment from the trip instead of leaving it at 0.
  travel["!Begin Day"].input("2024-05-01");
  travel["!End Day"].input("2024-05-03");
  expect([travel.Days.text, balance()["Remaining Minutes Detla"].text]).toEqual([
    "3 Days (72 hours total)",
    "72 Hours",
  ]);
  info()["Vacation Type"].input(2);
  expect(balance()["Remaining Minutes Detla"].text).toBe("3 Days");
  // The begin is now after the end, so the end is cleared, and without a duration the adjustment
  // returns to 0.
  travel["!Begin Day"].input("2024-05-04");
  expect([travel["!End Day"].value, travel.Days.value, balance()["Remaining Minutes Detla"].value]).toEqual([
    "",
    null,
    0,
  ]);
  const trips = vi.spyOn(models().GetWorkFlowMgr(), "LoadEntityById");
  // "0" means that no trip is picked, so there is nothing to load.
  travel.Precursor.input("0");
  await form.isReadyToSave();
  expect(trips).not.toHaveBeenCalled();
});

it("the adjustment after a compensation is its duration; another vacation type clears both", async () => {
  const form = await begin("假期补偿", schemeOf("假期补偿").steps[0]!.fields!.toIni());
  const compensation = forms.model.fields["Compensation Info"]["Comp. Minutes"];
  info()["Vacation Type"].input(1);
  compensation.input(90);
  expect([
    balance()["Remaining Minutes Detla"].value,
    lines(form.toTree().ObtainSubkey("Compensation Info")).sort(),
  ]).toEqual([90, ["!Comp. Minutes:STRING=1.5,h", "Comp. Minutes:DWORD=90"]]);
  // The compensation has to be cleared together with the adjustment, because its 90 minutes were
  // entered in hours and the new type counts in units of 1440.
  info()["Vacation Type"].input(2);
  expect([compensation.value, compensation.unit, balance()["Remaining Minutes Detla"].value]).toEqual([null, 1440, 0]);
});

it('the picked trip fills in its days; only the latest pick counts, and "none" clears them', async () => {
  const form = await begin("出差补休", schemeOf("出差补休").steps[0]!.fields!.toIni());
  const travel = forms.model.fields["Travel Info"];
  const texts = () => [
    travel["!Begin Day"].text,
    travel["!End Day"].text,
    travel["!Destinations"].text,
    travel.Days.value,
  ];
  // Adds a trip of employee 1 that starts on 2024-03-01 and returns its id. The last day is
  // included, so the end is `days - 1` days after the begin: 3 days end on March 3.
  const trip = (days: number, place: number) => {
    const begin = 1_709_251_200_000_000n;
    const span = { "Begin Day": begin, "End Day": begin + BigInt(days - 1) * 86_400_000_000n, "End Offset": 1440 };
    const filed = { Employee: 1, Destination: place, ...span };
    const serverRequests = requestStoreOf(practice.server.company);
    return serverRequests.addSampleRequest({
      scheme: schemeOf("出差"),
      applicantId: 1,
      state: 3,
      daysAgo: 9,
      form: { "Travel Info": filed },
    }).id;
  };
  const [short, long] = [trip(1, 102), trip(3, 103)];
  const requests = models().GetWorkFlowMgr();
  // Taken before the spy replaces the method, and bound so that the held call still runs on its
  // manager.
  const load = requests.LoadEntityById.bind(requests);
  const replies: (() => void)[] = [];
  // Holds back only the first load, that of the short trip, until its entry in `replies` is
  // called. The load of the long trip passes through and therefore finishes first.
  vi.spyOn(requests, "LoadEntityById").mockImplementationOnce(async (id) => {
    await new Promise<void>((resolve) => replies.push(resolve));
    return load(id);
  });
  info()["Vacation Type"].input(1);
  travel.Precursor.input(short);
  travel.Precursor.input(long);
  await form.isReadyToSave();
  replies[0]!();
  // The late reply should have no effect, so there is nothing to wait for. The short delay gives
  // it time to do harm if it weren't ignored.
  await new Promise((resolve) => setTimeout(resolve, 5));
  expect([texts(), balance()["Remaining Minutes Detla"].value]).toEqual([
    ["2024-03-01", "2024-03-03", "杭州", 3],
    4320,
  ]);
  travel.Precursor.input("0");
  expect([texts(), balance()["Remaining Minutes Detla"].value]).toEqual([["", "", "", null], 0]);
});

it("third-party code can set the values of the sections", () => {
  const [model, form] = [new CWftChangeVacation(), new CConfig()];
  // Sets the section through the model's flat properties rather than its fields. What isn't given,
  // such as the roll-in balances, is exported as "0,0".
  model.ResetVacationAdj({
    nRemainingMinutesDetla: 2880,
    stBeforeAdjRemainingMinutesSRV: "1440,24",
    stAdjDurationsSaveRawValue: "2,d",
    stAdjDurationsResultSaveRawValue: "4320,24",
    nRollInMinutesDetla: 0,
    stAdjRollDurationsSaveRawValue: "0,d",
    nRemainingTimesDetla: 4,
    nRemainingTimesSRV: 3,
    nAdjTimesSV: 1,
    nAdjTimesResultSV: 4,
    stRemarks: "x",
  });
  // These are derived on reading: the raw "2,d" gives the number 2, and "1440,24" gives the text
  // for one day of 24 hours.
  const { nAdjDurationSaveValue, stAdjDurationsSaveRawValue, stBeforeAdjRemainingMinutesSRVTxt } = model.iVacationAdj;
  expect([nAdjDurationSaveValue, stAdjDurationsSaveRawValue, stBeforeAdjRemainingMinutesSRVTxt]).toEqual([
    2,
    "2,d",
    "1 Days (24 hours total)",
  ]);
  model.ExportVacationAdj(form);
  model.ResetLeaveInfo({
    stPrecursor: "7",
    stBeginDay: "2024-03-01",
    stBeginOffset: "09:00",
    stLeaveDurationSRV: "480,8",
    stAdjBeginDay: "2024-03-02",
    stAdjEndOffset: "24:00",
    stLeaveAdjDurationSRV: "390,8",
  });
  // The adjusted end day wasn't given. It is exported as this number, while the planned end day,
  // also not given, is exported as 0.
  expect(model.GetLeaveInfoAdjEndDaySV()).toBe("-62135596800000000");
  const { stBeginOffset, stAdjBeginDay, stAdjEndOffset, stLeaveAdjDurationSRV } = model.iLeaveInfo;
  expect([stBeginOffset, stAdjBeginDay, stAdjEndOffset, stLeaveAdjDurationSRV]).toEqual([
    "09:00",
    "2024-03-02",
    "24:00",
    "390,8",
  ]);
  model.ExportLeaveInfo(form);
  model.ResetCompensationInfo({ nCompMinutes: 90, stCompMinutesSRV: "1.5,h" });
  model.ExportCompensationInfo(form);
  // In the exported leave, names with "!" hold the planned times and those without it the adjusted
  // ones. Clock times become minutes, so "09:00" is 540 and "24:00" is 1440. Blank lines are
  // dropped and the rest sorted, so the order of export doesn't matter.
  expect(lines(form).filter(Boolean).sort()).toEqual(
    lines(
      tree(`[Vacation Adj.]
        Remaining Minutes Detla:DWORD=2880
        Roll-in Minutes Detla:DWORD=0
        Remaining Times Detla:DWORD=4
        Remarks:STRING=x
        !Before Adj Remaining Minutes:STRING=1440,24
        !AdjDurations:STRING=2,d
        !AdjDurationsResult:STRING=4320,24
        !Before Adj Roll Minutes:STRING=0,0
        !AdjRollDurations:STRING=0,d
        !AdjRollDurationsResult:STRING=0,0
        !Remaining Times:STRING=3
        !AdjTimes:STRING=1
        !AdjTimesResult:STRING=4
        [Leave Info]
        Actual Dur.:QWORD=0
        Precursor:QWORD=7
        Begin Day:QWORD=1709337600000000
        Begin Offset:DWORD=0
        End Day:QWORD=-62135596800000000
        End Offset:DWORD=1440
        !AdjLeaveDuration:STRING=390,8
        !Begin Day:QWORD=1709251200000000
        !Begin Offset:DWORD=540
        !End Day:QWORD=0
        !End Offset:DWORD=0
        !LeaveDuration:STRING=480,8
        [Compensation Info]
        Comp. Minutes:DWORD=90
        !Comp. Minutes:STRING=1.5,h`),
    )
      .filter(Boolean)
      .sort(),
  );
});

it("the successor of a rejected request is linked to the same requests", async () => {
  const form = await begin("销假");
  const cfgModelForm = tree("[Leave Info]\nPrecursor:QWORD=11\n[Travel Info]\nPrecursor:QWORD=0");
  // Called directly with only the two properties of the rejected request that it reads. The trip's
  // precursor of "0" means none, so it must not appear among the requests to link.
  (vacationAdjustmentRequestType.prepareSuccessor as (form: object, from: object) => void)(form, {
    nModelWfeId: "7",
    cfgModelForm,
  });
  expect([info().Precursor.value, forms.model.fields["Leave Info"].Precursor.readOnly]).toEqual(["7", true]);
  // the leave is linked first, because the adjustment depends on it
  expect(findRequestsToLink(form.requestPickers)).toEqual(["11", "7"]);
});

it("the type of a request with a precursor is fixed until the employee changes", async () => {
  // A saved request with a precursor opens with its type locked. A new employee clears the
  // precursor to "0", which unlocks the type, and type 1 is chosen again because employee 2 has it
  // too.
  const form = await forms.open("[Vacation Info]\nPrecursor:QWORD=7\nEmployee:DWORD=1\nVacation Type:DWORD=1");
  const { Employee: employee, "Vacation Type": type } = info();
  expect(type.readOnly).toBe(true);
  employee.input(2);
  await form.isReadyToSave();
  expect([type.readOnly, type.value, info().Precursor.value]).toEqual([false, 1, "0"]);
});

it("vacation types that arrive late for a previous employee are ignored", async () => {
  const form = await begin("假期调整");
  const { Employee: employee, "Vacation Type": type } = info();
  type.input(1);
  const types = models().mdlHRAMMgr!.getVacationTypeMgr();
  const answers: (() => void)[] = [];
  // Replies are queued in `answers` and sent by hand. Employee 2 would get all types, including
  // the earlier choice 1; any other employee gets only type 3.
  types.loadVacationTypesOfEmployee = ((id: number) =>
    new Promise((resolve) => {
      const value =
        id === 2 ? types.getVacationTypesIndexedById().filter(Boolean) : [types.getVacationTypesIndexedById()[3]];
      answers.push(() => resolve({ bOk: true, value }));
    })) as never;
  employee.input(2);
  await vi.waitFor(() => expect(answers.length).toBe(1));
  // Employee 3 is chosen while the reply for employee 2 is still open. If that reply were used,
  // the form would offer all types and choose type 1 again, instead of one choice and no type.
  employee.input(3);
  answers[0]!();
  await vi.waitFor(() => expect(answers.length).toBe(2));
  answers[1]!();
  await form.isReadyToSave();
  expect([type.value, type.choices.length]).toEqual([null, 1]);
});

it("a balance that arrives late for a previous employee is ignored", async () => {
  const users = models().GetUserMgr();
  const load = users.loadUser.bind(users);
  // Replaced with the real resolver once the held load starts; until then, calling it does
  // nothing.
  let answer = () => {};
  vi.spyOn(users, "loadUser").mockImplementationOnce((async (id: number) => {
    await new Promise<void>((resolve) => {
      answer = resolve;
    });
    return load(id);
  }) as never);
  const { sections } = practice.server.company.people.get(2)!;
  sections.WriteDWord("#user.hr.vacation.\\1", "_Remaining Minutes", 60);
  // The promise is kept instead of awaited, because the balance load of employee 1 is being held
  // back. It is awaited at the end, after `answer` has released the load.
  const opened = forms.open(`[Vacation Info]
    Employee:DWORD=1
    Vacation Type:DWORD=1
    [Vacation Adj.]
    Remaining Minutes Detla:DWORD=120`);
  // The employee may change only once the first load is under way. Otherwise the held call could
  // be that of employee 2, and the test would check nothing.
  await vi.waitFor(() => expect(users.loadUser).toHaveBeenCalled());
  info().Employee.input(2);
  await vi.waitFor(() => expect(shown()[0]).toBe("1 hours"));
  answer();
  await opened;
  // The 2400 minutes of employee 1 arrive last but must not replace the 60 of employee 2. The
  // draft's adjustment of 120 was meant for employee 1 and was reset by the change.
  expect([shown()[0], balance()["Remaining Minutes Detla"].value]).toEqual(["1 hours", 0]);
});
