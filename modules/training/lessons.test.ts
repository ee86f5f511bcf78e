/*
 * Runs the client's training managers against a practice server in the same process. The hook
 * before each test starts the practice and looks up the manager through which the tests reach
 * lessons and teachers. A typical test sends a change, loads the record again and compares, so the
 * expected values have been through the server. Some tests also read the server's to-do and
 * request stores directly, or set server.userId to act as another user. One test replaces the
 * practice server with fixed answers to check what is sent and how failures end.
 */
import { beforeEach, expect, it } from "vitest";
import { CConfig, GetNowDateTime } from "#records";
import { startInProcessServer } from "../../server/for-tests/in-process.ts";
import { RequestState, requestStoreOf } from "../../server/requests.ts";
import type { ApiCall } from "../../server/routes.ts";
import { todoStoreOf } from "../../server/todos.ts";
import { models } from "../../src/app/models.ts";
import { lines, type Practice, startPractice, tree } from "./for-tests/start-practice.ts";
import { type CLesson, lessonState } from "./lesson-records.ts";
import type { CTrnModelMgr } from "./model-mgr.ts";

let practice: Practice;
let managers: CTrnModelMgr;
beforeEach(async () => {
  practice = await startPractice(3);
  managers = models().mdlTrnMgr!;
});

it("lessons load page by page; the name of a lesson on another page is loaded once", async () => {
  await managers.BatchRetriveList();
  const { server } = practice;
  const lessons = managers.GetLessonMgr();
  const query = { nStatus: 2, nLimit: 30, stDpt: "0" };
  await lessons.RetriveList(query);
  const page = lessons.GetListInfo();
  expect([page.length, page[0]!.length, page[0]![11], page[0]![21]]).toEqual([30, 23, "20 Persons", "Registring"]);
  // The number of calls so far is the baseline: lookups answered from the page or for an empty id
  // must not raise it.
  const [shown, calls] = [String(page[0]![0]), server.calls.length];
  expect(await lessons.GetNameById(shown)).toBe(page[0]![17]);
  // third-party code may pass an empty id
  for (const none of ["0", "", 0, undefined, null]) {
    expect(await lessons.GetNameById(none as string)).toBe("〈None〉");
  }
  expect(server.calls).toHaveLength(calls);

  // The new page holds one closed lesson, so the lesson in "shown" is no longer on it and its name
  // has to be loaded. This request is itself the call at index "calls", which is why the check
  // below starts at calls + 1.
  await lessons.RetriveList({ nStatus: lessonState.closed });
  // Two simultaneous lookups of one id must share a single Get. The unknown id 77 is asked for
  // again afterwards and must not cause another request, so four lookups make two calls.
  const names = await Promise.all([lessons.GetNameById(shown), lessons.GetNameById(shown), lessons.GetNameById("77")]);
  await lessons.GetNameById("77");
  expect(names).toEqual([page[0]![17], page[0]![17], "〈Invalid〉"]);
  expect(server.calls.slice(calls + 1)).toEqual(Array(2).fill("POST /KVB/DAPI/HR/TRN/SVO/Lesson/Get"));
  // Lessons loaded for their names aren't added to the page.
  expect(lessons.GetListInfo()).toHaveLength(1);
});

const evaluation = {
  stComments: "很实用",
  Instructor: { fRelevancy: 5, fAttitude: 4, fKnowledge: 5, fSkill: 4, fInteractive: 4 },
  Arrangement: { fArrangements: 3, fEnvironment: 3, fServices: 4, fOverall: 4 },
};

/**
 * Reads the to-dos from the server's store, not through the client. The course tells apart the
 * feedback to-dos of different lessons.
 */
const feedbackOf = (user: number, course = 2) =>
  todoStoreOf(practice.server.company)
    .listTodosOf(practice.server.company.people.get(user)!)
    .filter(({ type, content }) => type === 67344 && content.ReadDWord("", "CourseID") === course);

