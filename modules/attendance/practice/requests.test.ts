/*
 * Files requests on a practice company and checks what they are refused for or what they change.
 * Every test starts with a new company whose attendance routes have registered the schemes.
 * Requests are filed as already approved, so one call runs the check as well as the effects of
 * approval. The results are then read from the balances and settings of the people, and the
 * expected numbers build on the sample data.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { dayToMicroseconds } from "#records";
import { type Company, makeCompany } from "../../../server/company.ts";
import { RequestState, requestStoreOf } from "../../../server/requests.ts";
import type { ValueTree } from "../../../server/trees.ts";
import createAttendanceRoutes from "../practice.ts";
import { requestTypeIds } from "../request-types.ts";
import { remainingMinutesOf, remainingVacationUsesOf } from "./requests-common.ts";

let company: Company;
// Approved requests change balances and rules, so a shared company would let one test alter the
// numbers of the next. The routes must be created before filing, because `file` looks up the
// schemes in the company's request store.
beforeEach(() => {
  company = makeCompany("practice");
  createAttendanceRoutes(company);
});

const employee = 1;
/**
 * The forms store days as 64-bit values, hence the BigInt.
 */
const day = (text: string) => BigInt(dayToMicroseconds(text));
/**
 * Reads `company` at the time of the call, so it uses the one made for the current test. The type
 * has to belong to a registered scheme.
 */
function file(type: number, form: ValueTree) {
  const scheme = requestStoreOf(company).schemes.find((one) => one.type === type)!;
  return requestStoreOf(company).addSampleRequest({
    scheme,
    applicantId: employee,
    state: RequestState.approved,
    daysAgo: 1,
    form,
  });
}

const { nBatchOtWftId, nLeaveWftId, nOvertimeWftId, nTravelWftId, nChangeSchdRuleWftId } = requestTypeIds;
/**
 * A full day, from its first minute to minute 1440.
 */
const friday = { "Begin Day": day("2024-03-01"), "End Day": day("2024-03-01"), "End Offset": 1440 };

describe("the practice server refuses a request", () => {
  // The leave asks for one minute more than the 2400 in the sample balance. In the trip, "Begin
  // Day" comes after the spread and so replaces Friday: it starts at the very moment it ends,
  // which leaves an empty span.
  it.each<[string, number, ValueTree, string]>([
    ["without an employee", nOvertimeWftId, { "OT Info": { Employee: 0 } }, "err.basic.user.not_exist"],
    [
      "for more leave than is left",
      nLeaveWftId,
      { "Leave Info": { Employee: employee, "Vacation Type": 1, ...friday, "!Duration": "2401,8" } },
      "err.hr.am.leave.no_balance",
    ],
    [
      "that ends before it begins",
      nTravelWftId,
      { "Travel Info": { Employee: employee, ...friday, "Begin Day": day("2024-03-02") } },
      "err.hr.am.travel.no_days",
    ],
    [
      "without overtime",
      nBatchOtWftId,
      { "OT Sheet": { "0000": { Employee: employee, Duration: 0 } } },
      "err.hr.am.ot.zero_duration",
    ],
    [
      "for a rule that the site doesn't offer",
      nChangeSchdRuleWftId,
      { "SchdRule Info": { Employee: employee, SchdRule: 2 } },
      "err.hr.am.srchg.not_offered",
    ],
  ])("%s", (_, type, form, errorId) => {
    // Only the error id is compared, so texts and status codes can change without breaking these
    // cases.
    expect(() => file(type, form)).toThrow(expect.objectContaining({ errorId }));
  });
});

describe("an approved request", () => {
  // A function rather than a value, since the balance must be read after the requests have been
  // filed.
  const left = (type: number) => remainingMinutesOf(company.people.get(employee)!, type);

  // Annual leave goes from 2400 to 1920. Time off starts with 0 remaining minutes and gets 120
  // from the first overtime; the second has type 2 and adds nothing.
  it("deducts leave from its balance, and adds overtime that becomes time off", () => {
    file(nLeaveWftId, { "Leave Info": { Employee: employee, "Vacation Type": 1, ...friday, "!Duration": "480,8" } });
    const hours = { Employee: employee, Date: day("2024-03-01"), "Begin Offset": 1080, "End Offset": 1200 };
    file(nOvertimeWftId, { "OT Info": { ...hours, "OT Type": 1, "!Duration": "120" } });
    file(nOvertimeWftId, { "OT Info": { ...hours, "OT Type": 2, "!Duration": "60" } });
    expect([left(1), left(4)]).toEqual([1920, 120]);
  });

  // Both people get the 90 minutes of "Duration", although begin and end are 120 minutes apart.
  it("adds overtime for each person of a sheet", () => {
    const line = { "Begin Offset": 1080, "End Offset": 1200, "OT Type": 1, Duration: 90 };
    const sheet = { "0000": { Employee: employee, ...line }, "0001": { Employee: 2, ...line } };
    file(requestTypeIds.nBatchOtWftId, { "OT Info": { Date: day("2024-03-01") }, "OT Sheet": sheet });
    expect([left(4), remainingMinutesOf(company.people.get(2)!, 4)]).toEqual([90, 90]);
  });

  it("adjusts a balance by the latest step's values", () => {
    // The difference is -60 written as an unsigned 32-bit number. It agrees with the other value,
    // as 2400 - 60 is 2340.
    const adjusted = { "Remaining Minutes Detla": 2 ** 32 - 60, "!AdjDurationsResult": "2340,8" };
    file(requestTypeIds.nChangeVaTypeWftId, {
      "Vacation Info": { Employee: employee, "Vacation Type": 1 },
      "Vacation Adj.": { ...adjusted, "!AdjTimes": "2" },
    });
    expect(left(1)).toBe(2340);
    // -1 means unlimited
    expect(remainingVacationUsesOf(company.people.get(employee)!, 1)).toBe(-1);
  });

  // Rule 3 has to be one that the employee's site offers, or the request would be refused before
  // anything is written.
  it("changes an employee's schedule rule", () => {
    file(nChangeSchdRuleWftId, {
      "SchdRule Info": { Employee: employee, SchdRule: 3, "Effective Day": day("2024-03-01") },
    });
    expect(company.people.get(employee)!.sections.ReadDWord("#user.hr.scheduling.", "_Schd Rule")).toBe(3);
  });
});
