/** Corrections of leave balances on the practice server: manual, after a leave or trip, or as compensation. */
import type { CConfig } from "#records";
import type { Company } from "../../../server/company.ts";
import { type Request, requestsOf } from "../../../server/requests.ts";
import { say } from "../../../server/say.ts";
import type { ColumnTree } from "../../../server/trees.ts";
import { requestTypeIds } from "../request-types.ts";
import { addToBalance, employeeIdIn, employeeOf, remainingTimes } from "./requests-common.ts";

const adjustment: ColumnTree = {
  "Vacation Adj.": {
    "Remaining Minutes Detla": "dword",
    "Roll-in Minutes Detla": "dword",
    "Remaining Times Detla": "dword",
    Remarks: "text",
  },
};
const span = { "Begin Day": "qword", "Begin Offset": "dword", "End Day": "qword", "End Offset": "dword" } as const;

/** In a manual correction, the applicant enters the amounts. In all others, the approver does. */
const schemes: { name: string; phrase: string; sections: ColumnTree }[] = [
  { name: say("假期调整|Leave Balance Adjustment"), phrase: "vacation balance adjustment", sections: adjustment },
  {
    name: say("销假|Early Return from Leave"),
    phrase: "back from leave early",
    sections: { "Leave Info": { "Actual Dur.": "qword", Precursor: "qword", ...span } },
  },
  {
    name: say("出差补休|Time Off after a Trip"),
    phrase: "days off after a business trip",
    sections: { "Travel Info": { Precursor: "qword", Days: "dword" } },
  },
  {
    name: say("假期补偿|Leave Compensation"),
    phrase: "vacation compensation",
    sections: { "Compensation Info": { "Comp. Minutes": "dword" } },
  },
];

/** Returns the section with the adjustment: the latest approver's, or the applicant's if no approver has entered one. */
function latestAdjustment({ form, decisions }: Request): CConfig {
  const forms = [form, ...decisions.map((decision) => decision.form)];
  return forms.findLast((one) => one.IsSubkeyExist("Vacation Adj."))?.ObtainSubkey("Vacation Adj.") ?? form;
}
const signed = (tree: CConfig, name: string): number => tree.ReadDWord("", name) | 0;

export function addAdjustmentScheme(company: Company): void {
  for (const { name, phrase, sections } of schemes) {
    const isManual = sections === adjustment;
    requestsOf(company).addScheme({
      name,
      phrase,
      type: requestTypeIds.nChangeVaTypeWftId,
      columns: {
        "Vacation Info": { Precursor: "qword", Employee: "dword", "Vacation Type": "dword", Reason: "text" },
        ...sections,
      },
      steps: [{ path: "R,2", ...(!isManual && { fields: adjustment }) }],
      target: employeeIdIn("Vacation Info"),
      check: ({ form }) => void employeeOf(company, form.ObtainSubkey("Vacation Info")),
      extInfo(request) {
        const info = request.form.ObtainSubkeyIfExist("Vacation Info");
        const adjusted = latestAdjustment(request);
        const [, dayLength = "0"] = adjusted.ReadString("", "!AdjDurationsResult").split(",");
        const minutes = signed(adjusted, "Remaining Minutes Detla");
        const times = Number(adjusted.ReadString("", "!AdjTimes")) || 0;
        const cells = [info.ReadDWord("", "Vacation Type"), minutes, times, `${minutes}/${Number(dayLength) * 60}`];
        return [...cells, info.ReadString("", "Reason"), ""];
      },
      approved(request) {
        const info = request.form.ObtainSubkey("Vacation Info");
        const adjusted = latestAdjustment(request);
        const [person, type] = [employeeOf(company, info), info.ReadDWord("", "Vacation Type")];
        const isAnyNumber = remainingTimes(person, type) === -1;
        addToBalance(person, type, {
          "_Remaining Minutes": signed(adjusted, "Remaining Minutes Detla"),
          "_Roll-in Minutes": signed(adjusted, "Roll-in Minutes Detla"),
          "_Remaining Times": isAnyNumber ? 0 : Number(adjusted.ReadString("", "!AdjTimes")) || 0,
        });
      },
    });
  }
}
