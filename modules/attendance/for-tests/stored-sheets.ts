/** Test data: saved requests with attendance sheets and adjusted balances, in the current and in an older format. */
import { CWftChangeVacation } from "../requests/adjustment/model.ts";
import { CWftBatchOtInfo } from "../requests/batch-sheet.ts";
import { CWftFloatCheckAttend } from "../requests/floating-attendance.ts";
import { CWftFreeCheckAttend } from "../requests/free-statistics.ts";
import { CWftSimpleCheckAttend } from "../requests/simple-attendance.ts";
import { fridayMicroseconds, type StoredRequestTestCase } from "./stored-days.ts";

/**
 * Serves as both the current and the older format, since it has none of the names that differ
 * between them. The doubled backslash stands for a single one, so the row is the section "OT
 * Sheet\0000". The row has an MA Type, though its value is 0, and no Present Type at all. That
 * matches the expected `IsOTSheetUseMAType` of true and `IsOTSheetUsePresentType` of false, so
 * removing the line with the 0 would change what the case tests. The saved 330 minutes also differ
 * from the 355 between 1085 (18:05) and 1440 (24:00).
 */
const batchOvertimeIni = `[OT Info]
  Precursor:QWORD=0
  Date:QWORD=${fridayMicroseconds}
  Reason:STRING=inventory
  [OT Sheet\\0000]
  Employee:DWORD=2
  Begin Offset:DWORD=1085
  End Offset:DWORD=1440
  Duration:DWORD=330
  OT Type:DWORD=1
  MA Type:DWORD=0
  Remarks:STRING=`;

/** A sheet without company-defined columns. */
const makeDaySheetIni = (
  infoSection: string,
  sheetSection: string,
  siteKey: string,
  departmentKey: string,
) => `[${infoSection}]
  Precursor:QWORD=0
  Day:QWORD=${fridayMicroseconds}
  ${siteKey}:STRING=Site then
  ${departmentKey}:STRING=Department then
  [${sheetSection}\\0000]
  Employee:DWORD=2
  Remarks:STRING=x`;
/**
 * Builds everything but the model for a request with one day and a sheet of one row. Both formats
 * come from the same template and differ only in the names under which the site and the department
 * are saved, so the getters must give equal results and `expectedOlderResults` stays empty. The
 * section names are parameters because floating attendance and free statistics use different ones
 * for otherwise equal content. The caller adds `model` by spreading this result next to it, which
 * is why the type omits it.
 */
const makeDaySheetTestCase = (infoSection: string, sheetSection: string): Omit<StoredRequestTestCase, "model"> => ({
  currentIni: makeDaySheetIni(infoSection, sheetSection, "!Site", "!Dpt"),
  olderIni: makeDaySheetIni(infoSection, sheetSection, "~~UserSiteSaveRawValue", "~~UserDptSaveRawValue"),
  expectedResults: {
    GetDay: fridayMicroseconds,
    GetSiteTxt: "Site then",
    GetDptTxt: "Department then",
    GetPrecursor: "0",
  },
  expectedOlderResults: {},
});

/**
 * In the vacation adjustment, 480 minutes before + 90 = 570, which is 9.5 hours or one day of 8
 * hours and 1.5 hours. The roll-in part is 120 - 60 = 60 minutes. The older format saves no number
 * for the first result, only a text, yet 570 is still expected. A result of -2147483648 times
 * reads as 〈Any〉, and so does the older -1, which must be saved again as -2147483648. Compensation
 * counts days of 24 hours: 2880 minutes are 2 days. In simplified attendance, the employee in the
 * grid row comes from the info section.
 */
