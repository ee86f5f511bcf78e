/** Globals for third-party code. They exist once this module's view has loaded. */
import { showDesktopVersionNeeded } from "#client";
import { CCourse } from "./course-record.ts";
import { CPartCourse } from "./course-row.ts";
import { CCourseMgr } from "./courses.ts";
import * as extensions from "./extensions.ts";
import { CPartTrnOrg, CTrnOrg } from "./institution-records.ts";
import { CTrnOrgMgr } from "./institutions.ts";
import { CLesson, CPartLesson } from "./lesson-records.ts";
import { CLessonMgr } from "./lessons.ts";
import { CTrnModelMgr } from "./model-mgr.ts";
import { CWftCourseRegister } from "./requests/registration.ts";
import { CPartTeacher, CTeacher } from "./teacher-records.ts";
import { CTeacherMgr } from "./teachers.ts";

export const pageGlobals = {
  "QXMS.MODEL": { CTrnModelMgr, CWftCourseRegister },
  "QXMS.MODEL.HRTRN": {
    ...{ CCourseMgr, CPartCourse, CCourse, CTrnOrgMgr, CPartTrnOrg, CTrnOrg },
    ...{ CLessonMgr, CPartLesson, CLesson, CTeacherMgr, CPartTeacher, CTeacher },
    ...extensions,
  },
  // the phone has no editors for these records: a tap only refers to the desktop version
  "app.IMPL.BMOD.HRTRN": {
    TrnForShowEditUserWin: showDesktopVersionNeeded,
    TrnForShowEditWfeWin: showDesktopVersionNeeded,
  },
};
