/** Saved requests of this and earlier versions: third-party code can read them, and they are saved in the current format. */
import { beforeAll, describe, expect, it } from "vitest";
import { CConfig } from "#records";
import { openForm } from "../../../server/for-tests/open-form.ts";
import { lines, startPractice, tree } from "../for-tests/start-practice.ts";
import { CWftRenewOrStop, contractRenewalOrEndRequestType } from "./contract.ts";
import { CWftFire, dismissalRequestType } from "./dismissal.ts";
import { CWftResign, CWftRetire, resignationRequestType, retirementRequestType } from "./leaving.ts";
import { CWftCheckOut, offboardingRequestType } from "./offboarding.ts";
import { CWftCheckIn, onboardingRequestType } from "./onboarding.ts";
import { CWftHireOrFire, probationRequestType } from "./probation.ts";
import { CWftTransfer, transferRequestType } from "./transfer.ts";

// One practice serves all tests of this file. It has to exist before the first model is read,
// because texts such as "Part-time" for status 1 come from the language pack that it loads.
beforeAll(async () => {
  await startPractice();
});

/**
 * The draft test looks up its request type here by the model class. A new case in `stored`
 * therefore needs its type in this list, or the lookup gives undefined and the test fails.
 */
const types = [
  onboardingRequestType,
  offboardingRequestType,
  contractRenewalOrEndRequestType,
  dismissalRequestType,
  resignationRequestType,
  retirementRequestType,
  probationRequestType,
  transferRequestType,
];

/**
 * The cases declare their model only as an object, so the tests cast it to this shape to export
 * its sections.
 */
interface Readable {
  exportSection(name: string, tree: CConfig): void;
}
interface Stored {
  model: new (form?: CConfig) => object;
  /**
   * The text of the request in the current format. It has two roles: it is input for the model,
   * and it is the expected output for both the current and the earlier version.
   */
  current: string;
  /** Lines that earlier versions have saved, by the line of the current format that replaces them. */
  legacy?: Record<string, string>;
  /**
   * Expected results by the name of the getter. Only the getters listed here are called, so a
   * getter that is left out isn't tested by its case.
   */
  shown: Record<string, unknown>;
}

/**
 * Days are saved as microseconds since 1970 in UTC. This one is 2024-03-01, and `sunday` is
 * 172,800,000,000 microseconds or two days later, 2024-03-03. The getters that end in Txt return
 * these dates as text.
 */
const friday = "1709251200000000";
const sunday = "1709424000000000";
/**
 * Saved where a day was left empty. Text getters show it as "", as GetEndDateTxt does in the
 * dismissal case, while GetHREffectiveDay returns the number itself.
 */
const noDay = "-62135596800000000";

/**
 * This opens a section of its own, so it has to come after the last line of `[Suggestion]`; lines
 * that follow it would belong to the scores. A 0 stands for a criterion without a score.
 */
const scores = `
  [Suggestion\\Evaluation]
  Performance:DWORD=5
  Attitude:DWORD=0
  Knowledge:DWORD=3
  Skill:DWORD=0
  Disciplined:DWORD=1`;
/**
 * Performance 5 and Disciplined 1 are returned as numbers, the two ends of the range. Attitude is
 * saved as 0 and must come back as "", so that callers don't take it for a score.
 */
const shownScores = { GetPerformance: 5, GetAttitude: "", GetDisciplined: 1 };
/**
 * The word "then" marks texts that were saved with the request. If a getter looked up the present
 * name in the practice company instead, the result would differ and the test would fail.
 */
const shownData = {
  GetJobPositionTxt: "Clerk [C1]",
  GetBranchTxt: "Branch then",
  GetSiteTxt: "Site then",
  GetDptTxt: "Department then",
  GetManagerTxt: "Manager then",
  GetCheckInDateTxt: "2024-03-01",
};
/**
 * It begins with a line break, so it can be appended directly to the line with the employee's
 * name. The names are those of makeEmployeeDetailFields.
 */
