/** Payslips on the practice server: computed, confirmed and paid. */
import {
  AddUTCMonth,
  BITS_READ,
  CConfig,
  defineRecord,
  dword,
  formatStoredTime,
  GetNowDate,
  qword,
  roundDecimals,
} from "#records";
import type { Company, Person } from "../../../server/company.ts";
import { localize } from "../../../server/localize.ts";
import { PracticeList } from "../../../server/practice-list.ts";
import { permissionBitsOf, Refusal } from "../../../server/routes.ts";
import { CPartPayRoll, fullPayslipColumns, payslipStatus } from "../payslip-records.ts";
import { lastDayOfMonthCode } from "../tables/records.ts";
import { allowanceName, baseSalaryName, type PayrollTables, socialInsuranceName } from "./tables.ts";

export const payslipPath = "/KVB/DAPI/HR/PR/SVO/Payroll";
/**
 * Two sections of a person: the first holds the payroll period and social-security rules, the
 * second the formula set and salary structure. `seedSalaries` writes both under these names.
 */
const [settingsPath, salaryPath] = ["#user.hr.pr.settings.", "#user.hr.pr.ssob."];

/** A full payslip with the id of its social-security rules, which clients get only in list rows. */
export class StoredPayslip extends defineRecord({ ...fullPayslipColumns, nSoSec: dword("SoSec") }) {}

/**
 * Item names are localized texts used as keys, so reader and writer must take them from the same
 * constants in the tables module.
 */
const readSalaryItem = ({ sections }: Person, item: string) =>
  sections.ReadDouble(`${salaryPath}\\Salary Structure\\${item}`, "Value");

/**
 * Adds up only the numeric items and skips texts and lists, so attendance and benefits don't
 * count. Deductions must be stored as negative numbers: 8125 + 600.5 + 0 - 812.5 gives 7913.
 */
export function sumSalaryItems(items: CConfig): number {
  const itemValues = items.listValueNames(false).map(({ stValue }) => items.ReadRawValue("", stValue));
  return roundDecimals(itemValues.reduce<number>((sum, one) => (typeof one === "number" ? sum + one : sum), 0));
}

/**
 * Keeps the rules for payslips on top of a `PracticeList`, which stores them. A payslip starts in
 * audit unless its given values say otherwise, can be edited only there, and moves forward one
 * state at a time. Each creation and edit ends in `updateTotals`, so the final amounts agree with
 * the items and adjustments.
 */
export class Payroll {
  readonly payslips: PracticeList<StoredPayslip>;
  private readonly company: Company;
  private readonly tables: PayrollTables;

  constructor(company: Company, tables: PayrollTables) {
    this.company = company;
    this.tables = tables;
    this.payslips = new PracticeList(company, {
      path: payslipPath,
      row: CPartPayRoll,
      record: StoredPayslip,
      right: "#hr.pr.payroll.",
      restrictedParts: ["basic", "salary", "pay", "review"],
      filters: {
        nPeriod: dword("Period"),
        nSalarySoB: dword("SSoB"),
        nState: dword("State"),
        nEmployee: dword("Employee"),
        stBefore: qword("Before"),
      },
      // `Date.parse` gives milliseconds and the filter is in microseconds, hence the factor 1000.
      // A payslip with exactly the given time is left out.
      matchesFilters: ({ stTimestamp }, { stBefore }) =>
        stBefore === undefined || Date.parse(stTimestamp) * 1000 < Number(stBefore),
      // employees read their own payslips, payroll staff read all
      mayRead: ({ nEmployee }, user) =>
        nEmployee === user.id || (permissionBitsOf({ user }, "#hr.pr.payroll.salary.") & BITS_READ) !== 0,
      // Latest settlement day first, then by employee id. Comparing the days as text works because
      // they have the form "2024-02-25".
      order: (a, b) => b.stSettlementDay.localeCompare(a.stSettlementDay) || a.nEmployee - b.nEmployee,
      query: {
        0: "nId",
        2: "stTimestamp",
        3: "nPeriod",
        4: "stSettlementDay",
        5: "nSalarySoB",
        6: "nState",
        7: "nEmployee",
        8: "nCreator",
        9: "stCreateTime",
        // The totals lie inside `iSalary`, so functions fetch them instead of field names. The
        // numbers in this map are the ids in `payslipQueryFields`; a new field needs the same id
        // in both places.
        10: ({ iSalary }) => iSalary.nFinalNetPay,
        11: ({ iSalary }) => iSalary.nFinalRemitPay,
        12: "nAccounting",
        14: "nSoSec",
        15: "stDpt",
        16: "stBranch",
        17: "nSite",
        18: "nCenter",
      },
    });
  }

