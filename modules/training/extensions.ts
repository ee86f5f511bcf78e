/** The training sections in the records of users and job positions. */
import { defineExtension, ExtensionMgr, type RecordExtInfo } from "#client";
import { addAliases, bool, dword, key, mapColumn, qword, rows, text, withRights } from "#records";
import { makeDayAndTimeColumn, makeMicrosecondTimeColumn } from "./display-columns.ts";

const attendedLessonsSectionPath = "#user.hr.trn.records.";
const coursesSectionPath = "#hr.jobpos.trn.course.";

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
  defineExtension({ gmixRecords: rows(attendedLessonsSectionPath, attendedLessonColumns, 3) }),
  {
    Records: attendedLessonsSectionPath,
  },
) {
  override Export(targetRecord: RecordExtInfo): void {
    targetRecord.cfgExt.RemoveSubkey(attendedLessonsSectionPath);
    if (this.gmixRecords.length > 0) super.Export(targetRecord);
  }
}

export class CJobPositionExt extends withRights(
  defineExtension({ stCourses: text(`${coursesSectionPath}\\Courses`) }),
  {
    Records: coursesSectionPath,
  },
) {
  override Export(targetRecord: RecordExtInfo): void {
    targetRecord.cfgExt.RemoveSubkey(coursesSectionPath);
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
