/** Records of teachers: employees, and external teachers of training institutions. The practice server uses them, too. */
import {
  type Column,
  day,
  defineRecord,
  dword,
  key,
  mapColumn,
  nested,
  ownId,
  padWithZeros,
  qword,
  receiveOnly,
  rows,
  sentIfGiven,
  subtree,
  text,
  time,
  uploadedRow,
  type ValuesOf,
  withDefault,
  withRights,
  writeColumns,
} from "#records";
import { makeOriginalTreeColumn, makeScoreColumn, restoreUnchangedValues } from "./display-columns.ts";

const teacherColumns = {
  nId: ownId(),
  stName: text("Name"),
  stCategory: text("Category"),
  nInstitution: dword("Institution"),
  nGeoSite: dword("GeoSite"),
  stRspDpt: text("Rsp. Dpt."),
};
/** Columns that the server calculates. */
const columnsSetByServer = {
  nCumuHours: receiveOnly(dword("Cumu Hours")),
  fAvgScore: receiveOnly(makeScoreColumn("Avg. Score")),
  stTimestamp: time("Timestamp"),
  _stSp: text("_SP"),
};
/** The user id of a teacher who is an employee, else 0. */
const userIdColumns = { nUID: withDefault(dword("UID"), 0) };

export class CPartTeacher extends defineRecord({ ...teacherColumns, ...columnsSetByServer, ...userIdColumns }) {}

const scoreColumns = { Score: makeScoreColumn("Score") };
/** A row for each past lesson of the teacher. The last cell has the original values; it isn't sent. */
const lessonRowColumns = [
  key(),
  dword("CourseID"),
  day("Date"),
  dword("Hours"),
  scoreColumns.Score,
  qword("LessonID"),
  makeOriginalTreeColumn(),
] as const;
type LessonRow = ValuesOf<typeof lessonRowColumns>;

const lessonsColumn: Column<LessonRow[]> = {
  ...rows("Lessons", lessonRowColumns, 4),
  write(tree, list = []) {
    tree.RemoveSubkey("Lessons");
    list.forEach((lesson, index) => {
      const row = tree.GainSubkey(`Lessons\\${padWithZeros(index, 4)}`);
      writeColumns(lessonRowColumns, row, lesson);
      restoreUnchangedValues(row, lesson[6], scoreColumns);
    });
  },
};

const courseIdsColumn = mapColumn(
  text("Courses"),
  (list) => list.split(",").filter(Boolean).map(Number),
  (ids: number[]) => `,${ids.join(",")},`,
);

export class CTeacher extends withRights(
  defineRecord({
    ...teacherColumns,
    stCourses: receiveOnly(text("Courses")),
    gnCourseIds: courseIdsColumn,
    stRank: text("Rank"),
    nGender: dword("Gender"),
    stBirthday: day("Birthday"),
    stDesc: text("Desc"),
    iContact: nested("Contact", { stEMail: text("EMail"), stMobile: text("Mobile") }),
    ...userIdColumns,
    ggmixLessons: lessonsColumn,
    cfgCust: sentIfGiven(subtree("CUST")),
    ...columnsSetByServer,
    stPortrait: receiveOnly(qword("Portrait")),
  }),
  {
    Basic: "#hr.trn.teacher.basic.",
    Contact: "#hr.trn.teacher.contact.",
    Lessons: "#hr.trn.teacher.lessons.",
  },
) {
  /** @param uploadResult response to the upload of the picture */
  SetUserPortraitInfo(uploadResult: string): void {
    [this.stPortrait] = uploadedRow({ result: uploadResult });
  }
}
