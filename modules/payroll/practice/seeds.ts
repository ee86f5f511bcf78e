/** Sample salaries and payslips. */
import { AddUTCMonth, CConfig, GetNowDate } from "#records";
import type { Company } from "../../../server/company.ts";
import { localize } from "../../../server/localize.ts";
import { makeTree } from "../../../server/trees.ts";
import { payslipStatus } from "../payslip-records.ts";
import { type Payroll, StoredPayslip } from "./payslips.ts";
import { allowanceName, baseSalaryName, standardFormulaSetName } from "./tables.ts";

/**
 * The clerk appears as creator of the sample payslips, the accountant as the one who paid them.
 */
const [employeeId, clerkId, accountantId] = [1, 3, 4];

/** Gives everybody a payroll period and a salary. */
export function seedSalaries({ people, sites, privateSectionPrefixes }: Company): void {
  // The prefix covers both sections written to each person below.
  privateSectionPrefixes.push("#user.hr.pr.");
  for (const { id, siteId, sections } of people.values()) {
    const salaryStructure = new CConfig();
    // Spreads salaries from 8000 to 12875 in steps of 125 and repeats after 40 ids: person 1 gets
    // 8125, person 12 gets 9500, person 41 gets 8125 again.
    salaryStructure.WriteDouble(baseSalaryName, "Value", 8000 + 125 * (id % 40));
    salaryStructure.WriteDouble(allowanceName, "Value", 600.5);
    // The period and formula set named here must exist in the payroll tables, otherwise creating a
    // payslip for the person throws.
    sections.Replace(
      "#user.hr.pr.settings.",
      makeTree({ "Payroll Period": 1, "Social Security": siteId === 1 ? 1 : 2, CCenter: 1 }),
    );
    sections.Replace("#user.hr.pr.ssob.", makeTree({ SSoB: 1, "Salary Structure": salaryStructure }));
  }
  for (const site of sites) {
    // Creates the tree only for a site that has none, so sections set elsewhere survive.
    site.sections ??= new CConfig();
    site.sections.Replace("#site.hr.payroll.", makeTree({ DftPrd: 1, DftSoSec: site.id === 1 ? 1 : 2 }));
  }
}

/** Every third month has adjustments and remarks. */
function makeSampleSalary(monthsAgo: number): StoredPayslip["iSalary"] {
  const { iSalary } = new StoredPayslip();
  // True for 2, 5, 8 months ago and so on. The payslips of this month and last month therefore
  // have no adjustments.
  if (monthsAgo % 3 !== 2) return iSalary;
  // The key has to equal the item name that `calculateSalaryItems` builds, prefix included.
  iSalary.cfgComments.WriteString("", `[${standardFormulaSetName}]:${baseSalaryName}`, localize("按新标准|New rate"));
  iSalary.iNetPayAdj = { nAdjValue: 200, stRemarks: localize("优秀员工|Employee of the month") };
  iSalary.iRemitPayAdj = { nAdjValue: -50.5, stRemarks: localize("工会费|Union fee") };
  return iSalary;
}

/** This month's payslips are being audited. Last month's are confirmed; that of the account "employee" is paid. */
export function seedPayslips({ people }: Company, payroll: Payroll): void {
  const newestSettlementDay = `${GetNowDate().slice(0, 7)}-25`;
  for (const person of [1, 2, 3, 4, 12].map((id) => people.get(id)!)) {
    // The account "employee" gets a long history of 111 months with only the current one unpaid.
    // The others get 5 months, of which 2 are unpaid.
    const [monthCount, unpaidMonthCount] = person.id === employeeId ? [111, 1] : [5, 2];
    for (let monthsAgo = monthCount - 1; monthsAgo >= 0; monthsAgo -= 1) {
      // The age doubles as the state: 0 months ago is in audit, 1 month ago is confirmed. This
      // holds only while `unpaidMonthCount` is at most 2.
      const nState = monthsAgo < unpaidMonthCount ? monthsAgo : payslipStatus.PAID;
      const responsibleStaff = { nCreator: clerkId, nAccounting: nState === payslipStatus.PAID ? accountantId : 0 };
      const settlementDay = AddUTCMonth(newestSettlementDay, -monthsAgo);
      // Before the 25th the newest settlement day lies in the future, so the creation time is
      // capped at the present.
      const creationTime = Math.min(Date.parse(`${settlementDay}T02:00:00Z`), Date.now());
      // The state is given directly, so older payslips are paid from the start without passing
      // through `changeState`.
      payroll.createPayslip(
        person,
        settlementDay,
        { nState, ...responsibleStaff, iSalary: makeSampleSalary(monthsAgo) },
        creationTime,
      );
    }
  }
}
