/** Names of courses for lists, to-dos and messages, which show before the view has created the managers. */
import { models, NamedRows, StartTables } from "#client";
import { CPartCourse } from "./list-rows.ts";

class CourseNames extends NamedRows<CPartCourse> {
  override name = ({ stTitle }: CPartCourse): string => stTitle;
}
const courses = new CourseNames(CPartCourse);

export const createStartTables = () => new StartTables("HR/TRN", { Course: courses.take }, "err.tq.bmod.model_init");
export const courseName = (id: number): string => (models().mdlTrnMgr?.GetCourseMgr() ?? courses).GetNameById(id);