const data = `
  !JobPosition:STRING=Clerk [C1]
  !Branch:STRING=Branch then
  !Site:STRING=Site then
  !Dpt:STRING=Department then
  !Manager:STRING=Manager then
  !HireDate:QWORD=${friday}`;
/**
 * Most keys end before the "=", so only the name of the line changes and its value stays. The hire
 * day is replaced as a whole, because earlier versions saved it as the text 2024-03-01 and not as
 * a number. The manager's detail is called DptManager there. Retirement passes "" as its type,
 * which gives names such as JobPositionSaveRawValue without a prefix.
 */
const legacyData = (type: string) => ({
  "!JobPosition:STRING": `~~${type}JobPositionSaveRawValue:STRING`,
  "!Branch:STRING": `~~${type}BranchSaveRawValue:STRING`,
  "!Site:STRING": `~~${type}SiteSaveRawValue:STRING`,
  "!Dpt:STRING": `~~${type}DptSaveRawValue:STRING`,
  "!Manager:STRING": `~~${type}DptManagerSaveRawValue:STRING`,
  [`!HireDate:QWORD=${friday}`]: `~~${type}HireDateSaveRawValue:STRING=2024-03-01`,
});
/**
 * The second of the two names that makeEmployeeField accepts for the employee's saved name. The
 * transfer and retirement cases have names of their own and don't use this.
 */
const legacyEmployee = { "!Employee:STRING": "~~Employee_UIDSaveRawValue:STRING" };

/**
 * The values are chosen for their conversions. In the check-in, a period of 0 reads as "-", a
 * salary of 8000.5 as "8000.50" and a probation of 1.5 as "1.5". Several legacy lines hold only a
 * text, such as "Part-time", from which the model has to find the number 1 again. The earlier
 * contract has 0 as its end date and the real day in a second line, `!End date`, and the getter
 * must return the real one.
 */
