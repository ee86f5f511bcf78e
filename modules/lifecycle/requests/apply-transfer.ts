/** Updates the employee's department and site in the loaded user list on the day when a transfer becomes effective. */
import { models } from "#client";
import { dayToMicroseconds } from "#records";
import { runAt } from "../run-at.ts";
import type { TransferForm } from "./transfer.ts";

export function applyTransferWhenDue({ fields }: TransferForm): void {
  const { Department, Site, Branch, "As Manager": asManager, "Effective Day": day } = fields.Transfer;
  const { UID } = fields.Employee;
  // A scheme may lack some of these fields, and then nothing is scheduled. "As Manager" may be
  // missing.
  if (![Department, UID, Site, Branch, day].every(({ present }) => present)) return;
  // The values are read now, so later edits of the form don't change what happens on the day.
  const employeeId = UID.value ?? 0;
  const newAssignment = { nSite: Site.value ?? 0, stDepartment: Department.value, stBranch: Branch.value };
  const becomesManager = asManager.value;
  runAt(dayToMicroseconds(day.value) / 1000, () => {
    const userMgr = models().GetUserMgr();
    const employee = userMgr.GetUserEntityById(employeeId);
    // An employee who isn't in the loaded list is skipped. An empty branch keeps the present one.
    if (employee) Object.assign(employee, newAssignment, { stBranch: newAssignment.stBranch || employee.stBranch });
    if (becomesManager) userMgr.UpdateGroupManager({ stDptId: newAssignment.stDepartment, nMgrId: employeeId });
  });
}
