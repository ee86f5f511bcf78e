/** By which desktop pages and modules of others reach this one. */
import { EditedRule } from "./complete-managers.ts";
import { CPartAttendantLog } from "./day-record.ts";
import { CAttendantLog } from "./day-texts.ts";
import { CAttendantLogMgr } from "./days.ts";
import { DisplayDayByMinutes } from "./durations.ts";
import { BatchCreateLeaveWft } from "./leave-import.ts";
import {
  inRed,
  MakeRedFlagStates,
  TranslateStates,
  TranslateStatesForEYA,
  TranslateStatesNoneShowEYA,
} from "./states.ts";
import { TranslateDesc, TranslateOper, TranslateTime } from "./summaries.ts";
import { CVacationType } from "./vacation-type.ts";

/**
 * The keys are what callers depend on, not the local names: they ask for `CSchdRule` and get
 * `EditedRule`. `ctlAm` has a dotted path of its own instead of being an entry of the first group.
 */
export const pageNames = {
  "app.IMPL.BMOD.HRAM": {
    DisplayDayByMinutes,
    TranslateOper,
    TranslateTime,
    TranslateDesc,
    TranslateStates,
    // Goes through `inRed`, as does MakeRedFlagStates, so callers get its result and not the
    // function's own. The other functions of this group are passed on as they are.
    TranslateStatesForEYA: (stStates: string) => inRed(TranslateStatesForEYA(stStates)),
    TranslateStatesNoneShowEYA,
    MakeRedFlagStates: (stText: string, stStates: string) => inRed(MakeRedFlagStates(stText, stStates)),
  },
  "app.IMPL.BMOD.HRAM.ctlAm": { BatchCreateLeaveWft },
  "QXMS.MODEL.HRAM": { CSchdRule: EditedRule, CVacationType, CAttendantLog, CPartAttendantLog, CAttendantLogMgr },
};
