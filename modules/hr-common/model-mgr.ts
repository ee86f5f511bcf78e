import { showFailure, TablesMgr } from "#client";
import { CHRCMNBankAcctMgr } from "./bank-accounts.ts";
import { CHRCMNCmPmDlMgr } from "./competencies.ts";
import { CHRCMNUserExtMgr } from "./extensions.ts";
import { CHRCMNJobPositionMgr } from "./job-positions.ts";
import { CHRCMNPayGradMgr } from "./pay-grades.ts";

declare global {
  interface ModuleModels {
    mdlHRCMNMgr: CHRCMNModelMgr;
  }
}

/** The tables that the HR modules share. */
export class CHRCMNModelMgr extends TablesMgr {
  apiPath = "HR/CMN";
  m_mdlExtUserMgr = new CHRCMNUserExtMgr(); // users' data of this module
  m_mdlJobPositionMgr = new CHRCMNJobPositionMgr();
  m_mdlPayGradMgr = new CHRCMNPayGradMgr(); // pay grades
  m_mdlCmPmDlMgr = new CHRCMNCmPmDlMgr(); // competencies
  mdlBankAcctMgr = new CHRCMNBankAcctMgr(); // sets of bank accounts

  GetExtUserMgr = () => this.m_mdlExtUserMgr; // users' data of this module
  GetJobPositionMgr = () => this.m_mdlJobPositionMgr;
  GetPayGradMgr = () => this.m_mdlPayGradMgr; // pay grades
  GetCmPmDlMgr = () => this.m_mdlCmPmDlMgr; // competencies
  GetBankAcctMgr = () => this.mdlBankAcctMgr; // sets of bank accounts

  BatchRetriveList = this.loadAllTables({
    // keep the options if the response has none
    "JobPos\\AdvOpt": (part) => {
      if (!part.IsEmpty()) this.m_mdlJobPositionMgr.RefreshAdvOpt(part);
    },
    JobPos: (part) => this.m_mdlJobPositionMgr.refill(part),
    CmpMdl: (part) => this.m_mdlCmPmDlMgr.refill(part),
    PayGrd: (part) => this.m_mdlPayGradMgr.refill(part),
    "BankAcct\\AdvOpt": (part) => this.mdlBankAcctMgr.RefreshAdvOpt(part),
    BankAcct: (part) => this.mdlBankAcctMgr.refill(part),
  });

  /** Loads the options for bank accounts. A failure is reported, but doesn't stop `RefreshAll`. */
  private async loadBankAccountOptions(): Promise<void> {
    const result = await this.mdlBankAcctMgr.GetAdvOpt();
    if (!result.bOk) showFailure("hr_cmn.err.set.bankacct.setcfg", result);
  }
  RefreshAll = this.loadInSequence([
    ["hr_cmn.err.set.job.loadcfg", this.m_mdlJobPositionMgr.RetriveList],
    ["hr_cmn.err.set.paygrd.loadcfg", this.m_mdlPayGradMgr.RetriveList],
    ["hr_cmn.err.set.bankacct.loadcfg", this.mdlBankAcctMgr.RetriveList],
    ["hr_cmn.err.set.cmp.loadcfg", () => this.loadBankAccountOptions().then(() => this.m_mdlCmPmDlMgr.RetriveList())],
  ]);
}
