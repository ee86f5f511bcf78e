/*
 * Tests the attendance managers against a server that answers within the same process. Before each
 * test a new server and new managers are set up as the shared models, and the markup of message
 * boxes is gathered in `boxes`. A test picks who asks through `server.userId`, makes calls fail
 * through `server.refused`, or calls `answerInProcess` again with handlers of its own. Others pass
 * text through `tree` straight into a manager or type, then compare what it shows and what its
 * `Export` writes back.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { CConfig, CSV } from "#records";
import shellPack from "../../lpk/en/main/shell.json";
import { answerInProcess, type InProcess } from "../../server/in-process.ts";
import { tree } from "../../server/ini.ts";
import { setMainPack } from "../../src/app/lpk.ts";
import { setModels } from "../../src/app/models.ts";
import { screens } from "../../src/app/screens.ts";
import { CLangPack } from "../../src/core/lang-pack.ts";
import { CModelMgr } from "../../src/model/model-mgr.ts";
import { completeManagers } from "./complete-managers.ts";
import desktop from "./lpk/en/desktop.json";
import main from "./lpk/en/main.json";
import requests from "./lpk/en/requests.json";
import texts from "./lpk/en/texts.json";
import { CHRAMModelMgr } from "./model-mgr.ts";
import attendanceArea from "./practice.ts";
import { CVacationType } from "./vacation-type.ts";

let server: InProcess;
let root: CModelMgr;
let attendance: CHRAMModelMgr;
const boxes: string[] = [];

beforeEach(async () => {
  // With equal keys the later pack wins, as in any spread.
  setMainPack(new CLangPack({ ...shellPack, ...requests, ...texts, ...main, ...desktop }));
  server = answerInProcess([attendanceArea]);
  server.userId = 1;
  root = new CModelMgr();
  attendance = new CHRAMModelMgr();
  // The module's manager hangs on the root under the name that `attendance.ts` reads, so code that
  // goes through the shared models finds this test's instance.
  setModels(Object.assign(root, { mdlHRAMMgr: attendance }));
  completeManagers();
  await root.GetAppMgr().GetSelfInfo();
  // The array is emptied, not replaced, because it is one constant shared by all tests. This comes
  // after the login above, so each test starts with no boxes.
  boxes.length = 0;
  screens.showBox = ({ markup }) => boxes.push(markup);
});

const live = "Deprecated:QWORD=0";
/**
 * A time other than 0 marks an entry as former. The rules below show that an entry without the
 * value counts as former as well.
 */
const retired = "Deprecated:QWORD=1609459200000000";

