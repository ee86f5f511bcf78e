import { lpk, models } from "#client";

/** Rows that show how many hires each department's quota covers. The empty id means hires above all quotas. */
export const makeHireAllocationRows = (
  counts: readonly (readonly [department: string, count: number])[],
): [department: string, name: string, count: number][] =>
  counts.map(([department, count]) => {
    const name =
      department === "" ? lpk("hr_stf.hcs.<Above quota>") : models().GetUserMgr().GetGroupNameById(department);
    return [department, name, count];
  });
