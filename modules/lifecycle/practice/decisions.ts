/** Requests about employees: probation, contract, transfer, dismissal, resignation and retirement. */
import { type CConfig, formatStoredDay, readColumns } from "#records";
import type { Company, Person } from "../../../server/company.ts";
import { localize } from "../../../server/localize.ts";
import { requestStoreOf, type StoredRequest } from "../../../server/requests.ts";
import { type Push, Refusal } from "../../../server/routes.ts";
import { contractColumns } from "../sections.ts";
import { createOffboardingRequest, exitType } from "./exits.ts";
import {
  addContract,
  addPastPosition,
  assignPosition,
  mayEditHrData,
  runOnDay,
  setStatus,
  userStatus,
} from "./people.ts";

/**
 * Probation, contract renewal and dismissal share these five scores, so a new score appears in all
 * three evaluations.
 */
const scoreColumns = {
  Performance: "dword",
  Attitude: "dword",
  Knowledge: "dword",
  Skill: "dword",
  Disciplined: "dword",
} as const;
const hrApprovalSteps = [{ approverCode: "R,2" }];
const employeeIdIn = (form: CConfig) => form.ReadDWord("Employee", "UID");

/**
 * Serves as the check of a new request and again as the lookup on approval, so an employee who is
 * missing at either time leads to a refusal instead of a half-applied change.
 */
function findEmployee(company: Company, { form }: StoredRequest): Person {
  const person = company.people.get(employeeIdIn(form));
  if (!person) throw new Refusal("err.basic.user.not_exist", "", 400);
  return person;
}

/**
 * Looks up the employee before anything is scheduled, so an unknown one is refused at once and not
 * inside the delayed step.
 */
function applyTransfer(company: Company, request: StoredRequest): void {
  const { form, id } = request;
  const person = findEmployee(company, request);
  const readEmployeeText = (name: string) => form.ReadString("Employee", name);
  const newPosition = form.ObtainSubkey("Transfer");
  // One day serves twice: it ends the old position and decides when the new one is assigned.
  const effectiveDay = newPosition.ReadQWord("", "Effective Day");
  runOnDay(effectiveDay, () => {
    // The old position is taken from the texts in the form, not from the person, so the history
    // shows what was approved even if the person's data changed before the effective day. `WfID`
    // links the entry to this request.
    addPastPosition(person, {
      BeginDate: formatStoredDay(form.ReadQWord("Employee", "!AppointmentDay")),
      EndDate: formatStoredDay(effectiveDay),
      JobPosition: readEmployeeText("Position"),
      ChildDpt: readEmployeeText("Branch"),
      Dpt: readEmployeeText("Department"),
      Manager: readEmployeeText("Manager"),
      Type: form.ReadDWord("Employee", "Type"),
      Reason: readEmployeeText("Reason"),
      WfID: id,
    });
    assignPosition(company, person, {
      departmentId: newPosition.ReadString("", "Department"),
      siteId: newPosition.ReadDWord("", "Site"),
      jobPosition: newPosition.ReadDWord("", "Job Position"),
      isManager: newPosition.ReadBool("", "As Manager"),
    });
  });
}

/**
 * Registers six request types with the store of the company. The first four concern another
 * employee and share `commonSchemeOptions`; resignation and retirement are filed by the employee
 * and only share their approval step. Each scheme lists the columns of its form and what happens
 * on approval, which is either a change to the person or a new offboarding request.
 */