describe("the tables", () => {
  it("come in one answer; a part that is missing empties its table, a failure leaves all as they were", async () => {
    await attendance.BatchRetriveList();
    expect(attendance.GetSchdRuleMgr().GetNameById(2)).toBe("夜班");
    expect(attendance.GetAmPrdMgr().GetComboInfo().at(-1)).toEqual([0, "〈Any〉", ""]);
    expect(attendance.GetDefaultCheckTypeMgr().GetDefaultCheckTypeInfo()).toEqual([
      ["0", 2],
      ["10", 1],
    ]);
    const call = "GET /KVB/DAPI/HR/AM/BatchRetriveList";
    server.refused.add(call);
    await attendance.BatchRetriveList();
    // The name is still known after the refusal, so the old tables stayed. No box was shown
    // either, unlike with `RefreshAll` below.
    expect([attendance.GetVaTypeMgr().GetNameById(1), boxes]).toEqual(["年假", []]);
    // This answer has only the part with the rules. The call succeeds, so the vacation types and
    // check types must end up empty instead of keeping their old rows.
    answerInProcess([() => ({ [call]: () => tree(`[SchdRule\\Content\\1]\nName:STRING=A\n${live}`) })]);
    await attendance.BatchRetriveList();
    expect(attendance.GetSchdRuleMgr().GetNameById(1)).toBe("A");
    expect([
      attendance.GetVaTypeMgr().GetVaTypes(),
      attendance.GetDefaultCheckTypeMgr().GetDefaultCheckTypeInfo(),
    ]).toEqual([[], []]);
  });

  it("are listed one after the other up to the first failure, which is told", async () => {
    await attendance.RefreshAll();
    expect([server.asked.length, boxes]).toEqual([5, []]);
    server.refused.add("GET /KVB/DAPI/HR/AM/VA/Type/RetriveList");
    await attendance.RefreshAll();
    // The count of calls goes up by only two, from 5 to 7: the refused list ends the run, and the
    // lists after it aren't asked for.
    expect([server.asked.length, boxes.length]).toEqual([7, 1]);
  });

  it("name rules in service, former and unknown ones, and offer those of a site", () => {
    const rules = attendance.GetSchdRuleMgr();
    const rule = (id: number, state = live) => `[Content\\${id}]\nName:STRING=R${id}\nDayLen:DWORD=450\n${state}\n`;
    // The rules come unsorted: 12 and 7 in service, 9 retired, and 8 without any `Deprecated`
    // value.
    rules.RefreshSchdRuleTbl(tree(rule(12) + rule(7) + rule(9, retired) + rule(8, "")));
    expect([0, 12, 9, 8, 77].map((id) => rules.GetNameById(id))).toEqual([
      "〈None〉",
      "R12",
      "[Former] R9",
      "[Former] R8",
      "〈Invalid〉",
    ]);
    // Only rules in service are offered, sorted by id, with the entry for 0 at the end.
    expect(rules.GetComboInfo().map(([id]) => id)).toEqual([7, 12, 0]);
    // The second argument leaves out rule 7. The empty part, the former rule 9 and the unknown 77
    // drop out too, while 12 stays twice, as it was given.
    expect(rules.GetComboInfoByIds("12,,7,12,9,77", 7).map(([id]) => id)).toEqual([12, 12]);
    expect([rules.GetComboInfoByIds(""), rules.GetComboInfoByIds(["7"], 0).length]).toEqual([[], 1]);
    // The length is stored in minutes and returned in hours: 450 / 60 = 7.5. Id 0 has no rule and
    // gives 0.
    expect([rules.dayLength(12), rules.dayLength(0)]).toEqual([7.5, 0]);
  });

  it("keep a rule's week and holidays when it is saved as it came", async () => {
    const rules = attendance.GetSchdRuleMgr();
    server.userId = 4;
    await rules.GetSchdRuleById(1);
    const rule = rules.GetCurSchdRule();
    expect(rule.gSchedule[0]).toEqual(["0", "09:00", "12:00", "13:00", "18:00"]);
    expect(rule.gHolidays.slice(-2)).toEqual([
      ["02", 3, 3, true, "国庆节", 4],
      [0, "Workday", 1.5, true, "", 1, true],
    ]);
    // Taken before any change, as the measure for what comes back after saving.
    const before = rule.Export();
    expect([before.ObtainSubkey("Schedule").GetAllSubkeys(false).length, before.ReadDWord("", "DayLen")]).toEqual([
      7, 480,
    ]);
    // The last row of `gHolidays`, the one for a workday with id 0, isn't written: only the three
    // holidays themselves get keys.
    expect(before.ObtainSubkey("Holidays").GetAllSubkeys(false)).toEqual(["00", "01", "02"]);
    rule.stName = "新工时";
    expect((await rules.ResetSchdRule()).bOk).toBe(true);
    await rules.GetSchdRuleById(1);
    // Only the name was changed, so the week that is read again after saving must match the first
    // export to the letter.
    expect(rules.GetCurSchdRule().Export().ObtainSubkey("Schedule").SaveIni()).toBe(
      before.ObtainSubkey("Schedule").SaveIni(),
    );
    // the desktop's editor has records
    rule.gSchedule = [{ WeekDay: 1, BeginofDay: "08:00", BeginofBreak: "", EndofBreak: "", EndofDay: "24:00" }];
    // With 101 holidays the last index is 100, which needs three digits although the keys are
    // otherwise padded to two.
    rule.gHolidays = Array.from({ length: 101 }, () => ({
      TimdPeriod: 4,
      OvertimePayRate: 2.5,
      IncludedInWorkingHours: true,
      Remarks: "x",
    }));
    // A limit that was left empty: the whole `Start Work` section is then missing from the export,
    // while `Stop Work` is still written.
    rule.iPunchRule.iStartWork.nMaxForward = "" as never;
    // 490 minutes are 8.1666… hours, which has no exact binary form. The export must still give
    // 490 whole minutes.
    rule.nDayLen = 490 / 60;
    const edited = rule.Export();
    // "24:00" becomes 24 × 60 = 1440. The empty end of the break is written as 0; if it were left
    // out, the default 9 would come back.
    expect([edited.ReadDWord("Schedule\\1", "End of Day"), edited.ReadDWord("Schedule\\1", "End of Break", 9)]).toEqual(
      [1440, 0],
    );
    expect([edited.ReadDouble("Holidays\\100", "Overtime pay rate"), edited.ReadDWord("", "DayLen")]).toEqual([
      2.5, 490,
    ]);
    expect(["Start Work", "Stop Work"].map((name) => edited.IsSubkeyExist(`Punch Rule\\${name}`))).toEqual([
      false,
      true,
    ]);
  });
});

