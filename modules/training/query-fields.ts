/** Only editors on a computer ask for these. */
import type { CTrnModelMgr } from "./model-mgr.ts";
import { offerCourseFields } from "./query/courses.ts";
import { offerLessonFields } from "./query/lessons.ts";
import { offerTeacherFields } from "./query/teachers.ts";

export function offerFields(managers: CTrnModelMgr): void {
  offerCourseFields(managers);
  offerLessonFields(managers);
  offerTeacherFields(managers);
}
