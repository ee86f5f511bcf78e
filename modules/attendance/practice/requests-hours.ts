/** Overtime and special attendance on the practice server. */
import type { Company } from "../../../server/company.ts";
import { localize } from "../../../server/localize.ts";
import { RequestState, requestStoreOf, type StoredRequest } from "../../../server/requests.ts";
import { requestTypeIds } from "../request-types.ts";
import type { AttendanceDays } from "./days.ts";
import {
  addRequestToDays,
  addToBalance,
  employeeOf,
  makeEmployeeIdReader,
  readTimeInMinutes,
} from "./requests-common.ts";
import { type MinuteSpan, minutesPerDay } from "./working-time.ts";

/**
 * Overtime of this type is paid back as leave. Other types leave the balance alone and show a pay
 * rate in the summary.
 */
const timeOffOvertimeTypeId = 1;

/**
 * Overtime and attendance corrections are confirmed in the same way. Each scheme spreads this
 * read-only list into an array of its own, but the step objects inside stay shared, so don't
 * change them in place.
 */
const confirmationSteps = [
  {
    approverCode: "TM,1",
    fields: {
      "Manager Confirm": { Date: "qword", "Begin Offset": "dword", "End Offset": "dword", Remarks: "text" },
    },
  },
  { approverCode: "R,2", fields: { "HR Confirm": { "Adj. Mintues": "dword", Remarks: "text" } } },
] as const;

/** The duration that the latest approver has confirmed, or the requested one. */
function confirmedMinutesOf({ form, decisions }: StoredRequest, section: string): number {
  // Each decision contributes two texts, the manager's before HR's, so the flat list keeps the
  // order of the decisions.
  const confirmedMinutesTexts = decisions.flatMap((decision) => [
    decision.form.ReadString("Manager Confirm", "!MCDuration"),
    decision.form.ReadString("HR Confirm", "!HRCDuration"),
  ]);
  // Empty texts are steps that confirmed no duration and are passed over. With "120" from the
  // manager and "90" from HR the result is 90; with "120" and an empty text it is 120.
  const confirmedMinutes = confirmedMinutesTexts.findLast((minutes) => minutes !== "");
  // `parseInt` stops at the first character that isn't a digit, and `|| 0` turns the NaN of an
  // empty text into 0, so that balances are never increased by NaN.
  return Number.parseInt(confirmedMinutes ?? form.ReadString(section, "!Duration"), 10) || 0;
}

/** The time that the manager has confirmed, or the requested one. An end before the begin is on the next day. */
function confirmedSpanOf({ form, decisions }: StoredRequest, section: string): MinuteSpan {
  // HR confirms only a number of minutes, not a time of day, so only the manager's section can
  // replace the requested time. The presence of "Date" shows that it was filled in.
  const confirmationSections = decisions.map((decision) => decision.form.getSubkeyOrEmpty("Manager Confirm"));
  const confirmedTimeSection =
    confirmationSections.find((one) => one.IsValueExist("", "Date")) ?? form.ObtainSubkey(section);
  const [from, to] = [
    readTimeInMinutes(confirmedTimeSection, "Date", "Begin Offset"),
    readTimeInMinutes(confirmedTimeSection, "Date", "End Offset"),
  ];
  // Both times are read from the same date. From 1320 (22:00) to 120 (02:00) the end is moved by a
  // day to 1560, which gives four hours. Equal times count as a full day.
  return [from, to > from ? to : to + minutesPerDay];
}

/**
 * `confirmedSpanOf` relies on "Date", "Begin Offset" and "End Offset" having the same names here
 * as in the manager's confirmation, because it reads either section with the same keys.
 */
const workTimeColumns = {
  Precursor: "qword",
  Employee: "dword",
  "MA Type": "dword",
  Date: "qword",
  "Begin Offset": "dword",
  "End Offset": "dword",
  "Present Type": "text",
  Reason: "text",
} as const;

