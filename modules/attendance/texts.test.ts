/*
 * Checks the texts that attendance requests and day states are shown with, in English and in
 * Chinese. Before each test a fresh attendance model is filled from small settings trees and
 * installed globally, because the formatters find names and day lengths there and not in their
 * arguments. The duration and summary tables format the same input twice, with the language pack
 * switched in between. Request contents are comma-separated cells whose positions depend on the
 * request's type and on its id.
 */
import { beforeEach, describe, expect, it } from "vitest";
import shellChs from "../../lpk/chs/main/shell.json";
import shellPack from "../../lpk/en/main/shell.json";
import { startInProcessServer } from "../../server/for-tests/in-process.ts";
import { parseTree } from "../../server/for-tests/ini.ts";
import { setLanguagePack } from "../../src/app/lpk.ts";
import { models, setModels } from "../../src/app/models.ts";
import { CLangPack } from "../../src/core/lang-pack.ts";
import { CModelMgr } from "../../src/model/model-mgr.ts";
import { formatMinutesAsDays } from "./durations.ts";
import requestsChs from "./lpk/chs/requests.json";
import textsChs from "./lpk/chs/texts.json";
import requests from "./lpk/en/requests.json";
import texts from "./lpk/en/texts.json";
import { CHRAMModelMgr } from "./model-mgr.ts";
import { formatStates, formatStatesWithoutProblems, formatStatesWithRedProblems, makeRedIfProblem } from "./states.ts";
import { getFirstDayCoveredByRequest, requestDescriptionOf, summarizeRequest } from "./summary.ts";

beforeEach(() => {
  // The language pack is global and some tests leave the Chinese one behind, so it is set to
  // English again before each test.
  setLanguagePack(new CLangPack({ ...shellPack, ...requests, ...texts }));
  startInProcessServer([]);
  const attendance = new CHRAMModelMgr();
  setModels(Object.assign(new CModelMgr(), { mdlHRAMMgr: attendance }));
  const live = "Deprecated:QWORD=0";
  // Rule 4 has a day of 450 minutes, so 900 minutes are 2 days. Its name contains "$&", which
  // String.replace would expand in a replacement string; the summary must show it unchanged. Rule
  // 5 has no day length.
  attendance
    .getScheduleRuleMgr()
    .refill(
      parseTree(
        `[Content\\4]\nName:STRING=Office $&\nDayLen:DWORD=450\n${live}\n[Content\\5]\nName:STRING=Shifts\n${live}`,
      ),
    );
  // Type 2 counts natural days, so its day has 1440 minutes whatever the request says. Type 3 has
  // a nonzero Deprecated time, which makes summaries mark it as "[Former]".
  attendance.getVacationTypeMgr().refill(
    parseTree(`[Content\\1]\nName:STRING=Annual\n${live}\n[Content\\2]\nName:STRING=Marriage\nWith Nature Day:BOOL=yes\n${live}
      [Content\\3]\nName:STRING=Old\nDeprecated:QWORD=1609459200000000`),
  );
});

/**
 * Changes only the language pack. Names from the models, such as "Annual", stay as they were
 * stored.
 */
const inChinese = () => setLanguagePack(new CLangPack({ ...shellChs, ...requestsChs, ...textsChs }));

// The second number is the length of a day in hours; with 0, or with less than one full day, only
// hours are shown. 500 minutes at 7.5 hours are one day of 450 minutes plus 50 minutes, shown as
// 0.83 hours. Negative durations stay in hours. A day of 8.333 hours has 499.98 minutes, so the
// tiny rest of 500 minutes must be dropped, not shown as "0 hours". Minutes may also come as text.
it.each([
  [90, 0, "1.5 hours", "1.5 小时"],
  [480, 8, "1 Days (8 hours total)", "1 天（共 8 小时）"],
  [600, 8, "1 Days and 2 hours (10 hours total)", "1 天 2 小时（共 10 小时）"],
  [240, 8, "4 hours", "4 小时"],
  [500, 7.5, "1 Days and 0.83 hours (8.33 hours total)", "1 天 0.83 小时（共 8.33 小时）"],
  [-480, 8, "-8 hours", "-8 小时"],
  [0, 8, "0 hours", "0 小时"],
  ["500", 500 / 60, "1 Days (8.33 hours total)", "1 天（共 8.33 小时）"],
  [500, 8.333, "1 Days (8.33 hours total)", "1 天（共 8.33 小时）"],
  [1000, 500 / 60, "2 Days (16.67 hours total)", "2 天（共 16.67 小时）"],
])("%j minutes of %j hours a day", (minutes, day, english, chinese) => {
  expect(formatMinutesAsDays(minutes, day)).toBe(english);
  inChinese();
  expect(formatMinutesAsDays(minutes, day)).toBe(chinese);
});

