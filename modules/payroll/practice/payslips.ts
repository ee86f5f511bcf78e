/** How the practice company computes, confirms and pays salaries. */
import { AddUTCMonth, BITS_READ, CConfig, dword, GetNowDate, qword, ReadTime, record, ToFixed } from "#records";
import { bitsOf, Refusal } from "../../../server/area.ts";
import type { Company, Person } from "../../../server/company.ts";
import { PracticeList } from "../../../server/practice-list.ts";
import { say } from "../../../server/say.ts";
import { CPartPayRoll, STATUS, wholePayslip } from "../payslip-records.ts";
import { endOfMonth } from "../tables/records.ts";
import { allowance, baseSalary, socialInsurance, type Tables } from "./tables.ts";

export const payslipPath = "/KVB/DAPI/HR/PR/SVO/Payroll";
const [settings, structure] = ["#user.hr.pr.settings.", "#user.hr.pr.ssob."];

/** The set of rules stands only in the rows of lists. */
export class StoredPayslip extends record({ ...wholePayslip, nSoSec: dword("SoSec") }) {}

const salaryOf = ({ ext }: Person, item: string) => ext.ReadDouble(`${structure}\\Salary Structure\\${item}`, "Value");

export function sumOf(rules: CConfig): number {
  const amounts = rules.GetAllValues(false).map(({ stValue }) => rules.ReadRawValue("", stValue));
  return ToFixed(amounts.reduce<number>((sum, one) => (typeof one === "number" ? sum + one : sum), 0));
}

export class Payroll {
  readonly payslips: PracticeList<StoredPayslip>;
  private readonly company: Company;
  private readonly tables: Tables;

