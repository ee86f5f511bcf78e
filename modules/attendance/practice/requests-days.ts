/** Business trips and changes of the schedule rule, on the practice server. */
import { oneDayMicroseconds as microsecondsPerDay } from "#records";
import type { Company } from "../../../server/company.ts";
import { localize } from "../../../server/localize.ts";
import { requestStoreOf } from "../../../server/requests.ts";
import { Refusal } from "../../../server/routes.ts";
import { requestTypeIds } from "../request-types.ts";
import type { AttendanceDays } from "./days.ts";
import { addRequestToDays, employeeOf, makeEmployeeIdReader, readSpanInMinutes } from "./requests-common.ts";

/**
 * A trip is checked for an employee and a positive time span when it is filed, and its span is
 * added to the attendance days once approved. No leave balance is involved.
 */
export function addTravelScheme(company: Company, days: AttendanceDays) {
  return requestStoreOf(company).addScheme({
    name: localize("出差|Business Trip"),
    searchWords: "business trip travel",
    type: requestTypeIds.nTravelWftId,
    columns: {
      "Travel Info": {
        Precursor: "qword",
        Employee: "dword",
        "Travel Method": "dword",
        "MA Type": "dword",
        Orgin: "dword",
        Destination: "dword",
        "Begin Day": "qword",
        "Begin Offset": "dword",
        "End Day": "qword",
        "End Offset": "dword",
        Reason: "text",
      },
    },
    steps: [{ approverCode: "TM,1" }, { approverCode: "R,2" }],
    targetIdOf: makeEmployeeIdReader("Travel Info"),
    checkRequest({ form }) {
      const travelInfo = form.ObtainSubkey("Travel Info");
      employeeOf(company, travelInfo);
      const [from, to] = readSpanInMinutes(travelInfo);
      // The condition is negated so that a NaN time is refused too. An empty span also fails: a
      // begin on 2 March at 0 and an end on 1 March at 1440 minutes are the same moment, so `to`
      // equals `from`.
      if (!(from >= 0 && to > from)) throw new Refusal("err.hr.am.travel.no_days", "", 400);
    },
    makeSummaryValues({ form }) {
      const travelInfo = form.getSubkeyOrEmpty("Travel Info");
      const travelDetails = ["Travel Method", "Orgin", "Destination", "MA Type"].map((name) =>
        travelInfo.ReadDWord("", name),
      );
      // The cells have no names, so their order is what identifies them: day, duration, the four
      // numbers in the order listed above, then the reason.
      return [
        travelInfo.ReadQWord("", "Begin Day"),
        travelInfo.ReadString("", "!Duration"),
        ...travelDetails,
        travelInfo.ReadString("", "Reason"),
      ];
    },
    onApproved(request) {
      const travelInfo = request.form.ObtainSubkey("Travel Info");
      addRequestToDays(days, employeeOf(company, travelInfo), request, readSpanInMinutes(travelInfo));
    },
  });
}

/**
 * Approval reads the old rule and writes the new one under this same key, so both must use one
 * path.
 */
const [ruleKey, scheduleSection] = ["_Schd Rule", "#user.hr.scheduling."];

export function addScheduleChangeScheme(company: Company, days: AttendanceDays): void {
  requestStoreOf(company).addScheme({
    name: localize("排班变更|Change of Shift"),
    searchWords: "schedule change shift",
    type: requestTypeIds.nChangeSchdRuleWftId,
    columns: {
      "SchdRule Info": {
        Precursor: "qword",
        Employee: "dword",
        SchdRule: "dword",
        "Effective Day": "qword",
        Reason: "text",
      },
    },
    steps: [{ approverCode: "TM,1" }, { approverCode: "R,2" }],
    targetIdOf: makeEmployeeIdReader("SchdRule Info"),
    checkRequest({ form }) {
      const scheduleChangeInfo = form.ObtainSubkey("SchdRule Info");
      const person = employeeOf(company, scheduleChangeInfo);
      const site = company.sites.find(({ id }) => id === person.siteId);
      // The list is comma-separated text such as "1,3". Without a site or its sections it is
      // empty, and every rule is then refused.
      const offeredRuleIds = site?.sections?.ReadString("#site.hr.scheduling.", "AvaRules").split(",") ?? [];
      const ruleId = scheduleChangeInfo.ReadDWord("", "SchdRule");
      // Whole entries are compared as text, so rule 2 doesn't match an offered "12".
      if (!offeredRuleIds.includes(String(ruleId)))
        throw new Refusal("err.hr.am.srchg.not_offered", String(ruleId), 400);
    },
    makeSummaryValues({ form }) {
      const scheduleChangeInfo = form.getSubkeyOrEmpty("SchdRule Info");
      const oldAndNewRuleIds = ["!OldSchdRule", "SchdRule"].map((name) => scheduleChangeInfo.ReadDWord("", name));
      return [
        scheduleChangeInfo.ReadQWord("", "Effective Day"),
        ...oldAndNewRuleIds,
        scheduleChangeInfo.ReadString("", "Reason"),
      ];
    },
    onApproved({ form }) {
      const scheduleChangeInfo = form.ObtainSubkey("SchdRule Info");
      const person = employeeOf(company, scheduleChangeInfo);
      // This must be read before the new rule is written below; afterwards the old id would be
      // gone, and the earlier days would be fixed to the new rule.
      const oldScheduleRuleId = person.sections.ReadDWord(scheduleSection, ruleKey);
      // Dividing turns microseconds into a day number, so that `effectiveDay - 1` is the last day
      // under the old rule.
      const effectiveDay = Number(scheduleChangeInfo.ReadQWord("", "Effective Day")) / microsecondsPerDay;
      // the days before the effective day keep the old rule
      for (const day of days.listRecordedDays(effectiveDay - 1)) days.setScheduleRule(person, day, oldScheduleRuleId);
      // From here on the person's own sections hold the new rule; the days handled above have the
      // old one set explicitly.
      person.sections.WriteDWord(scheduleSection, ruleKey, scheduleChangeInfo.ReadDWord("", "SchdRule"));
    },
  });
}
