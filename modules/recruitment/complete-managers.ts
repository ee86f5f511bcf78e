/** What the start does without comes with the view: postings, talents, and the full records of providers. */
import { models } from "#client";
import { offerQueryFields } from "#forms";
import { CHrStaffingGroupExtMgr, CHrStaffingUserExtMgr } from "./extensions.ts";
import type { CStaffingModelMgr } from "./model-mgr.ts";
import { CJobPosMgr } from "./postings.ts";
import { CExamPro, CTalPro } from "./provider-records.ts";
import { listedFields, recordFields } from "./query/postings.ts";
import { talentFields } from "./query/talents.ts";
import { CTalentMgr } from "./talents.ts";

/**
 * Calling this again would replace the four managers created here, together with whatever they had
 * loaded.
 */
export function completeManagers(managers: CStaffingModelMgr): void {
  managers.mdlExtUserMgr = new CHrStaffingUserExtMgr();
  managers.mdlExtGroupMgr = new CHrStaffingGroupExtMgr();
  managers.mdlTalentMgr = new CTalentMgr();
  managers.mdlJobPostingMgr = new CJobPosMgr();
  // The provider managers exist already, so they stay in place and only get the class for full
  // records.
  managers.GetExamMgr().record = CExamPro;
  managers.GetTalProMgr().record = CTalPro;
  const rights = models().GetAppMgr().PermInfoPropForApp();
  // Read only now, because two of these managers were created above. Taken earlier, the rights and
  // query fields would go to the replaced instances.
  const { mdlExamMgr, mdlTalentMgr, mdlJobPostingMgr, mdlTalProMgr } = managers;
  for (const manager of [mdlExamMgr, mdlTalentMgr, mdlJobPostingMgr, mdlTalProMgr]) manager.SetPermInfo(rights);
  offerQueryFields(mdlJobPostingMgr, listedFields(), recordFields());
  const { basic, advanced } = talentFields(managers);
  offerQueryFields(mdlTalentMgr, basic, advanced);
}
