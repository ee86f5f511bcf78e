/** Hiring quotas of the departments. */
import { CConfig, readColumns, writeColumns } from "#records";
import type { Company, Department } from "../../../server/company.ts";
import { Refusal } from "../../../server/routes.ts";
import { hireQuotaColumns } from "../sections.ts";

type HireAllocation = [department: string, count: number][];

/**
 * Departments not listed here get null from the lookup in makeHireQuotas, which turns their quota
 * off.
 */
const plannedHiresByDepartment: Record<string, number> = { "11": 2, "12": 5, "14": 3 };

/**
 * A department without sections is read through an empty config.
 */
const hireQuotaOf = ({ sections }: Department) => readColumns(hireQuotaColumns, sections ?? new CConfig()).iHrStf;

/**
 * null and 0 differ: null switches the quota off, while 0 leaves it on with nothing left to cover.
 * Each call also resets the remarks to an empty text.
 */
function setHireQuota(group: Department, nHireCount: number | null): void {
  group.sections ??= new CConfig();
  const quota = { nHireCount: nHireCount ?? 0, stRemarks: "", bEnableHireCount: nHireCount !== null };
  writeColumns(hireQuotaColumns, group.sections, { iHrStf: quota }, true);
}

export function makeHireQuotas(company: Company) {
  for (const department of company.departments)
    setHireQuota(department, plannedHiresByDepartment[department.id] ?? null);

  /**
   * Distributes hires among the quotas: first the department's own, then those of the departments above it. Hires above
   * all quotas come last, with an empty department id.
   */
  function allocateHires(department: string, count: number): HireAllocation {
    const allocation: HireAllocation = [];
    let remainingHires = count;
    let hasQuota = false;
    // Walks up through the parents until the empty parent id. With a quota of 5 for "12" and no
    // quota above it, 7 hires become 5 for "12" and 2 above all quotas.
    for (let id = department; id !== ""; id = company.findDepartment(id).parentId) {
      const { nHireCount, bEnableHireCount } = hireQuotaOf(company.findDepartment(id));
      // A department whose quota is off is skipped, but the walk goes on to its parent.
      if (!bEnableHireCount) continue;
      hasQuota = true;
      // A negative quota is treated as 0; otherwise it would raise the number of remaining hires.
      const coveredHires = Math.min(remainingHires, Math.max(nHireCount, 0));
      if (coveredHires > 0) allocation.push([id, coveredHires]);
      remainingHires -= coveredHires;
    }
    // The refusal needs every department on the way up to have its quota off. A quota of 0 is
    // enough to pass, with all hires then counted as above quota.
    if (!hasQuota) throw new Refusal("err.hr.stf.dpt.hirecount_disabled", company.findDepartment(department).name, 409);
    return remainingHires > 0 ? [...allocation, ["", remainingHires]] : allocation;
  }

  return {
    allocateHires,
    // Runs the same distribution, so it also throws when no quota applies.
    countHiresAboveQuota: (department: string, count: number): number =>
      allocateHires(department, count).find(([id]) => id === "")?.[1] ?? 0,
    /** Reduces the quotas by an allocation. */
    subtractFromQuotas(allocation: HireAllocation): void {
      for (const [id, count] of allocation) {
        // Hires above all quotas belong to no department, so there is nothing to reduce for them.
        // The quota stays switched on even when it reaches 0.
        if (id !== "")
          setHireQuota(company.findDepartment(id), hireQuotaOf(company.findDepartment(id)).nHireCount - count);
      }
    },
  };
}
export type HireQuotas = ReturnType<typeof makeHireQuotas>;
