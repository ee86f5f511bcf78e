import { beforeEach, expect, it } from "vitest";
import { CConfig } from "#records";
import { todosOf } from "../../server/todos.ts";
import { type Practice, startPractice, tree } from "../../server/try-forms.ts";
import { completeManagers } from "./complete-managers.ts";
import { CLesson, lessonState } from "./lesson-records.ts";
import { CTrnModelMgr } from "./model-mgr.ts";
import trainingArea from "./practice.ts";
import { enclosed, titlesOf } from "./query/teachers.ts";
import { messages, TranslateExtInfo, todos } from "./summary.ts";

let practice: Practice;
let trainings: CTrnModelMgr;
const loaded = () => trainings.BatchRetriveList({ bShowLoadMask: false });

beforeEach(async () => {
  trainings = new CTrnModelMgr();
  practice = await startPractice({
    module: "training",
    areas: [trainingArea],
    models: () => ({ mdlTrnMgr: trainings }),
    userId: 3,
  });
  completeManagers(trainings);
  practice.server.asked.length = 0;
});

it("the start fills courses and institutions; a failure is told, and names are invalid", async () => {
  practice.server.refused.add("GET /KVB/DAPI/HR/TRN/BatchRetriveList");
  await loaded();
  expect([practice.boxes.length, trainings.GetCourseMgr().GetNameById(1)]).toEqual([1, "〈Invalid〉"]);
  practice.server.refused.clear();
  await loaded();
  const [courses, institutions] = [trainings.GetCourseMgr(), trainings.GetTrnOrgMgr()];
  const found = [
    ...[0, 1, 6, 99].map((id) => courses.GetNameById(id)),
    ...["", "3", "1,3,99"].map((ids) => courses.TransPreCourse(ids)),
    institutions.GetNameById(2),
  ];
  expect(found).toEqual([
    ...["〈None〉", "高效沟通", "[Former] 五笔打字", "〈Invalid〉"],
    ...["〈None〉", "精益生产", "高效沟通, 精益生产"],
    "匠心技能中心",
  ]);
  expect(courses.GetCmbInfo({ bAddAny: true }).map(([id]) => id)).toEqual([1, 2, 3, 4, 5, 0]);
  expect(courses.GetTreeData({ nExcludeId: 1, bAddNode: true }).map(({ stId }) => stId)).toEqual([2, 3, 4, 5, 6, ""]);
  const grid = courses.GetListInfo(true);
  expect([grid.length, grid[3]!.length, grid[3]![5], grid[3]![9]]).toEqual([6, 16, "16 Hours", expect.any(String)]);
  expect(institutions.GetListInfo()[0]).toHaveLength(12);
});

it("to-dos, messages and lists name the course", async () => {
  await loaded();
  const begin = String(new Date(2026, 11, 24, 9, 30).getTime() * 1000);
  const summaries: [string, string][] = [
    [`1,${begin},100`, "高效沟通 begin with 2026-12-24 09:30, expenses: 100"],
    [`6,${begin},12.5`, "[Former] 五笔打字 begin with 2026-12-24 09:30, expenses: 12.5"],
    ["0,,12.25", "〈None〉 begin with , expenses: 12.25"],
    ["", ""],
  ];
  for (const [info, line] of summaries) expect(TranslateExtInfo(67360, info)).toBe(line);
  expect(TranslateExtInfo(67361, "1,2,3")).toBe("");
  expect(todos[67344].text("5")).toBe("〈None〉 is waiting for your feedback");
  expect(messages["TRN/LES/Diz"]("5")).toBe("I just replied to you in discussion forums of 〈None〉");
});

