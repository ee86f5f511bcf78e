/** The full record of a course. The practice server uses it, too. */
import {
  type Column,
  defineFullRecord,
  dword,
  key,
  padWithZeros,
  qword,
  rows,
  text,
  type ValuesOf,
  withRights,
  writeColumns,
} from "#records";
import { courseColumns } from "./course-row.ts";
import {
  makeDayAndTimeColumn,
  makeMicrosecondTimeColumn,
  makeOptionalScoreColumn,
  makeOriginalTreeColumn,
  restoreUnchangedValues,
} from "./display-columns.ts";

const scoreColumns = {
  "Teacher Score": makeOptionalScoreColumn("Teacher Score"),
  "Arrangements Score": makeOptionalScoreColumn("Arrangements Score"),
};

/** The cells of a past lesson. The last three exist only in the client: begin and end as text, and the tree that was read. */
const lessonRowColumns = [
  key(),
  makeMicrosecondTimeColumn("Begin"),
  makeMicrosecondTimeColumn("End"),
  qword("Teacher"),
  text("Teacher Name"),
  dword("Participants"),
  scoreColumns["Teacher Score"],
  scoreColumns["Arrangements Score"],
  qword("LessonID"),
  makeDayAndTimeColumn("Begin"),
  makeDayAndTimeColumn("End"),
  makeOriginalTreeColumn(),
] as const;
type LessonRow = ValuesOf<typeof lessonRowColumns>;

/** The members of a past lesson that a third-party editor passes as an object instead of a row. */
const lessonColumnsByName = {
  Begin: makeMicrosecondTimeColumn("Begin"),
  End: makeMicrosecondTimeColumn("End"),
  Teacher: qword("Teacher"),
  TeacherName: text("Teacher Name"),
  Participants: dword("Participants"),
  TeacherScore: scoreColumns["Teacher Score"],
  ArrangementsScore: scoreColumns["Arrangements Score"],
  LessonID: qword("LessonID"),
};
type LessonValuesByName = Partial<ValuesOf<typeof lessonColumnsByName>>;

const lessonsColumn: Column<(LessonRow | LessonValuesByName)[]> = {
  ...rows("Records", lessonRowColumns, 4),
  write(tree, list = []) {
    tree.RemoveSubkey("Records");
    list.forEach((lesson, index) => {
      const row = tree.GainSubkey(`Records\\${padWithZeros(index, 4)}`);
      if (!Array.isArray(lesson)) {
        writeColumns(lessonColumnsByName, row, lesson);
        return;
      }
      writeColumns(lessonRowColumns, row, lesson);
      restoreUnchangedValues(row, (lesson as LessonRow)[11], scoreColumns);
    });
  },
};

export class CCourse extends withRights(
  defineFullRecord({
    ...courseColumns,
    stTargets: text("Targets"),
    stContents: text("Contents"),
    stObjects: text("Objects"),
    stExpenses: text("Expenses"),
    stRemarks: text("Remarks"),
    gmixRecords: lessonsColumn,
  }),
  {
    Basic: "#hr.trn.course.basic.",
    Records: "#hr.trn.course.records.",
    Cust: "#hr.trn.course.cust.",
  },
) {}
