import { type Quiet, Service, showFailure } from "#client";
import type { CConfig } from "#records";
import type { CPayRollMgr } from "./payslips.ts";
import type { CHRPRSiteExtMgr, CHRPRUserExtMgr } from "./sections.ts";
import { CPayRollSsobMgr } from "./tables/books.ts";
import { CPayRollPrdMgr } from "./tables/periods.ts";
import { CPayRollSosecMgr } from "./tables/social-security.ts";

declare global {
  interface ModuleModels {
    mdlPayRollModelMgr: CPayRollModelMgr;
  }
}

export class CPayRollModelMgr extends Service {
  path = "HR/PR";
  readonly mdlPrdMgr = new CPayRollPrdMgr();
  readonly mdlSosecMgr = new CPayRollSosecMgr();
  readonly mdlSsobMgr = new CPayRollSsobMgr();
  // these come with the view
  declare mdlPayRollMgr: CPayRollMgr;
  declare mdlExtUserMgr: CHRPRUserExtMgr;
  declare mdlExtSiteMgr: CHRPRSiteExtMgr;

  GetPayRollMgr = () => this.mdlPayRollMgr;
  GetPrdMgr = () => this.mdlPrdMgr;
  GetSosecMgr = () => this.mdlSosecMgr;
  GetSsobMgr = () => this.mdlSsobMgr;
  GetExtUserMgr = () => this.mdlExtUserMgr;
  GetExtSiteMgr = () => this.mdlExtSiteMgr;

  private readonly loadAll = this.request("GET BatchRetriveList", undefined, (answer: CConfig) => {
    this.mdlPrdMgr.RefreshPayRollTbl(answer.ObtainSubkeyIfExist("Period"));
    this.mdlSosecMgr.RefreshSoSecTbl(answer.ObtainSubkeyIfExist("SoSec"));
    this.mdlSsobMgr.RefreshPayRollSsobTbl(answer.ObtainSubkeyIfExist("SSoB"));
  });
  BatchRetriveList = (o?: Quiet) => this.loadAll(null, null, o);

  /** One table after the other; the first that fails is reported and ends it. */
  async RefreshAll(): Promise<void> {
    const steps = [
      ["hr_pr.err.set.ssob.loadcfg", this.mdlSsobMgr],
      ["hr_pr.err.set.prprd.loadcfg", this.mdlPrdMgr],
      ["hr_pr.err.set.sosec.loadcfg", this.mdlSosecMgr],
    ] as const;
    for (const [errorKey, table] of steps) {
      const answer = await table.RetriveList();
      if (answer.bOk) continue;
      showFailure(errorKey, answer);
      return;
    }
  }
}
