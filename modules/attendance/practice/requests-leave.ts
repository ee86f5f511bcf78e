/** Leave requests on the practice server. */
import { dayToMicroseconds, FormatUTCDate } from "#records";
import type { Company, Person } from "../../../server/company.ts";
import { localize } from "../../../server/localize.ts";
import { RequestState, requestStoreOf, type StoredRequest } from "../../../server/requests.ts";
import { Refusal } from "../../../server/routes.ts";
import { requestTypeIds } from "../request-types.ts";
import type { AttendanceDays } from "./days.ts";
import {
  addRequestToDays,
  addToBalance,
  employeeOf,
  makeEmployeeIdReader,
  readSpanInMinutes,
  remainingMinutesOf,
  remainingVacationUsesOf,
} from "./requests-common.ts";
import { minutesPerDay } from "./working-time.ts";

/** Minutes that were requested, and those that HR has confirmed; without a confirmation, both are equal. */
function durationsOf({ form, decisions }: StoredRequest): { requested: number; confirmed: number; dayLength: number } {
  // the values of imported requests have the names of earlier versions
  const importedMinutes = form.ReadDWord("Leave Info", "~LeaveInfo_LeaveDurationSaveValue");
  // The text holds minutes and hours per day: "480,8" gives 480 and 8. Imported minutes have no
  // second part, so their day length stays 0.
  const [requested = 0, dayLength = 0] = form
    .ReadString("Leave Info", "!Duration", `${importedMinutes}`)
    .split(",")
    .map(Number);
  // Steps that didn't adjust anything give an empty text and are dropped, so the last remaining
  // entry is the latest adjustment.
  const confirmedDurations = decisions
    .map((decision) => decision.form.ReadString("HR Confirm", "!AdjResult"))
    .filter(Boolean);
  // An adjustment can carry a day length as well; `parseInt` keeps the part before the comma, so
  // "240,8" confirms 240 minutes.
  return { requested, confirmed: Number.parseInt(confirmedDurations.at(-1) ?? String(requested), 10), dayLength };
}

/**
 * A leave type for which the person has no balance isn't limited, but its duration must still be
 * above zero. Using up a balance exactly is allowed: with 2400 minutes left, 2400 pass and 2401
 * are refused.
 */
function requireSufficientBalance(person: Person, type: number, request: StoredRequest): void {
  const { requested } = durationsOf(request);
  if (requested <= 0) throw new Refusal("err.hr.am.leave.zero_duration", "", 400);
  const remainingMinutes = remainingMinutesOf(person, type);
  if (remainingMinutes !== undefined && remainingMinutes < requested) {
    throw new Refusal("err.hr.am.leave.no_balance", `${remainingMinutes} < ${requested}`, 409);
  }
}

/**
 * Deducts what HR confirmed, not what was requested. The remaining and used minutes change by the
 * same amount in opposite directions. For a type without a balance, `addToBalance` returns without
 * writing.
 */
function takeFromBalance(person: Person, type: number, request: StoredRequest): void {
  const { confirmed } = durationsOf(request);
  addToBalance(person, type, {
    "_Remaining Minutes": -confirmed,
    "_Used Minutes": confirmed,
    "_Total Used Minutes": confirmed,
    "_Used Times": 1,
    "_Total Used Times": 1,
  });
  // Only a positive count may go down. -1 stands for unlimited and has to stay, and lowering 0
  // would give -1 and so make an exhausted leave type unlimited.
  if (remainingVacationUsesOf(person, type) > 0) addToBalance(person, type, { "_Remaining Times": -1 });
}

/** Returns the cells from which the client builds the request's one-line summary. */
function summaryCellsOf(request: StoredRequest): (string | number)[] {
  const leaveInfo = request.form.getSubkeyOrEmpty("Leave Info");
  const { requested, confirmed, dayLength } = durationsOf(request);
  // Minutes and uses count as taken only after approval; before that, both cells are 0 so that the
  // row keeps its length.
  const approvedMinutesAndUseCount = request.state === RequestState.approved ? [confirmed, 1] : [0, 0];
  const [day, type] = [leaveInfo.ReadQWord("", "Begin Day"), leaveInfo.ReadDWord("", "Vacation Type")];
  // The sixth cell compares the request with one working day in minutes: "480,8" becomes
  // "480/480", a full day.
  return [
    day,
    type,
    requested,
    ...approvedMinutesAndUseCount,
    `${requested}/${dayLength * 60}`,
    leaveInfo.ReadString("", "Reason"),
  ];
}

