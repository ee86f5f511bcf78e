/** Onboarding, which users see as "check-in": a new or returning employee's department, job, contract and checklists. */

import { lpk, models } from "#client";
import {
  alwaysSaved,
  checkBox,
  choice,
  date,
  defineFormModel,
  defineRequestType,
  departmentField,
  type Form,
  type FormContext,
  fieldSet,
  jobPositionField,
  makeChoicesFromRows,
  managerNameOfDepartment,
  number,
  readOnlyText,
  siteField,
  textBox,
  userField,
  userTypeField,
} from "#forms";
import { bool, ToFixedStr } from "#records";
import { makeChecklistGetters, makeChecklistSections } from "./checklists.ts";
import {
  contractEndField,
  formatMonths,
  linkEndDateAndMonths,
  makeMonthsField,
  probationEndField,
  showMonths,
} from "./contract-dates.ts";
import { showPasswordAndAddUser } from "./new-employee.ts";
import { makeBooleanChoices, makeEmployeeStatusChoices, makePrecursorField } from "./snapshot-fields.ts";

/**
 * Describes the check-in form as sections of fields and adds the behaviour that links them.
 * Choices and start values are functions, so they see the models and language as they are when the
 * form needs them. In an editable form, rules keep the manager and the contract's end dates in
 * step with the input; in a read-only form, the months are turned into words instead. After a
 * submission, the response is handed on to show the first password and add the new user.
 */
const othersLabelKey = "hr_em.wf.Others:";
/**
 * This table feeds both the checklist sections and the getters of CWftCheckIn. Its inner keys are
 * the column names under which answers are saved, so they must not follow a change of label.
 */
const checklistItems = {
  Dpt: { Arrangements: "hr_em.check_in.Arrangements:", Introduce: "hr_em.check_in.Introduce:", Others: othersLabelKey },
  IT: {
    Device: "hr_em.check_in.Device:",
    Account: "hr_em.check_in.Account:",
    EMail: "hr_em.check_in.EMail:",
    Others: othersLabelKey,
  },
  Admin: {
    "Office Supplies": "hr_em.check_in.Office Supplies:",
    "Office Space": "hr_em.check_in.Office Space:",
    "Access Card": "hr_em.check_in.Access Card:",
    Pass: "hr_em.check_in.Pass:",
    "Parking Permit": "hr_em.check_in.Parking Permit:",
    "Dining Card": "hr_em.check_in.Dining Card:",
    Others: othersLabelKey,
  },
  Accounting: { "Bank Card": "hr_em.check_in.Bank Card:", Others: othersLabelKey },
  HR: {
    "Leaving Certificate": "hr_em.check_in.Leaving Certificate:",
    Photos: "hr_em.check_in.Photos:",
    "ID Card": "hr_em.check_in.ID Card:",
    Hokou: "hr_em.check_in.Hokou:",
    Certificates: "hr_em.check_in.Certificates:",
    "Medical Report": "hr_em.check_in.Medical Report:",
    Qualificates: "hr_em.check_in.Qualificates:",
    "Insurance Transfer": "hr_em.check_in.Insurance Transfer:",
    "Employee Handbook": "hr_em.check_in.Employee Handbook:",
    Others: othersLabelKey,
  },
};

/**
 * The common HR module may be absent, so this can give undefined. Callers use "?." and fall back
 * to an empty list, which keeps the form usable without that module. It is a function so that the
 * module is looked up at each use.
 */
const hrCommonModel = () => models().mdlHRCMNMgr;

const recruitmentSection = fieldSet("hr_em.check_in.Recruitment", {
  Precursor: makePrecursorField({ nExportFor: 3, nState: 3, nWfType: 67106 }),
  "Enable NEI Wizard": choice("bool", "hr_em.check_in.NEI Wizard", {
    optionalColumn: true,
    // only the applicant's form begins with the company's default
    start: ({ level, models }) =>
      level === 0 && bool.readAt(models.GetUserMgr().getAdvancedOptions(), "", "Default Enable NEI Wizard"),
    choices: makeBooleanChoices("hr_em.check_in.NEI Wizard.options", true),
  }),
  Name: textBox("usr.Name:", { required: true }),
  Branch: departmentField("hr_em.user.Branch:", { required: true }),
  Department: departmentField("hr_em.user.Department:", { required: true }),
  "As Manager": alwaysSaved(
    checkBox("hr_em.wf.The new employee is the manager of above department", { with: "Department" }),
  ),
  "!Manager": alwaysSaved(
    readOnlyText("Report Manager:", {
      with: "Department",
      legacyNames: "Recruitment_Department_Manager",
      name: "Recruitment_Department_Manager",
    }),
  ),
  Type: userTypeField({ required: true }),
  "Account Set": choice("id", "hr_cmn.user.Account Set:", {
    required: true,
    none: true,
    start: () => 0,
    savedText: true,
    // 0 means "no account set", which `none` already covers, so a row with that id is dropped.
    choices: () =>
      makeChoicesFromRows(hrCommonModel()?.GetBankAcctMgr().listBankAccountSetChoices() ?? []).filter(
        ({ value }) => value !== 0,
      ),
  }),
  // id of the new employee: the server sets it, so the form neither shows nor saves it
  UID: { ...number("dword", "", { hidden: true }), write() {} },
  Number: textBox("hr_em.check_in.Former UID:", { hint: "<Auto-Generate>" }),
  Site: siteField("hr_em.user.Site:", { required: true }),
  Status: choice("dword", "usr.Status:", {
    required: true,
    optionalColumn: true,
    // 0 is shown as "On duty", so a new employee has a valid status without any input.
    start: () => 0,
    choices: () => makeEmployeeStatusChoices(2),
  }),
});