it("lessons come by pages; the name of another one is asked for once, until the next page", async () => {
  await loaded();
  const { server } = practice;
  const lessons = trainings.GetLessonMgr();
  const query = { nStatus: 2, nLimit: 30, stDpt: "0" };
  await lessons.RetriveList(query);
  const page = lessons.GetListInfo();
  expect([page.length, page[0]!.length, page[0]![11], page[0]![21]]).toEqual([30, 23, "20 Persons", "Registring"]);
  const [shown, calls] = [String(page[0]![0]), server.asked.length];
  expect(await lessons.GetNameById(shown)).toBe(page[0]![17]);
  expect(await lessons.GetNameById("0")).toBe("〈None〉");
  expect(server.asked).toHaveLength(calls);

  await lessons.RetriveList({ nStatus: lessonState.closed });
  const names = await Promise.all([lessons.GetNameById(shown), lessons.GetNameById(shown), lessons.GetNameById("77")]);
  await lessons.GetNameById("77");
  expect(names).toEqual([page[0]![17], page[0]![17], "〈Invalid〉"]);
  expect(server.asked.slice(calls + 1)).toEqual(Array(2).fill("POST /KVB/DAPI/HR/TRN/SVO/Lesson/Get"));
  expect(lessons.GetListInfo()).toHaveLength(1);
});

const lesson = `
  ID:QWORD=727415193600000077
  Course:DWORD=3
  Teacher:QWORD=727415193600000012
  Teacher Name:STRING=A
  Department:STRING=13
  GeoSite:DWORD=2
  Registration deadline:QWORD=1766480461000000
  Begin:QWORD=1766566859123456
  End:QWORD=-62135596800000000
  Hours:DWORD=6
  Max. Registrable:DWORD=20
  Min. Registrable:DWORD=0
  Registrated:DWORD=4
  Venue:STRING=V
  Targets:STRING=
  Contents:STRING=C
  Objects:STRING=O
  Expenses:FLOAT=12.345
  Remarks:STRING=R
  [Cost]
  Instructor:FLOAT=1.005
  Arrangements:FLOAT=2
  Remarks:STRING=r
  [Diz]`;
const course = `
  ID:DWORD=3
  Number:STRING=N
  Category:STRING=C
  Title:STRING=T
  Level:STRING=L
  Hours:DWORD=0
  Prerequisites:STRING=1,2
  Targets:STRING=a
  Contents:STRING=b
  Objects:STRING=c
  Expenses:STRING=d
  Remarks:STRING=e
  Deprecated:QWORD=0
  [Records\\0000]
  Begin:QWORD=1766566859123456
  End:QWORD=-62135596800000000
  Teacher:QWORD=727415193600000012
  Teacher Name:STRING=A
  Participants:DWORD=3
  Teacher Score:FLOAT=4.333333
  LessonID:QWORD=727415193600000077
  [CUST]
  Own:STRING=x`;

it("what nobody changed goes back as it was read", () => {
  const [read, of] = [new CLesson("5", tree(lesson)), new (trainings.GetCourseMgr().record)(3, tree(course))];
  const [held] = of.gmixRecords as unknown[][];
  expect([read.stBegin.length, read.stEnd, held!.slice(6, 8), held![10]]).toEqual([16, "", ["4.33", ""], " "]);
  const values = (config: CConfig) =>
    Object.fromEntries(
      config.GetAllValues().map(({ stKey, stValue }) => [`${stKey}${stValue}`, config.ReadRawValue(stKey, stValue)]),
    );
  expect(values(read.Export())).toEqual(values(tree(lesson)));
  expect(values(of.Export())).toEqual(values(tree(course)));
  expect(read.Export().IsSubkeyExist("Diz")).toBe(true);
});

it("editors hand over times as the wire has them, and rows with names", () => {
  const read = new CLesson("5", tree(lesson));
  Object.assign(read, { stBegin: "1766566800000000", stEnd: "2026-01-02 10:30" });
  const sent = read.Export();
  expect([sent.ReadQWord("", "Begin"), sent.ReadQWord("", "End")]).toEqual([
    "1766566800000000",
    String(new Date(2026, 0, 2, 10, 30).getTime() * 1000),
  ]);
  const of = new (trainings.GetCourseMgr().record)(3, tree(course));
  const [kept] = of.gmixRecords;
  of.gmixRecords = [{ Begin: "5", Teacher: "7", TeacherName: "B", TeacherScore: "4.5", ArrangementsScore: "" }, kept!];
  const rows = of.Export().ObtainSubkey("Records");
  expect(rows.GetAllSubkeys(false)).toEqual(["0000", "0001"]);
  expect([rows.ReadQWord("0000", "Begin"), rows.ReadDouble("0000", "Teacher Score")]).toEqual(["5", 4.5]);
  expect(rows.IsValueExist("0000", "Arrangements Score")).toBe(false);
  expect(rows.ReadDouble("0001", "Teacher Score")).toBe(4.333333);
});

