/** Business trips and schedule changes. */
import { beforeEach, describe, expect, it } from "vitest";
import { type Practice, startPractice, tryForms } from "../for-tests/start-practice.ts";
import { CWftSchdRule, scheduleChangeRequestType } from "./schedule-change.ts";
import { CWftTravel, travelRequestType } from "./travel.ts";

/**
 * Set anew before each test, because the tests change the user, the refused calls and the stored
 * people.
 */
let practice: Practice;
beforeEach(async () => {
  practice = await startPractice();
});

describe("a business trip", () => {
  // Opens a blank trip whose scheme has all the columns of the form, so optional fields such as
  // Orgin take part. The last trip test shows what happens with fewer columns.
  const begin = async () => {
    const { model, open, exportColumns } = tryForms(practice, travelRequestType, CWftTravel);
    const form = await open(exportColumns(), { isBlank: true });
    return { form, info: model.fields["Travel Info"] };
  };

  it("has default values: the current user, whole days, by car", async () => {
    const { form, info } = await begin();
    const names = ["Employee", "!Dpt", "Begin Offset", "End Offset", "Travel Method", "MA Type", "!Duration"] as const;
    expect(names.map((name) => info[name].text)).toEqual([
      "林悦",
      "恒远精密\\销售部",
      "00:00",
      "24:00",
      "Car",
      "Without Allowance",
      "",
    ]);
    // The defaults alone aren't enough: the check stops at Orgin, the first required field without
    // a value. Once both places are entered, it passes.
    expect([form.check(), form.focused?.name]).toEqual([false, "Travel Info_Orgin"]);
    info.Orgin.input(102);
    info.Destination.input(103);
    expect([info.Destination.text, form.check()]).toEqual(["中国\\杭州", true]);
  });

  // The first case is 2 × 1440 + 1080 - 480 = 3480 minutes, which is 58 hours, or 2 days and 10
  // hours. In the last two cases the end is before the begin, so the text is empty and "0" is
  // saved.
  it.each([
    ["2024-03-01", 480, "2024-03-03", 1080, "2 Days and 10 hours (58 hours total)", "3480"],
    ["2024-03-01", 540, "2024-03-01", 900, "6 hours", "360"],
    ["2024-03-01", 0, "2024-03-01", 1440, "1 Days (24 hours total)", "1440"],
    ["2024-03-04", 0, "2024-03-01", 1440, "", "0"],
    ["2024-03-01", 900, "2024-03-01", 540, "", "0"],
  ])("from %s %i to %s %i lasts %j", async (beginDay, beginTime, endDay, endTime, text, minutes) => {
    const { form, info } = await begin();
    // The order of input matters for the last case: the end time is still 24:00 when the begin
    // becomes 900, so nothing is cleared until 540 is entered. In the case before it, the end day
    // is cleared at once, and the end time stays since the days differ.
    info["Begin Day"].input(beginDay);
    info["End Day"].input(endDay);
    info["Begin Offset"].input(beginTime);
    info["End Offset"].input(endTime);
    await form.isReadyToSave();
    expect([info["!Duration"].text, form.toTree().ReadString("Travel Info", "!Duration")]).toEqual([text, minutes]);
    // an end before the begin is cleared
    expect([info["End Day"].value, info["End Offset"].value]).toEqual([
      endDay < beginDay ? "" : endDay,
      endDay === beginDay && endTime < beginTime ? null : endTime,
    ]);
  });

  it("doesn't save optional values whose columns the scheme lacks", async () => {
    const { open } = tryForms(practice, travelRequestType, CWftTravel);
    // The scheme has just three columns. The times and the duration are saved all the same because
    // they are marked alwaysSaved, while Orgin, Travel Method and Reason are left out.
    const form = await open("[Travel Info]\nEmployee:DWORD=0\nBegin Day:QWORD=0\nEnd Day:QWORD=0", { isBlank: true });
    const names = form.toTree().ObtainSubkey("Travel Info").listValueNames(false);
    expect(names.map(({ stValue }) => stValue).sort()).toEqual(
      ["!Dpt", "!Duration", "!Employee", "Begin Day", "Begin Offset", "Employee", "End Day", "End Offset"].sort(),
    );
  });
});

