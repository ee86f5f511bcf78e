/*
 * Tests the attendance tables through their managers against a server in the same process. Each
 * test starts a fresh practice, then loads tables by requests or fills them directly from INI
 * text, and checks names, choices and what is sent. Some tests refuse a call or start another
 * server to see how the tables behave on errors and incomplete answers. The last test takes a
 * schedule rule through loading, saving and the desktop editor's changes.
 */
import { readFile } from "node:fs/promises";
import { beforeEach, describe, expect, it } from "vitest";
import type { CConfig } from "#records";
import { startInProcessServer } from "../../server/for-tests/in-process.ts";
import { type Practice, startPractice, tree } from "./for-tests/start-practice.ts";
import { attendanceModel } from "./managers.ts";

let practice: Practice;
beforeEach(async () => {
  practice = await startPractice();
});

/**
 * A rule counts as in use only with an explicit 0 here. The test of names below shows that a rule
 * without this value is treated as former, too.
 */
const live = "Deprecated:QWORD=0";
const retired = "Deprecated:QWORD=1609459200000000";

describe("the tables", () => {
  it("load in one request; a missing part clears its table, an error changes nothing", async () => {
    await attendanceModel().BatchRetriveList();
    expect(attendanceModel().getScheduleRuleMgr().GetNameById(2)).toBe("夜班");
    expect(attendanceModel().GetAmPrdMgr().GetComboInfo().at(-1)).toEqual([0, "〈Any〉", ""]);
    expect(attendanceModel().GetDefaultCheckTypeMgr().GetDefaultCheckTypeInfo()).toEqual([
      ["0", 2],
      ["10", 1],
    ]);
    const call = "GET /KVB/DAPI/HR/AM/BatchRetriveList";
    practice.server.refusedCalls.add(call);
    await attendanceModel().BatchRetriveList();
    // The names from the first load are still there, and no message box was shown for the refused
    // call.
    expect([attendanceModel().getVacationTypeMgr().GetNameById(1), practice.boxTexts]).toEqual(["年假", []]);
    // This answer has only the schedule rules. The vacation types and default attendance types
    // loaded before must therefore be emptied, not kept.
    startInProcessServer([() => ({ [call]: () => tree(`[SchdRule\\Content\\1]\nName:STRING=A\n${live}`) })]);
    await attendanceModel().BatchRetriveList();
    expect(attendanceModel().getScheduleRuleMgr().GetNameById(1)).toBe("A");
    expect([
      attendanceModel().getVacationTypeMgr().getVacationTypesIndexedById(),
      attendanceModel().GetDefaultCheckTypeMgr().GetDefaultCheckTypeInfo(),
    ]).toEqual([[], []]);
  });

  it("of default attendance types accept grades as numbers", async () => {
    const sentGrades: string[] = [];
    const saveTypes = ({ body }: { body: CConfig }) => void sentGrades.push(body.toIni());
    startInProcessServer([() => ({ "POST /KVB/DAPI/HR/AM/DftAT/ResetAll": saveTypes as never })]);
    await attendanceModel()
      .GetDefaultCheckTypeMgr()
      .ResetAll([[10, 1]]);
    // The grade was given as the number 10, though the manager's own list has it as the text "10".
    // It must become the name of the value.
    expect(sentGrades.join()).toContain("10:DWORD=1");
  });

  it("load one after the other on refresh; the first error is shown and stops the refresh", async () => {
    practice.server.calls.length = 0;
    await attendanceModel().RefreshAll();
    expect([practice.server.calls.length, practice.boxTexts]).toEqual([4, []]);
    practice.server.refusedCalls.add("GET /KVB/DAPI/HR/AM/VA/Type/RetriveList");
    await attendanceModel().RefreshAll();
    // The calls aren't counted anew: 4 from the first refresh and 2 from the second. The second
    // refresh stops at the refused call, so its other two requests aren't made.
    expect([practice.server.calls.length, practice.boxTexts.length]).toEqual([6, 1]);
  });

  it("have names of current, former and unknown schedule rules, and the choices of a site", () => {
    const rules = attendanceModel().getScheduleRuleMgr();
    const rule = (id: number, state = live) => `[Content\\${id}]\nName:STRING=R${id}\nDayLen:DWORD=450\n${state}\n`;
    // Rule 12 comes before 7 to show that the choices don't keep the order of the answer. Rule 9
    // is retired, and 8 has no state.
    rules.refill(tree(rule(12) + rule(7) + rule(9, retired) + rule(8, "")));
    expect([0, 12, 9, 8, 77].map((id) => rules.GetNameById(id))).toEqual([
      "〈None〉",
      "R12",
      "[Former] R9",
      "[Former] R8",
      "〈Invalid〉",
    ]);
    expect(rules.listScheduleRuleChoices().map(([id]) => id)).toEqual([7, 12, 0]);
    // The empty part becomes 0 and is dropped, 7 is excluded, 9 is retired and 77 is unknown. 12
    // was asked for twice, so it is returned twice.
    expect(rules.listScheduleRuleChoicesByIds("12,,7,12,9,77", 7).map(([id]) => id)).toEqual([12, 12]);
    expect([rules.listScheduleRuleChoicesByIds(""), rules.listScheduleRuleChoicesByIds(["7"], 0).length]).toEqual([
      [],
      1,
    ]);
    // The stored 450 minutes are 7.5 hours. No rule has the id 0, so its hours are 0.
    expect([rules.hoursPerDayOf(12), rules.hoursPerDayOf(0)]).toEqual([7.5, 0]);
  });

  it("have separate names for an earlier revision", () => {
    const rules = attendanceModel().getScheduleRuleMgr();
    rules.refill(tree(`[Content\\8]\nName:STRING=B\n${live}`));
    rules.refillPastList(tree(`[Content\\8]\nName:STRING=Old B\n${live}`));
    // The second argument selects the list for the earlier revision. Filling that list must not
    // change the current names.
    expect([rules.GetNameById(8, true), rules.GetNameById(8)]).toEqual(["Old B", "B"]);
  });

  it("have a valid file with the default options of a new schedule rule", async () => {
    const text = await readFile("modules/attendance/config/default_cust_opt/schd_rule.ini", "utf8");
    // The text must come out exactly as it was read, so the order and notation of the values in
    // the file matter.
    expect(tree(text).toIni()).toBe(text);
  });

  it("save a schedule rule's week and holidays unchanged, and accept the desktop editor's rows", async () => {
    const rules = attendanceModel().getScheduleRuleMgr();
    practice.server.userId = 4;
    await rules.load(1);
    const rule = rules.getCurrent();
    expect(rule.gSchedule[0]).toEqual(["0", "09:00", "12:00", "13:00", "18:00"]);
    // The third holiday has sequence 4 because sequences start at 2. The last row is the workday
    // that ScheduleRuleForEditor appends on loading.
    expect(rule.gHolidays.slice(-2)).toEqual([
      ["02", 3, 3, true, "国庆节", 4],
      [0, "Workday", 1.5, true, "", 1, true],
    ]);
    const before = rule.Export();
    expect([before.ObtainSubkey("Schedule").listSubkeyNames(false).length, before.ReadDWord("", "DayLen")]).toEqual([
      7, 480,
    ]);
    // Three keys for four rows: the workday row isn't exported.
    expect(before.ObtainSubkey("Holidays").listSubkeyNames(false)).toEqual(["00", "01", "02"]);
    rule.stName = "新工时";
    expect((await rules.save()).bOk).toBe(true);
    await rules.load(1);
    expect(rules.getCurrent().Export().ObtainSubkey("Schedule").toIni()).toBe(before.ObtainSubkey("Schedule").toIni());
    // the desktop's editor sets objects instead of arrays
    rule.gSchedule = [{ WeekDay: 1, BeginofDay: "08:00", BeginofBreak: "", EndofBreak: "", EndofDay: "24:00" }];
    // 101 rows bring the last key to 100, one digit longer than "00", to show that rows beyond 99
    // are kept.
    rule.gHolidays = Array.from({ length: 101 }, () => ({
      TimdPeriod: 4,
      OvertimePayRate: 2.5,
      IncludedInWorkingHours: true,
      Remarks: "x",
    }));
    // An empty `nMaxForward` switches off both windows. Before Holiday inside Stop Work keeps its
    // own value and must still be sent.
    rule.iPunchRule.iStartWork.nMaxForward = "" as never;
    rule.iPunchRule.iStopWork.nMaxForward = "" as never;
    // 490 / 60 has no exact binary form, so this checks that the export comes back to exactly 490
    // minutes.
    rule.nDayLen = 490 / 60;
    const edited = rule.Export();
    // "24:00" is 24 × 60 = 1440 minutes. The default 9 would show up if "End of Break" were
    // missing, so the 0 proves that an empty time is sent.
    expect([edited.ReadDWord("Schedule\\1", "End of Day"), edited.ReadDWord("Schedule\\1", "End of Break", 9)]).toEqual(
      [1440, 0],
    );
    expect([edited.ReadDouble("Holidays\\100", "Overtime pay rate"), edited.ReadDWord("", "DayLen")]).toEqual([
      2.5, 490,
    ]);
    // a punch window without "Max. Forward" isn't sent
    const windows = edited.ObtainSubkey("Punch Rule");
    // The two values are Max. Early and Max. Forward of Before Holiday. Start Work is gone
    // entirely, and so are Stop Work's own values.
    expect([windows.listSubkeyNames(false), windows.listValueNames().length]).toEqual([["Stop Work"], 2]);
  });
});