export const sheetRequestTestCases: Record<string, StoredRequestTestCase> = {
  "floating attendance": { model: CWftFloatCheckAttend, ...makeDaySheetTestCase("Attend Info", "Attend Sheet") },
  "free statistics": { model: CWftFreeCheckAttend, ...makeDaySheetTestCase("Statistics Info", "Statistics Sheet") },
  "batch overtime": {
    model: CWftBatchOtInfo,
    currentIni: batchOvertimeIni,
    olderIni: batchOvertimeIni,
    expectedResults: {
      GetDate: fridayMicroseconds,
      GetReason: "inventory",
      IsOTSheetUseMAType: true,
      IsOTSheetUsePresentType: false,
    },
    expectedOlderResults: {},
  },
  "simplified attendance": {
    model: CWftSimpleCheckAttend,
    currentIni: `[Attend Info]
      Precursor:QWORD=0
      Employee:DWORD=2
      !Employee:STRING=Name then
      !Dpt:STRING=Department then
      Begin Day:QWORD=${fridayMicroseconds}
      End Day:QWORD=${fridayMicroseconds}
      [Attend Sheet\\000]
      Day:QWORD=${fridayMicroseconds}
      !StateDesc:STRING=NE
      Regular:BOOL=yes
      Remarks:STRING=traffic`,
    olderIni: `[Attend Info]
      Precursor:QWORD=0
      Employee:DWORD=2
      ~~Attend Info_EmployeeSaveRawValue:STRING=Name then
      ~~UserDptSaveRawValue:STRING=Department then
      Begin Day:QWORD=${fridayMicroseconds}
      End Day:QWORD=${fridayMicroseconds}
      [Attend Sheet\\000]
      Day:QWORD=${fridayMicroseconds}
      ~~StateDesc:STRING=NE
      ~~AttendantOption:BOOL=yes
      Remarks:STRING=traffic`,
    expectedResults: {
      GetEmployee: 2,
      GetDptTxt: "Department then",
      GetBeginDay: fridayMicroseconds,
      GetEndDay: fridayMicroseconds,
      GetAttendSheetGridInfo: [["000", 2, "2024-03-01", "NE", true, "traffic"]],
    },
    expectedOlderResults: {},
  },
  "vacation adjustment": {
    model: CWftChangeVacation,
    currentIni: `[Vacation Info]
      Precursor:QWORD=0
      Employee:DWORD=2
      !Employee:STRING=Name then
      !Dpt:STRING=Department then
      Vacation Type:DWORD=1
      !Vacation Type:STRING=Type then
      Reason:STRING=shorter
      [Vacation Adj.]
      Remaining Minutes Detla:DWORD=90
      Roll-in Minutes Detla:DWORD=-60
      Remaining Times Detla:DWORD=4
      Remarks:STRING=checked
      !Before Adj Remaining Minutes:STRING=480,8
      !AdjDurations:STRING=1.5,h
      !AdjDurationsResult:STRING=570,8
      !Before Adj Roll Minutes:STRING=120,8
      !AdjRollDurations:STRING=-1,h
      !AdjRollDurationsResult:STRING=60,8
      !Remaining Times:STRING=3
      !AdjTimes:STRING=1
      !AdjTimesResult:STRING=-2147483648
      [Leave Info]
      Actual Dur.:QWORD=0
      Precursor:QWORD=727415193600000001
      Begin Day:QWORD=${fridayMicroseconds}
      Begin Offset:DWORD=0
      End Day:QWORD=${fridayMicroseconds}
      End Offset:DWORD=1440
      !AdjLeaveDuration:STRING=390,8
      !Begin Day:QWORD=${fridayMicroseconds}
      !Begin Offset:DWORD=555
      !End Day:QWORD=${fridayMicroseconds}
      !End Offset:DWORD=1440
      !LeaveDuration:STRING=480,8
      [Travel Info]
      Precursor:QWORD=0
      Days:DWORD=3
      !Begin Day:QWORD=${fridayMicroseconds}
      !End Day:QWORD=1709424000000000
      !Destinations:STRING=杭州
      [Compensation Info]
      Comp. Minutes:DWORD=2880
      !Comp. Minutes:STRING=2,d`,
    olderIni: `[Vacation Info]
      Precursor:QWORD=0
      Employee:DWORD=2
      ~~Vacation Info_EmployeeSaveRawValue:STRING=Name then
      ~~UserDptSaveRawValue:STRING=Department then
      Vacation Type:DWORD=1
      ~~Vacation Info_Vacation TypeSaveRawValue:STRING=Type then
      Reason:STRING=shorter
      [Vacation Adj.]
      Remaining Minutes Detla:DWORD=90
      Roll-in Minutes Detla:DWORD=-60
      Remaining Times Detla:DWORD=4
      Remarks:STRING=checked
      ~~Vacation Adj._Remaining MinutesSaveRawValue:STRING=one day
      ~~Before Ajd Remaining Minutes:DWORD=480
      ~~AdjDurationsSaveRawValue:STRING=1.5 hours more
      ~~AdjDurations:STRING=1.5
      ~~AdjDurationsResult:STRING=one day and a bit
      ~~Vacation Adj._Roll-in MinutesSaveRawValue:STRING=two hours
      ~~Before Adj Roll Minutes:DWORD=120
      ~~AdjRollDurationsSaveRawValue:STRING=an hour less
      ~~AdjRollDurations:STRING=-1
      ~~AdjRollDurationsResult:STRING=one hour
      ~~Vacation Adj._Remaining TimesSaveRawValue:STRING=3
      ~~AdjTimes:STRING=1
      ~~AdjTimesResult:STRING=-1
      [Leave Info]
      Actual Dur.:QWORD=0
      Precursor:QWORD=727415193600000001
      Begin Day:QWORD=${fridayMicroseconds}
      Begin Offset:DWORD=0
      End Day:QWORD=${fridayMicroseconds}
      End Offset:DWORD=0
      ~~Leave Info_Actual Dur.SaveRawValue:STRING=most of a day
      ~~ActualDurationSaveMinutesValue:DWORD=390
      ~~Begin Day:STRING=2024-03-01
      ~~Begin Offset:STRING=09:15
      ~~End Day:STRING=2024-03-01
      ~~End Offset:STRING=24:00
      ~~LeaveDuration:STRING=a day
      ~~LeaveDurationSaveValue:DWORD=480
      [Travel Info]
      Precursor:QWORD=0
      Days:DWORD=3
      ~~Begin Day:STRING=2024-03-01
      ~~End Day:STRING=2024-03-03
      Destinations:STRING=杭州
      [Compensation Info]
      Comp. Minutes:DWORD=2880
      ~~Compensation Info_Comp. MinutesSaveRawValue:STRING=2`,
    expectedResults: {
      GetPrecursor: "0",
      GetEmployee: 2,
      GetDptTxt: "Department then",
      GetVacationType: 1,
      GetReason: "shorter",
      GetVacationAdjBeforeAdjRM: 480,
      GetVacationAdjBeforeAdjRMTxt: "1 Days (8 hours total)",
      GetVacationAdj: 1.5,
      GetVacationAdjTxt: "1.5 Hours",
      GetVacationAdjResultSV: 570,
      GetVacationAdjResultTxt: "1 Days and 1.5 hours (9.5 hours total)",
      GetVacationRollInAdjBeforeAdjRM: 120,
      GetVacationRollInAdjBeforeAdjRMTxt: "2 hours",
      GetVacationRollInAdj: -1,
      GetVacationRollInAdjTxt: "-1 Hours",
      GetVacationRollInAdjResultTxt: "1 hours",
      GetVacationAdjBeforeRemainingTimes: 3,
      GetVacationAdjBeforeRemainingTimesTxt: 3,
      GetVacationAdjAdjTimes: 1,
      GetVacationAdjAdjResultTimes: "〈Any〉",
      GetVacationAdjRemarks: "checked",
      GetLeaveInfoPrecursor: "727415193600000001",
      GetLeaveInfoBeginDayTxt: "2024-03-01",
      GetLeaveInfoBeginOffsetTxt: "09:15",
      GetLeaveInfoEndDayTxt: "2024-03-01",
      GetLeaveInfoEndOffsetTxt: "24:00",
      GetLeaveInfoLeaveDuration: 480,
      GetLeaveInfoLeaveDayLen: 8,
      GetLeaveInfoLeaveDurationTxt: "1 Days (8 hours total)",
      GetLeaveInfoAdjBeginDaySV: fridayMicroseconds,
      GetLeaveInfoAdjEndDaySV: fridayMicroseconds,
      GetLeaveInfoAdjBeginOffset: "00:00",
      GetLeaveInfoAdjEndOffset: "24:00",
      GetLeaveInfoLeaveAdjDuration: 390,
      GetLeaveInfoLeaveAdjDayLen: 8,
      GetLeaveInfoLeaveAdjDurationTxt: "6.5 hours",
      GetTravelInfoPrecursor: "0",
      GetTravelDays: 3,
      GetTravelDaysTxt: "3 Days (72 hours total)",
      GetTravelBeginDayTxt: "2024-03-01",
      GetTravelEndDayTxt: "2024-03-03",
      GetTravelDestinations: "杭州",
      GetCompensationInfoCompMinutes: 2880,
      GetCompensationInfoCompMinutesSV: 2,
    },
    expectedOlderResults: {
      GetVacationAdjBeforeAdjRMTxt: "one day",
      GetVacationAdjTxt: "1.5 hours more",
      GetVacationAdjResultTxt: "one day and a bit",
      GetVacationRollInAdjBeforeAdjRMTxt: "two hours",
      GetVacationRollInAdjTxt: "an hour less",
      GetVacationRollInAdjResultTxt: "one hour",
      GetLeaveInfoLeaveDayLen: 0,
      GetLeaveInfoLeaveDurationTxt: "a day",
      GetLeaveInfoLeaveAdjDayLen: 0,
      GetLeaveInfoLeaveAdjDurationTxt: "most of a day",
    },
    // the older format lacks the length of a working day, so 0 is saved
    toExpectedOlderLine: (line) => line.replace(/,8$/, ",0"),
  },
};
