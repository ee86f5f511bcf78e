/** Answers this module's calls on the practice server, and provides sample data. */
import { BIT_MANAGE, BIT_VIEW, CConfig } from "#records";
import { type Area, requirePermission } from "../../server/area.ts";
import { allow, type Company, type Person } from "../../server/company.ts";
import { PracticeTable, tableCalls } from "../../server/setting-table.ts";
import { values } from "../../server/trees.ts";
import { dayCalls } from "./practice/day-calls.ts";
import { AttendanceDays } from "./practice/days.ts";
import { addRequests } from "./practice/requests.ts";
import { periods, rules as ruleSeeds, seedSections, vacationTypes } from "./practice/seeds.ts";
import { timeCalls } from "./practice/working-time-calls.ts";
import { CAmPrd, CPartAmPrd, CPartSchdRule, CPartVacationType } from "./records.ts";
import { CSchdRule } from "./schedule-rule.ts";
import { CVacationType } from "./vacation-type.ts";

const path = "/KVB/DAPI/HR/AM";

const tables = () => ({
  rules: new PracticeTable({
    path: `${path}/SchdRule`,
    right: "#hr.am.schdrule.",
    restrictedParts: ["basic", "cust", "further"],
    row: CPartSchdRule,
    record: CSchdRule,
    seeds: ruleSeeds,
  }),
  periods: new PracticeTable({
    path: `${path}/VA/Period`,
    right: "#hr.am.period.",
    restrictedParts: ["basic", "cust"],
    row: CPartAmPrd,
    record: CAmPrd,
    seeds: periods,
  }),
  types: new PracticeTable({
    path: `${path}/VA/Type`,
    right: "#hr.am.vatype.",
    restrictedParts: ["basic", "further", "cust"],
    row: CPartVacationType,
    record: CVacationType,
    seeds: vacationTypes,
  }),
});

/** The attendance type of each job grade. */
function gradeTypes() {
  let types = values({ Grade: { 0: 2, 10: 1 } });
  const area: Area = {
    [`GET ${path}/DftAT/RetriveList`]: () => types,
    [`POST ${path}/DftAT/ResetAll`]: (call) => {
      requirePermission(call, "#hr.am.dftattype.", BIT_MANAGE);
      types = call.body;
    },
    [`GET ${path}/DftAT/GetAdvOpt`]: () => new CConfig(),
  };
  return { area, writeTo: (tree: CConfig) => tree.Import("", types) };
}

export default function attendanceArea(company: Company): Area {
  seedSections(company);
  allow(company, ["employee", "manager", "hr", "admin"], {
    windows: ["#hr.am.attend.", "#hr.am.mobile.user.vacation."],
    rights: { "#hr.am.attend.basic.": BIT_VIEW, "#user.hr.vacation.": BIT_VIEW },
  });
  const { rules, periods, types } = tables();
  const ruleOf = (person: Person, own = person.ext.ReadDWord("#user.hr.scheduling.", "_Schd Rule")) => rules.get(own);
  const days = new AttendanceDays(ruleOf);
  addRequests(company, days);

  return {
    ...tableCalls(path, { SchdRule: rules, Period: periods, Type: types, DftAT: gradeTypes() }),
    [`POST ${path}/VA/Type/RetriveList`]: () => types.list(),
    ...timeCalls(`${path}/SchdRule`, (employee) => ruleOf(company.person(employee))),
    ...dayCalls(`${path}/SVO/Attend`, company, days),
  };
}
