/** What desktop pages and modules of others find of this module on the page when the view is there. */
import { ShowToPcProcess } from "#client";
import { CCourse } from "./course-record.ts";
import { CCourseMgr } from "./courses.ts";
import { CTrnOrg } from "./institution-record.ts";
import { CTrnOrgMgr } from "./institutions.ts";
import { CLesson, CPartLesson } from "./lesson-records.ts";
import { CLessonMgr } from "./lessons.ts";
import { CPartCourse, CPartTrnOrg } from "./list-rows.ts";
import { CTrnModelMgr } from "./model-mgr.ts";
import { CWftCourseRegister } from "./requests/register.ts";
import * as sections from "./sections.ts";
import { CPartTeacher, CTeacher } from "./teacher-records.ts";
import { CTeacherMgr } from "./teachers.ts";

export const pageNames = {
  "QXMS.MODEL": { CTrnModelMgr, CWftCourseRegister },
  "QXMS.MODEL.HRTRN": {
    ...{ CCourseMgr, CPartCourse, CCourse, CTrnOrgMgr, CPartTrnOrg, CTrnOrg },
    ...{ CLessonMgr, CPartLesson, CLesson, CTeacherMgr, CPartTeacher, CTeacher },
    ...sections,
  },
  /** People and requests are edited on a computer. */
  "app.IMPL.BMOD.HRTRN": { TrnForShowEditUserWin: ShowToPcProcess, TrnForShowEditWfeWin: ShowToPcProcess },
};
