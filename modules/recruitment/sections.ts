/** What this module keeps of departments and people, in the order of the wire. */
import { mapColumn, bool, day, double, dword, qword, section, signed, text } from "#records";

/** A department whose hires are not planned. */
export const disabledCount = -2147483648;

interface Quota {
  nHireCount: number;
  stRemarks: string;
  bEnableHireCount: boolean;
}

export const departmentSection = "#dpt.hr.stf.";
export const departmentColumns = {
  iHrStf: mapColumn(
    section(departmentSection, { nHireCount: signed("Hire Count"), stRemarks: text("Remarks") }),
    (held): Quota => ({ ...held, bEnableHireCount: held.nHireCount !== disabledCount }),
    ({ nHireCount, stRemarks, bEnableHireCount }) => ({
      nHireCount: bEnableHireCount ? nHireCount : disabledCount,
      stRemarks,
    }),
  ),
};

export const interviewSection = "#user.hr.stf.interview.";

/** Of people and of talents. */
export const interviewColumns = {
  nTalentProvider: dword("Talent Provider"),
  nRecommender: dword("Recommender"),
  bNeverhire: bool("Never hire"),
  stReason: text("Reason"),
  stRemarks: text("Remarks"),
};
export const interviewRecord = {
  Date: day("Date"),
  JobPosting: qword("JobPosting"),
  Department: text("Department"),
  Site: dword("Site"),
  JobPos: dword("JobPos"),
  SuitableJobs: text("Suitable Jobs"),
  Score: double("Score"),
  Hire: bool("Hire"),
  WfID: qword("WfID"),
};
export const examRecord = {
  Date: day("Date"),
  Subject: text("Subject"),
  Score: double("Score"),
  Perfect: double("Perfect"),
  Url: text("Url"),
  Provider: dword("Provider"),
  Remarks: text("Remarks"),
};
