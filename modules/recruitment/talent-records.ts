/** Records of talents (job applicants). The columns are sent in this order. The practice server uses them, too. */
import {
  bool,
  CConfig,
  type Column,
  certificateColumns,
  day,
  dayToMicroseconds,
  defineRecord,
  double,
  dword,
  formatStoredDay,
  key,
  languageColumns,
  mapColumn,
  nested,
  ownId,
  qword,
  receiveOnly,
  rows,
  schoolColumns,
  ToFixedStr,
  text,
  time,
  uploadedRow,
  withRights,
} from "#records";
import { examRecordColumns, interviewColumns, interviewRecordColumns, interviewSectionPath } from "./sections.ts";

/**
 * Both the short record and the full talent begin with these columns. Adding or moving one
 * therefore changes the order in which both are sent.
 */
const talentColumns = {
  nId: receiveOnly(ownId()),
  stName: text("Name"),
  stDepartment: text("Department"),
  nSite: dword("Site"),
  nJobPos: dword("JobPos"),
  nScore: double("Score"),
  stTimestamp: time("Timestamp"),
};

export class CPartTalent extends defineRecord(talentColumns) {}

/**
 * Stored as a number but held as text, for example 12.5 as "12.5". An empty text is written as 0,
 * because Number("") is 0.
 */
const makeMonthsColumn = (name: string): Column<string> =>
  mapColumn(
    double(name),
    (value) => ToFixedStr(value, { bAuto: true }),
    (value) => Number(value),
  );

/** Stored as the end of a current job: the first day of 1900, in microseconds since 1970. */
const noEndDate = "-2208988800000000";
/**
 * An empty text and the marker for a current job stand for each other in both directions. The
 * marker is negative, so the stored value is converted to a signed one before the comparison;
 * otherwise a current job could show a date.
 */
const endDateColumn = mapColumn(
  qword("End date", noEndDate),
  (value) => (String(CConfig.QWordToSigned(value)) === noEndDate ? "" : formatStoredDay(value)),
  (value) => (value === "" ? noEndDate : String(dayToMicroseconds(value))),
);
const workExperienceColumns = {
  ID: key(),
  BeginDate: day("Begin date"),
  EndDate: endDateColumn,
  Company: text("Company"),
  Department: text("Department"),
  Position: text("Position"),
  Title: text("Title"),
  Remarks: text("Remarks"),
  LoS: makeMonthsColumn("_LoS"),
};
const workExperiencePath = "Ext.\\#user.hr.workexp.";
/**
 * Used only for writing. Reading goes through the variant below, which takes its keys from the
 * index.
 */
const workExperienceColumnWithConsecutiveKeys = rows(workExperiencePath, workExperienceColumns, 3);
/** The key is the index in the array, which may have gaps. Rows are sent with consecutive keys. */
const workExperienceColumn: typeof workExperienceColumnWithConsecutiveKeys = {
  ...rows(workExperiencePath, workExperienceColumns, "index"),
  // With jobs at 0 and 2 and a gap at 1, the filter passes on two rows. It makes a new array, so
  // the indexes in the talent's own list stay as they are.
  write: (tree, list, server) => workExperienceColumnWithConsecutiveKeys.write(tree, list?.filter(Boolean), server),
};

const educationPath = "Ext.\\#user.hr.edubak.\\";
/**
 * The total length of service is a column of its own beside the list of jobs, under the same path.
 * Nothing here derives it from the rows, so a change to a job doesn't update it.
 */
const resumeColumns = {
  nNationality: dword("Nationality"),
  nRace: dword("Race"),
  nGender: dword("Gender"),
  stBirthday: day("Birthday"),
  nBirthplace: dword("Birthplace"),
  nMaritalStatus: dword("Marital Status"),
  iPolitical: nested("Political", {
    nAffiliations: dword("Affiliations"),
    stDayJoinTheParty: day("Day join the Party"),
  }),
  iEducation: nested("Education", {
    nHighestDiploma: dword("Highest Diploma"),
    nHighestDegree: dword("Highest Degree"),
  }),
  ggmixCredential: rows(
    "Credential",
    [key(), text("ID"), dword("Type"), dword("Issue Place"), day("Expired Date"), text("Remarks")],
    2,
  ),
  ggmixEducationalBackground: rows(`${educationPath}Educational Background`, schoolColumns, 2),
  ggmixLanguageSkill: rows(`${educationPath}Language Skill`, languageColumns, 2),
  ggmixVocationalCertificate: rows(`${educationPath}Vocational Certificate`, certificateColumns, 2),
  giWorkExp: workExperienceColumn,
  nWorkExpTotalLoS: makeMonthsColumn(`${workExperiencePath}\\_Total LoS`),
};

/**
 * The second argument gives short names to the rights of a talent, one for each area of the
 * record. The record's columns extend the shared ones, so code that reads the short record's
 * fields finds them here too.
 */
export class CTalent extends withRights(
  defineRecord({
    ...talentColumns,
    stPortrait: receiveOnly(qword("Portrait")),
    stDesc: text("Desc"),
    iContact: nested("Contact", {
      stEMail: text("EMail"),
      stMobile: text("Mobile"),
      iActualResidence: nested("Actual Residence", {
        nCity: dword("City"),
        stAddress: text("Address"),
        stZIP: text("ZIP"),
        stTEL: text("TEL"),
      }),
      iHukou: nested("Hukou", {
        nCity: dword("City"),
        stAddress: text("Address"),
        bRuralResidence: bool("Rural Residence"),
      }),
    }),
    iResume: nested("Resume", resumeColumns),
    iInterviewAndExam: nested(`Interview\\Ext.\\${interviewSectionPath}`, {
      iInterview: nested("Interview", { ...interviewColumns, ggmixDetailRecord: rows("", interviewRecordColumns, 3) }),
      iExam: nested("Exam", { ggmixDetailRecord: rows("", examRecordColumns, 3) }),
    }),
  }),
  {
    Basic: "#hr.stf.talent.basic.",
    Contact: "#hr.stf.talent.contact.",
    Resume: "#hr.stf.talent.resume.",
    Interview: "#hr.stf.talent.interview.",
    Account: "#hr.stf.talent.account.",
    Cust: "#hr.stf.talent.cust.",
  },
) {
  /**
   * With "declare" no field is created at run time. A plain field could be set to undefined after
   * the base constructor has run, and overwrite a value assigned there.
   */
  declare cfgCust?: CConfig; // default options of a new talent; they aren't sent

  /**
   * The conversion is exact, since the marker's 16 digits are still below 2^53.
   */
  get nEndDateEmpty(): number {
    return Number(noEndDate);
  }

  /** @param uploadResult response to the upload of the picture */
  SetUserPortraitInfo(uploadResult: string): void {
    // Takes only the first item of the returned row. The column is receive-only, so this updates
    // the object at hand and isn't a change to be sent.
    [this.stPortrait] = uploadedRow({ result: uploadResult });
  }
}
