/** The training sections in the records of users and job positions. */
import { defineExtension, ExtensionMgr, type RecordExtInfo } from "#client";
import { addAliases, bool, dword, key, mapColumn, qword, rows, text, withRights } from "#records";
import { makeDayAndTimeColumn, makeMicrosecondTimeColumn } from "./display-columns.ts";

const attendedLessonsSection = "#user.hr.trn.records.";
const coursesSection = "#hr.jobpos.trn.course.";

/** The id of the lesson's course, or "" if there is none. */
const courseIdColumn = mapColumn(
  dword("CourseID"),
  (id): number | "" => id || "",
  (id) => Number(id),
);

/** A row for each lesson that the user attended. The last two cells are begin and end as text; they aren't sent. */
const attendedLessonColumns = [
  key(),
  makeMicrosecondTimeColumn("Begin"),
  makeMicrosecondTimeColumn("End"),
  courseIdColumn,
  qword("LessonID"),
  text("Teacher Name"),
  bool("SignedIn"),
  makeDayAndTimeColumn("Begin"),
  makeDayAndTimeColumn("End"),
] as const;

export class CUserExt extends withRights(
  defineExtension({ gmixRecords: rows(attendedLessonsSection, attendedLessonColumns, 3) }),
  {
    Records: attendedLessonsSection,
  },
) {
  override Export(targetRecord: RecordExtInfo): void {
    targetRecord.cfgExt.RemoveSubkey(attendedLessonsSection);
    if (this.gmixRecords.length > 0) super.Export(targetRecord);
  }
}

export class CJobPositionExt extends withRights(defineExtension({ stCourses: text(`${coursesSection}\\Courses`) }), {
  Records: coursesSection,
}) {
  override Export(targetRecord: RecordExtInfo): void {
    targetRecord.cfgExt.RemoveSubkey(coursesSection);
    super.Export(targetRecord);
  }
}

export class CTRNUserExtMgr extends ExtensionMgr<CUserExt> {
  recordClass = CUserExt;
}

addAliases(CTRNUserExtMgr, {
  SetCurSelUserExtInfo: "selectExtension",
  GetCurUserExt: "getSelectedExtension",
});

export class CTRNJobPositionExtMgr extends ExtensionMgr<CJobPositionExt> {
  recordClass = CJobPositionExt;
}

addAliases(CTRNJobPositionExtMgr, {
  SetCurSelJobPositionExtInfo: "selectExtension",
  GetCurJobPositionExt: "getSelectedExtension",
});
