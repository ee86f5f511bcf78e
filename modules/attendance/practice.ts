/** The module's calls and records on the practice server. */
import { CConfig, writeColumns } from "#records";
import type { Area } from "../../server/area.ts";
import type { Company } from "../../server/company.ts";
import { type Request, requestsOf } from "../../server/requests.ts";
import { PracticeTable } from "../../server/setting-table.ts";
import { CPartSchdRule, CPartVacationType, CSchdRule, CVacationType, userSections } from "./records.ts";

const [day, week] = [86_400_000_000, 7];
/** Before and after the break. */
const workingHours = [
  [540, 720],
  [780, 1080],
] as const;

function workingMinutes(begin: [day: number, offset: number], end: [day: number, offset: number]): number {
  let sum = 0;
  for (let date = begin[0]; date <= end[0]; date += day) {
    // 1970 began on a Thursday
    if ((date / day + 3) % week >= 5) continue;
    const [from, to] = [date === begin[0] ? begin[1] : 0, date === end[0] ? end[1] : 1440];
    for (const [start, stop] of workingHours) sum += Math.max(0, Math.min(to, stop) - Math.max(from, start));
  }
  return sum;
}

/** An approved leave is taken from the balance, with what HR has changed. */
function takeLeave(company: Company, { form, decisions }: Request): void {
  const leave = form.ObtainSubkey("Leave Info");
  const person = company.people.get(leave.ReadDWord("", "Employee"));
  const balance = `#user.hr.vacation.\\${leave.ReadDWord("", "Vacation Type")}`;
  if (!person?.ext.IsSubkeyExist(balance)) return;
  const confirmed = decisions.map((decision) => decision.form.ReadString("HR Confirm", "!AdjResult")).filter(Boolean);
  const minutes = Number.parseInt(confirmed.at(-1) ?? leave.ReadString("", "!Duration"), 10);
  const add = (name: string, amount: number) =>
    person.ext.WriteDWord(balance, name, person.ext.ReadDWord(balance, name) + amount);
  add("_Remaining Minutes", -minutes);
  add("_Used Minutes", minutes);
  add("_Used Times", 1);
}

function addLeave(company: Company): void {
  const approvesType = { "Binding Vacation Type": { "Binding Vacation Type": true } };
  requestsOf(company).addScheme({
    name: "请假",
    type: 66579,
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
    target: (form) => form.ReadDWord("Leave Info", "Employee"),
    steps: [
      { path: "M,1", args: approvesType, fields: { "Vacation Approve": { "Binding Vacation Type": "bool" } } },
      { path: "R,2", fields: { "HR Confirm": { "Adj. Mintues": "dword", Remarks: "text" } } },
    ],
    approved: (request) => takeLeave(company, request),
  });
}

export default function attendanceArea(company: Company): Area {
  addLeave(company);
  const rules = new PracticeTable({
    path: "/KVB/DAPI/HR/AM/SchdRule",
    right: "#hr.am.schdrule.",
    parts: ["basic", "cust", "further"],
    row: CPartSchdRule,
    record: CSchdRule,
    names: ({ stName }) => [stName],
    seeds: [{ stName: "标准工时", nDayLen: 8 }],
  });
  const auto = { _bAutoBinding: true, _bCanUse: true, nHolidayAlgorithm: -1 };
  const types = new PracticeTable({
    path: "/KVB/DAPI/HR/AM/VA/Type",
    right: "#hr.am.vatype.",
    parts: ["basic", "further", "cust"],
    row: CPartVacationType,
    record: CVacationType,
    names: ({ stName }) => [stName],
    seeds: [
      { stName: "年假", ...auto },
      { stName: "婚假", ...auto, bWithNatureDay: true },
      { stName: "事假", ...auto },
    ],
  });
  for (const { ext } of company.people.values()) {
    const balance = (type: number, remaining: number, remainingTimes = -1) => ({
      type: String(type),
      remaining,
      remainingTimes,
      used: 0,
      usedTimes: 0,
      frozen: 0,
    });
    const sections = { iSchd: { _nSchdRule: 1 }, balances: [balance(1, 2400), balance(2, 14400, 1)] };
    writeColumns(userSections, ext, sections, true);
  }

  return {
    ...rules.area,
    ...types.area,
    "GET /KVB/DAPI/HR/AM/BatchRetriveList": () => {
      const tree = new CConfig();
      rules.part(tree.GainSubkey("SchdRule"));
      types.part(tree.GainSubkey("Type"));
      return tree;
    },
    "POST /KVB/DAPI/HR/AM/VA/Type/RetriveList": () => types.list(),
    "PUT /KVB/DAPI/HR/AM/SchdRule/CalcWorkingDuration": ({ body }) => {
      const at = (end: "Begin" | "End"): [number, number] => [
        Number(body.ReadQWord("", `${end}Day`)),
        body.ReadDWord("", `${end}Offset`),
      ];
      const answer = new CConfig();
      answer.WriteDWord("", "Duration", workingMinutes(at("Begin"), at("End")));
      return answer;
    },
  };
}
