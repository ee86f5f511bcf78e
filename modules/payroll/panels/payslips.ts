/*
 * Drives the payslip panel: a paged list of the logged-in user's paid payslips, and a shared
 * `state` with the open payslip and its formatted rows. A tap reads the full payslip by id, and
 * its result fills both parts of `state`; closing empties both. Failures of the list and of
 * opening use the same text key.
 */
import { shallowReactive } from "vue";
import { lpk, models, showFailure } from "#client";
import { markComponentRaw, openWhenLoaded, PageList, type Panel } from "#forms";
import { payrollModel } from "../managers.ts";
import { type CPartPayRoll, payslipStatus } from "../payslip-records.ts";
import type { CPayRoll, SalaryRow } from "../payslips.ts";
import PayslipsView from "./PayslipsView.vue";

const loadErrorTextKey = "hr_pr.err.payroll.loadcfg";

/**
 * `true` picks text 0 and `false` text 1. Numbers aren't rounded here: an adjustment of 200
 * becomes "200", while rule values arrive as formatted text such as "8125.00".
 */
const formatSalaryValue = (value: SalaryRow[1]): string =>
  typeof value === "boolean" ? lpk("chi.query.value.bool", null, value ? 0 : 1) : String(value);

/** The user's paid payslips, the newest first, and the details of the open one. */
export class PayslipsPanel implements Panel {
  readonly name = "PayRollMain";
  readonly component = markComponentRaw(PayslipsView);
  readonly state = shallowReactive({ payslip: null as CPayRoll | null, rows: [] as [name: string, value: string][] });

  readonly payslips = new PageList<CPartPayRoll>({
    load: async (page) => {
      const employeeId = models().getLoggedInUserMgr().GetLoginUserId();
      const payslipMgr = payrollModel().getPayslipMgr();
      const payslipsResult = await payslipMgr.loadPayslips({
        ...page,
        nState: payslipStatus.PAID,
        nEmployee: employeeId,
      });
      // Waits for the names of creators and accountants before the page is handed over; a failed
      // load skips this.
      if (payslipsResult.bOk) await payslipMgr.loadUserNames(payslipsResult.value);
      return payslipsResult;
    },
    id: ({ nId }) => nId,
    failed: (result) => showFailure(loadErrorTextKey, result),
  });

  /** Loads the view's first data: the latest payslips. */
  LoadFirst = () => this.payslips.load({ bShowLoadMask: false });
  reload = () => this.payslips.refresh();

  openPayslip({ nId }: Pick<CPartPayRoll, "nId">): Promise<void> {
    return openWhenLoaded(payrollModel().getPayslipMgr().read(nId), (result) => {
      if (result.bOk) this.showPayslip(result.value);
      else showFailure(loadErrorTextKey, result);
    });
  }

  private showPayslip(payslip: CPayRoll): void {
    // Changes the names inside `gRules` itself and returns the same array, so the open payslip has
    // the short names too.
    const salaryRows = payrollModel().getPayslipMgr().removeFormulaSetNames(payslip.iSalary.gRules);
    Object.assign(this.state, {
      payslip,
      rows: salaryRows.map(([name, value]): [string, string] => [name, formatSalaryValue(value)]),
    });
  }

  closePayslip(): void {
    Object.assign(this.state, { payslip: null, rows: [] });
  }
}
