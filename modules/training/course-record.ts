/** A whole course. The practice server uses it too. */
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
import { course } from "./list-rows.ts";
import { dayAndTime, microTime, restore, score, source } from "./shortened.ts";

const scores = { "Teacher Score": score("Teacher Score"), "Arrangements Score": score("Arrangements Score") };

/** A lesson in which the course was held; what people read of it stands behind what travels. */
const heldLesson = [
  key(),
  microTime("Begin"),
  microTime("End"),
  qword("Teacher"),
  text("Teacher Name"),
  dword("Participants"),
  scores["Teacher Score"],
  scores["Arrangements Score"],
  qword("LessonID"),
  dayAndTime("Begin"),
  dayAndTime("End"),
  source(),
] as const;
type HeldLesson = Fields<typeof heldLesson>;

/** The same as editors hand it over. */
const editedLesson = {
  Begin: microTime("Begin"),
  End: microTime("End"),
  Teacher: qword("Teacher"),
  TeacherName: text("Teacher Name"),
  Participants: dword("Participants"),
  TeacherScore: scores["Teacher Score"],
  ArrangementsScore: scores["Arrangements Score"],
  LessonID: qword("LessonID"),
};
type EditedLesson = Partial<Fields<typeof editedLesson>>;

const heldLessons: Column<(HeldLesson | EditedLesson)[]> = {
  ...rows("Records", heldLesson, 4),
  write(tree, list = []) {
    tree.RemoveSubkey("Records");
    list.forEach((lesson, index) => {
      const row = tree.GainSubkey(`Records\\${AssignLength(index, 4)}`);
      if (!Array.isArray(lesson)) {
        writeColumns(editedLesson, row, lesson);
        return;
      }
      writeColumns(heldLesson, row, lesson);
      restore(row, (lesson as HeldLesson)[11], scores);
    });
  },
};

export class CCourse extends withRights(
  fullRecord({
    ...course,
    stTargets: text("Targets"),
    stContents: text("Contents"),
    stObjects: text("Objects"),
    stExpenses: text("Expenses"),
    stRemarks: text("Remarks"),
    gmixRecords: heldLessons,
  }),
  {
    Basic: "#hr.trn.course.basic.",
    Records: "#hr.trn.course.records.",
    Cust: "#hr.trn.course.cust.",
  },
) {}