export function addEmploymentSchemes(company: Company): void {
  const requestStore = requestStoreOf(company);
  // Managing any department is enough. It does not have to be the department of the employee
  // concerned.
  const isHrOrDepartmentManager = (person: Person) =>
    mayEditHrData(person) || company.departments.some(({ managerId }) => managerId === person.id);
  const commonSchemeOptions = { mayApply: isHrOrDepartmentManager, targetIdOf: employeeIdIn, steps: hrApprovalSteps };
  // `void` drops the person that was found, because a check reports a problem only by throwing.
  const requireEmployee = (request: StoredRequest) => void findEmployee(company, request);
  // Takes the type of exit first and returns a handler, so the result can be used directly as
  // `onApproved` or be called from another handler.
  const makeOffboardingHandler = (type: number) => (request: StoredRequest, push: Push) =>
    createOffboardingRequest(company, request, type, push);

  requestStore.addScheme({
    ...commonSchemeOptions,
    name: localize("试用期转正|End of Probation"),
    searchWords: "probation",
    type: 66307,
    columns: {
      Employee: { Precursor: "qword", UID: "dword", Status: "dword", "Effective Day": "qword" },
      Suggestion: { Positive: ["bool", true], Reason: "text", Evaluation: scoreColumns },
    },
    // Only employees on probation pass. The check of the dismissal below is the exact opposite, so
    // one of the two requests fits any known employee.
    checkRequest(request) {
      const { status } = findEmployee(company, request);
      if (status !== userStatus.onProbation) throw new Refusal("err.hr.em.wf.probation.user_status", "", 409);
    },
    // A missing answer counts as positive. The employee then gets the status chosen in the form,
    // while a negative answer starts the offboarding.
    onApproved(request, push) {
      const { form } = request;
      if (!form.ReadBool("Suggestion", "Positive", true)) makeOffboardingHandler(exitType.onProbation)(request, push);
      else setStatus(company, findEmployee(company, request), form.ReadDWord("Employee", "Status"), push);
    },
  });

  requestStore.addScheme({
    ...commonSchemeOptions,
    name: localize("合同续签|Contract Renewal"),
    searchWords: "contract renewal",
    type: 66308,
    columns: {
      Employee: { Precursor: "qword", UID: "dword" },
      Suggestion: { Renew: ["bool", true], Reason: "text", Evaluation: scoreColumns },
      Contract: { Number: "text", "Begin date": "qword", Type: "dword", Employer: "text", Period: "double" },
    },
    checkRequest: requireEmployee,
    // A missing answer counts as a renewal. `WfID` is set after the terms are spread, so the id of
    // this request always wins over a value among them.
    onApproved(request, push) {
      const { form, id } = request;
      const contractTerms = readColumns(contractColumns, form.ObtainSubkey("Contract"));
      if (!form.ReadBool("Suggestion", "Renew", true)) makeOffboardingHandler(exitType.contractEnded)(request, push);
      else addContract(company, findEmployee(company, request), { ...contractTerms, WfID: id }, push);
    },
  });

  requestStore.addScheme({
    ...commonSchemeOptions,
    name: localize("员工调动|Transfer"),
    searchWords: "transfer",
    type: 66309,
    columns: {
      Employee: { Precursor: "qword", Interview: "qword", UID: "dword", Type: "dword", Reason: "text" },
      Transfer: {
        "Job Position": "dword",
        Branch: "text",
        Department: "text",
        "As Manager": "bool",
        Site: "dword",
        "Effective Day": "qword",
      },
    },
    checkRequest: requireEmployee,
    // The transfer does not pass `push` on, unlike the other handlers.
    onApproved: (request) => applyTransfer(company, request),
  });

  requestStore.addScheme({
    ...commonSchemeOptions,
    name: localize("员工辞退|Dismissal"),
    searchWords: "dismissal",
    type: 66311,
    columns: {
      Employee: { Precursor: "qword", UID: "dword" },
      Suggestion: { Reason: "text", Evaluation: scoreColumns },
    },
    // Employees on probation are refused here, since a negative probation request already leads to
    // their exit.
    checkRequest(request) {
      const { status } = findEmployee(company, request);
      if (status === userStatus.onProbation) throw new Refusal("err.hr.em.wf.fire.user_status", "", 409);
    },
    onApproved: makeOffboardingHandler(exitType.dismissed),
  });

  // employees file these requests for themselves, so the requests have no field for the employee
  const approvalByManager = { steps: [{ approverCode: "M,1" }] };
  // Without `targetIdOf` and `checkRequest`, this scheme names no other employee and looks none up
  // before the request is filed.
  requestStore.addScheme({
    ...approvalByManager,
    name: localize("辞职申请|Resignation"),
    searchWords: "resignation",
    type: 66310,
    columns: { Employee: { Precursor: "qword", Reason: "text" } },
    onApproved: makeOffboardingHandler(exitType.resigned),
  });
  // It differs from the resignation in the type of exit and in the extra column for early
  // retirement, which stays in the form that the handler receives.
  requestStore.addScheme({
    ...approvalByManager,
    name: localize("退休申请|Retirement"),
    searchWords: "retirement",
    type: 66312,
    columns: { Employee: { Precursor: "qword", "Early retirement": "bool", Reason: "text" } },
    onApproved: makeOffboardingHandler(exitType.retired),
  });
}
