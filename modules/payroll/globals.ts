/** Globals for third-party code. They exist once this module's view has loaded. */
import { CExtSite, CHRPRSiteExtMgr, CHRPRUserExtMgr, CUserExt } from "./extensions.ts";
import { CPayRollModelMgr } from "./model-mgr.ts";
import { CPartPayRoll, payslipStatus } from "./payslip-records.ts";
import { CPayRoll, CPayRollMgr } from "./payslips.ts";
import { CWftSalaryAdj } from "./requests/salary-adjustment.ts";
import { CWftSalarySchemeAdj } from "./requests/salary-plan.ts";
import { allMonthsBits, bitByMonth, CPayRollSsobMgr } from "./tables/formula-sets.ts";
import { CPayRollPrdMgr } from "./tables/periods.ts";
import * as records from "./tables/records.ts";
import { CPayRollSosecMgr } from "./tables/social-security.ts";

/**
 * Takes two helpers out of the records module, so the rest object holds its remaining exports. A
 * new export there becomes a global too, unless it is also taken out here.
 */
const { makeValuesBySubkeyColumn, lastDayOfMonthCode, ...tableRecords } = records;

/**
 * Third-party code finds the classes by these names, so renaming a key breaks it. In the spread
 * groups a later entry replaces an earlier one of the same name, so the listed managers win over
 * the table records.
 */
export const pageGlobals = {
  "QXMS.PAYROLL": { STATUS: payslipStatus },
  "QXMS.SSOB": { iActiveMonths: bitByMonth, nActiveMonthsAny: allMonthsBits },
  "QXMS.MODEL": { CPayRollModelMgr, CWftSalaryAdj, CWftSalarySchemeAdj },
  "QXMS.MODEL.PAYROLL": {
    ...{ ...tableRecords, CPayRollPrdMgr, CPayRollSosecMgr, CPayRollSsobMgr },
    ...{ CPayRollMgr, CPartPayRoll, CPayRoll },
  },
  "QXMS.MODEL.HRPR": { CUserExt, CHRPRUserExtMgr, CExtSite, CHRPRSiteExtMgr },
};
