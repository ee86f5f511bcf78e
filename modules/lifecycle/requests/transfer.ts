/** Transfer of an employee to another position, department or site. */
import { lpk, models } from "#client";
import {
  alwaysPresent,
  alwaysSaved,
  bindFieldsToEmployee,
  checkBox,
  choice,
  date,
  defineFormModel,
  defineRequestType,
  departmentField,
  type EmployeeDetail,
  employeeDetailField,
  type Field,
  type FieldOptions,
  type Form,
  fieldSet,
  jobPositionField,
  makeChoicesFromRows,
  managerNameOfDepartment,
  type Person,
  readOnlyText,
  requestPicker,
  siteField,
  textArea,
  userField,
} from "#forms";
import { applyTransferWhenDue } from "./apply-transfer.ts";
import { fillEmptyDetails, hideUntilEmployeeChosen, selectHrRecordsOf } from "./employee-section.ts";
import {
  type EmployeeDetailFieldNaming,
  makeDayField,
  makeHireDayField,
  makeUserStatusField,
  makeUserTypeField,
} from "./snapshot-fields.ts";

/**
 * Serves as the id of this request type and as the Precursor picker's filter, so a precursor is
 * looked up among requests of this same type.
 */
const transferTypeId = 66309;
/**
 * Gives a snapshot field both its name and its legacy name, which are the same text. A detail
 * needs an entry here before it can be used with employeeDetailNaming, because the lookups there
 * have no fallback.
 */
const legacyNameByDetail: Record<string, string> = {
  Type: "~UserTypeSaveValue",
  Status: "~UserStatusSaveValue",
  HireDate: "~HireDateSaveRawValue",
  AppointmentDay: "~AppointmentDaySaveRawValue",
};
const employeeDetailNaming: EmployeeDetailFieldNaming = {
  with: "UID",
  legacyNameOf: (detail) => legacyNameByDetail[detail]!,
  fieldNameOf: (detail) => legacyNameByDetail[detail]!,
};

const currentPositionFieldOptions = { group: "hr_em.transfer.Current State" };
/**
 * Builds a field that shows one detail of the employee in UID. The caller's options are spread
 * last, so they win over the defaults: the site field replaces the empty legacyNames with its own
 * name.
 */
const makeCurrentPositionField = (
  detail: EmployeeDetail,
  name: string,
  label: string,
  options?: FieldOptions<string>,
) =>
  employeeDetailField(detail, label, {
    ...currentPositionFieldOptions,
    with: "UID",
    name,
    legacyNames: [],
    ...options,
  });
const makeLinkedRequestField = (label: string, nWfType: number, link?: "always") =>
  requestPicker(label, { nState: 3, nWfType }, { required: true, optionalColumn: true, link });
const managerCheckBoxLabelKey = "hr_em.wf.The new employee is the manager of above department";

/**
 * The first section holds the employee with their current position, the second the new position.
 * Branch and Department exist in both, so take them from the right section. The rules below refer
 * to these keys.
 */
const transferSections = {
  Employee: fieldSet("hr_em.wf.Employee", {
    Precursor: makeLinkedRequestField("hr_em.wf.Precursor:", transferTypeId),
    Interview: makeLinkedRequestField("hr_em.transfer.Interview:", 67105, "always"),
    UID: userField("usr.Name:"),
    Type: choice("dword", "hr_em.transfer.Type:", {
      required: true,
      start: () => 0,
      show: () => lpk("<Invalid>"),
      // The types are read when this function is called, not when the module loads. Without the HR
      // manager the list is empty; otherwise a pair such as [2, "Promotion"] becomes [2,
      // "Promotion", ""].
      choices: () =>
        makeChoicesFromRows(
          (models().mdlHRCMNMgr?.getUserHrDataMgr().listJobChangeTypes() ?? []).map(([id, name]) => [id, name, ""]),
        ),
    }),
    "!UserType": makeUserTypeField(employeeDetailNaming),
    "!Status": makeUserStatusField(employeeDetailNaming),
    "!HireDate": makeHireDayField(employeeDetailNaming),
    Reason: textArea("hr_cmn.user.jobhis.Reason:"),
    Position: makeCurrentPositionField("position", "Position", "hr_em.user.Position:", { member: "JobPosition" }),
    Branch: makeCurrentPositionField("branch", "Branch", "hr_em.user.Branch:"),
    Department: makeCurrentPositionField("department", "Department", "hr_em.user.Department:"),
    "!bIsMgr": alwaysSaved(
      checkBox("hr_em.transfer.The employee is the manager of above department", {
        ...currentPositionFieldOptions,
        with: "UID",
        name: "IsDepartmentMgr",
        member: "IsMgr",
      }),
    ),
    Manager: alwaysSaved(
      readOnlyText("Report Manager:", { ...currentPositionFieldOptions, with: "UID", name: "Manager" }),
    ),
    "!Site": makeCurrentPositionField("site", "~SiteSaveRawValue", "hr_em.user.Site:", {
      legacyNames: "~SiteSaveRawValue",
    }),
    "!AppointmentDay": makeDayField(
      "hr_em.transfer.Appointment Day:",
      employeeDetailNaming,
      "AppointmentDay",
      currentPositionFieldOptions,
    ),
  }),
  Transfer: fieldSet("hr_em.transfer.New Position", {
    "Job Position": jobPositionField("hr_em.user.Position:", { required: true }),
    Branch: departmentField("hr_em.user.Branch:"),
    Department: departmentField("hr_em.user.Department:", { required: true }),
    "As Manager": alwaysSaved(checkBox(managerCheckBoxLabelKey, { with: "Department" })),
    "!Manager": alwaysSaved(
      readOnlyText("Report Manager:", {
        with: "Department",
        legacyNames: "~Transfer_Department_ManagerSaveRawValue",
        name: "Transfer_Department_Manager",
      }),
    ),
    Site: alwaysPresent(siteField("hr_em.user.Site:", { required: true })),
    "Effective Day": alwaysPresent(date("hr_em.wf.Effective Day:", { required: true })),
  }),
};
export type TransferForm = Form<typeof transferSections>;

