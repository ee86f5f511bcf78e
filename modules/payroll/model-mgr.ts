import { type StartTables, TablesMgr } from "#client";
import { offerQueryFields } from "#forms";
import { CHRPRSiteExtMgr, CHRPRUserExtMgr } from "./extensions.ts";
import { CPayRollMgr } from "./payslips.ts";
import { payslipQueryFields } from "./query-fields.ts";
import { CPayRollSsobMgr } from "./tables/books.ts";
import { CPayRollPrdMgr } from "./tables/periods.ts";
import { CPayRollSosecMgr } from "./tables/social-security.ts";

declare global {
  interface ModuleModels {
    mdlPayRollModelMgr: CPayRollModelMgr;
    payrollStartTables: StartTables;
  }
}

export class CPayRollModelMgr extends TablesMgr {
  apiPath = "HR/PR";
  readonly mdlPrdMgr = new CPayRollPrdMgr(); // payroll periods
  readonly mdlSosecMgr = new CPayRollSosecMgr(); // social-security rules
  readonly mdlSsobMgr = new CPayRollSsobMgr(); // salary sets of books
  mdlPayRollMgr = new CPayRollMgr(); // payslips
  mdlExtUserMgr = new CHRPRUserExtMgr(); // users' payroll data
  mdlExtSiteMgr = new CHRPRSiteExtMgr(); // sites' payroll defaults

  GetPayRollMgr = () => this.mdlPayRollMgr; // payslips
  GetPrdMgr = () => this.mdlPrdMgr; // payroll periods
  GetSosecMgr = () => this.mdlSosecMgr; // social-security rules
  GetSsobMgr = () => this.mdlSsobMgr; // salary sets of books
  GetExtUserMgr = () => this.mdlExtUserMgr; // users' payroll data
  GetExtSiteMgr = () => this.mdlExtSiteMgr; // sites' payroll defaults

  BatchRetriveList = this.loadAllTables({
    Period: (part) => this.mdlPrdMgr.RefreshPayRollTbl(part),
    SoSec: (part) => this.mdlSosecMgr.RefreshSoSecTbl(part),
    SSoB: (part) => this.mdlSsobMgr.RefreshPayRollSsobTbl(part),
  });
  RefreshAll = this.loadInSequence([
    ["hr_pr.err.set.ssob.loadcfg", this.mdlSsobMgr.RetriveList],
    ["hr_pr.err.set.prprd.loadcfg", this.mdlPrdMgr.RetriveList],
    ["hr_pr.err.set.sosec.loadcfg", this.mdlSosecMgr.RetriveList],
  ]);

  override reuseStartupResponse(start?: StartTables): this {
    offerQueryFields(this.mdlPayRollMgr, payslipQueryFields);
    return super.reuseStartupResponse(start);
  }
}
