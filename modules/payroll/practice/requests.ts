/** Requests that change salaries. The mobile client has no forms for them. */
import type { CConfig } from "#records";
import { type Push, Refusal } from "../../../server/area.ts";
import type { Company } from "../../../server/company.ts";
import { requestsOf, State } from "../../../server/requests.ts";
import { say } from "../../../server/say.ts";
import { baseSalary } from "./tables.ts";

const basePay = `#user.hr.pr.ssob.\\Salary Structure\\${baseSalary}`;
const section = "Salary Adj.";
const shown = { "!UID": "text", "!Manager": "text", "!Dpt": "text", "!JobPosition": "text" } as const;

/** Returns a function that creates a request for a salary plan. */
export function addSalaryRequests(company: Company): (form: CConfig, creator: number, push: Push) => string {
  const requests = requestsOf(company);
  const salaryOf = (person: number) => company.people.get(person)?.ext.ReadDouble(basePay, "Value") ?? 0;
  const adjustment = requests.addScheme({
    name: say("调薪申请|Salary Adjustment"),
    phrase: "salary adjustment raise",
    type: 66849,
    columns: {
      [section]: {
        ...{ Precursor: "qword", UID: "dword", "Current Salary": "double", "After Adj.": "double" },
        ...{ "Benefits Changes": "text", Reason: "text", "Effective Day": "qword", ...shown },
      },
    },
    steps: [{ path: "M,1" }],
    target: (form) => form.ReadDWord(section, "UID"),
    check: ({ form, target }) => {
      const [current, next] = ["Current Salary", "After Adj."].map((name) => form.ReadDouble(section, name));
      if (current !== salaryOf(target)) throw new Refusal("err.pr.wf.saladj.unmatched_currsal", String(current), 409);
      if (!(next! > 0 && next! <= 2 * current!)) throw new Refusal("err.pr.wf.saladj.out_of_range", String(next), 400);
    },
    approved: ({ form, target }) => {
      company.people.get(target)?.ext.WriteDouble(basePay, "Value", form.ReadDouble(section, "After Adj."));
    },
  });
  const form = {
    [section]: {
      UID: 1,
      "Current Salary": salaryOf(1),
      "After Adj.": salaryOf(1) + 500,
      Reason: say("转正|End of probation"),
    },
  };
  requests.seed({ scheme: adjustment, applicant: 1, state: State.approved, days: 200, form });

  const plan = requests.addScheme({
    name: say("薪资方案调整|Salary Plan Adjustment"),
    phrase: "salary plan grid adjustment",
    type: 66850,
    columns: {
      SalaryAdjustment: {
        Precursor: "qword",
        "!tblUser": "text",
        "!tblMgr": "text",
        "!tblDpt": "text",
        "!tblJob": "text",
      },
    },
    steps: [{ path: "M,1" }],
    // only the server creates these requests
    mayApply: () => false,
  });
  return (content, creator, push) => requests.createFor(creator, plan, content, push).id;
}
