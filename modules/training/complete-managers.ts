/** What the start does without comes with the view: lessons, teachers, and the full records of the tables. */
import { models } from "#client";
import { CCourse } from "./course-record.ts";
import { CTrnOrg } from "./institution-record.ts";
import { CLessonMgr } from "./lessons.ts";
import type { CTrnModelMgr } from "./model-mgr.ts";
import { offerCourseFields } from "./query/courses.ts";
import { offerLessonFields } from "./query/lessons.ts";
import { offerTeacherFields } from "./query/teachers.ts";
import { CTRNJobPositionExtMgr, CTRNUserExtMgr } from "./sections.ts";
import { CTeacherMgr } from "./teachers.ts";

/**
 * Changes the given managers in place: two that exist already get their full record classes, and
 * four are created here. Rights and query fields come last, because they need the finished set.
 */
export function completeManagers(managers: CTrnModelMgr): void {
  managers.mdlTrnOrgMgr.record = CTrnOrg;
  managers.mdlCourceMgr.record = CCourse;
  managers.mdlExtUserMgr = new CTRNUserExtMgr();
  managers.mdlTeacherMgr = new CTeacherMgr();
  managers.mdlLessonMgr = new CLessonMgr();
  managers.mdlJobPositionExtMgr = new CTRNJobPositionExtMgr();
  const rights = models().GetAppMgr().PermInfoPropForApp();
  // Has to follow the assignments above: destructuring copies the references, so an earlier copy
  // would miss the new teacher and lesson managers. The two extension managers get no rights here.
  const { mdlTrnOrgMgr, mdlCourceMgr, mdlTeacherMgr, mdlLessonMgr } = managers;
  for (const manager of [mdlTrnOrgMgr, mdlCourceMgr, mdlTeacherMgr, mdlLessonMgr]) manager.SetPermInfo(rights);
  offerCourseFields(managers);
  offerLessonFields(managers);
  offerTeacherFields(managers);
}
