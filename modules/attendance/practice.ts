/** Answers this module's calls on the practice server, and provides sample data. */
import { BIT_MANAGE, BIT_VIEW, CConfig } from "#records";
import { type Company, grantPermissions, type Person } from "../../server/company.ts";
import { type Routes, requirePermission } from "../../server/routes.ts";
import { createTableRoutes, PracticeTable } from "../../server/setting-table.ts";
import { makeTree } from "../../server/trees.ts";
import { createDayRoutes } from "./practice/day-calls.ts";
import { AttendanceDays } from "./practice/days.ts";
import { addRequestSchemes } from "./practice/requests.ts";
import {
  addSampleAttendanceData,
  sampleScheduleRules,
  sampleVacationPeriods,
  sampleVacationTypes,
} from "./practice/seeds.ts";
import { createWorkingTimeRoutes } from "./practice/working-time-calls.ts";
import { CAmPrd, CPartAmPrd, CPartSchdRule, CPartVacationType } from "./records.ts";
import { CSchdRule } from "./schedule-rule.ts";
import { CVacationType } from "./vacation-type.ts";

const apiPath = "/KVB/DAPI/HR/AM";

/**
 * A function and not a constant, so that each set of routes gets table objects of its own.
 */
const createTables = () => ({
  rules: new PracticeTable({
    path: `${apiPath}/SchdRule`,
    right: "#hr.am.schdrule.",
    restrictedParts: ["basic", "cust", "further"],
    row: CPartSchdRule,
    record: CSchdRule,
    sampleRecords: sampleScheduleRules,
  }),
  periods: new PracticeTable({
    path: `${apiPath}/VA/Period`,
    right: "#hr.am.period.",
    restrictedParts: ["basic", "cust"],
    row: CPartAmPrd,
    record: CAmPrd,
    sampleRecords: sampleVacationPeriods,
  }),
  types: new PracticeTable({
    path: `${apiPath}/VA/Type`,
    right: "#hr.am.vatype.",
    restrictedParts: ["basic", "further", "cust"],
    row: CPartVacationType,
    record: CVacationType,
    sampleRecords: sampleVacationTypes,
  }),
});

/** The attendance type of each job grade. */
function createDefaultAttendanceTypeTable() {
  // The routes and writeTo below share this variable. A reset replaces the whole tree without
  // merging, so a grade that the new tree leaves out is gone.
  let defaultAttendanceTypesTree = makeTree({ Grade: { 0: 2, 10: 1 } });
  const routes: Routes = {
    [`GET ${apiPath}/DftAT/RetriveList`]: () => defaultAttendanceTypesTree,
    [`POST ${apiPath}/DftAT/ResetAll`]: (call) => {
      // The right is checked before the assignment, so a refused call leaves the old tree in
      // place.
      requirePermission(call, "#hr.am.dftattype.", BIT_MANAGE);
      defaultAttendanceTypesTree = call.body;
    },
    [`GET ${apiPath}/DftAT/GetAdvOpt`]: () => new CConfig(),
  };
  // The variable is read when writeTo runs, so a reset made earlier is included.
  return { routes, writeTo: (tree: CConfig) => tree.Import("", defaultAttendanceTypesTree) };
}

export default function createAttendanceRoutes(company: Company): Routes {
  addSampleAttendanceData(company);
  grantPermissions(company, ["employee", "manager", "hr", "admin"], {
    mainListKeys: ["#hr.am.attend.", "#hr.am.mobile.user.vacation."],
    rights: { "#hr.am.attend.basic.": BIT_VIEW, "#user.hr.vacation.": BIT_VIEW },
  });
  const { rules, periods, types } = createTables();
  // The default applies only when ruleId is undefined: then the person's own rule is taken from
  // their record. A day with a rule of its own passes that id instead.
  const scheduleRuleOf = (person: Person, ruleId = person.sections.ReadDWord("#user.hr.scheduling.", "_Schd Rule")) =>
    rules.get(ruleId);
  // One instance serves both the request schemes and the day routes. With two, days changed by a
  // request would not show up when they are read.
  const attendanceDays = new AttendanceDays(scheduleRuleOf);
  addRequestSchemes(company, attendanceDays);

  return {
    ...createTableRoutes(apiPath, {
      SchdRule: rules,
      Period: periods,
      Type: types,
      DftAT: createDefaultAttendanceTypeTable(),
    }),
    // In an object literal the later key wins, so this route and those spread after it replace a
    // route with the same key from createTableRoutes. Moving it above the spread could undo that.
    [`POST ${apiPath}/VA/Type/RetriveList`]: () => types.writeRows(),
    ...createWorkingTimeRoutes(`${apiPath}/SchdRule`, (employee) => scheduleRuleOf(company.findPerson(employee))),
    ...createDayRoutes(`${apiPath}/SVO/Attend`, company, attendanceDays),
  };
}
