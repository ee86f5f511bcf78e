/** Onboarding ("check-in"): creates an employee, who can log in with the employee number and a first password. */
import { type CConfig, formatStoredDay, readColumns } from "#records";
import type { Company, Person } from "../../../server/company.ts";
import { localize } from "../../../server/localize.ts";
import { requestStoreOf, type StoredRequest } from "../../../server/requests.ts";
import { type Push, Refusal } from "../../../server/routes.ts";
import { makeTree } from "../../../server/trees.ts";
import { contractColumns } from "../sections.ts";
import { addContract, assignPosition, mayEditHrData, setStatus, userStatus } from "./people.ts";

/**
 * The first group of a UUID has eight hexadecimal digits, so the cut ends just before the first
 * hyphen.
 */
const makePassword = (): string => crypto.randomUUID().slice(0, 8);

/**
 * Finds the record of a returning employee by the former employee number. For new employees the number is empty. If the
 * request was sent back and is submitted again, its employee exists already.
 */
function findExistingEmployee(company: Company, { form, submission, targetId }: StoredRequest): Person | undefined {
  // On a second submission the target is the employee whom createEmployee stored. The status check
  // below must be skipped, since that person is no longer terminated and would be refused.
  if (submission) return company.findPerson(targetId);
  const formerNumber = form.ReadString("Recruitment", "Number");
  if (formerNumber === "") return undefined;
  // The former number is compared as a whole text, and the first match counts.
  const formerEmployee = [...company.people.values()].find((person) => person.employeeNumber === formerNumber);
  // An unknown number gives undefined, which also differs from 8, so it is refused like the number
  // of someone who still works here. Retired employees, with status 6, are refused too.
  if (formerEmployee?.status !== userStatus.terminated)
    throw new Refusal("err.hr.em.wf.checkin.user_status", formerNumber, 409);
  return formerEmployee;
}

/**
 * Runs at each submission, not at the approval. It fills the person from the form, adds the
 * contract, sets the status and opens the account, in this order.
 */
function createEmployee(company: Company, request: StoredRequest, push: Push): CConfig {
  const { form, id } = request;
  const findSection = (name: string) => form.getSubkeyOrEmpty(name);
  const [recruitment, contract] = [findSection("Recruitment"), findSection("Contract")];
  // A person is added only if the search finds none, so a returning employee keeps the old id,
  // number and history.
  const person = findExistingEmployee(company, request) ?? company.addPerson({});
  const name = recruitment.ReadString("", "Name");
  // If the contract has no begin date, the person's present hire day stays.
  const hireDay = formatStoredDay(contract.ReadQWord("", "Begin date")) || person.hireDay;
  const userTypeId = recruitment.ReadDWord("", "Type");
  Object.assign(person, { name, alias: name, searchPhrase: name.toLowerCase(), userTypeId, hireDay });
  assignPosition(company, person, {
    departmentId: recruitment.ReadString("", "Department"),
    siteId: recruitment.ReadDWord("", "Site"),
    isManager: recruitment.ReadBool("", "As Manager"),
    jobPosition: findSection("Job").ReadDWord("", "Job Position"),
  });
  const contractTerms = readColumns(contractColumns, contract);
  // The later keys win: the employee's type replaces the one read from the contract. The request's
  // id lets addContract recognize and replace the contract of an earlier submission.
  addContract(company, person, { ...contractTerms, Type: userTypeId, WfID: id }, push);
  // Must follow addContract. That call still saw the old status, such as 8 for a returning
  // employee, and setStatus works out the reminders again with the new one. A probation end
  // outranks the status chosen in the form.
  setStatus(
    company,
    person,
    contractTerms._ProbEnd ? userStatus.onProbation : recruitment.ReadDWord("", "Status"),
    push,
  );
  // Links the request to the person, so that findExistingEmployee finds the same one if the
  // request is submitted again.
  request.targetId = person.id;
  const firstPassword = makePassword();
  // The employee number is the login name. For a returning employee this also ends the block that
  // endEmployment set by emptying the password digest.
  company.createAccount(person, person.employeeNumber, firstPassword);
  return makeTree({ ID: person.id, Number: person.employeeNumber, PW: firstPassword });
}

export function addOnboardingScheme(company: Company): void {
  requestStoreOf(company).addScheme({
    name: localize("员工入职|New Employee"),
    searchWords: "check-in entry new employee",
    type: 66305,
    mayApply: mayEditHrData,
    columns: {
      Recruitment: {
        Precursor: "qword",
        "Enable NEI Wizard": "bool",
        Name: "text",
        Branch: "text",
        Department: "text",
        "As Manager": "bool",
        Type: "dword",
        "Account Set": "dword",
        Number: "text",
        Site: "dword",
        Status: "dword",
      },
      Job: { "Job Position": "dword", "Salary Type": "dword", Salary: "double" },
      Contract: {
        Number: "text",
        "Begin date": "qword",
        Probation: "double",
        Period: "double",
        Employer: "text",
        Specialist: "dword",
      },
    },
    steps: [
      {
        approverCode: "U,4",
        fields: {
          Dpt: { Arrangements: "dword", Introduce: "dword", Others: "dword" },
          IT: { Device: "dword", Account: "dword", EMail: "dword", Others: "dword" },
          Admin: {
            "Office Supplies": "dword",
            "Office Space": "dword",
            "Access Card": "dword",
            "Dining Card": "dword",
          },
        },
      },
      {
        approverCode: "R,2",
        fields: {
          Accounting: { "Bank Card": "dword", Others: "dword" },
          HR: { "ID Card": "dword", Certificates: "dword", "Medical Report": "dword", "Employee Handbook": "dword" },
        },
      },
    ],
    // A name of spaces counts as empty.
    checkRequest(request) {
      if (request.form.ReadString("Recruitment", "Name").trim() === "")
        throw new Refusal("err.basic.user.not_exist", "", 400);
      // Called for its refusal alone. A wrong former number is reported here, and createEmployee
      // does the search again for its result.
      findExistingEmployee(company, request);
    },
    checkDecision(_, { result }) {
      if (result === 1) throw new Refusal("err.hr.em.wf.checkin.rejected", "", 409);
    },
    // The employee exists from the submission on, while the approvers still work through their
    // checklists.
    onSubmitted: (request, push) => createEmployee(company, request, push),
  });
}
