/** The module's calls and records on the practice server. */
import { BIT_MANAGE, BIT_VIEW, CConfig } from "#records";
import { type Area, bitsOf, Refusal } from "../../server/area.ts";
import { allow, type Company, type Person } from "../../server/company.ts";
import { PracticeTable } from "../../server/setting-table.ts";
import { values } from "../../server/trees.ts";
import { dayCalls } from "./practice-calls-days.ts";
import { timeCalls } from "./practice-calls-time.ts";
import { DayBook } from "./practice-days.ts";
import { addRequests } from "./practice-requests.ts";
import { periods, rules as ruleSeeds, seedSections, vacationTypes } from "./practice-seeds.ts";
import { CAmPrd, CPartAmPrd, CPartSchdRule, CPartVacationType } from "./records.ts";
import { CSchdRule } from "./schedule-rule.ts";
import { CVacationType } from "./vacation-type.ts";

const path = "/KVB/DAPI/HR/AM";

const tables = () => ({
  rules: new PracticeTable({
    path: `${path}/SchdRule`,
    right: "#hr.am.schdrule.",
    parts: ["basic", "cust", "further"],
    row: CPartSchdRule,
    record: CSchdRule,
    names: ({ stName }) => [stName],
    seeds: ruleSeeds,
  }),
  periods: new PracticeTable({
    path: `${path}/VA/Period`,
    right: "#hr.am.period.",
    parts: ["basic", "cust"],
    row: CPartAmPrd,
    record: CAmPrd,
    names: ({ stName }) => [stName],
    seeds: periods,
  }),
  types: new PracticeTable({
    path: `${path}/VA/Type`,
    right: "#hr.am.vatype.",
    parts: ["basic", "further", "cust"],
    row: CPartVacationType,
    record: CVacationType,
    names: ({ stName }) => [stName],
    seeds: vacationTypes,
  }),
});

/** The attendance type of each job grade. */
function gradeCalls(gradePath: string, types: { tree: CConfig }): Area {
  return {
    [`GET ${gradePath}/RetriveList`]: () => types.tree,
    [`POST ${gradePath}/ResetAll`]: ({ user, body }) => {
      if (!(bitsOf({ user }, "#hr.am.dftattype.") & BIT_MANAGE)) throw new Refusal("err.websvo.no_right", "", 403);
      types.tree = body;
      return undefined;
    },
    [`GET ${gradePath}/GetAdvOpt`]: () => new CConfig(),
  };
}

export default function attendanceArea(company: Company): Area {
  seedSections(company);
  allow(company, ["employee", "manager", "hr", "admin"], {
    windows: ["#hr.am.attend.", "#hr.am.mobile.user.vacation."],
    rights: { "#hr.am.attend.basic.": BIT_VIEW, "#user.hr.vacation.": BIT_VIEW },
  });
  const { rules, periods, types } = tables();
  const ruleOf = (person: Person, own = person.ext.ReadDWord("#user.hr.scheduling.", "_Schd Rule")) => rules.get(own);
  const days = new DayBook(ruleOf);
  addRequests(company, days);

  const personOf = (id: number): Person => {
    const person = company.people.get(id);
    if (!person) throw new Refusal("err.basic.user.not_exist", String(id), 404);
    return person;
  };
  const gradeTypes = { tree: values({ Grade: { 0: 2, 10: 1 } }) };

  return {
    ...rules.area,
    ...periods.area,
    ...types.area,
    [`GET ${path}/BatchRetriveList`]: () => {
      const tree = new CConfig();
      for (const [name, table] of Object.entries({ SchdRule: rules, Period: periods, Type: types })) {
        table.part(tree.GainSubkey(name));
      }
      tree.Replace("DftAT", gradeTypes.tree);
      return tree;
    },
    [`POST ${path}/VA/Type/RetriveList`]: () => types.list(),

    ...gradeCalls(`${path}/DftAT`, gradeTypes),
    ...timeCalls(`${path}/SchdRule`, (employee) => ruleOf(personOf(employee))),
    ...dayCalls(`${path}/SVO/Attend`, company, days, personOf),
  };
}