const jobSection = fieldSet("hr_em.check_in.Job", {
  "Job Position": jobPositionField("hr_em.user.Position:", { required: true }),
  "Salary Type": choice("dword", "hr_cmn.user.jobpos.Salary Type:", {
    with: "Salary",
    name: "Salary Type",
    start: () => 0,
    show: () => lpk("<Invalid>"),
    // The salary types come as pairs of id and name, while a row for the choices has a third text,
    // left empty here.
    choices: () =>
      makeChoicesFromRows(
        (hrCommonModel()?.GetJobPositionMgr().listSalaryTypes() ?? []).map(([id, name]) => [id, name, ""]),
      ),
  }),
  Salary: number("double", "hr_cmn.user.jobpos.Salary:", { optionalColumn: true, decimals: 2 }),
});

/**
 * Probation belongs to "Prob End" and Period to "End Date". Both pairs count from "Begin date",
 * and linkContractDates joins them.
 */
const contractSection = fieldSet("hr_em.wf.Contract Info", {
  Number: textBox("hr_em.user.cntr.Number:", { required: true }),
  "Begin date": date("hr_em.user.cntr.Begin Date:"),
  Probation: makeMonthsField("hr_em.user.cntr.Probation:"),
  "Prob End": probationEndField,
  Period: makeMonthsField("hr_em.user.cntr.Period:"),
  "End Date": contractEndField,
  Employer: departmentField("hr_em.user.Employer:", { required: true, savedText: "Employer Path" }),
  Specialist: userField("hr_em.check_in.Contract Specialist:"),
});

/**
 * Without a context the checklists have just the items of the table above; with one, they can
 * follow the opened scheme.
 */
const makeOnboardingSections = (context?: FormContext) => ({
  Recruitment: recruitmentSection,
  Job: jobSection,
  Contract: contractSection,
  ...makeChecklistSections(checklistItems, context),
});
export type OnboardingForm = Form<ReturnType<typeof makeOnboardingSections>>;

/**
 * A function computes its result from the sections, while a text names another getter that gives
 * the same result, so one value can be asked for under two spellings.
 */
export class CWftCheckIn extends defineFormModel(makeOnboardingSections, {
  ...makeChecklistGetters(checklistItems),
  GetRecruitmentSite: ({ Recruitment }) => Recruitment.Site.value ?? "",
  GetJobPosition: ({ Job }) => Job["Job Position"].value ?? "",
  // A salary that ToFixedStr turns into an empty text is given as the number 0.
  GetJobSalary: ({ Job }) => ToFixedStr(Job.Salary.value) || 0,
  GetContractBeginDate: "GetContractBegindate",
  GetContractPeriod: ({ Contract }) => formatMonths(Contract.Period),
  GetContractProbation: ({ Contract }) => formatMonths(Contract.Probation),
  GetContractEmployerPath: "GetContractEmployerTxt",
  GetContractProbEnd: "GetContractProbEndDate",
  GetContractProbEndTxt: "GetContractProbEndDateTxt",
}) {}

function updateManagerOnChange({ fields: { Recruitment }, on }: OnboardingForm): void {
  const { Department, "As Manager": isManager, "!Manager": manager } = Recruitment;
  // The name depends on both fields, so a change of either one works it out again. For department
  // 12, ticking the box moves the result from that department's manager to the manager above,
  // since nobody reports to themselves.
  on([Department, isManager], () => {
    manager.value = managerNameOfDepartment(Department.value, isManager.value);
  });
}

function linkContractDates({ fields: { Contract }, on }: OnboardingForm): void {
  // The first day is shared by both links, so changing it moves both ends. From 15 March 2024, a
  // period of 24 months ends on 14 March 2026, while an empty probation leaves its own end empty.
  linkEndDateAndMonths({ on }, Contract["Begin date"], Contract.Period, Contract["End Date"]);
  linkEndDateAndMonths({ on }, Contract["Begin date"], Contract.Probation, Contract["Prob End"]);
}

function showContractMonths({ editable, fields: { Contract } }: OnboardingForm): void {
  // While the form can be edited, the fields must keep showing numbers that a user can change.
  if (editable) return;
  // The last argument is the text for 0 months without an end date: infinite for the contract,
  // none for the probation. With an end date, 0 is shown as "-".
  showMonths(Contract.Period, Contract["End Date"], "hr_em.contract.infinite:");
  showMonths(Contract.Probation, Contract["Prob End"], "<None>");
}

export const onboardingRequestType = defineRequestType({
  id: 66305,
  title: "hr_em.Check In WF",
  model: CWftCheckIn,
  // The start value of "Enable NEI Wizard" reads these options at level 0, so they must be there
  // before the fields get their values. Later levels skip the call, and if it is refused, the form
  // ends in the state "failed".
  load: ({ isNew, request, models, level }, ask) =>
    level === 0 &&
    (isNew || request.isDraft()) &&
    ask(models.GetUserMgr().loadAdvancedOptions(), "err.basic.user.loadcfg"),
  rules: {
    Recruitment: updateManagerOnChange,
    Contract: linkContractDates,
  },
  shownRules: { Contract: showContractMonths },
  // a copied request is for another person, so the precursor is cleared
  prepareSuccessor: ({ fields }) => fields.Recruitment.Precursor.reload({}),
  events: { OnAfterSubmit: showPasswordAndAddUser },
});
