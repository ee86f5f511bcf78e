/** The training sections in the records of users and job positions. */
import { ExtensionMgr, extension, type RecordExtInfo } from "#client";
import { bool, dword, key, mapColumn, qword, rows, text, withRights } from "#records";
import { dayAndTime, microsecondTime } from "./display-columns.ts";

const recordsSection = "#user.hr.trn.records.";
const coursesSection = "#hr.jobpos.trn.course.";

/** The id of the lesson's course, or "" if there is none. */
const courseId = mapColumn(
  dword("CourseID"),
  (id): number | "" => id || "",
  (id) => Number(id),
);

/** A row for each lesson that the user attended. The last two cells are begin and end as text; they aren't sent. */
const attendedLesson = [
  key(),
  microsecondTime("Begin"),
  microsecondTime("End"),
  courseId,
  qword("LessonID"),
  text("Teacher Name"),
  bool("SignedIn"),
  dayAndTime("Begin"),
  dayAndTime("End"),
] as const;

export class CUserExt extends withRights(extension({ gmixRecords: rows(recordsSection, attendedLesson, 3) }), {
  Records: recordsSection,
}) {
  override Export(info: RecordExtInfo): void {
    info.cfgExt.RemoveSubkey(recordsSection);
    if (this.gmixRecords.length > 0) super.Export(info);
  }
}

export class CJobPositionExt extends withRights(extension({ stCourses: text(`${coursesSection}\\Courses`) }), {
  Records: coursesSection,
}) {
  override Export(info: RecordExtInfo): void {
    info.cfgExt.RemoveSubkey(coursesSection);
    super.Export(info);
  }
}

export class CTRNUserExtMgr extends ExtensionMgr<CUserExt> {
  record = CUserExt;
  SetCurSelUserExtInfo = this.set;
  GetCurUserExt = this.get;
}

export class CTRNJobPositionExtMgr extends ExtensionMgr<CJobPositionExt> {
  record = CJobPositionExt;
  SetCurSelJobPositionExtInfo = this.set;
  GetCurJobPositionExt = this.get;
}
