/** The module's globals for third-party code. */
import { CPartAttendantLog } from "./day-record.ts";
import { CAttendantLog } from "./day-texts.ts";
import { CAttendantLogMgr } from "./days.ts";
import { CDefaultCheckTypeMgr } from "./default-attendance-types.ts";
import { DisplayDayByMinutes } from "./durations.ts";
import { BatchCreateLeaveWft } from "./leave-import.ts";
import { CHRAMModelMgr } from "./model-mgr.ts";
import { CAmPrdMgr } from "./periods.ts";
import { CAmPrd, CPartAmPrd, CPartSchdRule, CPartVacationType } from "./records.ts";
import { formModels } from "./requests/all.ts";
import { CSchdRuleMgr, EditedRule } from "./schedule-rules.ts";
import { CExtSite, CHRAMSiteExtMgr } from "./site-sections.ts";
import {
  MakeRedFlagStates,
  TranslateStates,
  TranslateStatesForEYA,
  TranslateStatesNoneShowEYA,
  toMarkup,
} from "./states.ts";
import { TranslateDesc, TranslateOper, TranslateTime } from "./summaries.ts";
import { CHRAMUserExtMgr, CUserExt } from "./user-sections.ts";
import { CVacationType } from "./vacation-type.ts";
import { CVacationTypeMgr } from "./vacation-types.ts";

export const pageGlobals = {
  "app.IMPL.BMOD.HRAM": {
    DisplayDayByMinutes,
    TranslateOper,
    TranslateTime,
    TranslateDesc,
    TranslateStates,
    TranslateStatesForEYA: (stStates: string) => toMarkup(TranslateStatesForEYA(stStates)),
    TranslateStatesNoneShowEYA,
    MakeRedFlagStates: (stText: string, stStates: string) => toMarkup(MakeRedFlagStates(stText, stStates)),
  },
  "app.IMPL.BMOD.HRAM.ctlAm": { BatchCreateLeaveWft },
  "QXMS.MODEL": { ...formModels, CHRAMModelMgr },
  "QXMS.MODEL.HRAM": {
    ...{ CHRAMModelMgr, CDefaultCheckTypeMgr, CAttendantLogMgr, CPartAttendantLog, CAttendantLog },
    ...{ CAmPrdMgr, CPartAmPrd, CAmPrd, CSchdRuleMgr, CPartSchdRule, CSchdRule: EditedRule },
    ...{ CVacationTypeMgr, CPartVacationType, CVacationType },
    ...{ CHRAMUserExtMgr, CUserExt, CHRAMSiteExtMgr, CExtSite },
  },
};