const stored: Record<string, Stored> = {
  "check-in": {
    model: CWftCheckIn,
    current: `[Recruitment]
      Precursor:QWORD=727415193600000001
      Enable NEI Wizard:BOOL=false
      Name:STRING=Li
      Number:STRING=
      Site:DWORD=2
      !Site:STRING=Site then
      Department:STRING=12
      !Department:STRING=Department then
      As Manager:BOOL=true
      Branch:STRING=1
      !Branch:STRING=Branch then
      !Manager:STRING=Manager then
      Account Set:DWORD=1
      !Account Set:STRING=Set then
      Type:DWORD=1
      Status:DWORD=1
      [Job]
      Job Position:DWORD=5
      !Job Position:STRING=Clerk [C1]
      Salary:FLOAT=8000.5
      Salary Type:DWORD=1
      [Contract]
      Number:STRING=C7
      Begin date:QWORD=${friday}
      Probation:FLOAT=1.5
      Period:FLOAT=0
      End Date:QWORD=${sunday}
      Employer:STRING=1
      Employer Path:STRING=Path then
      Specialist:DWORD=3
      !Specialist:STRING=Specialist then
      [IT]
      Device:DWORD=1
      Account:STRING=tomorrow
      Badge:DWORD=2`,
    legacy: {
      "!Site:": "~~Recruitment_SiteSaveRawValue:",
      "!Department:": "~~Recruitment_DepartmentSaveRawValue:",
      "!Branch:": "~~Recruitment_BranchSaveRawValue:",
      "!Manager:": "Recruitment_Department_Manager:",
      "!Account Set:": "~~Recruitment_Account SetSaveRawValue:",
      "!Job Position:": "~~Job_Job PositionSaveRawValue:",
      "!Specialist:": "~~Contract_SpecialistSaveRawValue:",
      [`End Date:QWORD=${sunday}`]: "~~Contract_EndDate:STRING=2024-03-03",
    },
    shown: {
      GetPrecursor: "727415193600000001",
      GetRecruitmentName: "Li",
      GetRecruitmentDepartment: "12",
      GetRecruitmentDepartmentTxt: "Department then",
      GetRecruitmentAsManager: true,
      GetRecruitmentSite: 2,
      GetJobPosition: 5,
      GetJobSalary: "8000.50",
      GetContractBeginDate: friday,
      GetContractPeriod: "-",
      GetContractProbation: "1.5",
      GetContractEndDateTxt: "2024-03-03",
      GetContractProbEndDateTxt: "",
      GetITDevice: 1,
      GetITAccount: "tomorrow",
      GetHROthers: undefined,
    },
  },
  "check-out": {
    model: CWftCheckOut,
    current: `[Check Out]
      Precursor:QWORD=727415193600000001
      Type:DWORD=3
      Name:STRING=Li
      Position:STRING=Clerk [C1]
      Site:STRING=Suzhou
      Branch:STRING=Head office
      Department:STRING=Sales
      Manager:STRING=Chen
      Proposed LWD:QWORD=${friday}
      Contact:STRING=138
      [Admin]
      Pass:STRING=lost
      Locker:DWORD=3
      [HR]
      Effective Day:QWORD=${noDay}
      Ter. of Employment:DWORD=2
      [Exit Interview]
      Reason:STRING=family
      Remarks:STRING=`,
    shown: {
      GetPrecursorTxt: "7274-1519-3600-000001",
      GetCheckOutType: 3,
      GetCheckOutTypeTxt: "Contract Terminated",
      GetCheckOutName: "Li",
      GetCheckOutProposedLWD: friday,
      GetAdminPass: "lost",
      GetHREffectiveDay: noDay,
      GetHRTerofEmploymentTxt: "Not done",
      GetExitInterviewReason: "family",
    },
  },
  contract: {
    model: CWftRenewOrStop,
    current: `[Employee]
      Precursor:QWORD=0
      UID:DWORD=5
      !Employee:STRING=Name then${data}
      !HireEndDate:QWORD=${sunday}
      !Type:DWORD=2
      !Status:DWORD=1
      [Suggestion]
      Renew:BOOL=false
      Reason:STRING=quiet${scores}
      [Contract]
      Number:STRING=C8
      Begin date:QWORD=${friday}
      Type:DWORD=1
      Employer:STRING=1
      Employer Path:STRING=Path then
      Period:FLOAT=12
      End Date:QWORD=${sunday}`,
    legacy: {
      ...legacyEmployee,
      ...legacyData("UserRenewOrStop"),
      [`!HireEndDate:QWORD=${sunday}`]: "~~UserRenewOrStopEndDateSaveRawValue:STRING=2024-03-03",
      "!Type:": "UserType:",
      "!Status:DWORD=1": "~~UserRenewOrStopStatusSaveRawValue:STRING=Part-time",
      [`End Date:QWORD=${sunday}`]: `End Date:QWORD=0\n!End date:QWORD=${sunday}`,
    },
    shown: {
      ...shownData,
      ...shownScores,
      GetEmployee: 5,
      GetTypeTxt: "合同工",
      GetStatusTxt: "Part-time",
      GetEmployeeEndDateTxt: "2024-03-03",
      GetRenew: false,
      GetReason: "quiet",
      GetContractPeriod: "12",
      GetContractEndDateTxt: "2024-03-03",
    },
  },
  probation: {
    model: CWftHireOrFire,
    current: `[Employee]
      Precursor:QWORD=0
      UID:DWORD=17
      !Employee:STRING=Name then${data}
      !Type:DWORD=2
      Status:DWORD=0
      Effective Day:QWORD=${sunday}
      [Suggestion]
      Positive:BOOL=false
      Reason:STRING=late${scores}`,
    legacy: {
      ...legacyEmployee,
      ...legacyData("UserHireOrFire"),
      "!Type:DWORD=2": "~~UserHireOrFireTypeSaveRawValue:STRING=合同工",
    },
    shown: {
      ...shownData,
      ...shownScores,
      GetEmployee: 17,
      GetTypeTxt: "合同工",
      GetStatus: 0,
      GetEffectiveDay: sunday,
      GetPositive: false,
    },
  },
  dismissal: {
    model: CWftFire,
    current: `[Employee]
      Precursor:QWORD=0
      UID:DWORD=5
      !Employee:STRING=Name then${data}
      !EndDate:QWORD=${noDay}
      !Type:DWORD=2
      !Status:DWORD=0
      [Suggestion]
      Reason:STRING=gone${scores}`,
    legacy: {
      ...legacyEmployee,
      ...legacyData("UserFire"),
      [`!EndDate:QWORD=${noDay}`]: "~~UserFireEndDateSaveRawValue:STRING=",
      "!Type:": "UserType:",
      "!Status:DWORD=0": "~~UserFireStatusSaveRawValue:STRING=On duty",
    },
    shown: { ...shownData, ...shownScores, GetStatusTxt: "On duty", GetEndDateTxt: "", GetType: 2, GetReason: "gone" },
  },
  retirement: {
    model: CWftRetire,
    current: `[Employee]
      Precursor:QWORD=0
      Reason:STRING=sixty
      Early retirement:BOOL=true
      !Employee:STRING=Name then${data}
      !EndDate:QWORD=${sunday}
      !Type:DWORD=1
      !Status:DWORD=1`,
    legacy: {
      "!Employee:": "~~UseNameSaveRawValue:",
      ...legacyData(""),
      [`!EndDate:QWORD=${sunday}`]: "~~EndDateSaveRawValue:STRING=2024-03-03",
      "!Type:DWORD=1": "~~TypeSaveRawValue:STRING=全职",
      "!Status:DWORD=1": "~~StatusSaveRawValue:STRING=Part-time",
    },
    shown: {
      ...shownData,
      GetEmployeeTxt: "Name then",
      GetTypeTxt: "全职",
      GetStatusTxt: "Part-time",
      GetEndDateTxt: "2024-03-03",
      GetEarlyRetirement: true,
      GetReason: "sixty",
    },
  },
  transfer: {
    model: CWftTransfer,
    current: `[Employee]
      Precursor:QWORD=0
      Interview:QWORD=727415193600000002
      UID:DWORD=5
      !UID:STRING=Name then
      Position:STRING=Clerk [C1]
      Branch:STRING=Branch then
      Department:STRING=Department then
      Manager:STRING=Manager then
      !Site:STRING=Site then
      Type:DWORD=1
      !UserType:DWORD=2
      !Status:DWORD=1
      Reason:STRING=asked
      !bIsMgr:BOOL=false
      !HireDate:QWORD=${friday}
      !AppointmentDay:QWORD=${sunday}
      [Transfer]
      Job Position:DWORD=4
      !Job Position:STRING=Agent [A1]
      Branch:STRING=1
      !Branch:STRING=New branch
      Department:STRING=13
      !Department:STRING=New department
      Site:DWORD=3
      !Site:STRING=New site
      As Manager:BOOL=true
      !Manager:STRING=New manager
      Effective Day:QWORD=${noDay}`,
    legacy: {
      "!UID:": "~~Employee_UIDSaveRawValue:",
      "!Site:STRING=Site then": "~~SiteSaveRawValue:STRING=Site then",
      "!UserType:DWORD=2": "~~UserTypeSaveValue:STRING=合同工",
      "!Status:DWORD=1": "~~UserStatusSaveValue:STRING=Part-time",
      [`!HireDate:QWORD=${friday}`]: "~~HireDateSaveRawValue:STRING=2024-03-01",
      [`!AppointmentDay:QWORD=${sunday}`]: "~~AppointmentDaySaveRawValue:STRING=2024-03-03",
      "!Job Position:": "~~Transfer_Job PositionSaveRawValue:",
      "!Branch:": "~~Transfer_BranchSaveRawValue:",
      "!Department:": "~~Transfer_DepartmentSaveRawValue:",
      "!Site:STRING=New site": "~~Transfer_SiteSaveRawValue:STRING=New site",
      "!Manager:": "~~Transfer_Department_ManagerSaveRawValue:",
    },
    shown: {
      GetInterviewPrecursor: "727415193600000002",
      GetEmployee: 5,
      GetJobPositionTxt: "Clerk [C1]",
      GetSiteTxt: "Site then",
      GetType: 1,
      GetUserTypeTxt: "合同工",
      GetStatusTxt: "Part-time",
      GetCheckInDateTxt: "2024-03-01",
      GetAppointmentDayTxt: "2024-03-03",
      GetTransferBranch: "1",
      GetTransferAsManager: true,
      GetTransferManager: "New manager",
      GetTransferSite: 3,
      GetTransferEffectiveDay: noDay,
    },
  },
};
// A resignation is saved like a retirement without the line for early retirement. The pattern
// removes that line together with the line break before it. The legacy lines are taken over by the
// spread. This must run before describe.each below, which lists the entries when the file is
// loaded.
stored.resignation = {
  ...stored.retirement!,
  model: CWftResign,
  current: stored.retirement!.current.replace(/\n *Early.*/, ""),
  shown: { ...shownData, GetReason: "sixty", GetTypeTxt: "全职" },
};