it("a lesson goes through all its states, and each change of its state needs a permission", async () => {
  const { server } = practice;
  const lessons = managers.GetLessonMgr();
  // Loads the server's copy beside the current record, so "plan" stays current and keeps its
  // unsaved changes. The loaded lesson comes back in the query object itself.
  const state = async () => {
    const query: { nId: string; iOutLesson?: CLesson } = { nId: lessons.getCurrent()!.nId };
    await lessons.GetLessonForTempUse(query);
    return query.iOutLesson!;
  };
  const plan = lessons.getCurrent(true)!;
  Object.assign(plan, { nCourse: 2, stBegin: "2030-01-02 09:00", bEnableDiscuss: true, nMaxRegistrable: 0 });
  await lessons.Create();
  expect([(await state()).IsPlanning(), (await state()).stBegin]).toEqual([true, "2030-01-02 09:00"]);
  // Close is accepted from the evaluating state, and this lesson is still in planning.
  expect((await lessons.Close()).bOk).toBe(false);
  // Submit sends the whole record before the state changes, so this new limit needs no SaveDraft
  // first.
  plan.nMaxRegistrable = 9;
  await lessons.Submit();
  expect([(await state()).IsRegistering(), (await state()).nMaxRegistrable, (await state()).DizCanWrite()]).toEqual([
    ...[true, 9, true],
  ]);
  // Drafts can be saved in planning only; the refusal shows that Submit has moved the lesson on.
  expect((await lessons.SaveDraft()).bOk).toBe(false);
  expect((await lessons.Cancel()).bOk).toBe(true);
  expect([(await state()).isCanceled(), (await state()).DizCanEnable()]).toEqual([true, false]);

  await lessons.RetriveList({ nStatus: lessonState.executing });
  const [lesson] = lessons.GetListInfo();
  await lessons.GetById(lesson![0] as string);
  // User 5 is a participant and 77 isn't. The call still succeeds: it records 5 and returns 77.
  const attendance = { LessonID: String(lesson![0]), UidList: "5,77", SignIn: true };
  expect(await lessons.BatchSignedIn(attendance)).toEqual({ bOk: true, value: ["77"] });
  await lessons.SwitchToEvaluate();
  expect([feedbackOf(1).length, feedbackOf(5).length, feedbackOf(12).length]).toEqual([1, 1, 0]);
  server.userId = 1;
  // The lesson is in the right state for closing, but Close needs the manage right, which user 1
  // lacks.
  expect((await lessons.Close()).bOk).toBe(false);
  await lessons.Evaluate(evaluation);
  const { iEval, _bSignedIn } = await state();
  // User 1 wasn't in the attendance call above, so this true comes from the sample data.
  expect([iEval.Instructor, _bSignedIn]).toEqual([evaluation.Instructor, true]);
  expect(feedbackOf(1)).toEqual([]);
  server.userId = 3;
  // The scores are averages of the one evaluation: (5 + 4 + 5 + 4 + 4) / 5 = 4.4 and (3 + 3 + 4 +
  // 4) / 4 = 3.5. They arrive as strings.
  const { nTeacherScore, nArrangementsScore, gstScoreComments } = (await state()).iScore;
  expect([nTeacherScore, nArrangementsScore, gstScoreComments]).toEqual(["4.4", "3.5", [{ stComments: "很实用" }]]);
  await lessons.Close();
  // User 5 hasn't evaluated the lesson, but closing it removes the remaining to-dos too.
  expect([(await state()).isClosed(), feedbackOf(5).length]).toEqual([true, 0]);
  server.userId = 1;
  expect((await lessons.Evaluate(evaluation)).bOk).toBe(false);
  server.userId = 3;
  await lessons.ReOpen();
  // Reopening asks again only those who haven't evaluated: user 1 has, user 5 hasn't.
  expect([feedbackOf(1).length, feedbackOf(5).length]).toEqual([0, 1]);
});

