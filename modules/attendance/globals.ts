/** Globals for third-party code. They exist once this module's view has loaded. */
import { CPartAttendantLog } from "./day-record.ts";
import { CAttendantLog } from "./day-texts.ts";
import { CAttendantLogMgr } from "./days.ts";
import { CDefaultCheckType, CDefaultCheckTypeMgr, CPartDefaultCheckType } from "./default-attendance-types.ts";
import { formatMinutesAsDays } from "./durations.ts";
import { CExtSite, CHRAMSiteExtMgr, CHRAMUserExtMgr, CUserExt } from "./extensions.ts";
import { chooseAndImportLeaveFile } from "./leave-import.ts";
import { CHRAMModelMgr } from "./model-mgr.ts";
import { CAmPrdMgr } from "./periods.ts";
import { CAmPrd, CPartAmPrd, CPartSchdRule, CPartVacationType } from "./records.ts";
import { CWftChangeVacation } from "./requests/adjustment/model.ts";
import { CWftBatchOtInfo } from "./requests/batch-sheet.ts";
import { CWftFloatCheckAttend } from "./requests/floating-attendance.ts";
import { CWftFreeCheckAttend } from "./requests/free-statistics.ts";
import { CWftLeave } from "./requests/leave.ts";
import { CWftOT } from "./requests/overtime.ts";
import { CWftSchdRule } from "./requests/schedule-change.ts";
import { CWftSimpleCheckAttend } from "./requests/simple-attendance.ts";
import { CWftSpecialCheckAttend } from "./requests/special-attendance.ts";
import { CWftTravel } from "./requests/travel.ts";
import { CSchdRuleMgr, ScheduleRuleForEditor } from "./schedule-rules.ts";
import {
  formatStates,
  formatStatesWithoutProblems,
  formatStatesWithRedProblems,
  makeRedIfProblem,
  toMarkup,
} from "./states.ts";
import { getFirstDayCoveredByRequest, requestDescriptionOf, summarizeRequest } from "./summary.ts";
import { CVacationType } from "./vacation-type.ts";
import { CVacationTypeMgr } from "./vacation-types.ts";

/**
 * The outer keys are dotted paths and the inner keys are the names that third-party code uses, so
 * they must stay as they are even if the function or class behind them is renamed. `CSchdRule` is
 * such a case: it stands for `ScheduleRuleForEditor`. `CHRAMModelMgr` is offered under two paths
 * and is the same class in both. The spread object literals only group the names. A name repeated
 * within one path would silently replace the earlier entry.
 */
export const pageGlobals = {
  "app.IMPL.BMOD.HRAM": {
    DisplayDayByMinutes: formatMinutesAsDays,
    TranslateOper: summarizeRequest,
    TranslateTime: getFirstDayCoveredByRequest,
    TranslateDesc: requestDescriptionOf,
    TranslateStates: formatStates,
    // Callers get markup here, so the result of the formatter goes through `toMarkup` first.
    // `TranslateStates` and `TranslateStatesNoneShowEYA` hand out their formatters directly,
    // without this step.
    TranslateStatesForEYA: (stStates: string) => toMarkup(formatStatesWithRedProblems(stStates)),
    TranslateStatesNoneShowEYA: formatStatesWithoutProblems,
    // The text comes first and the states that decide about its colour second. Both are strings,
    // so the compiler wouldn't notice if they were swapped.
    MakeRedFlagStates: (stText: string, stStates: string) => toMarkup(makeRedIfProblem(stText, stStates)),
  },
  "app.IMPL.BMOD.HRAM.ctlAm": { BatchCreateLeaveWft: chooseAndImportLeaveFile },
  "QXMS.MODEL": {
    ...{ CHRAMModelMgr, CWftChangeVacation, CWftSchdRule, CWftOT, CWftBatchOtInfo, CWftLeave, CWftTravel },
    ...{ CWftSimpleCheckAttend, CWftSpecialCheckAttend, CWftFloatCheckAttend, CWftFreeCheckAttend },
  },
  "QXMS.MODEL.HRAM": {
    ...{ CHRAMModelMgr, CAttendantLogMgr, CPartAttendantLog, CAttendantLog },
    ...{ CDefaultCheckTypeMgr, CPartDefaultCheckType, CDefaultCheckType },
    ...{ CAmPrdMgr, CPartAmPrd, CAmPrd, CSchdRuleMgr, CPartSchdRule, CSchdRule: ScheduleRuleForEditor },
    ...{ CVacationTypeMgr, CPartVacationType, CVacationType },
    ...{ CHRAMUserExtMgr, CUserExt, CHRAMSiteExtMgr, CExtSite },
  },
};
