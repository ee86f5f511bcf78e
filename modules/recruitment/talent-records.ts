/** People who have applied, in the order of the wire. The practice server uses it too. */
import {
  mapColumn,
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
  nested,
  ownId,
  qword,
  ReadDate,
  record,
  rows,
  schoolRow,
  receiveOnly,
  ToFixedStr,
  text,
  time,
  uploadedRow,
  withRights,
} from "#records";
import { examRecord, interviewColumns, interviewRecord, interviewSection } from "./sections.ts";

const talent = {
  nId: receiveOnly(ownId()),
  stName: text("Name"),
  stDepartment: text("Department"),
  nSite: dword("Site"),
  nJobPos: dword("JobPos"),
  nScore: double("Score"),
  stTimestamp: time("Timestamp"),
};

export class CPartTalent extends record(talent) {}

const months = (name: string): Column<string> =>
  mapColumn(
    double(name),
    (value) => ToFixedStr(value, { bAuto: true }),
    (value) => Number(value),
  );

/** Who still works there has the first day of 1900 as the end. */
const nEndDateEmpty = "-2208988800000000";
const endOfWork = mapColumn(
  qword("End date", nEndDateEmpty),
  (value) => (String(CConfig.QWordToSigned(value)) === nEndDateEmpty ? "" : ReadDate(value)),
  (value) => (value === "" ? nEndDateEmpty : String(GetUTCSecond(value))),
);
const workExperience = {
  ID: key(),
  BeginDate: day("Begin date"),
  EndDate: endOfWork,
  Company: text("Company"),
  Department: text("Department"),
  Position: text("Position"),
  Title: text("Title"),
  Remarks: text("Remarks"),
  LoS: months("_LoS"),
};
const workSection = "Ext.\\#user.hr.workexp.";
const withoutGaps = rows(workSection, workExperience, 3);
/** Each stands at the place that its key names; they are sent without the gaps. */
const workplaces: typeof withoutGaps = {
  ...rows(workSection, workExperience, "index"),
  write: (tree, list, server) => withoutGaps.write(tree, list?.filter(Boolean), server),
};

const background = "Ext.\\#user.hr.edubak.\\";
const resume = {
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
    ...talent,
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
    iResume: nested("Resume", resume),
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
  /** The module's own fields of a new talent; they are not sent. */
  declare cfgCust?: CConfig;

  get nEndDateEmpty(): number {
    return Number(nEndDateEmpty);
  }

  /** Takes the answer of an uploaded picture. */
  SetUserPortraitInfo(result: string): void {
    [this.stPortrait] = uploadedRow({ result });
  }
}
