/** Transfer of an employee to another position, department or site. */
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
  type EmployeeDetail,
  employeeDetail,
  type Field,
  type Form,
  fieldSet,
  formModel,
  jobPosition,
  managerOfDepartment,
  type Options,
  type Person,
  readOnlyText,
  request,
  rowChoices,
  site,
  textArea,
  user,
} from "#forms";
import { applyTransferWhenDue } from "./apply-transfer.ts";
import { fillEmptyDetails, hideUntilChosen, setCurrentExtensions } from "./employee-section.ts";
import { type DetailNames, dayDetail, hireDay, statusDetail, typeDetail } from "./snapshot-fields.ts";

const transferType = 66309;
const transferNames: Record<string, string> = {
  Type: "~UserTypeSaveValue",
  Status: "~UserStatusSaveValue",
  HireDate: "~HireDateSaveRawValue",
  AppointmentDay: "~AppointmentDaySaveRawValue",
};
const names: DetailNames = {
  with: "UID",
  legacy: (detail) => transferNames[detail]!,
  field: (detail) => transferNames[detail]!,
};

const current = { group: "hr_em.transfer.Current State" };
const currentDetail = (detail: EmployeeDetail, name: string, label: string, o?: Options<string>) =>
  employeeDetail(detail, label, { ...current, with: "UID", name, legacyNames: [], ...o });
const linkedRequest = (label: string, nWfType: number, link?: "always") =>
  request(label, { nState: 3, nWfType }, { required: true, optionalColumn: true, link });
const isManager = "hr_em.wf.The new employee is the manager of above department";

const sections = {
  Employee: fieldSet("hr_em.wf.Employee", {
    Precursor: linkedRequest("hr_em.wf.Precursor:", transferType),
    Interview: linkedRequest("hr_em.transfer.Interview:", 67105, "always"),
    UID: user("usr.Name:"),
    Type: choice("dword", "hr_em.transfer.Type:", {
      required: true,
      start: () => 0,
      show: () => lpk("<Invalid>"),
      choices: () =>
        rowChoices((models().mdlHRCMNMgr?.GetExtUserMgr().GetJobHisType() ?? []).map(([id, name]) => [id, name, ""])),
    }),
    "!UserType": typeDetail(names),
    "!Status": statusDetail(names),
    "!HireDate": hireDay(names),
    Reason: textArea("hr_cmn.user.jobhis.Reason:"),
    Position: currentDetail("position", "Position", "hr_em.user.Position:", { member: "JobPosition" }),
    Branch: currentDetail("branch", "Branch", "hr_em.user.Branch:"),
    Department: currentDetail("department", "Department", "hr_em.user.Department:"),
    "!bIsMgr": alwaysSaved(
      checkBox("hr_em.transfer.The employee is the manager of above department", {
        ...current,
        with: "UID",
        name: "IsDepartmentMgr",
        member: "IsMgr",
      }),
    ),
    Manager: alwaysSaved(readOnlyText("Report Manager:", { ...current, with: "UID", name: "Manager" })),
    "!Site": currentDetail("site", "~SiteSaveRawValue", "hr_em.user.Site:", { legacyNames: "~SiteSaveRawValue" }),
    "!AppointmentDay": dayDetail("hr_em.transfer.Appointment Day:", names, "AppointmentDay", current),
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

/** Start of the current position: the end of the previous one, or the day of hiring if that is later. */
function appointmentDay(person: Person): string {
  setCurrentExtensions(person);
  const hired = person.iBasic.iRecruitment.stLastrehireday;
  const ended = models().mdlHRCMNMgr?.GetExtUserMgr().GetCurUserExt()?.gJobHisList[0]?.EndDate ?? "";
  return [hired, ended].sort().at(-1)!;
}

function bindCurrentState(form: Transfer): void {
  const { fields, models } = form;
  const { Precursor, Interview, UID, "!bIsMgr": isManager, "!AppointmentDay": appointed, ...other } = fields.Employee;
  const users = models.GetUserMgr();
  const fromRecord = [appointed, other["!UserType"], other["!Status"], other["!HireDate"], other.Manager] as Field[];
  // a saved draft with the employee's details also has the user's answer to "is manager", which must not change
  const isAnswered = other.Department.value !== "";
  hideUntilChosen(form, UID, [
    ...fromRecord,
    isManager,
    other.Position,
    other.Branch,
    other.Department,
    other["!Site"],
  ]);
  bindEmployee(form as unknown as Form, UID, {
    filledFields: [isManager, ...fromRecord],
    requests: [Precursor, Interview],
    // the manager is loaded by a second HTTP request: if that fails, a saved draft only lacks this detail
    needsRecord: other.Manager.value === "",
    async fill(person, isSaved, ask) {
      fillEmptyDetails(fields.Employee, person);
      if (!isSaved || !isAnswered) isManager.value = users.GetGroupManagerId(person.stDepartment) === person.nId;
      appointed.value = appointmentDay(person);
      if (person.stDepartment === "") return;
      // third-party modules expect the employee's department to be the current one
      await ask(users.GetGroupById(person.stDepartment), "err.basic.dpt.loadcfg");
      other.Manager.value = users.GetMgrName(person.nId);
    },
  });
}

function bindNewManager({ fields, on }: Transfer): void {
  const { Department, Branch, "As Manager": asManager, "!Manager": manager } = fields.Transfer;
  const { UID } = fields.Employee;
  on([Department, Branch, asManager, UID], () => {
    manager.value = managerOfDepartment(Department.value, asManager.value, UID.value ?? 0);
  });
}

export const transfer = defineWorkflow({
  id: transferType,
  title: "hr_em.Transfer WF",
  model: CWftTransfer,
  rules: { Employee: bindCurrentState, Transfer: bindNewManager },
  events: { OnAfterSubmit: applyTransferWhenDue },
});