describe("a schedule change", () => {
  const forms = () => tryForms(practice, scheduleChangeRequestType, CWftSchdRule);
  // Collects what the user sees, as texts, so that one comparison covers the employee, department,
  // current rule and offered rules.
  const shown = ({
    Employee,
    "!Dpt": department,
    "!OldSchdRule": current,
    SchdRule: rule,
  }: CWftSchdRule["fields"]["SchdRule Info"]) => [
    Employee.text,
    department.text,
    current.text,
    rule.choices.map(({ text }) => text),
  ];

  it("shows the employee's current rule, and offers the other rules of the employee's site", async () => {
    practice.server.userId = 4;
    const { model, open, exportColumns } = forms();
    const form = await open(exportColumns(), { isBlank: true });
    const info = model.fields["SchdRule Info"];
    // For this user the blank form starts without an employee, so nothing depends on one yet.
    expect(shown(info)).toEqual(["", "", "", []]);
    info.Employee.input(1);
    await form.isReadyToSave();
    expect(shown(info)).toEqual(["林悦", "恒远精密\\销售部", "标准工时", ["六天工时"]]);
    // the current rule is saved even without a new one
    expect(form.toTree().ReadDWord("SchdRule Info", "!OldSchdRule")).toBe(1);
    // A new rule is chosen here so that the next change of employee has something to clear.
    info.SchdRule.input(3);

    practice.server.refusedCalls.add("POST /KVB/LCore/Site/Get");
    info.Employee.input(5);
    // This is checked before waiting: the values of the previous employee, including the chosen
    // rule, are gone as soon as the employee changes, and the precursor query already uses the new
    // one.
    expect([...shown(info).slice(1), info.SchdRule.value, info.Precursor.query.nTarget]).toEqual(["", "", [], null, 5]);
    await form.isReadyToSave();
    // With just the site refused, the current rule still appears, but no rules can be offered. The
    // user gets one message.
    expect([shown(info)[2], shown(info)[3], practice.boxTexts.length]).toEqual(["标准工时", [], 1]);
    practice.server.refusedCalls.add("POST /KVB/LCore/User/Get");
    info.Employee.input(1);
    await form.isReadyToSave();
    // With the user's record refused as well, department and current rule stay empty too, and a
    // second message appears.
    expect([shown(info).slice(1), practice.boxTexts.length]).toEqual([["", "", []], 2]);
    const draft = form.toTree();
    // An unknown current rule is saved as 0. Opening the draft again, with the server answering,
    // must fill in what could not be loaded before.
    expect(draft.ReadDWord("SchdRule Info", "!OldSchdRule")).toBe(0);
    practice.server.refusedCalls.clear();
    await open(draft.toIni());
    expect(shown(model.fields["SchdRule Info"])).toEqual(["林悦", "恒远精密\\销售部", "标准工时", ["六天工时"]]);
  });

  it("keeps the values of a saved request, and offers the employee's present choices", async () => {
    practice.server.userId = 4;
    // The employee has no rule now, while the request below stores rule 2. This tells the saved
    // value apart from the present one.
    practice.server.company.people.get(1)!.sections.WriteDWord("#user.hr.scheduling.", "_Schd Rule", 0);
    const { model, open } = forms();
    const form = await open(
      "[SchdRule Info]\nEmployee:DWORD=1\n!Dpt:STRING=then\n!OldSchdRule:DWORD=2\nSchdRule:DWORD=3",
    );
    const info = model.fields["SchdRule Info"];
    // Department and old rule come from the request, but the choices follow the present state:
    // with no current rule to leave out, both rules are offered.
    expect([...shown(info), info.SchdRule.text]).toEqual([
      "林悦",
      "then",
      "夜班",
      ["标准工时", "六天工时"],
      "六天工时",
    ]);
    // Entering the same employee again counts as a change, so the stored values give way to the
    // present ones.
    info.Employee.input(1);
    await form.isReadyToSave();
    expect(info["!OldSchdRule"].text).toBe("〈None〉");
  });
});
