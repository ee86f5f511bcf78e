/*
 * Holds the module's managers for providers, postings, talents, and department and user data, and
 * loads the provider tables. One combined request can fill both tables, or each can be reloaded in
 * turn. Reusing the startup response also gives the managers the user's rights and offers the
 * search fields of postings and talents.
 */
import { models, type StartTables, TablesMgr } from "#client";
import { offerQueryFields } from "#forms";
import { addAliases } from "#records";
import { CHrStaffingGroupExtMgr, CHrStaffingUserExtMgr } from "./extensions.ts";
import { CJobPosMgr } from "./postings.ts";
import { CExamProMgr, CTalProMgr } from "./providers.ts";
import { makePostingFields } from "./query-fields/postings.ts";
import { makeTalentFields } from "./query-fields/talents.ts";
import { CTalentMgr } from "./talents.ts";

declare global {
  // Adds to the type of `models()` only. The objects themselves have to be put there separately,
  // as entry.ts does for the start tables.
  interface ModuleModels {
    mdlStaffingMgr: CStaffingModelMgr;
    recruitmentStartTables: StartTables;
  }
}

export class CStaffingModelMgr extends TablesMgr {
  apiPath = "HR/STF";
  /**
   * The managers are declared before the requests, because `RefreshAll` reads them while the
   * object is being constructed.
   */
  talentProviderMgr = new CTalProMgr();
  examProviderMgr = new CExamProMgr();
  userRecruitmentDataMgr = new CHrStaffingUserExtMgr();
  departmentRecruitmentDataMgr = new CHrStaffingGroupExtMgr();
  talentMgr = new CTalentMgr();
  jobPostingMgr = new CJobPosMgr();

  GetExtUserMgr = () => this.userRecruitmentDataMgr;
  getDepartmentRecruitmentDataMgr = () => this.departmentRecruitmentDataMgr;
  getTalentProviderMgr = () => this.talentProviderMgr;
  GetExamMgr = () => this.examProviderMgr;
  GetTalentMgr = () => this.talentMgr;
  GetJobPostingMgr = () => this.jobPostingMgr;

  /**
   * Each key names a part of the response, whose content goes to the matching manager. The
   * practice server uses the same two names for its tables.
   */
  BatchRetriveList = this.defineAllTablesRequest(
    {
      TalentProvider: (part) => this.talentProviderMgr.refill(part),
      ExamProvider: (part) => this.examProviderMgr.refill(part),
    },
    "err.tq.bmod.model_init",
  );
  /**
   * Each table comes with its own error id, so a failure tells which of the two couldn't be
   * loaded.
   */
  RefreshAll = this.loadInSequence([
    ["hr_stf.err.set.tp.loadcfg", this.talentProviderMgr.RetriveList],
    ["hr_stf.err.set.ep.loadcfg", this.examProviderMgr.RetriveList],
  ]);

  /**
   * Needs the logged-in user in `models()`, so it can't run before that manager exists. The
   * extension managers for users and departments get no rights here.
   */
  override reuseStartupResponse(startTables?: StartTables): this {
    const permissions = models().getLoggedInUserMgr().getUserRights();
    const { examProviderMgr, talentMgr, jobPostingMgr, talentProviderMgr } = this;
    for (const manager of [examProviderMgr, talentMgr, jobPostingMgr, talentProviderMgr])
      manager.SetPermInfo(permissions);
    // The talent fields are made from this manager, so they are created here and not when the
    // module loads.
    const [postings, talents] = [makePostingFields(), makeTalentFields(this)];
    offerQueryFields(jobPostingMgr, postings.basic, postings.advanced);
    offerQueryFields(talentMgr, talents.basic, talents.advanced);
    return super.reuseStartupResponse(startTables);
  }
}

addAliases(CStaffingModelMgr, {
  mdlTalProMgr: "talentProviderMgr",
  mdlExamMgr: "examProviderMgr",
  mdlExtUserMgr: "userRecruitmentDataMgr",
  mdlExtGroupMgr: "departmentRecruitmentDataMgr",
  mdlTalentMgr: "talentMgr",
  mdlJobPostingMgr: "jobPostingMgr",
  GetExtGroupMgr: "getDepartmentRecruitmentDataMgr",
  GetTalProMgr: "getTalentProviderMgr",
});