  /** Returns the items of a payslip. The names of computed items begin with the name of the formula set. */
  calculateSalaryItems(person: Person, formulaSetId: number, compensationDays = 0): CConfig {
    // Only the name of the set is used below. The amounts come from the fixed arithmetic here, not
    // from the formulas of the set.
    const formulaSet = this.tables.formulaSets.get(formulaSetId);
    if (!formulaSet) throw new Refusal("err.pr.payroll.no_ssob", person.name, 409);
    const baseSalary = readSalaryItem(person, baseSalaryName);
    const salaryItems = new CConfig();
    // With a set called "Standard Scheme" the base salary gets the name `[Standard Scheme]:Base
    // Salary`. Comments on single items use the same form of key.
    const writeItem = (name: string, value: number) =>
      salaryItems.WriteDouble("", `[${formulaSet.stName}]:${name}`, value);
    writeItem(baseSalaryName, baseSalary);
    writeItem(allowanceName, readSalaryItem(person, allowanceName));
    // A base salary of 8700 and 2 days give 8700 / 21.75 * 2 = 800. With 0 days the item is still
    // written, as 0.
    writeItem(localize("补偿|Compensation"), roundDecimals((baseSalary / 21.75) * compensationDays));
    // Negative, so that `sumSalaryItems` deducts it: a base salary of 8125 gives -812.5.
    writeItem(socialInsuranceName, -roundDecimals(baseSalary * 0.1));
    salaryItems.WriteString("", localize("考勤说明|Attendance"), localize("全勤|Full attendance"));
    salaryItems.WriteVStr("", localize("福利|Benefits"), [
      "",
      localize("餐补|Meal allowance"),
      localize("交通卡|Travel card"),
    ]);
    return salaryItems;
  }

  /** Values in `givenValues` replace the defaults, for example the state of sample payslips. */
  createPayslip(person: Person, day: string, givenValues: Partial<StoredPayslip>, time = Date.now()): string {
    const { sections, departmentId, siteId } = person;
    // `givenValues` is spread last and so overrides what is derived from the person. A given
    // `iSalary` replaces the default object completely and must have all its fields.
    const payslip = Object.assign(new StoredPayslip(), {
      nEmployee: person.id,
      nState: payslipStatus.AUDIT,
      nPeriod: sections.ReadDWord(settingsPath, "Payroll Period"),
      nSoSec: sections.ReadDWord(settingsPath, "Social Security"),
      nSalarySoB: sections.ReadDWord(salaryPath, "SSoB"),
      stSettlementDay: day,
      stBeginDate: this.firstDayOfPeriod(sections.ReadDWord(settingsPath, "Payroll Period"), day),
      stEndDate: day,
      stCreateTime: formatStoredTime(time * 1000),
      nCenter: this.company.findDepartment(departmentId).costCenterId,
      stBranch: this.company.branchIdOf(departmentId),
      stDpt: departmentId,
      nSite: siteId,
      ...givenValues,
    });
    // Has to follow the assignment, because it reads the formula set, days and adjustments that
    // `givenValues` may have set.
    this.recalculateItems(payslip);
    return this.payslips.add(payslip, time);
  }

  /** Creates a person's payslip for the next settlement day. Throws if there is one already. */
  createNextPayslip(person: Person, givenValues: Partial<StoredPayslip>): void {
    const settlementDay = this.nextSettlementDayOf(person.sections.ReadDWord(settingsPath, "Payroll Period"));
    // The state doesn't matter here: a paid payslip for the same settlement day also blocks a new
    // one.
    if (
      this.payslips.entries().some(([, one]) => one.nEmployee === person.id && one.stSettlementDay === settlementDay)
    ) {
      throw new Refusal("err.websvo.duplicated", person.name, 409);
    }
    this.createPayslip(person, settlementDay, givenValues);
  }

  /** Creates the missing payslips of everybody in this period. */
  createMissingPayslips(period: number, givenValues: Partial<StoredPayslip>): void {
    // Found once for the whole period. An unknown period throws here, before any payslip has been
    // created.
    const settlementDay = this.nextSettlementDayOf(period);
    // The set needn't grow during the loop below, since each person is visited once.
    const employeesWithPayslip = new Set(
      this.payslips.entries().flatMap(([, one]) => (one.stSettlementDay === settlementDay ? [one.nEmployee] : [])),
    );
    for (const person of this.company.people.values()) {
      const isPayslipMissing =
        person.sections.ReadDWord(settingsPath, "Payroll Period") === period && !employeesWithPayslip.has(person.id);
      if (isPayslipMissing) this.createPayslip(person, settlementDay, givenValues);
    }
  }

