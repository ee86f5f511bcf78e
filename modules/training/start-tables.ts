/** Tables that are loaded at start-up. To-dos, messages and summaries need them before view.ts has created the managers. */
import { models, NamedRows, StartTables } from "#client";
import { CPartCourse } from "./course-row.ts";

class CourseNames extends NamedRows<CPartCourse> {
  override name = ({ stTitle }: CPartCourse): string => stTitle;
}
const courseNames = new CourseNames(CPartCourse);

export const createStartUpTables = () =>
  new StartTables("HR/TRN", { Course: courseNames.refillRows }, "err.tq.bmod.model_init");
export const courseNameOf = (id: number): string => (models().mdlTrnMgr?.GetCourseMgr() ?? courseNames).GetNameById(id);
