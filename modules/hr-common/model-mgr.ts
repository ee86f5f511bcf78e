import { showFailure, TablesMgr } from "#client";
import { addAliases } from "#records";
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
  userHrDataMgr = new CHRCMNUserExtMgr();
  jobPositionMgr = new CHRCMNJobPositionMgr();
  payGradeMgr = new CHRCMNPayGradMgr();
  competencyMgr = new CHRCMNCmPmDlMgr();
  bankAccountSetMgr = new CHRCMNBankAcctMgr();

  getUserHrDataMgr = () => this.userHrDataMgr;
  GetJobPositionMgr = () => this.jobPositionMgr;
  GetPayGradMgr = () => this.payGradeMgr;
  getCompetencyMgr = () => this.competencyMgr;
  GetBankAcctMgr = () => this.bankAccountSetMgr;

  loadTables = this.defineAllTablesRequest({
    // keep the options if the response has none
    "JobPos\\AdvOpt": (part) => {
      if (!part.IsEmpty()) this.jobPositionMgr.RefreshAdvOpt(part);
    },
    JobPos: (part) => this.jobPositionMgr.refill(part),
    CmpMdl: (part) => this.competencyMgr.refill(part),
    PayGrd: (part) => this.payGradeMgr.refill(part),
    "BankAcct\\AdvOpt": (part) => this.bankAccountSetMgr.RefreshAdvOpt(part),
    BankAcct: (part) => this.bankAccountSetMgr.refill(part),
  });

  /** Loads the options for bank accounts. A failure is reported, but doesn't stop `RefreshAll`. */
  private async loadBankAccountOptions(): Promise<void> {
    const optionsResult = await this.bankAccountSetMgr.loadAdvancedOptions();
    if (!optionsResult.bOk) showFailure("hr_cmn.err.set.bankacct.setcfg", optionsResult);
  }
  RefreshAll = this.loadInSequence([
    ["hr_cmn.err.set.job.loadcfg", this.jobPositionMgr.RetriveList],
    ["hr_cmn.err.set.paygrd.loadcfg", this.payGradeMgr.RetriveList],
    ["hr_cmn.err.set.bankacct.loadcfg", this.bankAccountSetMgr.RetriveList],
    ["hr_cmn.err.set.cmp.loadcfg", () => this.loadBankAccountOptions().then(() => this.competencyMgr.RetriveList())],
  ]);
}

addAliases(CHRCMNModelMgr, {
  m_mdlExtUserMgr: "userHrDataMgr",
  m_mdlJobPositionMgr: "jobPositionMgr",
  m_mdlPayGradMgr: "payGradeMgr",
  m_mdlCmPmDlMgr: "competencyMgr",
  mdlBankAcctMgr: "bankAccountSetMgr",
  GetExtUserMgr: "getUserHrDataMgr",
  GetCmPmDlMgr: "getCompetencyMgr",
  BatchRetriveList: "loadTables",
});
