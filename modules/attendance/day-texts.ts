/** A day as people read it, and as desktop pages know it. */
import { lpk } from "#client";
import { FormatTimeByOffsetMinutes, GetNowDate, ToFixedStr } from "#records";
import { type CPartAttendantLog, noTime, wholeDayRecord } from "./day-record.ts";
import { hoursOf } from "./durations.ts";
import { managers } from "./managers.ts";
import { inRed, MakeRedFlagStates, TranslateStatesForEYA } from "./states.ts";

export function dayTexts(row: CPartAttendantLog) {
  const { stStateDesc, nLateEarly, nAbsent, nStartAttendant, nStopAttendant, nStartWork, nStopWork } = row;
  const flagged = (minutes: number) => (minutes === 0 ? hoursOf(0) : MakeRedFlagStates(hoursOf(minutes), stStateDesc));
  // nobody knows yet how today ends
  const isOpen = row.stAttendantDay === GetNowDate() && nStopAttendant <= noTime;
  return {
    type: lpk("hr_am.user.as.attype_list", null, row.nAttendantType),
    states: isOpen ? "" : TranslateStatesForEYA(stStateDesc),
    start: FormatTimeByOffsetMinutes(nStartAttendant),
    stop: FormatTimeByOffsetMinutes(nStopAttendant),
    startWork: FormatTimeByOffsetMinutes(nStartWork),
    stopWork: FormatTimeByOffsetMinutes(nStopWork),
    lateEarly: flagged(nLateEarly),
    absent: isOpen ? "" : flagged(nAbsent),
  };
}

/** By the places that desktop pages know. */
export function infoRow(row: CPartAttendantLog): (string | number)[] {
  const texts = dayTexts(row);
  const { nId, stTimestamp, nEmployee, stAttendantDay, stStateDesc, nAttendantType, nLateEarly, nAbsent } = row;
  const { stEmployeeDpt, nEmployeeSite, nLastModifier, nSchdRule } = row;
  return [
    nId,
    stTimestamp,
    nEmployee,
    stAttendantDay,
    stStateDesc,
    nAttendantType,
    texts.start,
    texts.stop,
    nLateEarly,
    nAbsent,
    stEmployeeDpt,
    nEmployeeSite,
    nLastModifier,
    texts.type,
    inRed(texts.lateEarly),
    inRed(texts.absent),
    inRed(texts.states),
    texts.startWork,
    texts.stopWork,
    nSchdRule,
    nSchdRule === 0 ? "" : managers().GetSchdRuleMgr().GetNameById(nSchdRule),
  ];
}

/** How a list of requests names one. */
interface RequestTexts {
  GetTypeDisValue(type: number): string;
  GetTimeDisValue(type: number, info: string, id: string): string;
  GetOperDisValue(type: number, info: string, id: string): string;
}

/** A day with the requests that count for it. */
export class CAttendantLog extends wholeDayRecord {
  GetWorkflows(texts: RequestTexts): (string | number)[][] {
    return this.gWorkflows.filter(Boolean).map(({ stProcID, nProcType, stExtInfo, iAffectRange }) => {
      const { nBeginOffset: Begin, nEndOffset: End, nEffectDuration } = iAffectRange;
      const words = { Begin, End, "Dur.": ToFixedStr(nEffectDuration / 60, { bAuto: true }) };
      const range = nEffectDuration === 0 ? "<None>" : "hr_am.user.eal.From {Begin} To {End} ({Dur.} Hours)";
      const shown = [
        texts.GetTypeDisValue(nProcType),
        texts.GetTimeDisValue(nProcType, stExtInfo, stProcID),
        texts.GetOperDisValue(nProcType, stExtInfo, stProcID),
      ];
      return [stProcID, nProcType, stExtInfo, lpk(range, words), ...shown];
    });
  }
}
