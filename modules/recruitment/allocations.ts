import { lpk, models } from "#client";

/** How hires are spread over the plans of departments; what nobody has planned stands under an empty name. */
export const allocationRows = (
  counts: readonly (readonly [department: string, count: number])[],
): [department: string, name: string, count: number][] =>
  counts.map(([department, count]) => {
    const name =
      department === "" ? lpk("hr_stf.hcs.<Above quota>") : models().GetUserMgr().GetGroupNameById(department);
    return [department, name, count];
  });
