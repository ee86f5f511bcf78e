/** Who holds lessons: employees, and people of training institutions. The practice server uses them too. */
import {
  AssignLength,
  mapColumn,
  type Column,
  day,
  dword,
  type Fields,
  sentIfGiven,
  key,
  nested,
  withDefault,
  ownId,
  qword,
  record,
  rows,
  receiveOnly,
  subtree,
  text,
  time,
  uploadedRow,
  withRights,
  writeColumns,
} from "#records";
import { average, restore, source } from "./shortened.ts";

const teacher = {
  nId: ownId(),
  stName: text("Name"),
  stCategory: text("Category"),
  nInstitution: dword("Institution"),
  nGeoSite: dword("GeoSite"),
  stRspDpt: text("Rsp. Dpt."),
};
/** The server works these out. */
const served = {
  nCumuHours: receiveOnly(dword("Cumu Hours")),
  fAvgScore: receiveOnly(average("Avg. Score")),
  stTimestamp: time("Timestamp"),
  _stSp: text("_SP"),
};
/** Employees have one. */
const account = { nUID: withDefault(dword("UID"), 0) };

export class CPartTeacher extends record({ ...teacher, ...served, ...account }) {}

const scores = { Score: average("Score") };
/** A lesson that the teacher held. */
const heldLesson = [
  key(),
  dword("CourseID"),
  day("Date"),
  dword("Hours"),
  scores.Score,
  qword("LessonID"),
  source(),
] as const;
type HeldLesson = Fields<typeof heldLesson>;

const heldLessons: Column<HeldLesson[]> = {
  ...rows("Lessons", heldLesson, 4),
  write(tree, list = []) {
    tree.RemoveSubkey("Lessons");
    list.forEach((lesson, index) => {
      const row = tree.GainSubkey(`Lessons\\${AssignLength(index, 4)}`);
      writeColumns(heldLesson, row, lesson);
      restore(row, lesson[6], scores);
    });
  },
};

const courseIds = mapColumn(
  text("Courses"),
  (list) => list.split(",").filter(Boolean).map(Number),
  (ids: number[]) => `,${ids.join(",")},`,
);

export class CTeacher extends withRights(
  record({
    ...teacher,
    stCourses: receiveOnly(text("Courses")),
    gnCourseIds: courseIds,
    stRank: text("Rank"),
    nGender: dword("Gender"),
    stBirthday: day("Birthday"),
    stDesc: text("Desc"),
    iContact: nested("Contact", { stEMail: text("EMail"), stMobile: text("Mobile") }),
    ...account,
    ggmixLessons: heldLessons,
    cfgCust: sentIfGiven(subtree("CUST")),
    ...served,
    stPortrait: receiveOnly(qword("Portrait")),
  }),
  {
    Basic: "#hr.trn.teacher.basic.",
    Contact: "#hr.trn.teacher.contact.",
    Lessons: "#hr.trn.teacher.lessons.",
  },
) {
  /** Of an upload's answer. */
  SetUserPortraitInfo(result: string): void {
    [this.stPortrait] = uploadedRow({ result });
  }
}
