import { type Quiet, Service, showFailure } from "#client";
import type { CConfig } from "#records";
import type { CHrStaffingGroupExtMgr, CHrStaffingUserExtMgr } from "./extensions.ts";
import type { CJobPosMgr } from "./postings.ts";
import { CExamProMgr, CTalProMgr } from "./providers.ts";
import type { CTalentMgr } from "./talents.ts";

declare global {
  interface ModuleModels {
    mdlStaffingMgr: CStaffingModelMgr;
  }
}

export class CStaffingModelMgr extends Service {
  path = "HR/STF";
  mdlTalProMgr = new CTalProMgr();
  mdlExamMgr = new CExamProMgr();
  // these come with the view
  declare mdlExtUserMgr: CHrStaffingUserExtMgr;
  declare mdlExtGroupMgr: CHrStaffingGroupExtMgr;
  declare mdlTalentMgr: CTalentMgr;
  declare mdlJobPostingMgr: CJobPosMgr;

  GetExtUserMgr = () => this.mdlExtUserMgr;
  GetExtGroupMgr = () => this.mdlExtGroupMgr;
  GetTalProMgr = () => this.mdlTalProMgr;
  GetExamMgr = () => this.mdlExamMgr;
  GetTalentMgr = () => this.mdlTalentMgr;
  GetJobPostingMgr = () => this.mdlJobPostingMgr;

  private readonly loadAll = this.request("GET BatchRetriveList", undefined, (answer: CConfig) => {
    this.mdlTalProMgr.RefreshTalProTbl(answer.ObtainSubkeyIfExist("TalentProvider"));
    this.mdlExamMgr.RefreshExamProTbl(answer.ObtainSubkeyIfExist("ExamProvider"));
  });

  async BatchRetriveList(o?: Quiet): Promise<void> {
    const answer = await this.loadAll(null, null, o);
    if (!answer.bOk) showFailure("err.tq.bmod.model_init", answer);
  }

  /** One table after the other; the first that fails is reported and ends it. */
  async RefreshAll(): Promise<void> {
    const steps = [
      ["hr_stf.err.set.tp.loadcfg", this.mdlTalProMgr],
      ["hr_stf.err.set.ep.loadcfg", this.mdlExamMgr],
    ] as const;
    for (const [errorKey, table] of steps) {
      const answer = await table.RetriveList();
      if (answer.bOk) continue;
      showFailure(errorKey, answer);
      return;
    }
  }
}