describe("a vacation type", () => {
  // Minutes are stored unsigned, so 4294967236 stands for 4294967236 − 2^32 = −60. In the
  // expression `|` separates rows and a comma cells; the backticks keep the `|` in `b|c` from
  // splitting it.
  const rules = `[Rules\\00]
    Condition:STRING=Q,
    Num. of Minutes:DWORD=7200
    [Rules\\00\\CondiArgs\\AdvOpt]
    ~~CondiArgsCsvExpr:STRING=a,\`b|c\`|d
    [Rules\\01]
    Condition:STRING=LoS,12
    Num. of Minutes:DWORD=4294967236`;

  it("comes back with its grants, the coming solution, and what only the server reads", () => {
    const text = `Name:STRING=T
      With Nature Day:BOOL=yes
      _Auto Binding:BOOL=yes
      ${live}
      [Qualified Employees\\Expr]
      Rhs:STRING=5
      ${rules}
      [Pending Solution]
      Effective Day:QWORD=1709251200000000
      [Pending Solution\\Rules\\00]
      Condition:STRING=A,
      Num. of Minutes:DWORD=7200
      [Pending Solution\\Staging]
      Step Month:DWORD=3
      PA Algm.:DWORD=2`;
    const type = new CVacationType(5, tree(text));
    const [query, service] = type.gRules;
    // 7200 minutes / 1440 = 5 days. The second rule's condition is split at its comma into "LoS"
    // and "12", and its −60 minutes become a negative fraction of a day.
    expect(query!.slice(1, 5)).toEqual(["Q,", "", 5, -1]);
    expect([query![9], service!.slice(1, 4)]).toEqual([
      [["a", "b|c"], ["d"]],
      ["LoS", "12", -60 / 1440],
    ]);
    const [pending] = type.iPendingSolution.gRules;
    // The same 7200 minutes show here as 7200 / 60 = 120 hours, so the amount can't be read
    // without the unit beside it.
    expect([pending![3], pending![4], pending![10]]).toEqual([120, 0, 3]);
    expect([
      type.bEnableStaging,
      type.bUsePendingSolution,
      type.GetAlgorithmAndPAAlgmDisValue(type.iPendingStaging),
    ]).toEqual([false, true, "A1/Z"]);

    const sent = type.Export();
    // Reads the minutes back as signed numbers, which shows that neither the days, the hours nor
    // the negative fraction lost anything on the way.
    const minutes = ["Rules\\00", "Rules\\01", "Pending Solution\\Rules\\00"].map((path) =>
      CConfig.DWordToSigned(sent.ReadDWord(path, "Num. of Minutes")),
    );
    expect(minutes).toEqual([7200, -60, 7200]);
    expect(["Rules\\00", "Rules\\01"].map((path) => sent.IsSubkeyExist(`${path}\\CondiArgs`))).toEqual([true, false]);
    expect(CSV.Import(sent.ReadString("Rules\\00\\CondiArgs\\AdvOpt", "~CondiArgsCsvExpr"), "|", ",", "`")).toEqual([
      ["a", "b|c"],
      ["d"],
    ]);
    expect([sent.ReadString("Qualified Employees\\Expr", "Rhs"), sent.IsSubkeyExist("Staging")]).toEqual(["5", false]);
    // The default "none" tells a value that was written empty from one that wasn't written at all.
    expect(sent.ReadString("Use Conditions\\AdvOpt\\HrAm", "~EditCurVaTypeBindUserCsvExpr", "none")).toBe("");
    // `_Auto Binding` came with the text but isn't sent back, whereas the coming solution's
    // staging is.
    expect([sent.IsValueExist("", "_Auto Binding"), sent.ReadDWord("Pending Solution\\Staging", "PA Algm.")]).toEqual([
      false,
      2,
    ]);
    type.bUsePendingSolution = false;
    type.bChangeAutoBind = false;
    const less = type.Export();
    // With each switch off, its section is left out altogether, not written empty.
    expect(["Pending Solution", "Qualified Employees"].map((path) => less.IsSubkeyExist(path))).toEqual([false, false]);
  });

  it("waits for those that come first, also when they point at each other", () => {
    const types = attendance.GetVaTypeMgr();
    // `first` is the id of the type to be used up before this one; 0 means none. Below, 1 waits
    // for 2 and 2 for 3, while 4 and 5 wait for each other.
    const type = (id: number, first: number) =>
      `[Content\\${id}]\nPrecursor:DWORD=${first}\n_Auto Binding:BOOL=yes\n${live}\n`;
    types.RefreshVacationTbl(tree(type(1, 2) + type(2, 3) + type(3, 0) + type(4, 5) + type(5, 4)));
    const cfgExt = tree("[#user.hr.vacation.\\3]\n_Remaining Minutes:DWORD=30\n_Remaining Times:DWORD=4294967295");
    const user = attendance.GetExtUserMgr().CreateTempUseExtUser({ cfgExt, cfgPermInfo: new CConfig() });
    // Type 3 has 30 minutes left and holds back 2, and through it 1. The circle of 4 and 5 must
    // neither loop forever nor block them, and the unknown 99 isn't blocked.
    expect([1, 2, 3, 4, 99].map((id) => types.CanUse(id, user))).toEqual([false, false, true, true, true]);
    // With no times left type 3 counts as spent, although its 30 minutes remain. The 4294967295
    // before, −1 when read as signed, didn't count as spent.
    cfgExt.WriteDWord("#user.hr.vacation.\\3", "_Remaining Times", 0);
    const spent = attendance.GetExtUserMgr().CreateTempUseExtUser({ cfgExt, cfgPermInfo: new CConfig() });
    expect(types.CanUse(1, spent)).toBe(true);
  });

  it("keeps what the server works out when somebody changes its name", async () => {
    const types = attendance.GetVaTypeMgr();
    server.userId = 4;
    await types.GetVaTypeById(1);
    types.GetCurVaType().stName = "年休假";
    await types.ResetVacationType();
    await types.RetriveList();
    // The flags and the step of 3 months must still be there in the list that is fetched after
    // saving, though only the name was edited.
    const { stName, _bCanUse, _bAutoBinding, iStaging } = types.GetEntityById(1)!;
    expect([stName, _bCanUse, _bAutoBinding, iStaging.nStepMonth]).toEqual(["年休假", true, true, 3]);
  });

  it("that only an employee's list has keeps its name", async () => {
    const types = attendance.GetVaTypeMgr();
    const given: unknown[] = [];
    await types.RetriveListByUID(12, (...all: unknown[]) => given.push(all[0], all[1]));
    expect([(given[0] as unknown[]).length, given[1], types.GetNameById(2), types.GetNameById(77)]).toEqual([
      7,
      true,
      "婚假",
      "〈Invalid〉",
    ]);
    // The types of the employee's list aren't added to the choices: only the entry for none is
    // offered, while type 2 can still be named.
    expect(types.GetComboInfo(true)).toEqual([[0, "〈None〉", ""]]);
  });
});