export class CWftTransfer extends defineFormModel(transferSections, {
  GetInterviewPrecursor: ({ Employee }) => Employee.Interview.value || 0,
  GetEmployee: "GetUID",
  GetDptTxt: "GetDepartment",
}) {}

/** Start of the current position: the end of the previous one, or the day of hiring if that is later. */
function currentPositionStartOf(person: Person): string {
  const { hrData } = selectHrRecordsOf(person);
  const hireDay = person.iBasic.iRecruitment.stLastrehireday;
  // Only the first row of the job history is read. Without HR data or history the end is an empty
  // string.
  const previousPositionEnd = hrData?.gJobHisList[0]?.EndDate ?? "";
  // Compares the days as text, which gives the later one if they are written with the year first:
  // "2020-03-01" and "2022-06-30" give the second. An empty string sorts before any other text, so
  // the day of hiring wins when there is no previous end.
  return [hireDay, previousPositionEnd].sort().at(-1)!;
}

/**
 * Ties the Employee section to the chosen user: the details stay hidden until UID has a value,
 * then fill sets them from the person's record and loads the department for the manager's name.
 */
function autofillCurrentPosition(form: TransferForm): void {
  const { fields, models } = form;
  const {
    Precursor,
    Interview,
    UID,
    "!bIsMgr": isManager,
    "!AppointmentDay": appointmentDay,
    ...other
  } = fields.Employee;
  const userMgr = models.GetUserMgr();
  const fieldsFromUserRecord = [
    appointmentDay,
    other["!UserType"],
    other["!Status"],
    other["!HireDate"],
    other.Manager,
  ] as Field[];
  // a saved draft with the employee's details also has the user's answer to "is manager", which must not change
  const hasSavedDepartment = other.Department.value !== "";
  hideUntilEmployeeChosen(form, UID, [
    ...fieldsFromUserRecord,
    isManager,
    other.Position,
    other.Branch,
    other.Department,
    other["!Site"],
  ]);
  bindFieldsToEmployee(form, UID, {
    filledFields: [isManager, ...fieldsFromUserRecord],
    requests: [Precursor, Interview],
    // the manager is loaded by a second HTTP request: if that fails, a saved draft only lacks this detail
    needsRecord: other.Manager.value === "",
    async fill(person, isSaved, ask) {
      fillEmptyDetails(fields.Employee, person);
      // A saved draft with a department keeps its answer; otherwise the box is ticked if the
      // employee manages their own department. The test uses hasSavedDepartment, read before the
      // binding, because the call above may already have filled Department.
      if (!isSaved || !hasSavedDepartment)
        isManager.value = userMgr.GetGroupManagerId(person.stDepartment) === person.nId;
      // Set before the department is dealt with, so an employee without a department still gets
      // this day.
      appointmentDay.value = currentPositionStartOf(person);
      if (person.stDepartment === "") return;
      // third-party modules expect the employee's department to be the current one
      await ask(userMgr.loadDepartment(person.stDepartment), "err.basic.dpt.loadcfg");
      other.Manager.value = userMgr.getManagerNameOf(person.nId, person);
    },
  });
}

/**
 * Recalculates the new manager's name when the department, the branch, the manager box or the
 * employee changes. While no employee is chosen, 0 is passed as the user.
 */
function updateNewManagerOnChange({ fields, on }: TransferForm): void {
  const { Department, Branch, "As Manager": asManager, "!Manager": manager } = fields.Transfer;
  const { UID } = fields.Employee;
  on([Department, Branch, asManager, UID], () => {
    manager.value = managerNameOfDepartment(Department.value, asManager.value, UID.value ?? 0);
  });
}

/**
 * The keys of rules are section names of transferSections. A rule gets the whole form, which is
 * why the Transfer rule can also watch UID.
 */
export const transferRequestType = defineRequestType({
  id: transferTypeId,
  title: "hr_em.Transfer WF",
  model: CWftTransfer,
  rules: { Employee: autofillCurrentPosition, Transfer: updateNewManagerOnChange },
  events: { OnAfterSubmit: applyTransferWhenDue },
});
