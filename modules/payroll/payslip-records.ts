/** Records of payslips. The server calculates them. The practice server uses these records, too. */
import {
  BIT_MANAGE,
  BITS_READ,
  type CConfig,
  type Column,
  day,
  defineRecord,
  double,
  dword,
  nested,
  ownId,
  type Row,
  receiveOnly,
  sentIfGiven,
  signed,
  subtree,
  text,
  time,
  withRights,
} from "#records";

/**
 * The numbers are stored and sent as they are. `AUDIT` is 0, so a test for truth would treat that
 * state as missing.
 */
export const payslipStatus = { AUDIT: 0, CONFIRMED: 1, PAID: 2 } as const;

/**
 * Shared by the list row and the full payslip, and also the list of members that `AssignFrom`
 * copies. A column added here therefore reaches all three.
 */
const payslipColumns = {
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
/**
 * Received but not sent back, so changing these members has no effect on an exported payslip.
 */
const workplaceColumns = {
  nCenter: receiveOnly(dword("CCenter")),
  stBranch: receiveOnly(text("Branch")),
  stDpt: receiveOnly(text("Dpt.")),
  nSite: receiveOnly(dword("Site")),
};
const payColumns = {
  nFinalNetPay: double("Final Net Pay"),
  nFinalRemitPay: double("Final Remit Pay"),
  stRemarks: text("Remarks"),
};

export class CPartPayRoll extends defineRecord({
  ...payslipColumns,
  nSoSec: dword("SoSec"),
  ...workplaceColumns,
  iSalary: nested("Salary", payColumns),
}) {
  /** Copies the values of a full payslip to this row, except the department, the site and the salary. */
  override AssignFrom(full: Row): void {
    // Takes the names from the shared columns, so `nSoSec` isn't copied either: the full payslip
    // has no such member.
    const memberNames = Object.keys(payslipColumns) as (keyof typeof payslipColumns)[];
    Object.assign(this, Object.fromEntries(memberNames.map((member) => [member, (full as CPayslip)[member]])));
  }
}

/**
 * The member is `nAdjValue` here but `fAdjValue` in the adjustment requests of payslips.ts; both
 * stand for the same "Adj. Value".
 */
const payAdjustmentColumns = { nAdjValue: double("Adj. Value"), stRemarks: text("Remarks") };

/** A column that is only sent: the rules that a third-party editor has changed. `cfgRules` has the calculated rules. */
const changedRulesColumn: Column<Record<string, string | number> | undefined> = {
  sent: true,
  has: () => false,
  read: () => undefined,
  // Without changed rules the default `{}` writes nothing. With `{ Base: 100, Note: "new" }`, Base
  // is written as a double and Note as a string.
  write(tree: CConfig, rules = {}) {
    for (const [name, value] of Object.entries(rules)) {
      if (typeof value === "string") tree.WriteString("Rules", name, value);
      else tree.WriteDouble("Rules", name, value);
    }
  },
};

/**
 * `cfgRules` and `iRules` share the key "Rules" in opposite directions: the first is only
 * received, the second only sent, so calculated values never go back as edits.
 */
export const fullPayslipColumns = {
  ...payslipColumns,
  ...workplaceColumns,
  stBeginDate: receiveOnly(day("Begin Day")),
  stEndDate: receiveOnly(day("End Day")),
  stTaxOU: receiveOnly(text("Tax OU")),
  iSalary: nested("Salary", {
    ...payColumns,
    nCompDays: receiveOnly(signed("CompDays")),
    iNetPayAdj: nested("Net Pay Adj.", payAdjustmentColumns),
    iRemitPayAdj: nested("Remit Pay Adj.", payAdjustmentColumns),
    cfgRules: receiveOnly(subtree("Rules")),
    cfgComments: receiveOnly(subtree("Comments")),
    iRules: changedRulesColumn,
  }),
  cfgCust: sentIfGiven(subtree("CUST")),
};

/**
 * Adds methods that check rights, such as `SalaryCanWrite()` for the entry `Salary`. An entry with
 * a bit mask names one check with fixed bits.
 */
export class CPayslip extends withRights(defineRecord(fullPayslipColumns), {
  Salary: "#hr.pr.payroll.salary.",
  Basic: "#hr.pr.payroll.basic.",
  PayCanManage: ["#hr.pr.payroll.pay.", BIT_MANAGE],
  ReviewCanRead: ["#hr.pr.payroll.review.", BITS_READ],
}) {}