describe("what an employee has", () => {
  // Logs in as `userId` but always loads person 1, so the results differ only by who is looking.
  // The vacation types are fetched before the person, because the rows take their names from them.
  async function own(userId: number) {
    server.userId = userId;
    await root.GetAppMgr().GetSelfInfo();
    root.GetAppMgr().InitVRInfo();
    await attendance.BatchRetriveList();
    await root.GetUserMgr().GetUserById(1);
    return attendance.GetExtUserMgr().SetCurSelUserExtInfo(root.GetUserMgr().ExportCurrentUser());
  }

  it("shows without hidden leave; whoever manages it sees all", async () => {
    const rows = (await own(1)).gVacation;
    expect(rows.map((row) => row[9])).toEqual(["年假", "婚假", "调休", "往年积假"]);
    const [annual, marriage, shifted] = rows;
    // A day of this leave counts 24 hours, 10 × 24 = 240, while a day of the annual leave below
    // counts 8, 5 × 8 = 40.
    expect(marriage![18]).toBe("10 Days (240 hours total)");
    expect([annual![2], annual![10], annual![11], annual![18]]).toEqual([
      `Duration: 1 Days (8 hours total), Last Day: ${new Date().getFullYear() + 1}-03-31`,
      "5 Days (40 hours total)",
      "〈Any〉",
      "4 Days (32 hours total) Every 3 month(s)",
    ]);
    expect([marriage![2], marriage![11], marriage![12]]).toEqual(["〈None〉", "1 Times", "10 Days (240 hours total)"]);
    expect([shifted![5], shifted![12]]).toEqual(["1 Days (8 hours total)", "0 hours"]);
    // Column 22 marks the hidden rows. Person 4 gets all six, and the two marked ones are just
    // what the four rows of person 1 lack.
    expect((await own(4)).gVacation.map((row) => row[22])).toEqual([false, false, false, true, false, true]);
  });

  it("is read signed, in the order of the types; nothing but the attendance type goes back", async () => {
    await attendance.BatchRetriveList();
    // Type 15 stands before 7 on purpose, to show that the rows are put in order. Its 4294967236
    // minutes must be read as −60.
    const cfgExt = tree(`[#user.hr.vacation.\\15]
      _Used Times:DWORD=2
      _Remaining Times:DWORD=3
      _Remaining Minutes:DWORD=4294967236
      _Roll-in Minutes:DWORD=60
      _Roll-in Last Day:QWORD=-62135596800000000
      [#user.hr.vacation.\\7]
      _Used Times:DWORD=1
      [#user.hr.attendtype.]
      Attendant Type:DWORD=4
      Old:DWORD=1`);
    const info = { cfgExt, cfgPermInfo: tree("~#user.hr.vacation.:DWORD=1") };
    const user = attendance.GetExtUserMgr().CreateTempUseExtUser(info);
    const [first, second] = user.gVacation;
    // A missing last day reads as 0 and shows as the first day of 1970. Type 15 isn't in the
    // table, so it has no valid name.
    expect([first![0], first![8], second![0], second![9]]).toEqual(["7", "1970-01-01", "15", "〈Invalid〉"]);
    // The total is worked out from 2 used and 3 remaining times, 2 + 3 = 5. The far negative last
    // day shows as no limit.
    expect([second![2], second![4], second![11], second![13]]).toEqual([
      "Duration: 1 hours, Last Day: 〈Any〉",
      -60,
      "5 Times",
      "3 Times",
    ]);
    expect([user.VacationCanRead(), user.VacationCanWrite()]).toEqual([true, false]);
    const before = cfgExt.ObtainSubkey("#user.hr.vacation.").SaveIni();
    user.Export(info);
    expect(cfgExt.ObtainSubkey("#user.hr.vacation.").SaveIni()).toBe(before);
    // This section is written anew: `Old` is gone, and the value for manual scheduling is added
    // with its default.
    expect(cfgExt.ObtainSubkey("#user.hr.attendtype.").SaveIni().trim().split("\r\n")).toEqual([
      "Attendant Type:DWORD=4",
      "Manual Schd.:BOOL=no",
    ]);
    expect(cfgExt.IsSubkeyExist("#user.hr.scheduling.")).toBe(false);
  });
});

