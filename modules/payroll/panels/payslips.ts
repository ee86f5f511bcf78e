import { shallowReactive } from "vue";
import { lpk, models, showFailure } from "#client";
import { openWhenLoaded, PageList, type Panel, panelComponent } from "#forms";
import { managers } from "../managers.ts";
import { type CPartPayRoll, STATUS } from "../payslip-records.ts";
import type { CPayRoll, SalaryRow } from "../payslips.ts";
import PayslipsView from "./PayslipsView.vue";

const loadFailed = "hr_pr.err.payroll.loadcfg";

const textOf = (value: SalaryRow[1]): string =>
  typeof value === "boolean" ? lpk("chi.query.value.bool", null, value ? 0 : 1) : String(value);

/** The user's paid payslips, the newest first, and the details of the open one. */
export class PayRollIFramePanel implements Panel {
  readonly name = "PayRollMain";
  readonly component = panelComponent(PayslipsView);
  readonly state = shallowReactive({ payslip: null as CPayRoll | null, rows: [] as [name: string, value: string][] });

  readonly payslips = new PageList<CPartPayRoll>({
    load: async (page) => {
      const nEmployee = models().GetAppMgr().GetLoginUserId();
      const payslips = managers().GetPayRollMgr();
      const result = await payslips.RetriveList({ ...page, nState: STATUS.PAID, nEmployee });
      if (result.bOk) await payslips.loadNames(result.value);
      return result;
    },
    id: ({ nId }) => nId,
    failed: (result) => showFailure(loadFailed, result),
  });

  LoadFirst = () => this.payslips.load({ bShowLoadMask: false });
  LoadPayRollInfo = () => this.payslips.refresh();

  OnPrListItemTap({ nId }: Pick<CPartPayRoll, "nId">): Promise<void> {
    return openWhenLoaded(managers().GetPayRollMgr().read(nId), (result) => {
      if (result.bOk) this.show(result.value);
      else showFailure(loadFailed, result);
    });
  }

  private show(payslip: CPayRoll): void {
    const rows = managers().GetPayRollMgr().SubRuleItemPrefix(payslip.iSalary.gRules);
    Object.assign(this.state, {
      payslip,
      rows: rows.map(([name, value]): [string, string] => [name, textOf(value)]),
    });
  }

  close(): void {
    Object.assign(this.state, { payslip: null, rows: [] });
  }
}
