import { shallowReactive } from "vue";
import { lpk, models, showFailure } from "#client";
import { openWhenLoaded, PageList, type Panel, panelComponent } from "#forms";
import { payrollModel } from "../managers.ts";
import { type CPartPayRoll, STATUS } from "../payslip-records.ts";
import type { CPayRoll, SalaryRow } from "../payslips.ts";
import PayslipsView from "./PayslipsView.vue";

const loadErrorId = "hr_pr.err.payroll.loadcfg";

const formatSalaryValue = (value: SalaryRow[1]): string =>
  typeof value === "boolean" ? lpk("chi.query.value.bool", null, value ? 0 : 1) : String(value);

/** The user's paid payslips, the newest first, and the details of the open one. */
export class PayslipsPanel implements Panel {
  readonly name = "PayRollMain";
  readonly component = panelComponent(PayslipsView);
  readonly state = shallowReactive({ payslip: null as CPayRoll | null, rows: [] as [name: string, value: string][] });

  readonly payslips = new PageList<CPartPayRoll>({
    load: async (page) => {
      const nEmployee = models().GetAppMgr().GetLoginUserId();
      const payslipMgr = payrollModel().GetPayRollMgr();
      const payslipsResult = await payslipMgr.RetriveList({ ...page, nState: STATUS.PAID, nEmployee });
      if (payslipsResult.bOk) await payslipMgr.loadUserNames(payslipsResult.value);
      return payslipsResult;
    },
    id: ({ nId }) => nId,
    failed: (result) => showFailure(loadErrorId, result),
  });

  LoadFirst = () => this.payslips.load({ bShowLoadMask: false }); // loads what the panel shows first
  reload = () => this.payslips.refresh();

  openPayslip({ nId }: Pick<CPartPayRoll, "nId">): Promise<void> {
    return openWhenLoaded(payrollModel().GetPayRollMgr().read(nId), (result) => {
      if (result.bOk) this.showPayslip(result.value);
      else showFailure(loadErrorId, result);
    });
  }

  private showPayslip(payslip: CPayRoll): void {
    const salaryRows = payrollModel().GetPayRollMgr().SubRuleItemPrefix(payslip.iSalary.gRules);
    Object.assign(this.state, {
      payslip,
      rows: salaryRows.map(([name, value]): [string, string] => [name, formatSalaryValue(value)]),
    });
  }

  closePayslip(): void {
    Object.assign(this.state, { payslip: null, rows: [] });
  }
}
