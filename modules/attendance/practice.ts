/** The module's calls and records on the practice server. */
import { BIT_MANAGE, BIT_VIEW, BITS_READ, CConfig, GetNowDate, readColumns } from "#records";
import { type Area, bitsOf, type Call, Refusal } from "../../server/area.ts";
import { allow, type Company, type Person } from "../../server/company.ts";
import { PracticeTable } from "../../server/setting-table.ts";
import { CalcDistanceOnMap } from "../../src/device/coordinates.ts";
import { CPartAttendantLog } from "./day-record.ts";
import { DayBook, dayNumber } from "./practice-days.ts";
import { addRequests } from "./practice-requests.ts";
import { periods, rules as ruleSeeds, seedSections, vacationTypes } from "./practice-seeds.ts";
import { inSteps, overtimeMinutes, type Span, wholeDay, workingMinutes } from "./practice-time.ts";
import { CAmPrd, CPartAmPrd, CPartSchdRule, CPartVacationType } from "./records.ts";
import { CSchdRule } from "./schedule-rule.ts";
import { siteSections, userSections } from "./sections.ts";
import { CVacationType } from "./vacation-type.ts";

const path = "/KVB/DAPI/HR/AM";
const microsecondsOfDay = 86_400_000_000;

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
  let gradeTypes = new CConfig();
  gradeTypes.WriteDWord("Grade", "0", 2);
  gradeTypes.WriteDWord("Grade", "10", 1);

  const personOf = (id: number): Person => {
    const person = company.people.get(id);
    if (!person) throw new Refusal("err.basic.user.not_exist", String(id), 404);
    return person;
  };
  /** One's own days, and those of the people whom one leads or looks after. */
  const readable = ({ user }: Call, id: number): Person => {
    const person = personOf(id);
    const mayRead =
      person === user || company.isManagerOf(user, person) || bitsOf({ user }, "#hr.am.attend.") & BITS_READ;
    if (!mayRead) throw new Refusal("err.websvo.no_right", "", 403);
    return person;
  };
  const mustManage = ({ user }: Call, right: string): void => {
    if (!(bitsOf({ user }, right) & BIT_MANAGE)) throw new Refusal("err.websvo.no_right", "", 403);
  };
  const dayIn = ({ body }: Call, name = "Attendant Day"): number =>
    Math.floor(Number(body.ReadQWord("", name)) / microsecondsOfDay);

  const duration = (call: Call, count: (rule: CSchdRule) => number): CConfig => {
    const rule = ruleOf(personOf(call.body.ReadDWord("", "UID")));
    const answer = new CConfig();
    answer.WriteDWord("", "Duration", rule ? count(rule) : 0);
    return answer;
  };
  const spanOf = (call: Call, firstDay: string, lastDay: string): Span => [
    dayIn(call, firstDay) * wholeDay + call.body.ReadDWord("", "BeginOffset"),
    dayIn(call, lastDay) * wholeDay + call.body.ReadDWord("", "EndOffset"),
  ];
  const workingTime = (firstDay: string) => (call: Call) =>
    duration(call, (rule) => {
      const minutes = workingMinutes(rule, spanOf(call, firstDay, "EndDay"), call.body.ReadDWord("", "HDayOpt"));
      return inSteps(rule, "Minimal Step", minutes, call.body.ReadBool("", "RoundUp"));
    });

  return {
    ...rules.area,
    ...periods.area,
    ...types.area,
    [`GET ${path}/BatchRetriveList`]: () => {
      const tree = new CConfig();
      for (const [name, table] of Object.entries({ SchdRule: rules, Period: periods, Type: types })) {
        table.part(tree.GainSubkey(name));
      }
      tree.Replace("DftAT", gradeTypes);
      return tree;
    },
    [`POST ${path}/VA/Type/RetriveList`]: () => types.list(),

    [`GET ${path}/DftAT/RetriveList`]: () => gradeTypes,
    [`POST ${path}/DftAT/ResetAll`]: (call) => {
      mustManage(call, "#hr.am.dftattype.");
      gradeTypes = call.body;
      return undefined;
    },
    [`GET ${path}/DftAT/GetAdvOpt`]: () => new CConfig(),

    [`PUT ${path}/SchdRule/CalcWorkingDuration`]: workingTime("BeginDay"),
    [`PUT ${path}/SchdRule/CalcWorkingDurationInSingleDay`]: workingTime("Date"),
    [`PUT ${path}/SchdRule/CalcOvertimeDuration`]: (call) =>
      duration(call, (rule) => {
        const [from, to] = spanOf(call, "Date", "Date");
        // overtime may end after midnight
        const span: Span = [from, to <= from ? to + wholeDay : to];
        return inSteps(rule, "Minimal OT", overtimeMinutes(rule, span, call.body.ReadBool("", "CalcDoubleEnd")));
      }),

    [`POST ${path}/SVO/Attend/RetriveList`]: (call) => {
      const { body } = call;
      const person = readable(call, body.ReadDWord("", "Employee", call.user.id));
      const states = body.ReadString("", "States");
      const found = days
        .days(body.IsValueExist("", "Last Day") ? dayIn(call, "Last Day") : undefined)
        .map((day) => ({ id: days.idOf(person, day), tree: days.record(person, day) }))
        .filter(({ tree }) => [...states].every((state) => tree.ReadString("", "StateDesc").includes(state)));
      const offset = body.ReadDWord("", "Offset");
      const answer = new CConfig();
      for (const { id, tree } of found.slice(offset, offset + Math.min(200, body.ReadDWord("", "Limit", 20)))) {
        new CPartAttendantLog(id, tree).write(answer.GainSubkey(id), true);
      }
      return answer;
    },
    [`POST ${path}/SVO/Attend/Get`]: (call) => days.record(readable(call, call.body.ReadDWord("", "UID")), dayIn(call)),
    [`POST ${path}/SVO/Attend/RegardRange`]: (call) => {
      readable(call, call.body.ReadDWord("", "UID"));
      if (dayIn(call, "EndDay") < dayIn(call, "BeginDay")) throw new Refusal("err.websvo.invalid_query", "", 400);
      return undefined;
    },
    [`POST ${path}/SVO/Attend/Recalculate`]: (call) => {
      // each answer is worked out anew
      mustManage(call, "#hr.am.attend.");
      return undefined;
    },
    [`POST ${path}/SVO/Attend/ResetSchdRule`]: (call) => {
      mustManage(call, "#hr.am.attend.");
      days.setRule(personOf(call.body.ReadDWord("", "UID")), dayIn(call), call.body.ReadDWord("", "SchdRule"));
      return undefined;
    },
    [`PUT ${path}/SVO/Attend/GpsPunch`]: ({ user, body }) => {
      const site = company.sites.find(({ id }) => id === user.site);
      const { iGpsAtt } = readColumns(siteSections, site?.ext ?? new CConfig());
      const { iAttendType } = readColumns(userSections, user.ext);
      if (iAttendType.nAttendantType !== 4 || iGpsAtt.fPunchRange === 0)
        throw new Refusal("err.websvo.no_right", "", 403);
      const [longitude, latitude] = [body.ReadDouble("", "Longitude"), body.ReadDouble("", "Latitude")];
      const isOnlyAsked = body.ReadBool("", "OnlyCalcAttDay");
      const away = CalcDistanceOnMap({
        fDegLAT1: iGpsAtt.fLatitude,
        fDegLONG1: iGpsAtt.fLongitude,
        fDegLAT2: latitude,
        fDegLONG2: longitude,
      });
      const isValid = isOnlyAsked || away <= iGpsAtt.fPunchRange;
      const answer = new CConfig();
      answer.WriteBool("", "IsValid", isValid);
      if (!isValid) return answer;
      if (!isOnlyAsked) days.punch(user, longitude, latitude);
      answer.WriteQWord("", "AttDay", dayNumber(GetNowDate()) * microsecondsOfDay);
      answer.WriteQWord("", "PunchTime", Date.now() * 1000);
      return answer;
    },
  };
}
