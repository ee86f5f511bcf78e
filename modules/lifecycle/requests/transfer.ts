/** Somebody moves to another position, department or place. */
import { lpk, models } from "#client";
import {
  alwaysPresent,
  alwaysSaved,
  bindEmployee,
  checkBox,
  choice,
  date,
  defineWorkflow,
  department,
  type EmployeeFact,
  employeeFact,
  type Field,
  type Form,
  fieldSet,
  formModel,
  jobPosition,
  managerIn,
  type Options,
  type Person,
  readOnlyText,
  request,
  rowChoices,
  site,
  textArea,
  user,
} from "#forms";
import { fillFacts, hideWithout, takeExtensions } from "./follow-person.ts";
import { moveWhenDue } from "./move.ts";
import { dayFact, hireDay, type Naming, statusFact, typeFact } from "./present-data.ts";

const transferType = 66309;
const names: Record<string, string> = {
  Type: "~UserTypeSaveValue",
  Status: "~UserStatusSaveValue",
  HireDate: "~HireDateSaveRawValue",
  AppointmentDay: "~AppointmentDaySaveRawValue",
};
const by: Naming = { with: "UID", older: (fact) => names[fact]!, page: (fact) => names[fact]! };

const current = { group: "hr_em.transfer.Current State" };
const state = (fact: EmployeeFact, name: string, label: string, o?: Options<string>) =>
  employeeFact(fact, label, { ...current, with: "UID", name, legacyNames: [], ...o });
const cited = (label: string, nWfType: number, cite?: "always") =>
  request(label, { nState: 3, nWfType }, { required: true, optionalColumn: true, link: cite });
const isManager = "hr_em.wf.The new employee is the manager of above department";

const sections = {
  Employee: fieldSet("hr_em.wf.Employee", {
    Precursor: cited("hr_em.wf.Precursor:", transferType),
    Interview: cited("hr_em.transfer.Interview:", 67105, "always"),
    UID: user("usr.Name:"),
    Type: choice("dword", "hr_em.transfer.Type:", {
      required: true,
      start: () => 0,
      show: () => lpk("<Invalid>"),
      choices: () =>
        rowChoices((models().mdlHRCMNMgr?.GetExtUserMgr().GetJobHisType() ?? []).map(([id, name]) => [id, name, ""])),
    }),
    "!UserType": typeFact(by),
    "!Status": statusFact(by),
    "!HireDate": hireDay(by),
    Reason: textArea("hr_cmn.user.jobhis.Reason:"),
    Position: state("position", "Position", "hr_em.user.Position:", { member: "JobPosition" }),
    Branch: state("branch", "Branch", "hr_em.user.Branch:"),
    Department: state("department", "Department", "hr_em.user.Department:"),
    "!bIsMgr": alwaysSaved(
      checkBox("hr_em.transfer.The employee is the manager of above department", {
        ...current,
        with: "UID",
        name: "IsDepartmentMgr",
        member: "IsMgr",
      }),
    ),
    Manager: alwaysSaved(readOnlyText("Report Manager:", { ...current, with: "UID", name: "Manager" })),
    "!Site": state("site", "~SiteSaveRawValue", "hr_em.user.Site:", { legacyNames: "~SiteSaveRawValue" }),
    "!AppointmentDay": dayFact("hr_em.transfer.Appointment Day:", by, "AppointmentDay", current),
  }),
  Transfer: fieldSet("hr_em.transfer.New Position", {
    "Job Position": jobPosition("hr_em.user.Position:", { required: true }),
    Branch: department("hr_em.user.Branch:"),
    Department: department("hr_em.user.Department:", { required: true }),
    "As Manager": alwaysSaved(checkBox(isManager, { with: "Department" })),
    "!Manager": alwaysSaved(
      readOnlyText("Report Manager:", {
        with: "Department",
        legacyNames: "~Transfer_Department_ManagerSaveRawValue",
        name: "Transfer_Department_Manager",
      }),
    ),
    Site: alwaysPresent(site("hr_em.user.Site:", { required: true })),
    "Effective Day": alwaysPresent(date("hr_em.wf.Effective Day:", { required: true })),
  }),
};
export type Transfer = Form<typeof sections>;

export class CWftTransfer extends formModel(sections, {
  GetInterviewPrecursor: ({ Employee }) => Employee.Interview.value || 0,
  GetEmployee: "GetUID",
  GetDptTxt: "GetDepartment",
}) {}

/** The day on which the last position ended, if that was after the hiring. */
function appointmentDay(person: Person): string {
  takeExtensions(person);
  const hired = person.iBasic.iRecruitment.stLastrehireday;
  const ended = models().mdlHRCMNMgr?.GetExtUserMgr().GetCurUserExt()?.gJobHisList[0]?.EndDate ?? "";
  return [hired, ended].sort().at(-1)!;
}

function followPresent(form: Transfer): void {
  const { fields, models } = form;
  const { Precursor, Interview, UID, "!bIsMgr": isHead, "!AppointmentDay": appointed, ...data } = fields.Employee;
  const users = models.GetUserMgr();
  const read = [appointed, data["!UserType"], data["!Status"], data["!HireDate"], data.Manager] as Field[];
  // what somebody has answered in a draft stays when the record is asked for again
  const isAnswered = data.Department.value !== "";
  hideWithout(form, UID, [...read, isHead, data.Position, data.Branch, data.Department, data["!Site"]]);
  bindEmployee(form as unknown as Form, UID, {
    also: [isHead, ...read],
    requests: [Precursor, Interview],
    // it comes last, and may be missing alone
    isNeeded: data.Manager.value === "",
    async fill(person, isStored, ask) {
      fillFacts(fields.Employee, person);
      if (!isStored || !isAnswered) isHead.value = users.GetGroupManagerId(person.stDepartment) === person.nId;
      appointed.value = appointmentDay(person);
      if (person.stDepartment === "") return;
      // modules of others read it as the current department
      await ask(users.GetGroupById(person.stDepartment), "err.basic.dpt.loadcfg");
      data.Manager.value = users.GetMgrName(person.nId);
    },
  });
}

function followNewPlace({ fields, on }: Transfer): void {
  const { Department, Branch, "As Manager": asManager, "!Manager": manager } = fields.Transfer;
  const { UID } = fields.Employee;
  on([Department, Branch, asManager, UID], () => {
    manager.value = managerIn(Department.value, asManager.value, UID.value ?? 0);
  });
}

export const transfer = defineWorkflow({
  id: transferType,
  title: "hr_em.Transfer WF",
  model: CWftTransfer,
  rules: { Employee: followPresent, Transfer: followNewPlace },
  events: { OnAfterSubmit: moveWhenDue },
});
