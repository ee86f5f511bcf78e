/** Hiring quotas of the departments. */
import { CConfig, readColumns, writeColumns } from "#records";
import type { Company, Department } from "../../../server/company.ts";
import { Refusal } from "../../../server/routes.ts";
import { departmentColumns } from "../sections.ts";

type Allocation = [department: string, count: number][];

const plannedHires: Record<string, number> = { "11": 2, "12": 5, "14": 3 };

const quotaOf = ({ sections }: Department) => readColumns(departmentColumns, sections ?? new CConfig()).iHrStf;

function setQuota(group: Department, nHireCount: number | null): void {
  group.sections ??= new CConfig();
  const quota = { nHireCount: nHireCount ?? 0, stRemarks: "", bEnableHireCount: nHireCount !== null };
  writeColumns(departmentColumns, group.sections, { iHrStf: quota }, true);
}

export function makeQuotas(company: Company) {
  for (const group of company.departments) setQuota(group, plannedHires[group.id] ?? null);

  /**
   * Distributes hires among the quotas: first the department's own, then those of the departments above it. Hires above
   * all quotas come last, with an empty department id.
   */
  function allocate(department: string, count: number): Allocation {
    const allocation: Allocation = [];
    let remainingHires = count;
    let hasQuota = false;
    for (let id = department; id !== ""; id = company.findDepartment(id).parentId) {
      const { nHireCount, bEnableHireCount } = quotaOf(company.findDepartment(id));
      if (!bEnableHireCount) continue;
      hasQuota = true;
      const coveredHires = Math.min(remainingHires, Math.max(nHireCount, 0));
      if (coveredHires > 0) allocation.push([id, coveredHires]);
      remainingHires -= coveredHires;
    }
    if (!hasQuota) throw new Refusal("err.hr.stf.dpt.hirecount_disabled", company.findDepartment(department).name, 409);
    return remainingHires > 0 ? [...allocation, ["", remainingHires]] : allocation;
  }

  return {
    allocate,
    unscheduled: (department: string, count: number): number =>
      allocate(department, count).find(([id]) => id === "")?.[1] ?? 0,
    /** Reduces the quotas by an allocation. */
    subtract(allocation: Allocation): void {
      for (const [id, count] of allocation) {
        if (id !== "") setQuota(company.findDepartment(id), quotaOf(company.findDepartment(id)).nHireCount - count);
      }
    },
  };
}
export type Quotas = ReturnType<typeof makeQuotas>;
