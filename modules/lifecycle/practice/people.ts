/** Changes of employees' records on the practice server: contracts, positions and exits. */
import { AddUTCMonth, BITS_WRITE, dayToMicroseconds, GetNowDate, writeColumns } from "#records";
import type { Company, Person } from "../../../server/company.ts";
import { type Push, permissionBitsOf } from "../../../server/routes.ts";
import { skipPush, todoStoreOf } from "../../../server/todos.ts";
import { userHrColumns } from "../../hr-common/sections.ts";
import { runAt } from "../run-at.ts";
import { contractAndExitColumns } from "../sections.ts";

/**
 * The list is not exhaustive: a form can set other numbers, such as 1 after a passed probation.
 */
export const userStatus = { onDuty: 0, onProbation: 2, retired: 6, terminated: 8 } as const;
/**
 * Owner of the reminders below and applicant of the offboarding requests that the server creates.
 */
export const hrUserId = 3;
/**
 * A person without an account is refused before the permission bits are read.
 */
export const mayEditHrData = (user: Person): boolean =>
  user.account !== undefined && (permissionBitsOf({ user }, "#user.hr.") & BITS_WRITE) > 0;
const reminderLeadTimeMs = 30 * 86_400_000;

/** Runs a function when the day begins in the server's time zone. */
export const runOnDay = (day: string | number, run: () => void): void =>
  runAt(Number(day) / 1000 + new Date().getTimezoneOffset() * 60_000, run);

/**
 * The row types follow the column definitions, so a new column there appears here without a
 * change.
 */
type ContractRow = ReturnType<typeof contractAndExitColumns.gCtList.read>[number];
type ExitRow = ReturnType<typeof contractAndExitColumns.gExitList.read>[number];

/**
 * A missing or empty day is never due. A day in the past gives a negative difference and stays
 * due: an end in 10 days and one 5 days ago both count, one in 40 days doesn't.
 */
const isWithinReminderLeadTime = (day = ""): boolean =>
  day !== "" && dayToMicroseconds(day) / 1000 - Date.now() < reminderLeadTimeMs;

/** Adds to-dos for HR when a probation or a contract ends soon, and removes outdated ones. */
function updateReminders(company: Company, { id, status, sections }: Person, push: Push): void {
  const todoStore = todoStoreOf(company);
  // Contracts are stored oldest first, so the last row is the current one. Without any contract
  // both days are undefined and no reminder is due.
  const latestContract = contractAndExitColumns.gCtList.read(sections, "").at(-1);
  const hasLeft = status === userStatus.terminated || status === userStatus.retired;
  // The keys are the types of the requests that settle the matter: 66307 for probation, 66308 for
  // the contract. Someone on probation can have both reminders.
  const isReminderDueByTodoType = {
    66307: status === userStatus.onProbation && isWithinReminderLeadTime(latestContract?._ProbEnd),
    66308: !hasLeft && isWithinReminderLeadTime(latestContract?._Enddate),
  };
  for (const [name, isDue] of Object.entries(isReminderDueByTodoType)) {
    const todoType = Number(name);
    // Removing first keeps at most one to-do of each type per person, however often this runs, and
    // clears a reminder that is no longer due.
    todoStore.remove((todo) => todo.type === todoType && todo.targetId === id, push);
    if (isDue) todoStore.add({ ownerId: hrUserId, type: todoType, targetId: id, content: {} }, push);
  }
}

/**
 * Change a status through this function: a direct assignment would leave the reminders of the old
 * status in place.
 */
export function setStatus(company: Company, person: Person, status: number, push: Push): void {
  person.status = status;
  updateReminders(company, person, push);
}

