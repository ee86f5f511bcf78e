/** Sections that this module adds to the records of departments and users. */
import { defineExtension, ExtensionMgr, type RecordExtInfo, Service } from "#client";
import { addAliases, computed, double, dword, key, nested, rows, text, withRights } from "#records";
import {
  departmentSectionPath,
  examRecordColumns,
  hireQuotaColumns,
  interviewColumns,
  interviewRecordColumns,
  interviewSectionPath,
  unsetHireQuota,
} from "./sections.ts";

export class CExtGroup extends withRights(defineExtension(hireQuotaColumns), {
  Stf: departmentSectionPath,
}) {
  get nDisabledCount(): number {
    return unsetHireQuota;
  }
}

const scoreTextColumn = computed((tree) => `${double.readAt(tree, "", "Score")}/${double.readAt(tree, "", "Perfect")}`);
const interviewAndExamColumns = {
  iInterview: nested(`${interviewSectionPath}\\Interview`, {
    ...interviewColumns,
    giInterviewRecord: rows("", { ID: key(), ...interviewRecordColumns }, 3),
  }),
  giExams: rows(
    `${interviewSectionPath}\\Exam`,
    { ID: key(), ...examRecordColumns, ScoreAndPerfect: scoreTextColumn },
    3,
  ),
};

export class CUserExt extends withRights(defineExtension(interviewAndExamColumns), {
  Interview: interviewSectionPath,
}) {
  /** Replaces the interviews and exams in the record's tree. */
  override Export(targetRecord: RecordExtInfo): void {
    targetRecord.cfgExt.RemoveSubkey(interviewSectionPath);
    super.Export(targetRecord);
  }
}

export class CHrStaffingUserExtMgr extends ExtensionMgr<CUserExt> {
  recordClass = CUserExt;
}

addAliases(CHrStaffingUserExtMgr, {
  SetCurSelUserExtInfo: "selectExtension",
  GetCurUserExt: "getSelectedExtension",
});

export class CHrStaffingGroupExtMgr extends Service {
  apiPath = "HR/STF/DptExt";
  private currentDepartmentExtension: CExtGroup | undefined;

  /** Reads the module's section of the department that is opened now. */
  SetCurSelGroupExtInfo = (info: RecordExtInfo): void => {
    this.currentDepartmentExtension = new CExtGroup(info);
  };
  GetCurGroupExt = (): CExtGroup | undefined => this.currentDepartmentExtension;

  /** Returns how many of these hires are above the department's quota. Callbacks get that number as the first argument. */
  countHiresAboveQuota = this.defineRequest(
    "POST CalcUnscheduledHireCount",
    { stDptId: text("Dpt."), nHireCount: dword("Hire Count") },
    (response) => response.ReadDWord("", "Unscheduled Count"),
    0,
  );
}

addAliases(CHrStaffingGroupExtMgr, {
  CalcUnscheduledHireCount: "countHiresAboveQuota",
});