describe("the server counts", () => {
  // 2024-03-01 is a Friday, 2024-10-01 a holiday that some leave includes
  const day = (text: string) => String(Date.parse(text) * 1000);
  // Gives `false` when the call fails, which can't be mistaken for a duration of 0.
  const ask = async (UID: number, from: string, begin: number, to: string, end: number, more = {}) => {
    const span = { UID, BeginDay: day(from), BeginOffset: begin, EndDay: day(to), EndOffset: end };
    const answer = await attendance.GetSchdRuleMgr().CalcWorkingDuration({ ...span, ...more });
    return answer.bOk && answer.value;
  };

  it("working time by week, break, holidays and steps", async () => {
    // Friday to Monday has two working days, 2 × 480 = 960, or 1920 when option 2 counts all four.
    // From 11:30 to 13:20, without the break from 12:00 to 13:00, 50 minutes remain, which become
    // 30, or 60 when rounded up.
    const table: [unknown, number][] = [
      [await ask(1, "2024-03-01", 0, "2024-03-04", 1440), 960],
      [await ask(1, "2024-03-01", 0, "2024-03-04", 1440, { nHDayOpt: 2 }), 1920],
      [await ask(1, "2024-03-01", 690, "2024-03-01", 800), 30],
      [await ask(1, "2024-03-01", 690, "2024-03-01", 800, { bRoundUp: true }), 60],
      [await ask(1, "2024-05-01", 0, "2024-05-01", 1440, { nHDayOpt: 1 }), 0],
      [await ask(1, "2024-10-01", 0, "2024-10-01", 1440, { nHDayOpt: 1 }), 480],
      [await ask(1, "2024-10-01", 0, "2024-10-01", 1440, { nHDayOpt: "" }), 0],
    ];
    for (const [found, expected] of table) expect(found).toBe(expected);
    // a night shift
    server.company.people.get(5)!.ext.WriteDWord("#user.hr.scheduling.", "_Schd Rule", 2);
    // From 22:00 to 06:00 on the next day are 480 minutes; the result is 30 less.
    expect(await ask(5, "2024-03-01", 1320, "2024-03-02", 360)).toBe(450);
    const rules = attendance.GetSchdRuleMgr();
    // From 23:00 to 01:00: the span crosses midnight and still counts as a single day of the night
    // shift.
    const night = { UID: 5, BeginDay: day("2024-03-01"), BeginOffset: 1380, EndDay: day("2024-03-02"), EndOffset: 60 };
    expect(await rules.CalcWorkingDurationInSingleDay(night)).toEqual({ bOk: true, value: 120 });
  });

  it("overtime before and after work, over midnight, and on free days", async () => {
    const overtime = async (date: string, BeginOffset: number, EndOffset: number, bCalcDoubleEnd = false) => {
      const answer = await attendance
        .GetSchdRuleMgr()
        .CalcOvertimeDuration({ UID: 1, Date: day(date), BeginOffset, EndOffset, bCalcDoubleEnd });
      return answer.bOk && answer.value;
    };
    // Work is from 09:00 to 18:00, so 07:00 to 20:00 has two hours at either end: one end counts
    // 120, both count 240. An end before the begin means the next day: 22:00 to 02:00 is 240. On
    // the free Saturday all the time counts.
    expect([
      await overtime("2024-03-01", 420, 1200),
      await overtime("2024-03-01", 420, 1200, true),
      await overtime("2024-03-01", 420, 600),
      await overtime("2024-03-01", 1320, 120),
      await overtime("2024-03-02", 600, 720),
    ]).toEqual([120, 240, 120, 240, 120]);
  });

  it("tells a failure, and lengths below zero", async () => {
    const call = "PUT /KVB/DAPI/HR/AM/SchdRule/CalcOvertimeDuration";
    const given: unknown[][] = [];
    const asked = { UID: 1, Date: "0", BeginOffset: 0, EndOffset: 0, bCalcDoubleEnd: false };
    const rules = attendance.GetSchdRuleMgr();
    // The largest unsigned number must arrive as −1. The callback gets the value, then whether the
    // call succeeded, then the error.
    answerInProcess([() => ({ [call]: () => tree("Duration:DWORD=4294967295") })]);
    await rules.CalcOvertimeDuration(asked, (...all: unknown[]) => given.push(all.slice(0, 2)));
    answerInProcess([]).refused.add(call);
    // On failure the callback is still called, with 0 as the value, so callers have to look at the
    // second argument.
    await rules.CalcOvertimeDuration(asked, (...all: unknown[]) => given.push(all.slice(0, 3)));
    expect(given).toEqual([
      [-1, true],
      [0, false, "err.practice.refused"],
    ]);
  });
});

