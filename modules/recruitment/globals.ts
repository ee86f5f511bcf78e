/** Globals for third-party code. They exist once this module's view has loaded. */
import { showDesktopVersionNeeded } from "#client";
import { CExtGroup, CHrStaffingGroupExtMgr, CHrStaffingUserExtMgr, CUserExt } from "./extensions.ts";
import { CStaffingModelMgr } from "./model-mgr.ts";
import { CPartJobPos } from "./posting-records.ts";
import { CJobPos, CJobPosMgr } from "./postings.ts";
import * as providerRecords from "./provider-records.ts";
import { CExamProMgr, CTalProMgr } from "./providers.ts";
import { CWftHire } from "./requests/hire.ts";
import { CWftInterview } from "./requests/interview.ts";
import { CWftJobRequstion } from "./requests/requisition.ts";
import { CPartTalent, CTalent } from "./talent-records.ts";
import { CTalentMgr } from "./talents.ts";

export const pageGlobals = {
  "QXMS.MODEL": { CStaffingModelMgr, CWftJobRequstion, CWftInterview, CWftHire },
  "QXMS.MODEL.HRSTAFFING": {
    ...{ ...providerRecords, CExamProMgr, CTalProMgr },
    ...{ CPartJobPos, CJobPos, CJobPosMgr, CPartTalent, CTalent, CTalentMgr },
    ...{ CExtGroup, CUserExt, CHrStaffingGroupExtMgr, CHrStaffingUserExtMgr },
  },
  // the phone has no editors for these records: a tap only refers to the desktop version
  "app.IMPL.BMOD.HRSTAFFING": {
    EditJobPostingForShowEditWfeWin: showDesktopVersionNeeded,
    StfForShowEditUserWin: showDesktopVersionNeeded,
  },
};
