import { type Quiet, Service, showFailure } from "#client";
import type { CConfig } from "#records";
import type { CAttendantLogMgr } from "./days.ts";
import { CDefaultCheckTypeMgr } from "./default-types.ts";
import { CAmPrdMgr } from "./periods.ts";
import { CSchdRuleMgr } from "./schedule-rules.ts";
import { CHRAMSiteExtMgr } from "./site-sections.ts";
import { CHRAMUserExtMgr } from "./user-sections.ts";
import { CVacationTypeMgr } from "./vacation-types.ts";

declare global {
  interface ModuleModels {
    mdlHRAMMgr: CHRAMModelMgr;
  }
}

export class CHRAMModelMgr extends Service {
  path = "HR/AM";
  mdlAmPrdMgr = new CAmPrdMgr();
  mdlSchdRuleMgr = new CSchdRuleMgr();
  mdlVaTypeMgr = new CVacationTypeMgr();
  mdlDefaultCheckTypeMgr = new CDefaultCheckTypeMgr();
  /** Comes with the view. */
  declare mdlAttendAntLogMgr: CAttendantLogMgr;
  mdlUserExtMgr = new CHRAMUserExtMgr();
  mdlSiteExtMgr = new CHRAMSiteExtMgr();

  GetAmPrdMgr = () => this.mdlAmPrdMgr;
  GetSchdRuleMgr = () => this.mdlSchdRuleMgr;
  GetVaTypeMgr = () => this.mdlVaTypeMgr;
  GetDefaultCheckTypeMgr = () => this.mdlDefaultCheckTypeMgr;
  GetAttendantLogMgr = () => this.mdlAttendAntLogMgr;
  GetExtUserMgr = () => this.mdlUserExtMgr;
  GetExtSiteMgr = () => this.mdlSiteExtMgr;

  private readonly loadAll = this.request("GET BatchRetriveList", undefined, (answer: CConfig) => {
    const part = (name: string) => answer.ObtainSubkeyIfExist(name);
    this.mdlDefaultCheckTypeMgr.RefreshDefaultCheckTypeTbl(part("DftAT"));
    this.mdlSchdRuleMgr.RefreshSchdRuleTbl(part("SchdRule"));
    this.mdlAmPrdMgr.RefreshAmPrdTbl(part("Period"));
    this.mdlVaTypeMgr.RefreshVacationTbl(part("Type"));
  });
  BatchRetriveList = (o?: Quiet) => this.loadAll(null, null, o);

  /** One table after the other; the first that fails is reported and ends it. */
  async RefreshAll(): Promise<void> {
    const steps = [
      ["hr_am.err.set.sr.loadcfg", this.mdlSchdRuleMgr],
      ["hr_am.err.set.vat.loadcfg", this.mdlVaTypeMgr],
      ["hr_am.err.set.vaprd.loadcfg", this.mdlAmPrdMgr],
      ["hr_am.err.set.dat.loadcfg", this.mdlDefaultCheckTypeMgr],
    ] as const;
    for (const [errorKey, table] of steps) {
      const answer = await table.RetriveList();
      if (answer.bOk) continue;
      showFailure(errorKey, answer);
      return;
    }
  }
}