/**
 * The changes are applied in turn, and each replaces just the first match. That is why a key needs
 * its value where two sections have the same name: in the transfer, "!Site:STRING=Site then"
 * belongs to the employee and "!Site:STRING=New site" to the new position. Without changes the
 * text is returned as it is, so the check-out is tested twice with the same text.
 */
const replaced = (text: string, changes: Record<string, string> = {}) =>
  Object.entries(changes).reduce((result, [line, replacement]) => result.replace(line, replacement), text);

describe.each(Object.entries(stored))("saved request: %s", (_, { model, current, legacy, shown }) => {
  it.each([
    ["this version", current],
    ["an earlier version", replaced(current, legacy)],
  ])("of %s", (_, text) => {
    // The text is parsed and given to the constructor, as third-party code would do with a saved
    // request. The getters are created from the field definitions, so they are called by name
    // through the cast.
    const read = new model(tree(text)) as Readable & Record<string, () => unknown>;
    expect(Object.fromEntries(Object.keys(shown).map((getter) => [getter, read[getter]!()]))).toEqual(shown);
    const [written, expectedTree] = [new CConfig(), tree(current)];
    // The sections to export come from the current format, also when an earlier version was read.
    // This shows that reading an old request and exporting it again gives the new names and number
    // values.
    for (const section of expectedTree.listSubkeyNames(false)) read.exportSection(section, written);
    // Both lists are sorted, because the order of the lines may differ: what counts is that no
    // line is lacking, added or changed.
    expect(lines(written).sort()).toEqual(lines(expectedTree).sort());
  });
});

