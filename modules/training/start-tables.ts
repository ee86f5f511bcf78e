/** Tables that are loaded at start-up. To-dos, messages and summaries need them before view.ts has created the managers. */
import { models, NamedRows, StartTables } from "#client";
import { CPartCourse } from "./course-row.ts";

class CourseNames extends NamedRows<CPartCourse> {
  override name = ({ stTitle }: CPartCourse): string => stTitle;
}
const courses = new CourseNames(CPartCourse);

export const createStartTables = () => new StartTables("HR/TRN", { Course: courses.take }, "err.tq.bmod.model_init");
export const courseName = (id: number): string => (models().mdlTrnMgr?.GetCourseMgr() ?? courses).GetNameById(id);
