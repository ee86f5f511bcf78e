/** What this module keeps of people and of job positions. */
import { ExtensionMgr, extension, type RecordExtInfo } from "#client";
import { mapColumn, bool, dword, key, qword, rows, text, withRights } from "#records";
import { dayAndTime, microTime } from "./shortened.ts";

const recordsSection = "#user.hr.trn.records.";
const coursesSection = "#hr.jobpos.trn.course.";

/** Empty for a record without a course. */
const course = mapColumn(
  dword("CourseID"),
  (id): number | "" => id || "",
  (id) => Number(id),
);

/** A lesson that somebody attended; what people read of its times stands behind what travels. */
const attended = [
  key(),
  microTime("Begin"),
  microTime("End"),
  course,
  qword("LessonID"),
  text("Teacher Name"),
  bool("SignedIn"),
  dayAndTime("Begin"),
  dayAndTime("End"),
] as const;

export class CUserExt extends withRights(extension({ gmixRecords: rows(recordsSection, attended, 3) }), {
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
