/*
 * Registers the module with the client: it publishes the records and managers as globals, creates
 * the module's model manager and loads its tables at start-up.
 */
import { defineModule, models } from "#client";
import { CHRCMNBankAcctMgr } from "./bank-accounts.ts";
import { CHRCMNCmPmDlMgr } from "./competencies.ts";
import { CHRCMNUserExtMgr, CUserExt } from "./extensions.ts";
import { CHRCMNJobPositionMgr } from "./job-positions.ts";
import { CHRCMNModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import { CHRCMNPayGradMgr } from "./pay-grades.ts";
import * as records from "./records.ts";

const managerClasses = {
  CHRCMNBankAcctMgr,
  CHRCMNCmPmDlMgr,
  CHRCMNJobPositionMgr,
  CHRCMNPayGradMgr,
  CHRCMNUserExtMgr,
};

defineModule({
  ...module,
  globals: { "QXMS.MODEL": { CHRCMNModelMgr }, "QXMS.MODEL.HRCMN": { ...records, ...managerClasses, CUserExt } },
  // The start-up step reads the manager back through models() under this key, so both must use the
  // same name.
  models: () => ({ mdlHRCMNMgr: new CHRCMNModelMgr() }),
  startUp: [() => models().mdlHRCMNMgr?.loadTables({ bShowLoadMask: false })],
});
