/** Texts of an attendance day, for our views and for desktop pages. */
import { lpk } from "#client";
import { FormatTimeByOffsetMinutes, GetNowDate, ToFixedStr } from "#records";
import { type CPartAttendantLog, detailedDayRecordClass, missingTimeMarker } from "./day-record.ts";
import { formatMinutesAsHours } from "./durations.ts";
import { attendanceModel } from "./managers.ts";
import { formatStatesWithRedProblems, makeRedIfProblem, toMarkup } from "./states.ts";

export function formatAttendanceDay(row: CPartAttendantLog) {
  const { stStateDesc, nLateEarly, nAbsent, nStartAttendant, nStopAttendant, nStartWork, nStopWork } = row;
  const formatHoursRedIfProblem = (minutes: number) =>
    minutes === 0 ? formatMinutesAsHours(0) : makeRedIfProblem(formatMinutesAsHours(minutes), stStateDesc);
  // before the employee has left, the server's states and absent hours of today are only provisional
  const isDayUnfinished = row.stAttendantDay === GetNowDate() && nStopAttendant <= missingTimeMarker;
  return {
    type: lpk("hr_am.user.as.attype_list", null, row.nAttendantType),
    states: isDayUnfinished ? "" : formatStatesWithRedProblems(stStateDesc),
    start: FormatTimeByOffsetMinutes(nStartAttendant),
    stop: FormatTimeByOffsetMinutes(nStopAttendant),
    startWork: FormatTimeByOffsetMinutes(nStartWork),
    stopWork: FormatTimeByOffsetMinutes(nStopWork),
    lateEarly: formatHoursRedIfProblem(nLateEarly),
    absent: isDayUnfinished ? "" : formatHoursRedIfProblem(nAbsent),
  };
}

/** Returns the day as a table row. Desktop pages read its cells by index. */
export function toDesktopGridRow(row: CPartAttendantLog): (string | number)[] {
  const dayTexts = formatAttendanceDay(row);
  const { nId, stTimestamp, nEmployee, stAttendantDay, stStateDesc, nAttendantType, nLateEarly, nAbsent } = row;
  const { stEmployeeDpt, nEmployeeSite, nLastModifier, nSchdRule } = row;
  return [
    nId,
    stTimestamp,
    nEmployee,
    stAttendantDay,
    stStateDesc,
    nAttendantType,
    dayTexts.start,
    dayTexts.stop,
    nLateEarly,
    nAbsent,
    stEmployeeDpt,
    nEmployeeSite,
    nLastModifier,
    dayTexts.type,
    toMarkup(dayTexts.lateEarly),
    toMarkup(dayTexts.absent),
    toMarkup(dayTexts.states),
    dayTexts.startWork,
    dayTexts.stopWork,
    nSchdRule,
    nSchdRule === 0 ? "" : attendanceModel().getScheduleRuleMgr().GetNameById(nSchdRule),
  ];
}

/** Functions of desktop pages that return the texts about a request. */
interface RequestFormatters {
  GetTypeDisValue(type: number): string;
  GetTimeDisValue(type: number, info: string, id: string): string;
  GetOperDisValue(type: number, info: string, id: string): string;
}

/** A day with the requests that affect it. */
export class CAttendantLog extends detailedDayRecordClass {
  /** Returns a row of texts for each request that changes the day, such as a leave. */
  GetWorkflows(formatters: RequestFormatters): (string | number)[][] {
    return this.gWorkflows.filter(Boolean).map(({ stProcID, nProcType, stExtInfo, iAffectRange }) => {
      const { nBeginOffset: Begin, nEndOffset: End, nEffectDuration } = iAffectRange;
      const placeholderValues = { Begin, End, "Dur.": ToFixedStr(nEffectDuration / 60, { bAuto: true }) };
      const rangeTextKey = nEffectDuration === 0 ? "<None>" : "hr_am.user.eal.From {Begin} To {End} ({Dur.} Hours)";
      const requestTexts = [
        formatters.GetTypeDisValue(nProcType),
        formatters.GetTimeDisValue(nProcType, stExtInfo, stProcID),
        formatters.GetOperDisValue(nProcType, stExtInfo, stProcID),
      ];
      return [stProcID, nProcType, stExtInfo, lpk(rangeTextKey, placeholderValues), ...requestTexts];
    });
  }
}
