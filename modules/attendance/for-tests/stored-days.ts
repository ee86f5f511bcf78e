/** Test data: saved requests about one employee, in the current and an older format, with the expected results of their getters. */
import type { CConfig } from "#records";
import { CWftLeave } from "../requests/leave.ts";
import { CWftOT } from "../requests/overtime.ts";
import { CWftSchdRule } from "../requests/schedule-change.ts";
import { CWftSpecialCheckAttend } from "../requests/special-attendance.ts";
import { CWftTravel } from "../requests/travel.ts";

/**
 * One saved request in two spellings, with what a model built from them must return. The instance
 * type is only `object`, so the compiler doesn't compare the getter names in `expectedResults`
 * with the class: a renamed getter shows up only when the case is run.
 */
export interface StoredRequestTestCase {
  model: new (form?: CConfig) => object;
  /**
   * Each line under a [section] has the form name:TYPE=value. Names with a leading ! keep what
   * held when the request was saved, such as the employee's name then, or a duration like 480,8:
   * minutes, then hours per working day. Saving the older request again is checked against these
   * lines too, so a change here alters that expectation as well.
   */
  currentIni: string;
  /**
   * The same request with names such as ~~UserDptSaveRawValue in place of !Dpt. An end at midnight
   * is stored as 0 here and as 1440 in `currentIni`, yet both are expected to read as 24:00.
   * Duration texts such as "one day, as written then" are not what formatting the minutes would
   * give, so a getter that returns one must have read the saved text.
   */
  olderIni: string;
  /** The expected result of each getter. `expectedOlderResults` has the results that differ for the older format. */
  expectedResults: Record<string, unknown>;
  /**
   * A getter that is missing here must return its value from `expectedResults` for the older
   * format too. The record is empty if the formats give equal results, as for a schedule change.
   */
  expectedOlderResults: Record<string, unknown>;
  /** Converts a line of `currentIni` to the line that is expected after the older request was read and saved again. */
  toExpectedOlderLine?(line: string): string;
}

/**
 * The start of 0001-01-01 in microseconds relative to 1970. The schedule change stores it as its
 * effective day, and `GetEffectiveDay` is expected to turn it into "0" and not to return this
 * number.
 */
const noDateMicroseconds = "-62135596800000000";
/**
 * The start of 2024-03-01 in UTC, in microseconds since 1970: 19783 days * 86400 seconds *
 * 1000000. It is a string, as the getters are expected to return days as strings. Two days more
 * give 1709424000000000, which is the 2024-03-03 of the travel request.
 */
export const fridayMicroseconds = "1709251200000000";

/**
 * Starts with a line break, so that it can directly follow the value of Reason in the overtime and
 * special attendance requests. The latter replaces -30 by 4294967266, the same 32 bits written
 * without a sign, and expects the same result.
 */
const confirmationsIni = `
  [Manager Confirm]
  Date:QWORD=${fridayMicroseconds}
  Begin Offset:DWORD=0
  End Offset:DWORD=90
  !MCDuration:STRING=90
  Remarks:STRING=as seen
  [HR Confirm]
  Adj. Mintues:DWORD=-30
  !HRCDuration:STRING=60
  Remarks:STRING=rounded`;
/**
 * The manager's section has both a text and the minutes, while the HR section has only a text.
 * This difference decides which getters can still return a number.
 */
const confirmationsIniInOlderFormat = `
  [Manager Confirm]
  Date:QWORD=${fridayMicroseconds}
  Begin Offset:DWORD=0
  End Offset:DWORD=90
  ~~ManagerConfirmDurationSaveRawValue:STRING=one and a half
  ~~ManagerConfirmDurationValue:DWORD=90
  Remarks:STRING=as seen
  [HR Confirm]
  Adj. Mintues:DWORD=-30
  ~~HRConfirmDurationSaveRawValue:STRING=one hour
  Remarks:STRING=rounded`;
/**
 * The begin offset of 0 is expected as an empty text here, although a special attendance request
 * shows its own begin of 0 as 00:00. The end offset of 90 minutes reads as 01:30. The adjustment
 * of -30 comes back as an unsigned 32-bit number: 4294967296 - 30 = 4294967266.
 */
const expectedConfirmationValues = {
  GetMCDate: fridayMicroseconds,
  GetMCBeginOffsetTxt: "",
  GetMCEndOffsetTxt: "01:30",
  GetMCDuration: 90,
  GetMCDurationTxt: "1.5 hours",
  GetMCRemarks: "as seen",
  GetHRCAdjMintues: 2 ** 32 - 30,
  GetHRDuration: 60,
  GetHRDurationTxt: "1 hours",
  GetHRCRemarks: "rounded",
};
/**
 * `GetHRDuration` is 0 because "one hour" is a text without a number of minutes beside it.
 * `GetMCDuration` isn't listed, since the 90 minutes are saved next to the manager's text and the
 * result stays the same.
 */
