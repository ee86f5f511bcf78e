/** What lists, to-dos and messages name before the view brings the managers. */
import { models, NamedRows, StartTables } from "#client";
import { CPartCourse } from "./list-rows.ts";

class Courses extends NamedRows<CPartCourse> {
  override name = ({ stTitle }: CPartCourse): string => stTitle;
}
const courses = new Courses(CPartCourse);

export const makeStart = () => new StartTables("HR/TRN", { Course: courses.take }, "err.tq.bmod.model_init");
export const courseName = (id: number): string => (models().mdlTrnMgr?.GetCourseMgr() ?? courses).GetNameById(id);
