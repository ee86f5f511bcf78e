/*
 * Creates the payroll model manager from the response that the start tables already hold, then
 * registers the view with its panel and page globals.
 */
import { models } from "#client";
import { defineView } from "#forms";
import { pageGlobals } from "./globals.ts";
import { CPayRollModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import { PayslipsPanel } from "./panels/payslips.ts";

models().mdlPayRollModelMgr = new CPayRollModelMgr().reuseStartupResponse(models().payrollStartTables);

defineView(module.name, {
  panel: () => new PayslipsPanel(),
  panelName: "iPayRollPnl",
  globals: pageGlobals,
});
