/*
 * Checks that lesson, course and institution records survive the way from a stored tree to an
 * object and back. The tests build a record from the text of a tree, change some members or none,
 * and compare what Export gives with what was read. Shown texts are shorter than stored values, so
 * the main rule is that an untouched member goes out with its stored value. The last test works on
 * the practice data instead and follows a course through a renaming and back to its earlier
 * revision.
 */
import { beforeEach, expect, it } from "vitest";
import type { CConfig } from "#records";
import { models } from "../../src/app/models.ts";
import { startPractice, tree } from "./for-tests/start-practice.ts";
import { CLesson } from "./lesson-records.ts";
import type { CTrnModelMgr } from "./model-mgr.ts";

let managers: CTrnModelMgr;
// The managers are taken only after startPractice has finished, and anew for each test, so that a
// list row or record changed by one test is not looked up through an old reference.
beforeEach(async () => {
  await startPractice(3);
  managers = models().mdlTrnMgr!;
});

/**
 * Begin has seconds and microseconds, and the costs have more decimals than a short text would
 * keep, so any rounding on the way shows up. Diz is a section without values.
 */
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

/**
 * The one row under Records has a teacher score with six decimals and no Arrangements Score. CUST
 * holds a value of somebody else's, which has to come back too.
 */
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

it("unchanged values are sent as they were read, with full precision", () => {
  const [lessonRecord, courseRecord] = [
    new CLesson("5", tree(lesson)),
    new (managers.GetCourseMgr().recordClass)(3, tree(course)),
  ];
  // Rows are arrays here: 6 and 7 are the two scores, shown as "4.33" for 4.333333 and as "" for
  // the missing one.
  const [lessonRow] = courseRecord.gmixRecords as unknown[][];
  expect([lessonRecord.stBegin.length, lessonRecord.stEnd, lessonRow!.slice(6, 8), lessonRow![10]]).toEqual([
    16,
    "",
    ["4.33", ""],
    " ",
  ]);
  // Makes one flat object of key and value names with raw values, so that the order of the values
  // doesn't matter in the comparison.
  const values = (config: CConfig) =>
    Object.fromEntries(
      config.listValueNames().map(({ stKey, stValue }) => [`${stKey}${stValue}`, config.ReadRawValue(stKey, stValue)]),
    );
  // stBegin has 16 characters, as in "2026-01-02 10:30", and so lacks the seconds. Export must
  // still send 1766566859123456, which it can't work out from the shown text.
  expect(values(lessonRecord.Export())).toEqual(values(tree(lesson)));
  expect(values(courseRecord.Export())).toEqual(values(tree(course)));
  // An empty section adds nothing to the list of values, so the comparison above would not notice
  // its loss.
  expect(lessonRecord.Export().IsSubkeyExist("Diz")).toBe(true);
});

it("third-party editors may set times in microseconds, and pass rows as objects", () => {
  const lessonRecord = new CLesson("5", tree(lesson));
  // Both forms are accepted in the same record: digits are taken as microseconds, the other text
  // as local time. The expected value is made with a local Date, times 1000, so the test holds in
  // any time zone.
  Object.assign(lessonRecord, { stBegin: "1766566800000000", stEnd: "2026-01-02 10:30" });
  const sent = lessonRecord.Export();
  expect([sent.ReadQWord("", "Begin"), sent.ReadQWord("", "End")]).toEqual([
    "1766566800000000",
    String(new Date(2026, 0, 2, 10, 30).getTime() * 1000),
  ]);
  const courseRecord = new (managers.GetCourseMgr().recordClass)(3, tree(course));
  // This row was number 0000 and goes out as 0001 after the new one. Its score must still be
  // 4.333333 and not the shown 4.33, so the full value has to follow the row and not its position.
  const [kept] = courseRecord.gmixRecords;
  courseRecord.gmixRecords = [
    { Begin: "5", Teacher: "7", TeacherName: "B", TeacherScore: "4.5", ArrangementsScore: "" },
    kept!,
  ];
  const rows = courseRecord.Export().ObtainSubkey("Records");
  expect(rows.listSubkeyNames(false)).toEqual(["0000", "0001"]);
  expect([rows.ReadQWord("0000", "Begin"), rows.ReadDouble("0000", "Teacher Score")]).toEqual(["5", 4.5]);
  // An empty score leaves the value out altogether; a 0 would count as a rating.
  expect(rows.IsValueExist("0000", "Arrangements Score")).toBe(false);
  expect(rows.ReadDouble("0001", "Teacher Score")).toBe(4.333333);
});