  private nextSettlementDayOf(period: number): string {
    // Takes the settlement day of the current month, even if that day has already passed.
    return this.settlementDayOf(period, GetNowDate().slice(0, 7));
  }

  /** Returns the day after the previous settlement. */
  private firstDayOfPeriod(period: number, day: string): string {
    // Goes back from the first of the month, so that a day such as the 31st can't cause trouble in
    // a shorter month.
    const previousMonth = AddUTCMonth(`${day.slice(0, 7)}-01`, -1).slice(0, 7);
    // With settlement on the 25th, "2024-03-25" leads to "2024-02-25" and one day later to
    // "2024-02-26". With settlement at the end of the month, "2024-03-31" leads to "2024-02-29"
    // and then "2024-03-01".
    return AddUTCMonth(this.settlementDayOf(period, previousMonth), 0, "-", 1);
  }

  /** Returns the day on which the salaries of a month are settled. `month` has the form "2024-02". */
  private settlementDayOf(period: number, month: string): string {
    const settlementDayNumber = this.tables.periods.get(period)?.stSettlementDay;
    // A settlement day of 0 is refused in the same way as an unknown period.
    if (!settlementDayNumber) throw new Refusal("err.websvo.no_record", String(period), 404);
    const isLastDayOfMonth = settlementDayNumber >= lastDayOfMonthCode;
    // The last day is found as the first of the next month minus one day, which handles leap
    // years: "2024-02" gives "2024-02-29". Other days are padded to two digits, so 5 gives
    // "2024-02-05" and the days still sort as text.
    return isLastDayOfMonth
      ? AddUTCMonth(`${month}-01`, 1, "-", -1)
      : `${month}-${String(settlementDayNumber).padStart(2, "0")}`;
  }

  /** Changes a payslip. Throws if it has been confirmed. */
  editPayslip(id: string, change: (payslip: StoredPayslip) => void, shouldRecalculate = false): void {
    this.payslips.change(id, (payslip) => {
      // Checked before `change` runs, so a confirmed or paid payslip keeps its values.
      if (payslip.nState !== payslipStatus.AUDIT) throw new Refusal("err.pr.payroll.state", id, 409);
      change(payslip);
      // Items are rebuilt only on request. Otherwise the stored ones stay, even if the person's
      // salary has changed since, and just the totals follow the new adjustments.
      if (shouldRecalculate) this.recalculateItems(payslip);
      else this.updateTotals(payslip);
    });
  }

  changeState(id: string, newState: number, accounting?: number): void {
    this.payslips.change(id, (payslip) => {
      // States are consecutive numbers, so a payslip can't skip a state, go back or enter the same
      // state twice. Paying one that is still in audit is refused with 409.
      if (payslip.nState !== newState - 1) throw new Refusal("err.pr.payroll.state", id, 409);
      payslip.nState = newState;
      if (accounting !== undefined) payslip.nAccounting = accounting;
    });
  }

  findPayslipIds(nState: number, matches: (payslip: StoredPayslip) => boolean): string[] {
    // The result is a separate array of ids, so callers can change payslips while they loop over
    // it.
    return this.payslips.entries().flatMap(([id, one]) => (one.nState === nState && matches(one) ? [id] : []));
  }

  private recalculateItems(payslip: StoredPayslip): void {
    const { nEmployee, nSalarySoB, iSalary } = payslip;
    // Reads the salary the person has now, so a raise approved in the meantime takes effect. The
    // employee must still be among the company's people.
    iSalary.cfgRules = this.calculateSalaryItems(this.company.people.get(nEmployee)!, nSalarySoB, iSalary.nCompDays);
    this.updateTotals(payslip);
  }

  private updateTotals({ iSalary }: StoredPayslip): void {
    const { cfgRules, iNetPayAdj, iRemitPayAdj } = iSalary;
    // The remit total builds on the adjusted net pay. Items of 7913 with adjustments of 200 and
    // -50.5 give 8113 net and 8062.5 to remit.
    iSalary.nFinalNetPay = roundDecimals(sumSalaryItems(cfgRules) + iNetPayAdj.nAdjValue);
    iSalary.nFinalRemitPay = roundDecimals(iSalary.nFinalNetPay + iRemitPayAdj.nAdjValue);
  }
}