// Unlike the test above, this one opens a whole form with its rules, which could fill in or clear
// values. The saved snapshot must survive this, even though texts such as "Branch then" don't
// match the company's present data. The first line that is exactly `Type` with the value 1 is set
// to 0 beforehand; `!Type` and `Salary Type` don't match the anchored pattern.
it.each(Object.entries(stored))(
  "a draft that is opened and saved without changes stays the same: %s",
  async (_, one) => {
    const type = types.find(({ model }) => model === (one.model as unknown))!;
    // use an exit reason that the company has, because others are cleared
    const stored = one.current.replace("STRING=family", "STRING=家庭原因").replace(/^( *Type:DWORD)=1$/m, "$1=0");
    const form = await openForm(type, new type.model(), tree(stored));
    // Rules may still be loading data after the form is opened. Comparing earlier could miss a
    // value that they change late.
    await form.isReadyToSave();
    expect(lines(form.toTree()).sort()).toEqual(lines(tree(stored)).sort());
  },
);

it("third-party code fills requests by the fixed names of their members", () => {
  const model = new CWftCheckIn(tree(stored["check-in"]!.current));
  const person = { stPrecursor: "7", stName: "Wu", nSite: 3, stSiteTxt: "Far", bAsManager: true, stManager: "Chen" };
  // The object has the text of the site but none for the department, only its id "11". The export
  // below must nevertheless contain the department's path, so the model has to look it up.
  model.ResetRecruitment({ ...person, stDepartment: "11", nStatus: 1 });
  const begin = { stBegindate: "2024-03-01", stEndDateTxt: "2024-03-03", stProbEndDateTxt: "2024-03-01", nPeriod: 0 };
  // The days are passed as texts here and must be exported as numbers: "2024-03-01" becomes the
  // value of `friday`. The specialist is given by id, and the name is looked up.
  model.ResetContract({ ...begin, nSpecialist: 3 });
  const written = new CConfig();
  model.ExportRecruitment(written);
  model.ExportContract(written);
  // Further lines and another order are allowed, since the object sets only some of the members. A
  // true value is listed as "yes", though the texts above write it as "true".
  expect(lines(written)).toEqual(
    expect.arrayContaining([
      "Precursor:QWORD=7",
      "Name:STRING=Wu",
      "Site:DWORD=3",
      "!Site:STRING=Far",
      "As Manager:BOOL=yes",
      "!Manager:STRING=Chen",
      "!Department:STRING=恒远精密\\销售部",
      `Begin date:QWORD=${friday}`,
      `End Date:QWORD=${sunday}`,
      `Prob End:QWORD=${friday}`,
      "!Specialist:STRING=王悦",
    ]),
  );
  const renewed = new CWftRenewOrStop(tree(stored.contract!.current));
  renewed.ResetEmployee({ nUID: 5, stEmployee: "Name then" });
  renewed.ResetContract({ stEmployer: "1", stEmployerPath: "Path then" });
  // ResetEmployee and ResetContract each replace their own section. The suggestion hasn't been
  // reset at this point, so its performance score is still the 5 from the saved request.
  const { iEmployee, iContract, iEvaluation } = renewed;
  expect([iEmployee.stEmployee, iContract.stEmployerPath, iEvaluation.nPerformance]).toEqual([
    "Name then",
    "Path then",
    5,
  ]);
  // omitted members are cleared; they don't get the initial value of a new request
  renewed.ResetSuggestion({ stReason: "quiet" });
  expect(renewed.iSuggestion.bRenew).toBe(false);
  // Each choice has two members, the number with the prefix n and its text with the prefix st.
  const { iEmployee: retired } = new CWftRetire(tree(stored.retirement!.current));
  expect([retired.nStatus, retired.stStatus, retired.nType, retired.stType]).toEqual([1, "Part-time", 1, "全职"]);
  const moved = new CWftTransfer();
  // The model starts without a saved request, so these getters can only return what was passed in.
  // The check-in date is given as text and has to come back as the same text.
  moved.ResetEmployee({ nUID: 5, stJobPosition: "Clerk", bIsMgr: true, stCheckInDateTxt: "2024-03-01" });
  const read = moved as unknown as Record<string, () => unknown>;
  const getters = ["GetJobPositionTxt", "GetEmployeeIsMgr", "GetCheckInDateTxt"];
  expect(getters.map((name) => read[name]!())).toEqual(["Clerk", true, "2024-03-01"]);
  // undefined tells third-party code to use the proposed day
  const leaving = new CWftCheckOut(tree(`[Check Out]\nProposed LWD:QWORD=${friday}`)) as unknown as typeof read;
  // Here the section `[HR]` is lacking, which gives undefined. In the check-out case above the day
  // is saved as `noDay`, and the getter returns that number, so callers can tell the two apart.
  expect([leaving.GetHREffectiveDay!(), leaving.GetCheckOutProposedLWD!()]).toEqual([undefined, friday]);
});