export function addContract(company: Company, person: Person, contract: Partial<ContractRow>, push: Push): void {
  // A row is dropped only if its WfID is set and equals the new one. Contracts without a WfID,
  // such as the sample ones, are all kept.
  const { gCtList } = contractAndExitColumns;
  // a request that was sent back and submitted again replaces its contract
  const otherContracts = gCtList.read(person.sections, "").filter(({ WfID }) => !WfID || WfID !== contract.WfID);
  // The new contract goes to the end, where updateReminders looks for the current one.
  writeColumns({ gCtList }, person.sections, { gCtList: [...otherContracts, contract] }, true);
  updateReminders(company, person, push);
}

/** Stores the exit and blocks the login. The manager above becomes the manager of the person's departments. */
export function endEmployment(
  company: Company,
  person: Person,
  exitRow: Partial<ExitRow>,
  status: number,
  push: Push,
): void {
  const { gExitList } = contractAndExitColumns;
  // Earlier exits stay in the list, so someone who was hired again and leaves again has several
  // rows.
  writeColumns({ gExitList }, person.sections, { gExitList: [...gExitList.read(person.sections, ""), exitRow] }, true);
  if (person.account) person.account.passwordDigest = "";
  // Goes through all departments, as the person may manage several, including ones they don't
  // belong to.
  for (const department of company.departments)
    if (department.managerId === person.id) department.managerId = company.managerIdOf(person);
  // With status 6 or 8, this also removes the person's reminders.
  setStatus(company, person, status, push);
}

interface NewPosition {
  departmentId: string;
  siteId: number;
  jobPosition: number;
  isManager: boolean;
}

export function assignPosition(
  company: Company,
  person: Person,
  { departmentId, siteId, jobPosition, isManager }: NewPosition,
): void {
  Object.assign(person, { departmentId, siteId });
  // The job position is kept in the person's sections, unlike the department and site, which are
  // properties of the person.
  person.sections.WriteDWord("#user.hr.jobpos.", "Job Position", jobPosition);
  // The flag can only appoint. If it is false, the department keeps its manager, even if that is
  // this person.
  if (isManager) company.findDepartment(departmentId).managerId = person.id;
}

/** Adds a position at the beginning of the person's history, because the latest position comes first. */
export function addPastPosition({ sections }: Person, pastPosition: object): void {
  // The order is the reverse of the contracts, whose latest row is the last.
  const { gJobHisList } = userHrColumns;
  writeColumns({ gJobHisList }, sections, { gJobHisList: [pastPosition, ...gJobHisList.read(sections, "")] }, true);
}

/** Sample contracts. One contract and one probation end soon. */
export function seedContracts(company: Company): void {
  for (const person of company.people.values()) {
    const { id, employeeNumber, userTypeId, departmentId, status } = person;
    const isOnProbation = status === userStatus.onProbation;
    // Person 17 is on probation and 5 is not, so each causes a different reminder.
    const endsSoon = id === 5 || id === 17;
    // Person 17 began 5 months ago with 6 months of probation, and person 5 began 35 months ago
    // with a 36-month contract. Both terms end in a month, less the extra days taken off below.
    // Others get a start that depends on the id: 30 % 24 gives 6 months ago.
    const beginDate = AddUTCMonth(GetNowDate(), isOnProbation ? (endsSoon ? -5 : -1) : endsSoon ? -35 : -(id % 24));
    const endDateAfter = (months: number) => AddUTCMonth(beginDate, months, "-", endsSoon ? -10 : -1);
    const probationTerms = isOnProbation ? { Probation: 6, _ProbEnd: endDateAfter(6) } : {};
    const employerValues = {
      Employer: company.branchIdOf(departmentId),
      EmployerPath: company.findDepartment("1").name,
    };
    const contract = {
      Number: `HT-${employeeNumber}`,
      Type: userTypeId,
      BeginDate: beginDate,
      Period: 36,
      _Enddate: endDateAfter(36),
      ...probationTerms,
    };
    // No client needs to hear about sample data, but addContract still creates the reminders.
    addContract(company, person, { ...contract, ...employerValues }, skipPush);
  }
}
