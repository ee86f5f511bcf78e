/*
 * Checks the training managers against a practice server: names and lists of courses, texts for
 * to-dos and summaries, export of training records, tables filled from a given response, and
 * fields for query editors. A new practice starts before each test, and the managers are then
 * taken from the shared models. Tests that expect titles of the practice courses call
 * BatchRetriveList first, because names come from the tables it loads.
 */
import { beforeEach, expect, it } from "vitest";
import { CConfig } from "#records";
import { models } from "../../src/app/models.ts";
import { type Practice, startPractice, tree } from "./for-tests/start-practice.ts";
import type { CTrnModelMgr } from "./model-mgr.ts";
import { addOuterCommas, courseTitlesOf } from "./query-fields/teachers.ts";
import { formatRequestSummary } from "./summary.ts";
import { messageTextGetters, trainingTodos } from "./todos.ts";

let practice: Practice;
let managers: CTrnModelMgr;
beforeEach(async () => {
  practice = await startPractice(3);
  managers = models().mdlTrnMgr!;
});

it("one request loads courses and institutions; after a failure an error shows, and names are 〈Invalid〉", async () => {
  practice.server.refusedCalls.add("GET /KVB/DAPI/HR/TRN/BatchRetriveList");
  await managers.BatchRetriveList();
  // The failed load doesn't reject, so the test goes on after the `await`. Even course 1 has no
  // name until the second, accepted call.
  expect([practice.boxTexts.length, managers.GetCourseMgr().GetNameById(1)]).toEqual([1, "〈Invalid〉"]);
  practice.server.refusedCalls.clear();
  await managers.BatchRetriveList();
  const [courses, institutions] = [managers.GetCourseMgr(), managers.getInstitutionMgr()];
  const found = [
    ...[0, 1, 6, 99].map((id) => courses.GetNameById(id)),
    ...["", "3", "1,3,99"].map((ids) => courses.titlesOfCourses(ids)),
    institutions.GetNameById(2),
  ];
  // Id 0 and an empty list give 〈None〉. Course 6 is marked as former, and 99 is unknown: alone it
  // reads 〈Invalid〉, but in the list "1,3,99" it is left out.
  expect(found).toEqual([
    ...["〈None〉", "高效沟通", "[Former] 五笔打字", "〈Invalid〉"],
    ...["〈None〉", "精益生产", "高效沟通, 精益生产"],
    "匠心技能中心",
  ]);
  // The former course 6 can't be chosen, and the entry for any course comes last with id 0. The
  // tree below does keep 6, and lacks 1 only because of `nExcludeId`.
  expect(courses.listCourseChoices({ bAddAny: true }).map(([id]) => id)).toEqual([1, 2, 3, 4, 5, 0]);
  expect(courses.makeCourseTreeNodes({ nExcludeId: 1, bAddNode: true }).map(({ stId }) => stId)).toEqual([
    2,
    3,
    4,
    5,
    6,
    "",
  ]);
  const grid = courses.makeCourseGridRows(true);
  expect([grid.length, grid[3]!.length, grid[3]![5], grid[3]![9]]).toEqual([6, 16, "16 Hours", expect.any(String)]);
  expect(institutions.GetListInfo()[0]).toHaveLength(12);
});

it("to-dos, messages and request lists show the course's name", async () => {
  await managers.BatchRetriveList();
  // Month 11 is December, and the factor 1000 turns milliseconds into microseconds. The date is
  // built in local time, so 09:30 is expected in whatever time zone the test runs.
  const begin = String(new Date(2026, 11, 24, 9, 30).getTime() * 1000);
  const summaries: [string | null, string][] = [
    [`1,${begin},100`, "高效沟通 begin with 2026-12-24 09:30, expenses: 100"],
    [`6,${begin},12.5`, "[Former] 五笔打字 begin with 2026-12-24 09:30, expenses: 12.5"],
    ["0,,12.25", "〈None〉 begin with , expenses: 12.25"],
    [null, ""],
  ];
  for (const [info, line] of summaries) expect(formatRequestSummary(67360, info)).toBe(line);
  // The text is valid CSV, so only the other request type makes the result empty.
  expect(formatRequestSummary(67361, "1,2,3")).toBe("");
  // The courses are loaded here, so 〈None〉 comes from course id 0. An unknown id would give
  // 〈Invalid〉.
  expect(trainingTodos[67344].text("5")).toBe("〈None〉 is waiting for your feedback");
  expect(messageTextGetters["TRN/LES/Diz"]("5")).toBe("I just replied to you in discussion forums of 〈None〉");
});