it("teachers are listed and saved with their courses", async () => {
  await managers.BatchRetriveList();
  const teachers = managers.GetTeacherMgr();
  await teachers.RetriveList({ nOrg: 2 });
  expect(teachers.GetListInfo().map((row) => [row[1], row[3], row[10], row.length])).toEqual([
    ["顾明", "0 Hours", "匠心技能中心", 13],
  ]);
  const teacher = teachers.getCurrent(true)!;
  // The list of course ids has a comma at both ends, even when it is empty: [] gives ",," and [3,
  // 7] gives ",3,7,".
  expect(teacher.Export().ReadString("", "Courses")).toBe(",,");
  Object.assign(teacher, { stName: "Li", gnCourseIds: [3, 7], stBirthday: "1970-01-01" });
  await teachers.Create();
  await teachers.GetById(teacher.nId);
  const { stName, stCourses, gnCourseIds, stBirthday, nUID } = teachers.getCurrent()!;
  expect([stName, stCourses, gnCourseIds, stBirthday, nUID]).toEqual(["Li", ",3,7,", [3, 7], "1970-01-01", 0]);
  expect([await teachers.GetNameById(teacher.nId), await teachers.GetNameById(0)]).toEqual(["Li", "〈None〉"]);
});

it("removed parts of a record are removed on the server; a removed lesson's to-dos disappear", async () => {
  const [lessons, teachers] = [managers.GetLessonMgr(), managers.GetTeacherMgr()];
  const plan = Object.assign(lessons.getCurrent(true)!, { nCourse: 1, bEnableDiscuss: true });
  await lessons.Create();
  // Switching the discussion off must delete the stored part. If the server merely merged the sent
  // values, the old part would survive.
  plan.bEnableDiscuss = false;
  await lessons.SaveDraft();
  await lessons.GetById(plan.nId);
  expect(lessons.getCurrent()!.bEnableDiscuss).toBe(false);

  const teacher = teachers.getCurrent(true)!;
  const lessonRow = (lesson: string) => ["", 1, "2026-01-02", 6, "4.5", lesson] as never;
  teacher.ggmixLessons = [lessonRow("5"), lessonRow("6")];
  await teachers.Create();
  // The shorter list must replace the stored one, so the row of lesson 5 has to be gone after
  // reloading.
  teacher.ggmixLessons = [lessonRow("6")];
  await teachers.Update();
  await teachers.GetById(teacher.nId);
  expect(teachers.getCurrent()!.ggmixLessons.map((row) => row[5])).toEqual(["6"]);

  await lessons.RetriveList({ nStatus: lessonState.evaluating });
  expect(feedbackOf(5, 3)).toHaveLength(1);
  await lessons.remove(String(lessons.GetListInfo()[0]![0]));
  expect(feedbackOf(5, 3)).toEqual([]);
});