export function addOvertimeScheme(company: Company, days: AttendanceDays) {
  // The balance of this leave type receives the overtime. The options tell the client the same id,
  // so both sides agree.
  const timeOffVacationTypeId = 4;
  return requestStoreOf(company).addScheme({
    name: localize("加班|Overtime"),
    searchWords: "overtime",
    type: requestTypeIds.nOvertimeWftId,
    options: {
      "OT Type": "SP",
      "Present Type": ["在公司 [P]|At the office [P]", "在家|At home"].map(localize),
      "Enable double end OT": true,
      "Pour off vacation type": timeOffVacationTypeId,
    },
    columns: { "OT Info": { ...workTimeColumns, "OT Type": "dword" } },
    steps: [...confirmationSteps],
    targetIdOf: makeEmployeeIdReader("OT Info"),
    // Looking up the employee is the whole check, as it throws for a request without one; `void`
    // drops the person found.
    checkRequest: ({ form }) => void employeeOf(company, form.ObtainSubkey("OT Info")),
    makeSummaryValues(request) {
      const overtimeInfo = request.form.getSubkeyOrEmpty("OT Info");
      const overtimeTypeId = overtimeInfo.ReadDWord("", "OT Type");
      // One cell has two meanings, which the overtime type before it tells apart: the leave type 4
      // for time off, or the pay rate 1.5 for the rest. Until approval it is 0.
      const vacationTypeOrPayRate =
        request.state === RequestState.approved
          ? overtimeTypeId === timeOffOvertimeTypeId
            ? timeOffVacationTypeId
            : 1.5
          : 0;
      const confirmedMinutes = confirmedMinutesOf(request, "OT Info");
      return [
        overtimeInfo.ReadQWord("", "Date"),
        overtimeTypeId,
        confirmedMinutes,
        vacationTypeOrPayRate,
        overtimeInfo.ReadDWord("", "MA Type"),
        overtimeInfo.ReadString("", "Reason"),
      ];
    },
    onApproved(request) {
      const overtimeInfo = request.form.ObtainSubkey("OT Info");
      const person = employeeOf(company, overtimeInfo);
      // The balance grows by the confirmed minutes, whereas the days get the confirmed time span.
      // If HR cuts 120 minutes to 90, the balance gets 90 but the span still covers two hours.
      if (overtimeInfo.ReadDWord("", "OT Type") === timeOffOvertimeTypeId) {
        addToBalance(person, timeOffVacationTypeId, { "_Remaining Minutes": confirmedMinutesOf(request, "OT Info") });
      }
      addRequestToDays(days, person, request, confirmedSpanOf(request, "OT Info"));
    },
  });
}

/**
 * Works like overtime, with the same steps and the same rules for confirmed times, but approval
 * only adds the span to the days and changes no balance.
 */
export function addSpecialAttendanceScheme(company: Company, days: AttendanceDays): void {
  requestStoreOf(company).addScheme({
    name: localize("特殊考勤|Attendance Correction"),
    searchWords: "special attendance",
    type: requestTypeIds.nAttendWftId,
    options: { "Present Type": [localize("忘记打卡 [P]|Forgot to punch [P]")] },
    columns: { "Attend Info": workTimeColumns },
    steps: [...confirmationSteps],
    targetIdOf: makeEmployeeIdReader("Attend Info"),
    checkRequest: ({ form }) => void employeeOf(company, form.ObtainSubkey("Attend Info")),
    makeSummaryValues(request) {
      const attendanceInfo = request.form.getSubkeyOrEmpty("Attend Info");
      const confirmedMinutes = confirmedMinutesOf(request, "Attend Info");
      return [
        attendanceInfo.ReadQWord("", "Date"),
        attendanceInfo.ReadDWord("", "MA Type"),
        confirmedMinutes,
        attendanceInfo.ReadString("", "Reason"),
      ];
    },
    onApproved(request) {
      const person = employeeOf(company, request.form.ObtainSubkey("Attend Info"));
      addRequestToDays(days, person, request, confirmedSpanOf(request, "Attend Info"));
    },
  });
}