const expectedOlderFormatValues = {
  GetMCDurationTxt: "one and a half",
  GetHRDuration: 0,
  GetHRDurationTxt: "one hour",
};

/**
 * Durations are read from the saved value and not worked out from the offsets: the leave runs from
 * 555 (09:15) to 1440 (24:00), which is 885 minutes, but 480 is saved and expected. Days are
 * counted differently by type. The 480 minutes of leave are one day of 8 hours, while the 3840
 * minutes of travel are 64 hours, or 2 days of 24 hours and 16 hours. The older leave request has
 * no hours per day, yet `GetDurationDayLen` is still expected to be 8.
 */
export const dayRequestTestCases: Record<string, StoredRequestTestCase> = {
  leave: {
    model: CWftLeave,
    currentIni: `[Leave Info]
      Precursor:QWORD=727415193600000001
      Employee:DWORD=2
      !Employee:STRING=Name then
      !Dpt:STRING=Department then
      Vacation Type:DWORD=1
      !Vacation Type:STRING=Type then
      Begin Day:QWORD=${fridayMicroseconds}
      Begin Offset:DWORD=555
      End Day:QWORD=${fridayMicroseconds}
      End Offset:DWORD=1440
      !Duration:STRING=480,8
      Reason:STRING=moving`,
    olderIni: `[Leave Info]
      Precursor:QWORD=727415193600000001
      Employee:DWORD=2
      ~~Leave Info_EmployeeSaveRawValue:STRING=Name then
      ~~UserDptSaveRawValue:STRING=Department then
      Vacation Type:DWORD=1
      ~~Leave Info_Vacation TypeSaveRawValue:STRING=Type then
      Begin Day:QWORD=${fridayMicroseconds}
      Begin Offset:DWORD=555
      End Day:QWORD=${fridayMicroseconds}
      End Offset:DWORD=0
      ~~LeaveDurationSaveRawValue:STRING=one day, as written then
      ~~LeaveInfo_LeaveDurationSaveValue:DWORD=480
      Reason:STRING=moving`,
    expectedResults: {
      GetPrecursor: "727415193600000001",
      GetEmployee: 2,
      GetDptTxt: "Department then",
      GetVacationType: 1,
      GetBeginDay: fridayMicroseconds,
      GetBeginDayTxt: "2024-03-01",
      GetBeginOffsetTxt: "09:15",
      GetEndDayTxt: "2024-03-01",
      GetEndOffsetTxt: "24:00",
      GetReason: "moving",
      GetDuration: 480,
      GetDurationDayLen: 8,
      GetDurationTxt: "1 Days (8 hours total)",
    },
    expectedOlderResults: { GetDurationTxt: "one day, as written then" },
  },
  overtime: {
    model: CWftOT,
    currentIni: `[OT Info]
      Precursor:QWORD=0
      OT Type:DWORD=1
      Employee:DWORD=2
      !Employee:STRING=Name then
      !Dpt:STRING=Department then
      Date:QWORD=${fridayMicroseconds}
      Begin Offset:DWORD=1110
      End Offset:DWORD=1440
      MA Type:DWORD=1
      Present Type:STRING=At Company [P]
      !Duration:STRING=330
      Reason:STRING=inventory${confirmationsIni}`,
    olderIni: `[OT Info]
      Precursor:QWORD=0
      OT Type:DWORD=1
      Employee:DWORD=2
      ~~OT Info_EmployeeSaveRawValue:STRING=Name then
      ~~UserDptSaveRawValue:STRING=Department then
      Date:QWORD=${fridayMicroseconds}
      Begin Offset:DWORD=1110
      End Offset:DWORD=0
      MA Type:DWORD=1
      Present Type:STRING=At Company [P]
      ~~OTDurationSaveRawValue:STRING=five and a half
      ~~OTDurationSaveMinutesValue:DWORD=330
      Reason:STRING=inventory${confirmationsIniInOlderFormat}`,
    expectedResults: {
      GetEmployee: 2,
      GetDptTxt: "Department then",
      GetOTType: 1,
      GetMAType: 1,
      GetOTDate: fridayMicroseconds,
      GetOTDateTxt: "2024-03-01",
      GetOTBeginOffsetTxt: "18:30",
      GetOTEndOffsetTxt: "24:00",
      GetPresentType: "At Company [P]",
      GetReason: "inventory",
      GetDuration: 330,
      GetDurationTxt: "5.5 hours",
      ...expectedConfirmationValues,
    },
    expectedOlderResults: { GetDurationTxt: "five and a half", ...expectedOlderFormatValues },
  },
  "special attendance": {
    model: CWftSpecialCheckAttend,
    currentIni: `[Attend Info]
      Precursor:QWORD=0
      Employee:DWORD=2
      !Employee:STRING=Name then
      !Dpt:STRING=Department then
      MA Type:DWORD=0
      Present Type:STRING=Forgot [P]
      Date:QWORD=${fridayMicroseconds}
      Begin Offset:DWORD=0
      End Offset:DWORD=1440
      !Duration:STRING=90
      Reason:STRING=forgotten${confirmationsIni.replace("=-30", `=${2 ** 32 - 30}`)}`,
    olderIni: `[Attend Info]
      Precursor:QWORD=0
      Employee:DWORD=2
      ~~Attend Info_EmployeeSaveRawValue:STRING=Name then
      ~~UserDptSaveRawValue:STRING=Department then
      MA Type:DWORD=0
      Present Type:STRING=Forgot [P]
      Date:QWORD=${fridayMicroseconds}
      Begin Offset:DWORD=0
      End Offset:DWORD=0
      ~~AttendDurationSaveRawValue:STRING=a while
      ~~AttendDurationSaveMinutesValue:DWORD=90
      Reason:STRING=forgotten${confirmationsIniInOlderFormat}`,
    expectedResults: {
      GetEmployee: 2,
      GetDptTxt: "Department then",
      GetMAType: 0,
      GetPresentType: "Forgot [P]",
      GetAttendInfoDate: fridayMicroseconds,
      GetAttendInfoDateTxt: "2024-03-01",
      GetAttendInfoBeginOffsetTxt: "00:00",
      GetAttendInfoEndOffsetTxt: "24:00",
      GetReason: "forgotten",
      GetDuration: 90,
      GetDurationTxt: "1.5 hours",
      ...expectedConfirmationValues,
    },
    expectedOlderResults: { GetDurationTxt: "a while", ...expectedOlderFormatValues },
  },
  travel: {
    model: CWftTravel,
    currentIni: `[Travel Info]
      Precursor:QWORD=0
      MA Type:DWORD=1
      Employee:DWORD=2
      !Employee:STRING=Name then
      !Dpt:STRING=Department then
      Orgin:DWORD=102
      Destination:DWORD=103
      Begin Day:QWORD=${fridayMicroseconds}
      Begin Offset:DWORD=480
      End Day:QWORD=1709424000000000
      End Offset:DWORD=1440
      Travel Method:DWORD=1
      !Duration:STRING=3840
      Reason:STRING=a fair`,
    olderIni: `[Travel Info]
      Precursor:QWORD=0
      MA Type:DWORD=1
      Employee:DWORD=2
      ~~Travel Info_EmployeeSaveRawValue:STRING=Name then
      ~~UserDptSaveRawValue:STRING=Department then
      Orgin:DWORD=102
      Destination:DWORD=103
      Begin Day:QWORD=${fridayMicroseconds}
      Begin Offset:DWORD=480
      End Day:QWORD=1709424000000000
      End Offset:DWORD=0
      Travel Method:DWORD=1
      ~~TravelDurationSaveRawValue:STRING=nearly three days
      ~~TravelDurationSaveMinutesValue:DWORD=3840
      Reason:STRING=a fair`,
    expectedResults: {
      GetEmployee: 2,
      GetDptTxt: "Department then",
      GetTravelMethod: 1,
      GetMAType: 1,
      GetOrgin: 102,
      GetDestination: 103,
      GetDestinationTxt: "杭州",
      GetBeginDay: fridayMicroseconds,
      GetBeginDayTxt: "2024-03-01",
      GetBeginOffsetTxt: "08:00",
      GetEndDay: "1709424000000000",
      GetEndDayTxt: "2024-03-03",
      GetEndOffsetTxt: "24:00",
      GetReason: "a fair",
      GetDuration: 3840,
      GetDurationTxt: "2 Days and 16 hours (64 hours total)",
    },
    expectedOlderResults: { GetDurationTxt: "nearly three days" },
  },
  "schedule change": {
    model: CWftSchdRule,
    currentIni: `[SchdRule Info]
      Precursor:QWORD=0
      Employee:DWORD=2
      !Employee:STRING=Name then
      !Dpt:STRING=Department then
      !OldSchdRule:DWORD=1
      Effective Day:QWORD=${noDateMicroseconds}
      SchdRule:DWORD=0
      Reason:STRING=nights`,
    olderIni: `[SchdRule Info]
      Precursor:QWORD=0
      Employee:DWORD=2
      ~~SchdRule Info_EmployeeSaveRawValue:STRING=Name then
      ~~UserDptSaveRawValue:STRING=Department then
      ~~UserCurRuleSaveRawValue:STRING=1
      Effective Day:QWORD=${noDateMicroseconds}
      SchdRule:DWORD=0
      Reason:STRING=nights`,
    expectedResults: {
      GetEmployee: 2,
      GetDptTxt: "Department then",
      GetOldSchdRule: 1,
      GetSchdRule: 0,
      GetEffectiveDay: "0",
      GetReason: "nights",
    },
    expectedOlderResults: {},
  },
};
