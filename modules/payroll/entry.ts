/*
 * Registers the payroll module with the client: its controller, its row in the main list and its
 * start tables. `models` creates the tables, and the start-up function gets them back through
 * `models()` to load them without a load mask, or does nothing if they are absent.
 */
import { defineModule, ModuleController, models, StartTables } from "#client";
import module from "./module.json";

class CPayRollCtl extends ModuleController {
  moduleName = module.name;
}

defineModule({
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
