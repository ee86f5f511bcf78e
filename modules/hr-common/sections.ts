/** The module's sections of users. The columns are sent in this order. */
import {
  certificateColumns,
  day,
  double,
  dword,
  key,
  languageColumns,
  nested,
  qword,
  rows,
  schoolColumns,
  section,
  sentIf,
  text,
} from "#records";

/**
 * Job history and work experience both spread these columns directly after their key, so the two
 * dates stay the second and third columns of each list.
 */
const periodColumns = { BeginDate: day("Begin date"), EndDate: day("End date") };
/**
 * Education, language skills and certificates lie under this one path. `CUserExt` has a single
 * pair of education rights for it, so the three lists cannot be given different rights there.
 */
const educationPath = "#user.hr.edubak.\\";

/**
 * Lists described by an object have entries with named members, which is how `CUserExt` reads
 * `InternalLoS` and `TotalLoS` for its sums. Lists described by an array have no member names, so
 * their columns are known by position alone, and moving one changes what each index means. Both
 * length-of-service columns are stored as `_LoS`, but in different lists. The condition on `WfID`
 * lets only truthy ids through.
 */
export const userHrColumns = {
  gEdList: rows(`${educationPath}Educational Background`, schoolColumns, "index"),
  gLsList: rows(`${educationPath}Language Skill`, languageColumns, "index"),
  gJobHisList: rows(
    "#user.hr.jobhis.",
    {
      ID: key(),
      ...periodColumns,
      JobPosition: text("Position"),
      ChildDpt: text("Branch"),
      Dpt: text("Department"),
      Manager: text("Manager"),
      Type: dword("Type"),
      Reason: text("Reason"),
      Remarks: text("Remarks"),
      InternalLoS: double("_LoS"),
      WfID: sentIf(qword("WfID"), Boolean),
    },
    3,
  ),
  gWorkexpList: rows(
    "#user.hr.workexp.",
    {
      ID: key(),
      ...periodColumns,
      Company: text("Company"),
      Department: text("Department"),
      Position: text("Position"),
      Title: text("Title"),
      Remarks: text("Remarks"),
      TotalLoS: double("_LoS"),
    },
    3,
  ),
  gRnpList: rows("#user.hr.rnp.", [key(), day("Date"), dword("Type"), text("Title"), text("Desc")], "index"),
  iJobInfo: nested("#user.hr.jobpos.", {
    nJobPosition: dword("Job Position"),
    nSalary: double("Salary"),
    nSalaryType: dword("Salary Type"),
    _fJobLoS: double("_Job LoS"),
    _fTotalInternalLoS: double("_Total Internal LoS"),
    _fTotalSocialLoS: double("_Total Social LoS"),
    _fContinuesLoS: double("_Continuous LoS"),
    _fJobCumuLoS: double("_Job Cumu LoS"),
  }),
  iBankAcct: section("#user.hr.bankacct.", {
    nAccountSet: dword("Account Set"),
    ggstCards: rows("Cards", [
      key(),
      text("Bank"),
      text("Card No."),
      text("Account Code"),
      text("Open At"),
      text("SWIFT Code"),
    ]),
  }),
  gVcList: rows(`${educationPath}Vocational Certificate`, certificateColumns, "index"),
};
