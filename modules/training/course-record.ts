/** The full record of a course. The practice server uses it, too. */
import {
  AssignLength,
  type Column,
  dword,
  type Fields,
  fullRecord,
  key,
  qword,
  rows,
  text,
  withRights,
  writeColumns,
} from "#records";
import { courseColumns } from "./course-row.ts";
import { dayAndTime, microsecondTime, optionalScoreText, restoreUnchanged, sourceTree } from "./display-columns.ts";

const scoreColumns = {
  "Teacher Score": optionalScoreText("Teacher Score"),
  "Arrangements Score": optionalScoreText("Arrangements Score"),
};

/** The cells of a past lesson. The last three exist only in the client: begin and end as text, and the tree that was read. */
const lessonCells = [
  key(),
  microsecondTime("Begin"),
  microsecondTime("End"),
  qword("Teacher"),
  text("Teacher Name"),
  dword("Participants"),
  scoreColumns["Teacher Score"],
  scoreColumns["Arrangements Score"],
  qword("LessonID"),
  dayAndTime("Begin"),
  dayAndTime("End"),
  sourceTree(),
] as const;
type LessonRow = Fields<typeof lessonCells>;

/** The members of a past lesson that a third-party editor passes as an object instead of a row. */
const lessonMembers = {
  Begin: microsecondTime("Begin"),
  End: microsecondTime("End"),
  Teacher: qword("Teacher"),
  TeacherName: text("Teacher Name"),
  Participants: dword("Participants"),
  TeacherScore: scoreColumns["Teacher Score"],
  ArrangementsScore: scoreColumns["Arrangements Score"],
  LessonID: qword("LessonID"),
};
type NamedLesson = Partial<Fields<typeof lessonMembers>>;

const lessonRows: Column<(LessonRow | NamedLesson)[]> = {
  ...rows("Records", lessonCells, 4),
  write(tree, list = []) {
    tree.RemoveSubkey("Records");
    list.forEach((lesson, index) => {
      const row = tree.GainSubkey(`Records\\${AssignLength(index, 4)}`);
      if (!Array.isArray(lesson)) {
        writeColumns(lessonMembers, row, lesson);
        return;
      }
      writeColumns(lessonCells, row, lesson);
      restoreUnchanged(row, (lesson as LessonRow)[11], scoreColumns);
    });
  },
};

export class CCourse extends withRights(
  fullRecord({
    ...courseColumns,
    stTargets: text("Targets"),
    stContents: text("Contents"),
    stObjects: text("Objects"),
    stExpenses: text("Expenses"),
    stRemarks: text("Remarks"),
    gmixRecords: lessonRows,
  }),
  {
    Basic: "#hr.trn.course.basic.",
    Records: "#hr.trn.course.records.",
    Cust: "#hr.trn.course.cust.",
  },
) {}