it("empty filters aren't sent, and empty responses and failures give empty values", async () => {
  const lessons = managers.GetLessonMgr();
  const sent: CConfig[] = [];
  const responses: Record<string, () => CConfig> = {
    // Item 1 stands before item 0 on purpose: the rows must follow the item numbers, not their
    // position in the text. The long id is above 2^53, so it would lose digits as a JavaScript
    // number and is expected as a string.
    RetriveList: () => tree("[1]\nID:QWORD=9\nCourse:DWORD=0\n[0]\nID:QWORD=727415193600000077"),
    BatchSignedIn: () => new CConfig(),
  };
  const path = "/KVB/DAPI/HR/TRN/SVO/Lesson";
  const respond = (answer: () => CConfig) => (call: ApiCall) => {
    sent.push(call.body);
    return answer();
  };
  const calls = Object.entries(responses).map(([name, answer]) => {
    const method = name === "RetriveList" ? "POST" : "PUT";
    return [`${method} ${path}/${name}`, respond(answer)] as const;
  });
  // From here on, only the two calls above have an answer.
  startInProcessServer([() => Object.fromEntries(calls)]);

  await lessons.RetriveList({ nStatus: 0, nCourse: 0, stDpt: "", nGPos: 5 });
  // The zero status, zero course and empty department are left out, while the offset is sent even
  // when it is 0.
  expect(lines(sent[0]!)).toEqual(["Offset:DWORD=0", expect.stringMatching(/^Limit:/), "GPos:DWORD=5"]);
  expect(lessons.GetListInfo().map((row) => [row[0], row[7], row[17]])).toEqual([
    ["727415193600000077", "", "〈None〉"],
    ["9", "", "〈None〉"],
  ]);
  const callbackArguments: unknown[][] = [];
  const callback = (...given: unknown[]) => void callbackArguments.push(given.slice(0, 2));
  await lessons.BatchSignedIn({ LessonID: "9", UidList: "5", SignIn: false }, callback);
  // Without routes the next call fails, which tests the callback's other outcome.
  startInProcessServer([]);
  await lessons.BatchSignedIn({ LessonID: "9", UidList: "5", SignIn: false }, callback);
  // An empty response is split into one empty string, whereas a failure gives the default empty
  // list. The second argument tells success from failure.
  expect(callbackArguments).toEqual([
    [[""], true],
    [[], false],
  ]);
  // a failure keeps the page, and the current record is empty
  expect((await lessons.RetriveList(null as never)).bOk).toBe(false);
  await lessons.GetById("5");
  expect([lessons.GetListInfo().length, lessons.getCurrent()?.nId]).toEqual([2, "0"]);
  expect(managers.GetCourseMgr().GetQueryData()).toEqual([]);
});

it("a registration is refused without a lesson, for a full lesson, after the deadline, and if the employee is already registered", async () => {
  const { company } = practice.server;
  const requests = requestStoreOf(company);
  const scheme = requests.schemes.find(({ type }) => type === 67360)!;
  const lessons = managers.GetLessonMgr();
  await lessons.RetriveList({ nStatus: lessonState.registering, nLimit: 99 });
  const rows = lessons.GetListInfo();
  const idOf = (isMeant: (row: unknown[]) => boolean) => String(rows.find(isMeant)![0]);
  const now = GetNowDateTime();
  const [full, late, open] = [
    idOf((row) => row[11] === "2 Persons"),
    idOf((row) => String(row[7]) < now),
    String(rows[0]![0]),
  ];
  // Returns a function instead of filing the request at once, because toThrow has to make the call
  // itself. The employee to register is 12, although user 1 applies.
  const file = (LessonID: string, state: number) => () => {
    const form = { "Register Info": { Employee: 12, LessonID } };
    return requests.addSampleRequest({ scheme, applicantId: 1, state, daysAgo: 0, form });
  };
  const errors = { [full]: "full", [late]: "deadline", "0": "none" };
  for (const [id, reason] of Object.entries(errors)) {
    expect(file(id, RequestState.submitted)).toThrow(expect.objectContaining({ errorId: `err.trn.lesson.${reason}` }));
  }
  Object.assign(lessons.getCurrent(true)!, { nCourse: 1, nMaxRegistrable: 1 });
  await lessons.Create();
  await lessons.Submit();
  expect(file(lessons.getCurrent()!.nId, RequestState.submitted), "without a deadline").not.toThrow();
  // Approval makes employee 12 a participant, so the next request for the same lesson must be
  // refused.
  file(open, RequestState.approved)();
  expect(file(open, RequestState.submitted)).toThrow(expect.objectContaining({ errorId: "err.trn.lesson.registered" }));
  await lessons.GetById(open);
  const { nRegistrated, gmixParticipants } = lessons.getCurrent()!;
  // The second value of a participant's entry is the user id.
  expect([nRegistrated, gmixParticipants.map(([, user]) => user)]).toEqual([1, [12]]);
});
