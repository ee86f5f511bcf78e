/** Requests that change salaries. The mobile client has no forms for them. */
import type { CConfig } from "#records";
import type { Company } from "../../../server/company.ts";
import { localize } from "../../../server/localize.ts";
import { RequestState, requestStoreOf } from "../../../server/requests.ts";
import { type Push, Refusal } from "../../../server/routes.ts";
import { baseSalaryName } from "./tables.ts";

/**
 * The same value that `Payroll` reads for the base salary, so an approved request affects payslips
 * calculated afterwards.
 */
const baseSalaryPath = `#user.hr.pr.ssob.\\Salary Structure\\${baseSalaryName}`;
const sectionName = "Salary Adj.";
const employeeTextColumns = { "!UID": "text", "!Manager": "text", "!Dpt": "text", "!JobPosition": "text" } as const;

/** Returns a function that creates a request for a salary plan. */
export function addSalarySchemes(company: Company): (form: CConfig, creator: number, push: Push) => string {
  const requestStore = requestStoreOf(company);
  // An unknown person counts as having a salary of 0. `checkRequest` then refuses every new
  // salary, because none is both above 0 and at most twice 0.
  const baseSalaryOf = (person: number) =>
    company.people.get(person)?.sections.ReadDouble(baseSalaryPath, "Value") ?? 0;
  const adjustmentScheme = requestStore.addScheme({
    name: localize("调薪申请|Salary Adjustment"),
    searchWords: "salary adjustment raise",
    type: 66849,
    columns: {
      [sectionName]: {
        ...{ Precursor: "qword", UID: "dword", "Current Salary": "double", "After Adj.": "double" },
        ...{ "Benefits Changes": "text", Reason: "text", "Effective Day": "qword", ...employeeTextColumns },
      },
    },
    steps: [{ approverCode: "M,1" }],
    // The request is about the employee named in the form, who need not be the applicant.
    targetIdOf: (form) => form.ReadDWord(sectionName, "UID"),
    checkRequest: ({ form, targetId }) => {
      const [currentSalary, newSalary] = ["Current Salary", "After Adj."].map((name) =>
        form.ReadDouble(sectionName, name),
      );
      // The form carries the salary its author saw. If the stored salary has changed since, the
      // request is refused rather than based on an old figure.
      if (currentSalary !== baseSalaryOf(targetId))
        throw new Refusal("err.pr.wf.saladj.unmatched_currsal", String(currentSalary), 409);
      // The new salary must be above 0 and at most double: from 8000, 16000 passes and 16000.5
      // doesn't. The negated condition also refuses NaN, which a plain comparison with the limits
      // would let through.
      if (!(newSalary! > 0 && newSalary! <= 2 * currentSalary!))
        throw new Refusal("err.pr.wf.saladj.out_of_range", String(newSalary), 400);
    },
    // Only the base salary is written. Stored payslips keep their amounts until they are
    // recalculated.
    onApproved: ({ form, targetId }) => {
      company.people
        .get(targetId)
        ?.sections.WriteDouble(baseSalaryPath, "Value", form.ReadDouble(sectionName, "After Adj."));
    },
  });
  // Built from the salary stored at this moment, so `seedSalaries` must have run before.
  const sampleForm = {
    [sectionName]: {
      UID: 1,
      "Current Salary": baseSalaryOf(1),
      "After Adj.": baseSalaryOf(1) + 500,
      Reason: localize("转正|End of probation"),
    },
  };
  requestStore.addSampleRequest({
    scheme: adjustmentScheme,
    applicantId: 1,
    state: RequestState.approved,
    daysAgo: 200,
    form: sampleForm,
  });

  const salaryPlanScheme = requestStore.addScheme({
    name: localize("薪资方案调整|Salary Plan Adjustment"),
    searchWords: "salary plan grid adjustment",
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
    steps: [{ approverCode: "M,1" }],
    // only the server creates these requests
    mayApply: () => false,
  });
  // The new request belongs to `creator`. Its id is handed back as text, which the calling route
  // turns into a BigInt for the response.
  return (content, creator, push) => requestStore.createRequestFor(creator, salaryPlanScheme, content, push).id;
}
