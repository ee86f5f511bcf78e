/** Sections that this module adds to the records of departments and users. */
import { ExtensionMgr, extension, type RecordExtInfo, Service } from "#client";
import { computed, dword, key, nested, rows, text, withRights } from "#records";
import {
  departmentColumns,
  departmentSection,
  examRecordColumns,
  interviewColumns,
  interviewRecordColumns,
  interviewSection,
  unplannedHireCount,
} from "./sections.ts";

export class CExtGroup extends withRights(extension(departmentColumns), {
  Stf: departmentSection,
}) {
  get nDisabledCount(): number {
    return unplannedHireCount;
  }
}

const scoreTextColumn = computed((tree) => `${tree.ReadDouble("", "Score")}/${tree.ReadDouble("", "Perfect")}`);
const userColumns = {
  iInterview: nested(`${interviewSection}\\Interview`, {
    ...interviewColumns,
    giInterviewRecord: rows("", { ID: key(), ...interviewRecordColumns }, 3),
  }),
  giExams: rows(`${interviewSection}\\Exam`, { ID: key(), ...examRecordColumns, ScoreAndPerfect: scoreTextColumn }, 3),
};

export class CUserExt extends withRights(extension(userColumns), {
  Interview: interviewSection,
}) {
  override Export(info: RecordExtInfo): void {
    info.cfgExt.RemoveSubkey(interviewSection);
    super.Export(info);
  }
}

export class CHrStaffingUserExtMgr extends ExtensionMgr<CUserExt> {
  record = CUserExt;
  SetCurSelUserExtInfo = this.set;
  GetCurUserExt = this.get;
}

export class CHrStaffingGroupExtMgr extends Service {
  path = "HR/STF/DptExt";
  private currentGroup: CExtGroup | undefined;

  SetCurSelGroupExtInfo = (info: RecordExtInfo): void => {
    this.currentGroup = new CExtGroup(info);
  };
  GetCurGroupExt = (): CExtGroup | undefined => this.currentGroup;

  /** Returns how many of these hires are above the department's quota. Callbacks get that number as the first argument. */
  CalcUnscheduledHireCount = this.request(
    "POST CalcUnscheduledHireCount",
    { stDptId: text("Dpt."), nHireCount: dword("Hire Count") },
    (response) => response.ReadDWord("", "Unscheduled Count"),
    0,
  );
}
