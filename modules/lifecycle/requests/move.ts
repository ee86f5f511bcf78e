/** From the day of a transfer on, this page knows the employee at the new place. */
import { models } from "#client";
import { GetUTCSecond } from "#records";
import { runAt } from "../run-at.ts";
import type { Transfer } from "./transfer.ts";

/**
 * Copies the new place out of the form at once and hands runAt a callback that later writes it to
 * the page's list of users, so the callback no longer needs the form.
 */
export function moveWhenDue({ fields }: Transfer): void {
  const { Department, Site, Branch, "As Manager": asManager, "Effective Day": day } = fields.Transfer;
  const { UID } = fields.Employee;
  if (![Department, UID, Site, Branch, day].every(({ present }) => present)) return;
  const nId = UID.value ?? 0;
  const place = { nSite: Site.value ?? 0, stDepartment: Department.value, stBranch: Branch.value };
  const isHead = asManager.value;
  runAt(GetUTCSecond(day.value) / 1000, () => {
    const users = models().GetUserMgr();
    const employee = users.GetUserEntityById(nId);
    // An empty branch in `place` would wipe the known one, so the last object puts the employee's
    // present branch back.
    if (employee) Object.assign(employee, place, { stBranch: place.stBranch || employee.stBranch });
    if (isHead) users.UpdateGroupManager({ stDptId: place.stDepartment, nMgrId: nId });
  });
}
