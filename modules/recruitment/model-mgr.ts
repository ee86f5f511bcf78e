import { type Quiet, showFailure, TablesMgr } from "#client";
import type { CHrStaffingGroupExtMgr, CHrStaffingUserExtMgr } from "./extensions.ts";
import type { CJobPosMgr } from "./postings.ts";
import { CExamProMgr, CTalProMgr } from "./providers.ts";
import type { CTalentMgr } from "./talents.ts";

declare global {
  interface ModuleModels {
    mdlStaffingMgr: CStaffingModelMgr;
  }
}

export class CStaffingModelMgr extends TablesMgr {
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

  private readonly loadAll = this.batch({
    TalentProvider: (part) => this.mdlTalProMgr.RefreshTalProTbl(part),
    ExamProvider: (part) => this.mdlExamMgr.RefreshExamProTbl(part),
  });

  async BatchRetriveList(o?: Quiet): Promise<void> {
    const answer = await this.loadAll(o);
    if (!answer.bOk) showFailure("err.tq.bmod.model_init", answer);
  }

  RefreshAll = this.inTurn([
    ["hr_stf.err.set.tp.loadcfg", this.mdlTalProMgr.RetriveList],
    ["hr_stf.err.set.ep.loadcfg", this.mdlExamMgr.RetriveList],
  ]);
}
