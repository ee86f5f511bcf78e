import { type Quiet, Service, showFailure } from "#client";
import type { CConfig } from "#records";
import { CHRCMNBankAcctMgr } from "./bank-accounts.ts";
import { CHRCMNCmPmDlMgr } from "./competencies.ts";
import { CHRCMNJobPositionMgr } from "./job-positions.ts";
import { CHRCMNPayGradMgr } from "./pay-grades.ts";
import { CHRCMNUserExtMgr } from "./user-sections.ts";

declare global {
  interface ModuleModels {
    mdlHRCMNMgr: CHRCMNModelMgr;
  }
}

/** The tables that the HR modules share. */
export class CHRCMNModelMgr extends Service {
  path = "HR/CMN";
  m_mdlExtUserMgr = new CHRCMNUserExtMgr();
  m_mdlJobPositionMgr = new CHRCMNJobPositionMgr();
  m_mdlPayGradMgr = new CHRCMNPayGradMgr();
  m_mdlCmPmDlMgr = new CHRCMNCmPmDlMgr();
  mdlBankAcctMgr = new CHRCMNBankAcctMgr();

  GetExtUserMgr = () => this.m_mdlExtUserMgr;
  GetJobPositionMgr = () => this.m_mdlJobPositionMgr;
  GetPayGradMgr = () => this.m_mdlPayGradMgr;
  GetCmPmDlMgr = () => this.m_mdlCmPmDlMgr;
  GetBankAcctMgr = () => this.mdlBankAcctMgr;

  private readonly loadAll = this.request("GET BatchRetriveList", undefined, (answer: CConfig) => {
    const part = (path: string) => answer.ObtainSubkeyIfExist(path);
    this.m_mdlJobPositionMgr.RefreshAdvOpt(part("JobPos\\AdvOpt"));
    this.m_mdlJobPositionMgr.RefreshJpTbl(part("JobPos"));
    this.m_mdlCmPmDlMgr.RefreshCmpMdlTbl(part("CmpMdl"));
    this.m_mdlPayGradMgr.RefreshPayGrdTbl(part("PayGrd"));
    this.mdlBankAcctMgr.RefreshAdvOpt(part("BankAcct\\AdvOpt"));
    this.mdlBankAcctMgr.RefreshBankAcctTbl(part("BankAcct"));
  });

  BatchRetriveList = (o?: Quiet) => this.loadAll(null, null, o);

  /** One table after the other; the first that fails is reported and ends it. */
  async RefreshAll(): Promise<void> {
    const steps = [
      ["hr_cmn.err.set.job.loadcfg", this.m_mdlJobPositionMgr.RetriveList],
      ["hr_cmn.err.set.paygrd.loadcfg", this.m_mdlPayGradMgr.RetriveList],
      ["hr_cmn.err.set.bankacct.loadcfg", this.mdlBankAcctMgr.RetriveList],
      ["hr_cmn.err.set.bankacct.setcfg", this.mdlBankAcctMgr.GetAdvOpt],
      ["hr_cmn.err.set.cmp.loadcfg", this.m_mdlCmPmDlMgr.RetriveList],
    ] as const;
    for (const [errorKey, load] of steps) {
      const answer = await load();
      if (answer.bOk) continue;
      showFailure(errorKey, answer);
      if (load !== this.mdlBankAcctMgr.GetAdvOpt) return;
    }
  }
}