it("a user's training records are sent with consecutive keys; without records the section is removed", () => {
  const extensions = managers.GetExtUserMgr();
  const section = "#user.hr.trn.records.";
  // The keys have gaps and are out of order on purpose, so that both the sorting on reading and
  // the new numbers on export show.
  const cfgExt = tree(`
    [${section}\\000]
    Begin:QWORD=1766566859123456
    CourseID:DWORD=0
    [${section}\\007]
    CourseID:DWORD=7
    SignedIn:BOOL=yes
    [${section}\\002]
    CourseID:DWORD=2`);
  const info = { cfgExt, cfgPermInfo: new CConfig() };
  info.cfgPermInfo.WriteDWord("", section, 1);
  extensions.selectExtension(info);
  const extension = extensions.getSelectedExtension()!;
  // Cell 3 is the course, where 0 is read as blank. Cell 8 is the end as day and time, and without
  // an end only the space between the two parts is left.
  expect(extension.gmixRecords.map((row) => [row[0], row[3], row[8]])).toEqual([
    ["000", "", " "],
    ["002", 2, " "],
    ["007", 7, " "],
  ]);
  expect([extension.RecordsCanRead(), extension.RecordsCanWrite()]).toEqual([true, false]);
  extension.Export(info);
  // Key 007 has become 002, because rows are numbered by position when they are written.
  expect(cfgExt.ObtainSubkey(section).listSubkeyNames(false)).toEqual(["000", "001", "002"]);
  // The missing end is written as the number that its column falls back to, and the blank course
  // goes back as 0. The default 9 would appear if no course had been written.
  expect([cfgExt.ReadQWord(`${section}\\000`, "End"), cfgExt.ReadDWord(`${section}\\000`, "CourseID", 9)]).toEqual([
    ...["-62135596800000000", 0],
  ]);
  // With no records, Export removes the section and doesn't call the inherited export, which would
  // write it again.
  extension.gmixRecords = [];
  extension.Export(info);
  expect(cfgExt.IsSubkeyExist(section)).toBe(false);

  const jobs = managers.GetJobPositionExtMgr();
  jobs.selectExtension(info);
  jobs.getSelectedExtension()!.Export(info);
  // Unlike the user's records, this section is written even if there was nothing to read.
  expect(cfgExt.IsValueExist("#hr.jobpos.trn.course.", "Courses")).toBe(true);
});

it("third-party code can fill teachers and found courses from its own response", async () => {
  const courses = managers.GetCourseMgr();
  courses.RefreshAdvQueryCourceTbl(
    tree("[10]\nTitle:STRING=B\nDeprecated:QWORD=0\n[9]\nTitle:STRING=A\nDeprecated:QWORD=0"),
  );
  // Rows come in the numeric order of their keys, 9 before 10, although the response has them the
  // other way round.
  expect(courses.GetQueryData().map(([id, , , title]) => [id, title])).toEqual([
    [9, "A"],
    [10, "B"],
  ]);
  // The first call hands the found rows over, so a second one gets none.
  expect(courses.GetQueryData()).toEqual([]);
  // found courses don't change the table, because the query may have asked for a past time
  expect([courses.listCourseChoices(), courses.GetNameById(9)]).toEqual([[], "〈Invalid〉"]);
  const teachers = managers.GetTeacherMgr();
  // This id is 2^53 + 1, which a JavaScript number would round to 9007199254740992. It is found
  // below only if ids stay strings.
  expect(await teachers.GetNameById("9007199254740993")).toBe("〈Invalid〉");
  teachers.RefreshTeacherTbl(tree("[10]\nID:QWORD=9007199254740993\nName:STRING=B\n[9]\nID:QWORD=5\nName:STRING=A"));
  expect(teachers.GetListInfo().map((row) => row[1])).toEqual(["A", "B"]);
  expect(await teachers.GetNameById("9007199254740993")).toBe("B");
});

/**
 * `never` fits every type, so the results below can be given their types without a cast.
 */
type QueryMethods = Record<string, () => never>;

it("query editors get the fields of lessons, courses and teachers", async () => {
  await managers.BatchRetriveList();
  const [lessons, courses, teachers] = [
    managers.GetLessonMgr(),
    managers.GetCourseMgr(),
    managers.GetTeacherMgr(),
  ] as unknown as QueryMethods[];
  const basic: [number, string][] = lessons!.GetQueryField!();
  expect([basic.length, basic[0], basic.at(-2), basic.at(-1)]).toEqual([
    ...[16, [0, "Number"], [2, "Last Modified"], [16, "Creator"]],
  ]);
  const { ggmixCmbData }: { ggmixCmbData: [string, string][] } = lessons!.GetAdvQueryFieldCmbAndTreeData!();
  expect(ggmixCmbData).toHaveLength(29);
  expect(ggmixCmbData).toContainEqual([
    "Ext~~Score\\Instructor~~Relevancy",
    "Scores\\Trainer Scoring Items\\Relevancy",
  ]);
  const courseFields: unknown[][] = courses!.GetQueryField!();
  // The field at index 11 has id 12, so an id can't be used as a position.
  expect([courseFields.length, courseFields[11]]).toEqual([23, [12, "Training Records\\Begin", "Begin"]]);
  const send: Record<string, (typed: string) => unknown[]> = teachers!.GetSetOperByValueField!();
  // Typed values are multiplied by 60 before they are sent: 10 becomes 600, and 2 becomes 120.
  expect([send["5"]!("10"), send["Ext~~Lessons~~Hours"]!("2")]).toEqual([[600], [120]]);
  // Commas that are already there aren't doubled, and an empty list stays empty.
  expect([addOuterCommas("3,7"), addOuterCommas(",3,"), addOuterCommas("")]).toEqual([",3,7,", ",3,", ""]);
  expect(courseTitlesOf(managers.GetCourseMgr(), ",1,6,99,")).toBe("高效沟通, [Former] 五笔打字");
});
