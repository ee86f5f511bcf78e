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
  apiPath = "HR/STF";
  mdlTalProMgr = new CTalProMgr(); // talent providers
  mdlExamMgr = new CExamProMgr(); // exam providers
  mdlExtUserMgr = new CHrStaffingUserExtMgr(); // users' data of this module
  mdlExtGroupMgr = new CHrStaffingGroupExtMgr(); // departments' data of this module
  mdlTalentMgr = new CTalentMgr();
  mdlJobPostingMgr = new CJobPosMgr();

  GetExtUserMgr = () => this.mdlExtUserMgr; // users' data of this module
  GetExtGroupMgr = () => this.mdlExtGroupMgr; // departments' data of this module
  GetTalProMgr = () => this.mdlTalProMgr; // talent providers
  GetExamMgr = () => this.mdlExamMgr; // exam providers
  GetTalentMgr = () => this.mdlTalentMgr;
  GetJobPostingMgr = () => this.mdlJobPostingMgr;

  BatchRetriveList = this.loadAllTables(
    {
      TalentProvider: (part) => this.mdlTalProMgr.refill(part),
      ExamProvider: (part) => this.mdlExamMgr.refill(part),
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
