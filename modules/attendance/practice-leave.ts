/** Leave on the practice server: how people ask for it, and what an approved one takes. */

import { CConfig, FormatUTCDate, GetUTCSecond } from "#records";
import type { Company } from "../../server/company.ts";
import { type Request, requestsOf, State } from "../../server/requests.ts";
import type { DayBook } from "./practice-days.ts";
import { wholeDay } from "./practice-time.ts";
import { requestTypes } from "./request-types.ts";

/** What HR has confirmed, or else what was asked for. */
function minutesOf({ form, decisions }: Request): { asked: number; confirmed: number; dayLength: number } {
  const [asked = 0, dayLength = 0] = form.ReadString("Leave Info", "!Duration").split(",").map(Number);
  const results = decisions.map((decision) => decision.form.ReadString("HR Confirm", "!AdjResult")).filter(Boolean);
  return { asked, confirmed: Number.parseInt(results.at(-1) ?? String(asked), 10), dayLength };
}

function takeFromBalance(company: Company, request: Request): void {
  const leave = request.form.ObtainSubkey("Leave Info");
  const person = company.people.get(leave.ReadDWord("", "Employee"));
  const balance = `#user.hr.vacation.\\${leave.ReadDWord("", "Vacation Type")}`;
  if (!person?.ext.IsSubkeyExist(balance)) return;
  const { confirmed } = minutesOf(request);
  const add = (name: string, amount: number) =>
    person.ext.WriteDWord(balance, name, person.ext.ReadDWord(balance, name) + amount);
  add("_Remaining Minutes", -confirmed);
  for (const name of ["_Used Minutes", "_Total Used Minutes"]) add(name, confirmed);
  for (const name of ["_Used Times", "_Total Used Times"]) add(name, 1);
  const times = CConfig.DWordToSigned(person.ext.ReadDWord(balance, "_Remaining Times"));
  if (times > 0) add("_Remaining Times", -1);
}

function markDays(company: Company, request: Request, days: DayBook): void {
  const leave = request.form.ObtainSubkey("Leave Info");
  const person = company.people.get(leave.ReadDWord("", "Employee"));
  const at = (end: "Begin" | "End") =>
    Number(leave.ReadQWord("", `${end} Day`)) / 60_000_000 + leave.ReadDWord("", `${end} Offset`);
  if (!person) return;
  const { id, scheme } = request;
  days.affect(person, { id, type: scheme.type, info: summaryOf(request).join(), span: [at("Begin"), at("End")] });
}

/** The cells from which the client makes the line in its lists. */
function summaryOf(request: Request): (string | number)[] {
  const leave = request.form.ObtainSubkeyIfExist("Leave Info");
  const { asked, confirmed, dayLength } = minutesOf(request);
  const approved = request.state === State.approved ? [confirmed, 1] : [0, 0];
  const [day, type] = [leave.ReadQWord("", "Begin Day"), leave.ReadDWord("", "Vacation Type")];
  return [day, type, asked, ...approved, `${asked}/${dayLength * 60}`, leave.ReadString("", "Reason")];
}

export function addLeave(company: Company, days: DayBook): void {
  const approvesType = { "Binding Vacation Type": { "Binding Vacation Type": true } };
  const scheme = requestsOf(company).addScheme({
    name: "请假",
    type: requestTypes.nLeaveWftId,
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
    extInfo: summaryOf,
    steps: [
      { path: "M,1", args: approvesType, fields: { "Vacation Approve": { "Binding Vacation Type": "bool" } } },
      { path: "R,2", fields: { "HR Confirm": { "Adj. Mintues": "dword", Remarks: "text" } } },
    ],
    approved(request) {
      takeFromBalance(company, request);
      markDays(company, request, days);
    },
  });

  /** Somebody was away for a day, some weeks ago. */
  for (const { id, account } of company.people.values()) {
    if (!account) continue;
    const date = new Date(Date.now() - (30 + id) * 86_400_000);
    while ([0, 6].includes(date.getUTCDay())) date.setUTCDate(date.getUTCDate() - 1);
    const day = BigInt(GetUTCSecond(FormatUTCDate(date)));
    const span = { "Begin Day": day, "End Day": day, "End Offset": wholeDay };
    const leave = { Employee: id, "Vacation Type": 3, ...span, "!Duration": "480,8", Reason: "搬家" };
    requestsOf(company).seed({ scheme, applicant: id, state: State.approved, days: 40, form: { "Leave Info": leave } });
  }
}
