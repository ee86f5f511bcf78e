import { defineModule, models, StartTables } from "#client";
import module from "./module.json";

class CPayRollCtl {
  /** Does nothing, but third-party code calls it. */
  Init(): void {}
  /** Returns an object that tells whether the module's view has loaded. */
  GetContainerStatus = () => payrollModule.getLoadingStatus();
  get iStatus() {
    return payrollModule.getLoadingStatus();
  }
}

const payrollModule = defineModule({
  ...module,
  globals: {
    "QXMS.CONTROLLER.PAYROLL": { CPayRollCtl },
    "app.IMPL.BMOD.PayRoll": { ctlPayRoll: new CPayRollCtl() },
  },
  models: () => ({ payrollStartTables: new StartTables("HR/PR") }),
  startUp: [() => models().payrollStartTables?.BatchRetriveList({ bShowLoadMask: false })],
  mainRow: {
    id: "idListPayRollItem",
    title: "hr_pr.qpr.Payroll",
    icon: "icon-payroll icon-gongzidan",
    order: 4000,
    window: "#payroll_mgr.",
    rights: ["#hr.pr.payroll.basic.", "#hr.pr.payroll.review."],
  },
  // request types for salary adjustments of several employees and of one employee
  desktopOnly: [66850, 66849],
});
