import { models } from "#client";
import { defineView } from "#forms";
import { CPayRollModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import { PayRollIFramePanel } from "./panels/payslips.ts";
import { CPartPayRoll, STATUS } from "./payslip-records.ts";
import { CPayRoll, CPayRollMgr } from "./payslips.ts";
import { CWftSalaryAdj } from "./requests/salary-adjustment.ts";
import { CWftSalarySchemeAdj } from "./requests/salary-plan.ts";
import { CExtSite, CHRPRSiteExtMgr, CHRPRUserExtMgr, CUserExt } from "./sections.ts";
import { CPayRollSsobMgr, iActiveMonths, nActiveMonthsAny } from "./tables/books.ts";
import { CPayRollPrdMgr } from "./tables/periods.ts";
import * as records from "./tables/records.ts";
import { CPayRollSosecMgr } from "./tables/social-security.ts";

const { mapOfSubkeys, endOfMonth, ...tableRecords } = records;

models().mdlPayRollModelMgr = new CPayRollModelMgr().reuseStartupResponse(models().payrollStartTables);

defineView(module.name, {
  panel: () => new PayRollIFramePanel(),
  panelName: "iPayRollPnl",
  globals: {
    "QXMS.PAYROLL": { STATUS },
    "QXMS.SSOB": { iActiveMonths, nActiveMonthsAny },
    "QXMS.MODEL": { CPayRollModelMgr, CWftSalaryAdj, CWftSalarySchemeAdj },
    "QXMS.MODEL.PAYROLL": {
      ...tableRecords,
      ...{ CPayRollPrdMgr, CPayRollSosecMgr, CPayRollSsobMgr, CPayRollMgr, CPartPayRoll, CPayRoll },
    },
    "QXMS.MODEL.HRPR": { CUserExt, CHRPRUserExtMgr, CExtSite, CHRPRSiteExtMgr },
  },
});
