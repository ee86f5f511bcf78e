import { defineModule, models } from "#client";
import { CDefaultCheckTypeMgr } from "./default-types.ts";
import { CHRAMModelMgr } from "./model-mgr.ts";
import module from "./module.json";
import { CAmPrdMgr } from "./periods.ts";
import { CAmPrd, CPartAmPrd, CPartSchdRule, CPartVacationType } from "./records.ts";
import { requestTypes } from "./request-types.ts";
import { CSchdRuleMgr } from "./schedule-rules.ts";
import { CExtSite, CHRAMSiteExtMgr } from "./site-sections.ts";
import { TranslateOper } from "./summaries.ts";
import { CHRAMUserExtMgr, CUserExt } from "./user-sections.ts";
import { CVacationTypeMgr } from "./vacation-types.ts";

const classes = {
  CHRAMModelMgr,
  CAmPrd,
  CPartAmPrd,
  CPartSchdRule,
  CPartVacationType,
  CAmPrdMgr,
  CSchdRuleMgr,
  CVacationTypeMgr,
  CDefaultCheckTypeMgr,
  CHRAMUserExtMgr,
  CUserExt,
  CHRAMSiteExtMgr,
  CExtSite,
};

/** The view adds what only pages on a computer call. */
class CHrAmCtl {
  GetContainerStatus = () => view.GetContainerStatus();
}

const view = defineModule({
  ...module,
  names: {
    "QXMS.MODEL": { CHRAMModelMgr },
    "QXMS.MODEL.HRAM": classes,
    "app.IMPL.BMOD.HRAM": { ...requestTypes, ctlAm: new CHrAmCtl() },
  },
  models: () => ({ mdlHRAMMgr: new CHRAMModelMgr() }),
  startUp: [() => models().mdlHRAMMgr?.BatchRetriveList({ bShowLoadMask: false })],
  mainRow: {
    id: "idListAmItem",
    title: "hr_am.user.Attendance Info",
    glyph: "icon-attendlog icon-kaoqinjilu",
    order: 3000,
    window: "#hr.am.attend.",
    rights: ["#hr.am.attend.basic."],
  },
  summary: { text: (type, info, request) => request && TranslateOper(type, info, request) },
});