it("the duration of a type that is granted in stages tells the months between the stages", () => {
  // The formatter needs just these fields of a vacation type, so a plain object is enough here.
  const staged = { bEnableStaging: true, iStaging: { nStepMonth: 3 } };
  expect(formatMinutesAsDays(240, 8, staged)).toBe("4 hours Every 3 month(s)");
  expect(formatMinutesAsDays(480, 8, staged)).toBe("1 Days (8 hours total) Every 3 month(s)");
});

it("a day's states have names; late, early and absent are red, and can be left out", () => {
  const late = { text: "Late", tone: "no" };
  // A letter without a name, here X, adds neither text nor a separator.
  expect(formatStates("EAX")).toBe("Late, Absent");
  expect([formatStates(""), formatStatesWithoutProblems("EYA"), formatStatesWithoutProblems("NEL")]).toEqual([
    "",
    "",
    "Normal, Leave",
  ]);
  // The result is a list of parts: separators are plain strings of their own, so only the state
  // names turn red. A repeated letter is shown twice.
  expect(formatStatesWithRedProblems("SEE")).toEqual(["Special", ", ", late, ", ", late]);
  // Without a problem state the text comes back as a plain string; with one it becomes a list with
  // a single red part. Callers must handle both shapes.
  expect([makeRedIfProblem("1 Hours", "NS"), makeRedIfProblem("1 Hours")]).toEqual(["1 Hours", "1 Hours"]);
  expect(makeRedIfProblem("1 Hours", "NY")).toEqual([{ text: "1 Hours", tone: "no" }]);
});