describe("days", () => {
  const row = (id: number, more: string) => `[${id}]\nEmployee:DWORD=1\n${more}\n`;
  const call = "POST /KVB/DAPI/HR/AM/SVO/Attend/RetriveList";
  // Takes the local calendar date but gives its midnight in UTC, in microseconds. `Date.UTC`
  // accepts a day of 0 or less, so yesterday also works on the first of a month.
  const dayOf = (days: number) => {
    const date = new Date();
    return Date.UTC(date.getFullYear(), date.getMonth(), date.getDate() - days) * 1000;
  };
  const red = (text: string) => [{ text, tone: "no" }];

  it("come sorted by their ids and once; what the server didn't send is no time", async () => {
    const late = "Late & Early:DWORD=20\nAbsent:DWORD=480\nStart Attendant:DWORD=0";
    const bodies: CConfig[] = [];
    const list = ({ body }: { body: CConfig }) => {
      bodies.push(body);
      const [today, yesterday] = [0, 1].map(
        (days) => `Attendant Day:QWORD=${dayOf(days)}\nStateDesc:STRING=NE\n${late}`,
      );
      // The ids come as 12, 3, 7 to show the sorting. Row 12 has no day and no times, and its rule
      // is unknown.
      return tree(row(12, "SchdRule:DWORD=77") + row(3, today!) + row(7, yesterday!));
    };
    answerInProcess([() => ({ [call]: list })]);
    const days = attendance.GetAttendantLogMgr();
    await days.RetriveList({ nEmployee: 1, mixStatus: -1 });
    await days.RetriveList({ mixStatus: "E", nLastDay: "5", nOffset: 20, nLimit: 7 });
    // A status of −1 and a missing employee are left out of the request, and limit and offset
    // default to 20 and 0. The lines are sorted because their order doesn't matter.
    expect(bodies.map((body) => body.SaveIni().trim().split("\r\n").sort())).toEqual([
      ["Employee:DWORD=1", "Limit:DWORD=20", "Offset:DWORD=0"],
      ["Last Day:QWORD=5", "Limit:DWORD=7", "Offset:DWORD=20", "States:STRING=E"],
    ]);
    const [today, yesterday, nothing] = days.GetAttendantLogInfo();
    // Reading hands the rows over: a second call finds nothing, so a caller has to keep what it
    // got.
    expect(days.GetAttendantLogInfo()).toEqual([]);
    expect([today![0], yesterday![0], nothing![0]]).toEqual(["3", "7", "12"]);
    // nobody knows yet how today ends
    expect([today![14], today![15], today![16]]).toEqual([red("0.33 Hours"), "", ""]);
    // A start of 0 that was sent is midnight, while the stop that wasn't sent stays blank. 480
    // minutes show as 8 hours, and the two letters of the state become two texts.
    expect([yesterday![6], yesterday![7], yesterday![15], yesterday![16]]).toEqual([
      "00:00",
      "",
      red("8 Hours"),
      ["Normal", ", ", { text: "Late", tone: "no" }],
    ]);
    expect([nothing![6], nothing![14], nothing![20]]).toEqual(["", "0 Hours", "〈Invalid〉"]);
  });

  it("tell who asks for one what happened on it", async () => {
    const days = attendance.GetAttendantLogMgr();
    const asked = { nUserId: 1, stAttendantDay: "2000-01-03" };
    // The end offset is 4294966936 − 2^32 = −360. The text below shows it as 18:00, that is 1440 −
    // 360 = 1080 minutes, and the effect of 90 minutes as 1.5 hours.
    const gps = `[Punchs\\Stop GPS]
      Latitude:FLOAT=31.5
      [Workflows\\2]
      ProcID:QWORD=727415193600000001
      ProcType:DWORD=66579
      [Workflows\\2\\Affect Range]
      Begin Offset:DWORD=540
      End Offset:DWORD=4294966936
      Effect Duration:DWORD=90`;
    answerInProcess([() => ({ "POST /KVB/DAPI/HR/AM/SVO/Attend/Get": () => tree(`StateDesc:STRING=N\n${gps}`) })]);
    await days.GetAttendantLogById(asked);
    const { nStartAttendant, iPunch, gWorkflows } = days.GetCurAttendantLog();
    expect([
      nStartAttendant,
      iPunch.nStartWork,
      iPunch.bExistStartGPS,
      iPunch.bExistStopGPS,
      iPunch.iStopGPS.fLatitude,
    ]).toEqual(["00:00", "", false, true, 31.5]);
    // Section 2 is stored at index 2, so the length is 3 although only one workflow came. Its id
    // stays text, because a number that large would lose digits.
    expect([gWorkflows.length, gWorkflows[2]!.stProcID]).toEqual([3, "727415193600000001"]);
    const text = (type: number) => `T${type}`;
    const texts = { GetTypeDisValue: text, GetTimeDisValue: text, GetOperDisValue: text };
    const names = Array(3).fill("T66579");
    expect(days.GetCurAttendantLog().GetWorkflows(texts)).toEqual([
      ["727415193600000001", 66579, "", "From 09:00 To 18:00 (1.5 Hours)", ...names],
    ]);
    answerInProcess([]).refused.add("POST /KVB/DAPI/HR/AM/SVO/Attend/Get");
    await days.GetAttendantLogById(asked);
    // After a refusal the log that was read before stays the current one.
    expect(days.GetCurAttendantLog().stStateDesc).toBe("N");
  });

  it("can be searched by what the editor of queries offers", () => {
    const days = attendance.GetAttendantLogMgr() as never as Record<
      string,
      () => Record<number, (typed: string) => unknown>
    >;
    const sending = days.GetSetOperByValueField!();
    // Each entry turns typed text into the values to send: a time becomes minutes, 9 × 60 + 30 =
    // 570, and the states come in brackets with a second value.
    expect([sending[5]!("EA"), sending[8]!("09:30"), sending[10]!("12:00")]).toEqual([["[EA]", 7], [570], [720]]);
    expect((days.GetQueryField!() as never as unknown[][]).slice(0, 3)).toEqual([
      [0, "Record No."],
      [4, "Attendance Day"],
      [5, "Status"],
    ]);
  });
});

