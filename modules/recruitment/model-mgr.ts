import { models, type StartTables, TablesMgr } from "#client";
import { offerQueryFields } from "#forms";
import { CHrStaffingGroupExtMgr, CHrStaffingUserExtMgr } from "./extensions.ts";
import { CJobPosMgr } from "./postings.ts";
import { CExamProMgr, CTalProMgr } from "./providers.ts";
import { makePostingFields } from "./query-fields/postings.ts";
import { makeTalentFields } from "./query-fields/talents.ts";
import { CTalentMgr } from "./talents.ts";

declare global {
  interface ModuleModels {
    mdlStaffingMgr: CStaffingModelMgr;
    recruitmentStartTables: StartTables;
  }
}

export class CStaffingModelMgr extends TablesMgr {
  path = "HR/STF";
  mdlTalProMgr = new CTalProMgr();
  mdlExamMgr = new CExamProMgr();
  mdlExtUserMgr = new CHrStaffingUserExtMgr();
  mdlExtGroupMgr = new CHrStaffingGroupExtMgr();
  mdlTalentMgr = new CTalentMgr();
  mdlJobPostingMgr = new CJobPosMgr();

  GetExtUserMgr = () => this.mdlExtUserMgr;
  GetExtGroupMgr = () => this.mdlExtGroupMgr;
  GetTalProMgr = () => this.mdlTalProMgr;
  GetExamMgr = () => this.mdlExamMgr;
  GetTalentMgr = () => this.mdlTalentMgr;
  GetJobPostingMgr = () => this.mdlJobPostingMgr;

  BatchRetriveList = this.loadAllTables(
    {
      TalentProvider: (part) => this.mdlTalProMgr.RefreshTalProTbl(part),
      ExamProvider: (part) => this.mdlExamMgr.RefreshExamProTbl(part),
    },
    "err.tq.bmod.model_init",
  );
  RefreshAll = this.loadInSequence([
    ["hr_stf.err.set.tp.loadcfg", this.mdlTalProMgr.RetriveList],
    ["hr_stf.err.set.ep.loadcfg", this.mdlExamMgr.RetriveList],
  ]);

  override reuseStartupResponse(startTables?: StartTables): this {
    const permissions = models().GetAppMgr().PermInfoPropForApp();
    const { mdlExamMgr, mdlTalentMgr, mdlJobPostingMgr, mdlTalProMgr } = this;
    for (const manager of [mdlExamMgr, mdlTalentMgr, mdlJobPostingMgr, mdlTalProMgr]) manager.SetPermInfo(permissions);
    const [postings, talents] = [makePostingFields(), makeTalentFields(this)];
    offerQueryFields(mdlJobPostingMgr, postings.basic, postings.advanced);
    offerQueryFields(mdlTalentMgr, talents.basic, talents.advanced);
    return super.reuseStartupResponse(startTables);
  }
}