describe("the summary of a request", () => {
  // The two ids lie on either side of the point where the cell layout changes. They are strings
  // because numbers of this size lose their last digits: as numbers both would become
  // 727415193600000000.
  const [older, newer] = ["727415193599999999", "727415193600000000"];
  // Microseconds since 1970, here 2024-03-01.
  const day = "1709251200000000";

  // In leave with a current id, the cell "1/480" makes 480 minutes a day, so 960 minutes are 2
  // days. Earlier leave has no such cell and ends with a schedule rule's id instead: 900 minutes
  // are 2 days under rule 4, but plain hours under the unknown rule 77. Negative numbers are
  // stored as unsigned 32-bit values: 4294966816 is -480 minutes, or -8 hours. 4294967295 is -1,
  // which reads as "Any" for approved times but as -1 for adjusted times.
  it.each([
    [
      "leave in working hours",
      66579,
      `${day},1,960,0,0,1/480,why`,
      newer,
      "Vacation Type: Annual; Leave Duration: 2 Days (16 hours total)",
      "假期类型：Annual；请假时长：2 天（共 16 小时）",
    ],
    [
      "leave in natural days",
      66579,
      `${day},2,2880,0,0,1/480,`,
      newer,
      "Vacation Type: Marriage; Leave Duration: 2 Days (48 hours total)",
      "假期类型：Marriage；请假时长：2 天（共 48 小时）",
    ],
    [
      "an earlier leave with a schedule rule",
      66579,
      `${day},1,900,0,0,why,4`,
      older,
      "Vacation Type: Annual; Leave Duration: 2 Days (15 hours total)",
      "假期类型：Annual；请假时长：2 天（共 15 小时）",
    ],
    [
      "an earlier leave with an unknown schedule rule",
      66579,
      `${day},1,900,0,0,why,77`,
      older,
      "Vacation Type: Annual; Leave Duration: 15 hours",
      "假期类型：Annual；请假时长：15 小时",
    ],
    [
      "an approved leave",
      66579,
      `${day},1,480,240,4294967295,1/480,`,
      newer,
      "Vacation Type: Annual; Leave Duration: 1 Days (8 hours total); Approved Length: 4 hours; Approved Times: 〈Any〉",
      "假期类型：Annual；请假时长：1 天（共 8 小时）；批准时长：4 小时；批准次数：〈不限〉",
    ],
    [
      "leave without a type",
      66579,
      `${day},,480,0,0,1/480,`,
      newer,
      "Vacation Type: 〈Invalid〉; Leave Duration: 8 hours",
      "假期类型：〈无效〉；请假时长：8 小时",
    ],
    [
      "adjustment",
      66577,
      `1,4294966816,4294967295,1/480,why,${day}`,
      newer,
      "Vacation Type: Annual; Adj. Length: -8 hours; Adj. Times: -1",
      "假期类型：Annual；调整时长：-8 小时；调整次数：-1",
    ],
    [
      "an earlier adjustment without times",
      66577,
      `1,480,0,why,,${day}`,
      older,
      "Vacation Type: Annual; Adj. Length: 8 hours",
      "假期类型：Annual；调整时长：8 小时",
    ],
    [
      "change of the schedule rule",
      66578,
      `${day},4,9,why`,
      newer,
      "From: Office $&, To: 〈Invalid〉",
      "由：Office $&，改为：〈无效〉",
    ],
    [
      "overtime",
      66580,
      `${day},0,90,0,,why`,
      newer,
      "OT Type: Irregular; Duration: 1.5 hours; ",
      "加班类型：不定时；时长：1.5 小时；",
    ],
    [
      "overtime shifted to a former vacation type",
      66580,
      `${day},1,120,3,1,why`,
      newer,
      "OT Type: Shift; Duration: 2 hours; Shift To: [Former] Old; With Allowance",
      "加班类型：调休；时长：2 小时；转为：[已停用] Old；有餐补",
    ],
    [
      "paid overtime of several employees",
      66586,
      `${day},2,120,1.50,0,why`,
      newer,
      "OT Type: Paid; Duration: 2 hours; Pay Rate: 1.50; Without Allowance",
      "加班类型：付薪；时长：2 小时；薪资倍率：1.50；无餐补",
    ],
    ["overtime with an invalid type", 66580, `${day},0,120,5,0,why`, newer, "", ""],
    [
      "attendance with a meal allowance",
      66581,
      `${day},0,60,why`,
      newer,
      "Attendance Duration: 1 hours；Meal Allowance: Without Allowance",
      "出勤时长：1 小时；餐补：无餐补",
    ],
    ["attendance", 66581, `${day},,60,why`, newer, "Attendance Duration: 1 hours", "出勤时长：1 小时"],
    [
      "travel with one city",
      66582,
      `${day},1440,,102,,1,why`,
      newer,
      "Travel Duration: 1 Days (24 hours total); With Allowance",
      "出差时长：1 天（共 24 小时）；有餐补",
    ],
    [
      "simplified attendance",
      66583,
      `${day},1709337600000000,2`,
      newer,
      "From: 2024-03-01; To: 2024-03-02; Effect Attendance: 2 Days",
      "起：2024-03-01；止：2024-03-02；有效出勤：2 天",
    ],
    ["floating attendance", 66584, "1,2,3", newer, "", ""],
    ["a leave without cells", 66579, "", newer, "", ""],
  ])("%s", (_, type, info, id, english, chinese) => {
    // An empty cell and a 0 differ: attendance with 0 says "Without Allowance", while an empty
    // cell leaves the allowance out. Contents that can't be summarized give an empty string, not
    // an exception.
    expect(summarizeRequest(type, info, id)).toBe(english);
    inChinese();
    expect(summarizeRequest(type, info, id)).toBe(chinese);
  });

  it("names both cities of a business trip", async () => {
    // The summary is built synchronously, so the lists with the city names must be loaded before
    // it is asked for.
    await models().BatchRetriveList();
    const line = summarizeRequest(66582, `${day},720,,102,103,0,why`, newer);
    // City names are data and aren't translated, so they stay Chinese in the English text. 720
    // minutes stay in hours because a travel day has 24 hours.
    expect(line).toBe("Travel Duration: 12 hours; From 北京 To 杭州; Without Allowance");
    inChinese();
    expect(summarizeRequest(66582, `${day},720,,102,103,0,why`, newer)).toBe("出差时长：12 小时；由北京至杭州；无餐补");
  });

  // The reason moves by one cell between the layouts: in an adjustment it is the fourth cell in
  // earlier requests and the fifth in current ones. Adjustments have their day in the last cell,
  // not in the first. Quoted cells may contain commas, and a doubled quote stands for one. A day
  // far before 1970 gives an empty text, as does a type without a day or reason.
  it.each([
    [66577, `1,480,0,before,now,${day}`, "2024-03-01", "before", "now"],
    [66579, `${day},1,480,0,0,before,now`, "2024-03-01", "before", "now"],
    [66586, `${day},0,1,0,0,"a ""b"", c"`, "2024-03-01", 'a "b", c', 'a "b", c'],
    [66583, `${day},${day},1`, "2024-03-01", "", ""],
    [66584, `${day},why`, "", "", ""],
    [66578, "-62135596800000000,1,2,why", "", "why", "why"],
  ])("type %i: the day, and the reason in earlier and current requests", (type, info, time, before, now) => {
    // The same contents are read under both ids, so that only the id can decide which cell holds
    // the reason.
    expect([
      getFirstDayCoveredByRequest(type, info),
      requestDescriptionOf(type, info, older),
      requestDescriptionOf(type, info, newer),
    ]).toEqual([time, before, now]);
  });
});