describe("a site", () => {
  it("without a range offers no punch; texts of ranges have the decimals that they need", () => {
    // Builds a site from text alone, without asking the server, and returns only its part for
    // punches.
    const site = (text: string) =>
      attendance.GetExtSiteMgr().CreateTempUseExtSite({ cfgExt: tree(text), cfgPermInfo: new CConfig() }).iGpsAtt;
    expect(site("X:DWORD=1")).toMatchObject({ fPunchRange: 0, stPunchRange: "0" });
    expect(site("[#site.hr.gps-att.]\nPunchRange:FLOAT=150.5").stPunchRange).toBe("150.5");
    expect(site("[#site.hr.gps-att.]\nPunchRange:FLOAT=100").stPunchRange).toBe("100");
  });

  it("has its sections written anew", () => {
    const info = { cfgExt: tree("[#site.hr.gps-att.]\nPunchRange:FLOAT=5\nOld:DWORD=1"), cfgPermInfo: new CConfig() };
    attendance.GetExtSiteMgr().CreateTempUseExtSite(info).Export(info);
    const written = info.cfgExt.ObtainSubkey("#site.hr.gps-att.");
    expect([written.ReadDouble("", "PunchRange"), written.IsValueExist("", "Old")]).toEqual([5, false]);
    // The scheduling section wasn't in the input, but the export writes it with an empty list;
    // otherwise the default "none" would come back.
    expect(info.cfgExt.ReadString("#site.hr.scheduling.", "AvaRules", "none")).toBe("");
  });

  it("counts a punch only when the server says so", async () => {
    const bodies: string[] = [];
    // The handler reads this at each call, so changing it later changes the next answer.
    let isValid = "yes";
    const punch = ({ body }: { body: CConfig }) => {
      bodies.push(body.SaveIni());
      // Made from local time, so that the text is 23:05 in any time zone. The 59 seconds are cut
      // off, not rounded up to 23:06.
      const time = new Date(2024, 2, 1, 23, 5, 59).getTime() * 1000;
      return tree(`IsValid:BOOL=${isValid}\nAttDay:QWORD=1709251200000000\nPunchTime:QWORD=${time}`);
    };
    answerInProcess([() => ({ "PUT /KVB/DAPI/HR/AM/SVO/Attend/GpsPunch": punch })]);
    const told: unknown[][] = [];
    const site = attendance.GetExtSiteMgr();
    await site.GpsPunch({ fLatitude: 1.5, fLongitude: 2 }, (...all) => told.push(all.slice(0, 4)));
    isValid = "no";
    await site.GpsPunch({ bOnlyCalcAttDay: true }, (...all) => told.push(all.slice(0, 4)));
    // The second answer carries a time and a day as well, but both are withheld because it isn't
    // valid. The last `true` says that the request itself succeeded.
    expect(told).toEqual([
      [true, "23:05", "2024-03-01", true],
      [false, "", "", true],
    ]);
    // The flag is sent only when the caller sets it, so an ordinary punch doesn't mention it at
    // all.
    expect(bodies.map((body) => body.includes("OnlyCalcAttDay"))).toEqual([false, true]);
  });
});