export function addLeaveScheme(company: Company, days: AttendanceDays): void {
  // Checking and approving both go through this helper, so a request without an employee is
  // refused at either point.
  const leaveDetailsOf = ({ form }: StoredRequest) => {
    const leaveInfo = form.ObtainSubkey("Leave Info");
    return { leave: leaveInfo, person: employeeOf(company, leaveInfo), type: leaveInfo.ReadDWord("", "Vacation Type") };
  };
  const leaveScheme = requestStoreOf(company).addScheme({
    name: localize("请假|Leave"),
    searchWords: "leave vacation absence",
    type: requestTypeIds.nLeaveWftId,
    options: { "Holiday Algorithm": 0 },
    columns: {
      "Leave Info": {
        Precursor: "qword",
        Employee: "dword",
        "Vacation Type": "dword",
        "Begin Day": "qword",
        "Begin Offset": "dword",
        "End Day": "qword",
        "End Offset": "dword",
        Reason: "text",
      },
    },
    steps: [
      {
        approverCode: "M,1",
        args: { "Binding Vacation Type": { "Binding Vacation Type": true } },
        fields: { "Vacation Approve": { "Binding Vacation Type": "bool" } },
      },
      { approverCode: "R,2", fields: { "HR Confirm": { "Adj. Mintues": "dword", Remarks: "text" } } },
    ],
    targetIdOf: makeEmployeeIdReader("Leave Info"),
    makeSummaryValues: summaryCellsOf,
    // The balance is compared with the requested minutes here, while approval deducts the
    // confirmed ones.
    checkRequest(request) {
      const { person, type } = leaveDetailsOf(request);
      requireSufficientBalance(person, type, request);
    },
    // The days get the span as requested, even if HR has adjusted the number of minutes.
    onApproved(request) {
      const { leave, person, type } = leaveDetailsOf(request);
      takeFromBalance(person, type, request);
      addRequestToDays(days, person, request, readSpanInMinutes(leave));
    },
  });

  // sample data: a day of leave some weeks ago for everybody who can log in
  for (const { id, account, departmentId } of company.people.values()) {
    if (!account) continue;
    // Adding the id spreads the leave over different dates: person 1 is away about 31 days ago,
    // person 12 about 42 days ago.
    const leaveDate = new Date(Date.now() - (30 + id) * 86_400_000);
    // Weekends are no working days in most sample schedules, so the date moves back to a Friday:
    // Sunday takes two steps, Saturday one.
    while ([0, 6].includes(leaveDate.getUTCDay())) leaveDate.setUTCDate(leaveDate.getUTCDate() - 1);
    const leaveDayInMicroseconds = BigInt(dayToMicroseconds(FormatUTCDate(leaveDate)));
    // Begin and end are the same day, so the end offset of a full day is what gives the span its
    // length.
    const spanValues = {
      "Begin Day": leaveDayInMicroseconds,
      "End Day": leaveDayInMicroseconds,
      "End Offset": minutesPerDay,
    };
    const employeeValues = { Employee: id, "!Dpt": company.findDepartment(departmentId).name };
    // One day of eight hours. The sample balances contain none for leave type 3, so approving this
    // request doesn't reduce any balance.
    const leaveValues = {
      ...employeeValues,
      "Vacation Type": 3,
      ...spanValues,
      "!Duration": "480,8",
      Reason: localize("搬家|Moving house"),
    };
    requestStoreOf(company).addSampleRequest({
      scheme: leaveScheme,
      applicantId: id,
      state: RequestState.approved,
      daysAgo: 40,
      form: { "Leave Info": leaveValues },
    });
  }
}