const rating = {
  stComments: "很实用",
  Instructor: { fRelevancy: 5, fAttitude: 4, fKnowledge: 5, fSkill: 4, fInteractive: 4 },
  Arrangement: { fArrangements: 3, fEnvironment: 3, fServices: 4, fOverall: 4 },
};
const feedbackOf = (user: number) =>
  todosOf(practice.server.company)
    .of(practice.server.company.people.get(user)!)
    .filter(({ type }) => type === 67344);

it("a lesson goes from its plan to its end, each step for those who may", async () => {
  const { server } = practice;
  const lessons = trainings.GetLessonMgr();
  const state = async () => {
    const asked: { nId: string; iOutLesson?: CLesson } = { nId: lessons.GetCurLesson()!.nId };
    await lessons.GetLessonForTempUse(asked);
    return asked.iOutLesson!;
  };
  const plan = lessons.GetCurLesson(true)!;
  Object.assign(plan, { nCourse: 2, stBegin: "2030-01-02 09:00", bEnableDiscuss: true, nMaxRegistrable: 0 });
  await lessons.Create();
  expect([(await state()).IsPlanning(), (await state()).stBegin]).toEqual([true, "2030-01-02 09:00"]);
  expect((await lessons.Close()).bOk).toBe(false);
  plan.nMaxRegistrable = 9;
  await lessons.Submit();
  expect([(await state()).IsRegistering(), (await state()).nMaxRegistrable, (await state()).DizCanWrite()]).toEqual([
    ...[true, 9, true],
  ]);
  expect((await lessons.SaveDraft()).bOk).toBe(false);
  expect((await lessons.Cancel()).bOk).toBe(true);
  expect([(await state()).IsCanceled(), (await state()).DizCanEnable()]).toEqual([true, false]);

  await lessons.RetriveList({ nStatus: lessonState.executing });
  const [held] = lessons.GetListInfo();
  await lessons.GetById(held![0] as string);
  const signing = { LessonID: String(held![0]), UidList: "5,77", SignIn: true };
  expect(await lessons.BatchSignedIn(signing)).toEqual({ bOk: true, value: ["77"] });
  await lessons.SwitchToEvaluate();
  expect([feedbackOf(1).length, feedbackOf(5).length, feedbackOf(12).length]).toEqual([1, 1, 0]);
  server.userId = 1;
  expect((await lessons.Close()).bOk).toBe(false);
  await lessons.Evaluate(rating);
  const { iEval, _bSignedIn } = await state();
  expect([iEval.Instructor, _bSignedIn]).toEqual([rating.Instructor, true]);
  expect(feedbackOf(1)).toEqual([]);
  server.userId = 3;
  const { nTeacherScore, nArrangementsScore, gstScoreComments } = (await state()).iScore;
  expect([nTeacherScore, nArrangementsScore, gstScoreComments]).toEqual(["4.4", "3.5", [{ stComments: "很实用" }]]);
  await lessons.Close();
  expect([(await state()).IsClose(), feedbackOf(5).length]).toEqual([true, 0]);
  server.userId = 1;
  expect((await lessons.Evaluate(rating)).bOk).toBe(false);
  server.userId = 3;
  await lessons.ReOpen();
  expect([feedbackOf(1).length, feedbackOf(5).length]).toEqual([0, 1]);
});

