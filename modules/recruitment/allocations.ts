import { lpk, models } from "#client";

/** Hires by the department whose plan they count for. The empty department id stands for hires above all quotas. */
export const allocationRows = (
  counts: readonly (readonly [department: string, count: number])[],
): [department: string, name: string, count: number][] =>
  counts.map(([department, count]) => {
    const name =
      department === "" ? lpk("hr_stf.hcs.<Above quota>") : models().GetUserMgr().GetGroupNameById(department);
    return [department, name, count];
  });
