/*
 * Joins the payroll managers in one model and fills the three settings tables, periods, social
 * security and formula sets, either from the parts of one batch response or by one request after
 * another. Payslips and the pay data of users and sites have managers here but take no part in
 * those two loads.
 */
import { type StartTables, TablesMgr } from "#client";
import { offerQueryFields } from "#forms";
import { addAliases } from "#records";
import { CHRPRSiteExtMgr, CHRPRUserExtMgr } from "./extensions.ts";
import { CPayRollMgr } from "./payslips.ts";
import { payslipQueryFields } from "./query-fields.ts";
import { CPayRollSsobMgr } from "./tables/formula-sets.ts";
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
  readonly periodMgr = new CPayRollPrdMgr();
  readonly socialSecurityMgr = new CPayRollSosecMgr();
  readonly salaryFormulaMgr = new CPayRollSsobMgr();
  payslipMgr = new CPayRollMgr();
  userPayDataMgr = new CHRPRUserExtMgr();
  sitePayDefaultsMgr = new CHRPRSiteExtMgr();

  /**
   * The getters read the field at the time of the call, so a manager that is assigned later is
   * returned from then on.
   */
  getPayslipMgr = () => this.payslipMgr;
  getPeriodMgr = () => this.periodMgr;
  getSocialSecurityMgr = () => this.socialSecurityMgr;
  getSalaryFormulaMgr = () => this.salaryFormulaMgr;
  GetExtUserMgr = () => this.userPayDataMgr;
  GetExtSiteMgr = () => this.sitePayDefaultsMgr;

  BatchRetriveList = this.defineAllTablesRequest({
    Period: (part) => this.periodMgr.refillTable(part),
    SoSec: (part) => this.socialSecurityMgr.refillTable(part),
    SSoB: (part) => this.salaryFormulaMgr.refillTable(part),
  });
  /**
   * Reads each `RetriveList` while the object is being constructed, so the three managers must be
   * declared above this field. The text keys belong to the step beside them.
   */
  RefreshAll = this.loadInSequence([
    ["hr_pr.err.set.ssob.loadcfg", this.salaryFormulaMgr.RetriveList],
    ["hr_pr.err.set.prprd.loadcfg", this.periodMgr.RetriveList],
    ["hr_pr.err.set.sosec.loadcfg", this.socialSecurityMgr.RetriveList],
  ]);

  /**
   * Offers the payslip query fields first, then leaves the tables to the base class, with or
   * without a startup response.
   */
  override reuseStartupResponse(start?: StartTables): this {
    offerQueryFields(this.payslipMgr, payslipQueryFields);
    return super.reuseStartupResponse(start);
  }
}

addAliases(CPayRollModelMgr, {
  mdlPrdMgr: "periodMgr",
  mdlSosecMgr: "socialSecurityMgr",
  mdlSsobMgr: "salaryFormulaMgr",
  mdlPayRollMgr: "payslipMgr",
  mdlExtUserMgr: "userPayDataMgr",
  mdlExtSiteMgr: "sitePayDefaultsMgr",
  GetPayRollMgr: "getPayslipMgr",
  GetPrdMgr: "getPeriodMgr",
  GetSosecMgr: "getSocialSecurityMgr",
  GetSsobMgr: "getSalaryFormulaMgr",
});