it("teachers are kept with their courses, and named once", async () => {
  await loaded();
  const teachers = trainings.GetTeacherMgr();
  await teachers.RetriveList({ nOrg: 2 });
  expect(teachers.GetListInfo().map((row) => [row[1], row[3], row[10], row.length])).toEqual([
    ["顾明", "0 Hours", "匠心技能中心", 13],
  ]);
  const teacher = teachers.GetCurTeacher(true)!;
  expect(teacher.Export().ReadString("", "Courses")).toBe(",,");
  Object.assign(teacher, { stName: "Li", gnCourseIds: [3, 7], stBirthday: "1970-01-01" });
  await teachers.Create();
  await teachers.GetById(teacher.nId);
  const { stName, stCourses, gnCourseIds, stBirthday, nUID } = teachers.GetCurTeacher()!;
  expect([stName, stCourses, gnCourseIds, stBirthday, nUID]).toEqual(["Li", ",3,7,", [3, 7], "1970-01-01", 0]);
  expect([await teachers.GetNameById(teacher.nId), await teachers.GetNameById(0)]).toEqual(["Li", "〈None〉"]);
});

it("an institution's password goes back as it came", async () => {
  const institutions = trainings.GetTrnOrgMgr();
  const account = "[Account]\nUser:STRING=u\nPass:STRING= p$&";
  const record = new institutions.record(2, tree(`Name:STRING=A\nDeprecated:QWORD=0\n${account}`));
  const sent = record.Export();
  expect([sent.ReadString("Account", "Pass"), sent.IsSubkeyExist("Account\\Plugin")]).toEqual([" p$&", false]);
});

it("a person's training records are renumbered; without any there is no section", () => {
  const people = trainings.GetExtUserMgr();
  const section = "#user.hr.trn.records.";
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
  people.SetCurSelUserExtInfo(info);
  const own = people.GetCurUserExt()!;
  expect(own.gmixRecords.map((row) => [row[0], row[3], row[8]])).toEqual([
    ["000", "", " "],
    ["002", 2, " "],
    ["007", 7, " "],
  ]);
  expect([own.RecordsCanRead(), own.RecordsCanWrite()]).toEqual([true, false]);
  own.Export(info);
  expect(cfgExt.ObtainSubkey(section).GetAllSubkeys(false)).toEqual(["000", "001", "002"]);
  expect([cfgExt.ReadQWord(`${section}\\000`, "End"), cfgExt.ReadDWord(`${section}\\000`, "CourseID", 9)]).toEqual([
    ...["-62135596800000000", 0],
  ]);
  own.gmixRecords = [];
  own.Export(info);
  expect(cfgExt.IsSubkeyExist(section)).toBe(false);

  const jobs = trainings.GetJobPositionExtMgr();
  jobs.SetCurSelJobPositionExtInfo(info);
  jobs.GetCurJobPositionExt()!.Export(info);
  expect(cfgExt.IsValueExist("#hr.jobpos.trn.course.", "Courses")).toBe(true);
});

type Offered = Record<string, () => never>;
it("editors of queries get the fields of lessons, courses and teachers", async () => {
  await loaded();
  const [lessons, courses, teachers] = [
    trainings.GetLessonMgr(),
    trainings.GetCourseMgr(),
    trainings.GetTeacherMgr(),
  ] as unknown as Offered[];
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
  const ofCourses: unknown[][] = courses!.GetQueryField!();
  expect([ofCourses.length, ofCourses[11]]).toEqual([23, [12, "Training Records\\Begin", "Begin"]]);
  const send: Record<string, (typed: string) => unknown[]> = teachers!.GetSetOperByValueField!();
  expect([send["5"]!("10"), send["Ext~~Lessons~~Hours"]!("2")]).toEqual([[600], [120]]);
  expect([enclosed("3,7"), enclosed(",3,"), enclosed("")]).toEqual([",3,7,", ",3,", ""]);
  expect(titlesOf(trainings.GetCourseMgr(), ",1,6,99,")).toBe("高效沟通, [Former] 五笔打字");
});
