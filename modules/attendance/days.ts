import { lpk, PagedService } from "#client";
import {
  BIT_MANAGE,
  BITS_READ,
  BITS_WRITE,
  bool,
  type Column,
  day,
  dword,
  FormatTimeByOffsetMinutes,
  GetNowDate,
  nonZero,
  or,
  qword,
  ToFixedStr,
  text,
} from "#records";
import { attendance } from "./attendance.ts";
import { CPartAttendantLog, noTime, wholeDayRecord } from "./day-record.ts";
import { hoursOf } from "./durations.ts";
import { inRed, MakeRedFlagStates, TranslateStatesForEYA } from "./states.ts";

/** -1: whatever the states. */
const states: Column<string | number | undefined> = {
  ...text("States"),
  write(tree, value) {
    if (value !== undefined && value !== -1) tree.WriteString("", "States", value);
  },
};

const oneDay = { nUserId: dword("UID"), stAttendantDay: day("Attendant Day") };

/** A day as people read it. */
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
function infoRow(row: CPartAttendantLog): (string | number)[] {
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
    nSchdRule === 0 ? "" : attendance().GetSchdRuleMgr().GetNameById(nSchdRule),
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

/** One record for each employee and day; the server counts, the client asks. */
export class CAttendantLogMgr extends PagedService<CPartAttendantLog, CAttendantLog> {
  path = "HR/AM/SVO/Attend";
  row = CPartAttendantLog;
  record = CAttendantLog;
  private log = new CAttendantLog();

  RetriveList = this.list({
    mixStatus: states,
    nEmployee: nonZero(dword("Employee")),
    nLastDay: nonZero(qword("Last Day")),
  });

  /** The last page, once. */
  GetAttendantLogInfo() {
    return this.page.splice(0).map(infoRow);
  }

  AdvQuery = this.query();

  /** After a success the days of the range can be listed. */
  RegardRange = this.request("POST RegardRange", {
    nUserId: dword("UID"),
    stStart: day("BeginDay"),
    stEnd: day("EndDay"),
  });

  GetAttendantLogById = this.request(
    "POST Get",
    { ...oneDay, bWithPermInfo: or(bool("WithPermInfo"), true) },
    (answer) => {
      this.log = new CAttendantLog(0, answer);
      return this.log;
    },
  );
  GetCurAttendantLog = () => this.log;

  Recalculate = this.request("POST Recalculate", oneDay);
  ResetSchdRule = this.request("POST ResetSchdRule", { ...oneDay, nSchdRule: dword("SchdRule") });

  AttendantLogCanManage = () => this.HasPermission("#hr.am.attend.", BIT_MANAGE);
  AttendantLogCanWrite = () => this.HasPermission("#hr.am.attend.", BITS_WRITE);
  AttendantLogCanQuery = () => this.HasPermission("#hr.am.attend.query.", BITS_READ);
  BasicCanRead = () => this.HasPermission("#hr.am.attend.basic.", BITS_READ);
  DetailCanWrite = () => this.HasPermission("#hr.am.attend.detail.", BITS_WRITE);
}
