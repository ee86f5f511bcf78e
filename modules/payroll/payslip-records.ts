/** What travels of a payslip. The server works everything out; the practice server uses the same records. */
import {
  BIT_MANAGE,
  BITS_READ,
  type CConfig,
  type Column,
  day,
  double,
  dword,
  sentIfGiven,
  nested,
  ownId,
  type Row,
  record,
  receiveOnly,
  signed,
  subtree,
  text,
  time,
  withRights,
} from "#records";

export const STATUS = { AUDIT: 0, CONFIRMED: 1, PAID: 2 } as const;

const payslip = {
  nId: ownId(),
  nEmployee: dword("Employee"),
  nState: dword("State"),
  nPeriod: dword("Period"),
  stSettlementDay: day("Settlement Day"),
  nSalarySoB: dword("Salary SoB"),
  nCreator: dword("Creator"),
  stCreateTime: time("Create Time"),
  nAccounting: dword("Accounting"),
  stTimestamp: time("Timestamp"),
  _stSp: text("_SP"),
};
const place = {
  nCenter: receiveOnly(dword("CCenter")),
  stBranch: receiveOnly(text("Branch")),
  stDpt: receiveOnly(text("Dpt.")),
  nSite: receiveOnly(dword("Site")),
};
const pay = {
  nFinalNetPay: double("Final Net Pay"),
  nFinalRemitPay: double("Final Remit Pay"),
  stRemarks: text("Remarks"),
};

export class CPartPayRoll extends record({
  ...payslip,
  nSoSec: dword("SoSec"),
  ...place,
  iSalary: nested("Salary", pay),
}) {
  /** The rest of the row stays. */
  override AssignFrom(full: Row): void {
    const members = Object.keys(payslip) as (keyof typeof payslip)[];
    Object.assign(this, Object.fromEntries(members.map((member) => [member, (full as CPayslip)[member]])));
  }
}

const adjustment = { nAdjValue: double("Adj. Value"), stRemarks: text("Remarks") };

/** Values that an editor has changed; what the server has worked out stays in its own types. */
const changedRules: Column<Record<string, string | number> | undefined> = {
  sent: true,
  has: () => false,
  read: () => undefined,
  write(tree: CConfig, rules = {}) {
    for (const [name, value] of Object.entries(rules)) {
      if (typeof value === "string") tree.WriteString("Rules", name, value);
      else tree.WriteDouble("Rules", name, value);
    }
  },
};

export const wholePayslip = {
  ...payslip,
  ...place,
  stBeginDate: receiveOnly(day("Begin Day")),
  stEndDate: receiveOnly(day("End Day")),
  stTaxOU: receiveOnly(text("Tax OU")),
  iSalary: nested("Salary", {
    ...pay,
    nCompDays: receiveOnly(signed("CompDays")),
    iNetPayAdj: nested("Net Pay Adj.", adjustment),
    iRemitPayAdj: nested("Remit Pay Adj.", adjustment),
    cfgRules: receiveOnly(subtree("Rules")),
    cfgComments: receiveOnly(subtree("Comments")),
    iRules: changedRules,
  }),
  cfgCust: sentIfGiven(subtree("CUST")),
};

export class CPayslip extends withRights(record(wholePayslip), {
  Salary: "#hr.pr.payroll.salary.",
  Basic: "#hr.pr.payroll.basic.",
  PayCanManage: ["#hr.pr.payroll.pay.", BIT_MANAGE],
  ReviewCanRead: ["#hr.pr.payroll.review.", BITS_READ],
}) {}