it('empty times and scores are sent as "not set", not as 1970 or 0', () => {
  const courseRecord = new (managers.GetCourseMgr().recordClass)(3, tree(course));
  // The same gaps in both forms of a row: End is "" in each and the teacher score is null. In the
  // array they are at 2 and 6.
  const named = { Begin: "5", End: "", TeacherScore: null };
  const listed = ["", "5", "", "7", "A", 2, null, "", "9", "", ""];
  courseRecord.gmixRecords = [named, listed] as never[];
  const rows = courseRecord.Export().ObtainSubkey("Records");
  const notSet = "-62135596800000000";
  for (const row of ["0000", "0001"]) {
    expect([rows.ReadQWord(row, "End"), rows.IsValueExist(row, "Teacher Score")]).toEqual([notSet, false]);
  }
  const lessons = managers.GetLessonMgr();
  const stBegin = String(new Date(2026, 0, 2, 10, 30).getTime() * 1000);
  // null is not allowed by the type, hence the cast, but other code may set it. It must be sent
  // like an empty time.
  const planned = Object.assign(lessons.getCurrent(true)!, { stBegin, stEnd: null as never });
  expect(planned.Export().ReadQWord("", "End")).toBe(notSet);
  // The row is made from the current record, so the microseconds set above have to appear in the
  // list as a readable local time.
  lessons.updateListRow();
  expect(lessons.GetListInfo()[0]![8]).toBe("2026-01-02 10:30");
});

it("an institution's password is saved unchanged", async () => {
  const institutions = managers.getInstitutionMgr();
  // The leading space would be lost by trimming, and "$&" would turn into the matched text if the
  // password were used as a replacement string. Export must not add a Plugin section that the
  // record didn't have either.
  const account = "[Account]\nUser:STRING=u\nPass:STRING= p$&";
  const record = new institutions.recordClass(2, tree(`Name:STRING=A\nDeprecated:QWORD=0\n${account}`));
  const sent = record.Export();
  expect([sent.ReadString("Account", "Pass"), sent.IsSubkeyExist("Account\\Plugin")]).toEqual([" p$&", false]);
});

it("a revision of a course has its earlier name", async () => {
  await managers.BatchRetriveList();
  const courses = managers.GetCourseMgr();
  await courses.load(1);
  // Must be read before saving, because this timestamp is what leads back to the earlier name.
  const before = courses.getCurrent().stTimestamp;
  courses.getCurrent().stTitle = "沟通";
  await courses.save();
  courses.updateListRow();
  const past = { nId: 1, stToPoint: before };
  // The current name and the past one are asked for side by side: loading a name of the past must
  // not replace the one in the list.
  expect([courses.GetNameById(1), await courses.loadNameAtTime(past)]).toEqual(["沟通", "高效沟通"]);
  await courses.loadListAtTime(past);
  // With true, the names come from the list of that time; an id that is not in it gives the
  // invalid text instead of an error.
  expect([courses.GetNameById(1, true), courses.GetNameById(99, true)]).toEqual(["高效沟通", "〈Invalid〉"]);
  await courses.loadRevision(past);
  expect([courses.getCurrent().bRevision, courses.getCurrent().stTitle]).toEqual([true, "高效沟通"]);
});
