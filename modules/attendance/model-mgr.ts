import { type Quiet, Service } from "#client";
import type { CConfig } from "#records";
import { CSchdRuleMgr } from "./schedule-rules.ts";
import { CHRAMUserExtMgr } from "./user-sections.ts";
import { CVacationTypeMgr } from "./vacation-types.ts";

declare global {
  interface ModuleModels {
    mdlHRAMMgr: CHRAMModelMgr;
  }
}

export class CHRAMModelMgr extends Service {
  path = "HR/AM";
  mdlSchdRuleMgr = new CSchdRuleMgr();
  mdlVaTypeMgr = new CVacationTypeMgr();
  mdlUserExtMgr = new CHRAMUserExtMgr();

  GetSchdRuleMgr = () => this.mdlSchdRuleMgr;
  GetVaTypeMgr = () => this.mdlVaTypeMgr;
  GetExtUserMgr = () => this.mdlUserExtMgr;

  private readonly loadAll = this.request("GET BatchRetriveList", undefined, (answer: CConfig) => {
    this.mdlSchdRuleMgr.RefreshSchdRuleTbl(answer.ObtainSubkeyIfExist("SchdRule"));
    this.mdlVaTypeMgr.RefreshVacationTbl(answer.ObtainSubkeyIfExist("Type"));
  });
  BatchRetriveList = (o?: Quiet) => this.loadAll(null, null, o);
}
