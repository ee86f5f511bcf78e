/** Sections that this module adds to departments, users and talents. The columns are sent in this order. */
import { bool, day, double, dword, mapColumn, qword, section, signed, text } from "#records";

/** Stored as the hire count of a department that doesn't plan its hires. */
export const unsetHireQuota = -2147483648;

interface HireQuota {
  nHireCount: number;
  stRemarks: string;
  bEnableHireCount: boolean;
}

export const departmentSectionPath = "#dpt.hr.stf.";
export const hireQuotaColumns = {
  iHrStf: mapColumn(
    section(departmentSectionPath, { nHireCount: signed("Hire Count"), stRemarks: text("Remarks") }),
    (storedQuota): HireQuota => ({ ...storedQuota, bEnableHireCount: storedQuota.nHireCount !== unsetHireQuota }),
    ({ nHireCount, stRemarks, bEnableHireCount }) => ({
      nHireCount: bEnableHireCount ? nHireCount : unsetHireQuota,
      stRemarks,
    }),
  ),
};

export const interviewSectionPath = "#user.hr.stf.interview.";

/** Used for users and for talents. */
export const interviewColumns = {
  nTalentProvider: dword("Talent Provider"),
  nRecommender: dword("Recommender"),
  bNeverhire: bool("Never hire"),
  stReason: text("Reason"),
  stRemarks: text("Remarks"),
};
export const interviewRecordColumns = {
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
export const examRecordColumns = {
  Date: day("Date"),
  Subject: text("Subject"),
  Score: double("Score"),
  Perfect: double("Perfect"),
  Url: text("Url"),
  Provider: dword("Provider"),
  Remarks: text("Remarks"),
};