  constructor(company: Company, tables: Tables) {
    this.company = company;
    this.tables = tables;
    this.payslips = new PracticeList(company, {
      path: payslipPath,
      row: CPartPayRoll,
      record: StoredPayslip,
      right: "#hr.pr.payroll.",
      parts: ["basic", "salary", "pay", "review"],
      filters: {
        nPeriod: dword("Period"),
        nSalarySoB: dword("SSoB"),
        nState: dword("State"),
        nEmployee: dword("Employee"),
        stBefore: qword("Before"),
      },
      isWanted: ({ stTimestamp }, { stBefore }) =>
        stBefore === undefined || Date.parse(stTimestamp) * 1000 < Number(stBefore),
      // one's own pay, and everybody's for those who work with it
      mayRead: ({ nEmployee }, user) =>
        nEmployee === user.id || (bitsOf({ user }, "#hr.pr.payroll.salary.") & BITS_READ) !== 0,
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

  /** The rules that a set of books names, each with its prefix, as it comes from the server. */
  compute(person: Person, books: number, compDays = 0): CConfig {
    const set = this.tables.books.get(books);
    if (!set) throw new Refusal("err.pr.payroll.no_ssob", person.name, 409);
    const base = salaryOf(person, baseSalary);
    const rules = new CConfig();
    const write = (name: string, value: number) => rules.WriteDouble("", `[${set.stName}]:${name}`, value);
    write(baseSalary, base);
    write(allowance, salaryOf(person, allowance));
    write(say("补偿|Compensation"), ToFixed((base / 21.75) * compDays));
    write(socialInsurance, -ToFixed(base * 0.1));
    rules.WriteString("", say("考勤说明|Attendance"), say("全勤|Full attendance"));
    rules.WriteVStr("", say("福利|Benefits"), ["", say("餐补|Meal allowance"), say("交通卡|Travel card")]);
    return rules;
  }

  /** What was paid long ago is given with all that was done to it. */
  create(person: Person, day: string, given: Partial<StoredPayslip>, time = Date.now()): string {
    const { ext, department, site } = person;
    const payslip = Object.assign(new StoredPayslip(), {
      nEmployee: person.id,
      nState: STATUS.AUDIT,
      nPeriod: ext.ReadDWord(settings, "Payroll Period"),
      nSoSec: ext.ReadDWord(settings, "Social Security"),
      nSalarySoB: ext.ReadDWord(structure, "SSoB"),
      stSettlementDay: day,
      stBeginDate: this.dayAfterLast(ext.ReadDWord(settings, "Payroll Period"), day),
      stEndDate: day,
      stCreateTime: ReadTime(time * 1000),
      nCenter: this.company.group(department).costCenter,
      stBranch: this.company.branchOf(department),
      stDpt: department,
      nSite: site,
      ...given,
    });
    this.settle(payslip);
    return this.payslips.add(payslip, time);
  }

  /** For the next day of the person's own period. */
  createFor(person: Person, given: Partial<StoredPayslip>): void {
    const day = this.nextDay(person.ext.ReadDWord(settings, "Payroll Period"));
    if (this.payslips.all().some(([, one]) => one.nEmployee === person.id && one.stSettlementDay === day)) {
      throw new Refusal("err.websvo.duplicated", person.name, 409);
    }
    this.create(person, day, given);
  }

  /** Everybody of a period who has no payslip for its next day yet. */
  createAll(period: number, given: Partial<StoredPayslip>): void {
    const day = this.nextDay(period);
    const paid = new Set(
      this.payslips.all().flatMap(([, one]) => (one.stSettlementDay === day ? [one.nEmployee] : [])),
    );
    for (const person of this.company.people.values()) {
      const isMeant = person.ext.ReadDWord(settings, "Payroll Period") === period && !paid.has(person.id);
      if (isMeant) this.create(person, day, given);
    }
  }

  private nextDay(period: number): string {
    return this.settlementIn(period, GetNowDate().slice(0, 7));
  }

  /** Nothing is paid twice, and no day is left out, also around the ends of months. */
  private dayAfterLast(period: number, day: string): string {
    const lastMonth = AddUTCMonth(`${day.slice(0, 7)}-01`, -1).slice(0, 7);
    return AddUTCMonth(this.settlementIn(period, lastMonth), 0, "-", 1);
  }

  /** `month` is "2024-02". */
  private settlementIn(period: number, month: string): string {
    const day = this.tables.periods.get(period)?.stSettlementDay;
    if (!day) throw new Refusal("err.websvo.no_record", String(period), 404);
    const isLast = day >= endOfMonth;
    return isLast ? AddUTCMonth(`${month}-01`, 1, "-", -1) : `${month}-${String(day).padStart(2, "0")}`;
  }

  /** Only what nobody has confirmed can be changed. */
  edit(id: string, change: (payslip: StoredPayslip) => void, isRecomputed = false): void {
    this.payslips.change(id, (payslip) => {
      if (payslip.nState !== STATUS.AUDIT) throw new Refusal("err.pr.payroll.state", id, 409);
      change(payslip);
      if (isRecomputed) this.settle(payslip);
      else this.total(payslip);
    });
  }

  move(id: string, to: number, accounting?: number): void {
    this.payslips.change(id, (payslip) => {
      if (payslip.nState !== to - 1) throw new Refusal("err.pr.payroll.state", id, 409);
      payslip.nState = to;
      if (accounting !== undefined) payslip.nAccounting = accounting;
    });
  }

  /** Of those that are in a state. */
  idsOf(nState: number, isMeant: (payslip: StoredPayslip) => boolean): string[] {
    return this.payslips.all().flatMap(([id, one]) => (one.nState === nState && isMeant(one) ? [id] : []));
  }

  private settle(payslip: StoredPayslip): void {
    const { nEmployee, nSalarySoB, iSalary } = payslip;
    iSalary.cfgRules = this.compute(this.company.people.get(nEmployee)!, nSalarySoB, iSalary.nCompDays);
    this.total(payslip);
  }

  private total({ iSalary }: StoredPayslip): void {
    const { cfgRules, iNetPayAdj, iRemitPayAdj } = iSalary;
    iSalary.nFinalNetPay = ToFixed(sumOf(cfgRules) + iNetPayAdj.nAdjValue);
    iSalary.nFinalRemitPay = ToFixed(iSalary.nFinalNetPay + iRemitPayAdj.nAdjValue);
  }
}
