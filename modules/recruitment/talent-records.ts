/** Records of talents (job applicants). The columns are sent in this order. The practice server uses them, too. */
import {
  bool,
  CConfig,
  type Column,
  certificateRow,
  day,
  double,
  dword,
  GetUTCSecond,
  key,
  languageRow,
  mapColumn,
  nested,
  ownId,
  qword,
  ReadDate,
  receiveOnly,
  record,
  rows,
  schoolRow,
  ToFixedStr,
  text,
  time,
  uploadedRow,
  withRights,
} from "#records";
import { examRecord, interviewColumns, interviewRecord, interviewSection } from "./sections.ts";

const talentColumns = {
  nId: receiveOnly(ownId()),
  stName: text("Name"),
  stDepartment: text("Department"),
  nSite: dword("Site"),
  nJobPos: dword("JobPos"),
  nScore: double("Score"),
  stTimestamp: time("Timestamp"),
};

export class CPartTalent extends record(talentColumns) {}

const months = (name: string): Column<string> =>
  mapColumn(
    double(name),
    (value) => ToFixedStr(value, { bAuto: true }),
    (value) => Number(value),
  );

/** Stored as the end of a current job: the first day of 1900, in microseconds since 1970. */
const nEndDateEmpty = "-2208988800000000";
const endDate = mapColumn(
  qword("End date", nEndDateEmpty),
  (value) => (String(CConfig.QWordToSigned(value)) === nEndDateEmpty ? "" : ReadDate(value)),
  (value) => (value === "" ? nEndDateEmpty : String(GetUTCSecond(value))),
);
const workExperience = {
  ID: key(),
  BeginDate: day("Begin date"),
  EndDate: endDate,
  Company: text("Company"),
  Department: text("Department"),
  Position: text("Position"),
  Title: text("Title"),
  Remarks: text("Remarks"),
  LoS: months("_LoS"),
};
const workSection = "Ext.\\#user.hr.workexp.";
const consecutiveRows = rows(workSection, workExperience, 3);
/** The key is the index in the array, which may have gaps. Rows are sent with consecutive keys. */
const workplaces: typeof consecutiveRows = {
  ...rows(workSection, workExperience, "index"),
  write: (tree, list, server) => consecutiveRows.write(tree, list?.filter(Boolean), server),
};

const background = "Ext.\\#user.hr.edubak.\\";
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
  ggmixEducationalBackground: rows(`${background}Educational Background`, schoolRow, 2),
  ggmixLanguageSkill: rows(`${background}Language Skill`, languageRow, 2),
  ggmixVocationalCertificate: rows(`${background}Vocational Certificate`, certificateRow, 2),
  giWorkExp: workplaces,
  nWorkExpTotalLoS: months(`${workSection}\\_Total LoS`),
};

export class CTalent extends withRights(
  record({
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
    iInterviewAndExam: nested(`Interview\\Ext.\\${interviewSection}`, {
      iInterview: nested("Interview", { ...interviewColumns, ggmixDetailRecord: rows("", interviewRecord, 3) }),
      iExam: nested("Exam", { ggmixDetailRecord: rows("", examRecord, 3) }),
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
  /** Default options of a new talent. They aren't sent. */
  declare cfgCust?: CConfig;

  get nEndDateEmpty(): number {
    return Number(nEndDateEmpty);
  }

  /** @param result response to the upload of the picture */
  SetUserPortraitInfo(result: string): void {
    [this.stPortrait] = uploadedRow({ result });
  }
}
