/** Corrections of leave balances on the practice server: manual, after a leave or trip, or as compensation. */
import type { CConfig } from "#records";
import type { Company } from "../../../server/company.ts";
import { localize } from "../../../server/localize.ts";
import { requestStoreOf, type StoredRequest } from "../../../server/requests.ts";
import type { ColumnTree } from "../../../server/trees.ts";
import { requestTypeIds } from "../request-types.ts";
import { addToBalance, employeeOf, makeEmployeeIdReader, remainingVacationUsesOf } from "./requests-common.ts";

/**
 * Used both as the applicant's section and as the approver's fields. addAdjustmentSchemes
 * recognises the manual scheme by this very object, so a copy with the same columns would not do.
 */
const adjustmentColumns: ColumnTree = {
  "Vacation Adj.": {
    "Remaining Minutes Detla": "dword",
    "Roll-in Minutes Detla": "dword",
    "Remaining Times Detla": "dword",
    Remarks: "text",
  },
};
const spanColumns = {
  "Begin Day": "qword",
  "Begin Offset": "dword",
  "End Day": "qword",
  "End Offset": "dword",
} as const;

/** In a manual correction, the applicant enters the amounts. In all others, the approver does. */
const adjustmentSchemes: { name: string; phrase: string; sections: ColumnTree }[] = [
  {
    name: localize("假期调整|Leave Balance Adjustment"),
    phrase: "vacation balance adjustment",
    sections: adjustmentColumns,
  },
  {
    name: localize("销假|Early Return from Leave"),
    phrase: "back from leave early",
    sections: { "Leave Info": { "Actual Dur.": "qword", Precursor: "qword", ...spanColumns } },
  },
  {
    name: localize("出差补休|Time Off after a Trip"),
    phrase: "days off after a business trip",
    sections: { "Travel Info": { Precursor: "qword", Days: "dword" } },
  },
  {
    name: localize("假期补偿|Leave Compensation"),
    phrase: "vacation compensation",
    sections: { "Compensation Info": { "Comp. Minutes": "dword" } },
  },
];

/** Returns the section with the adjustment: the latest approver's, or the applicant's if no approver has entered one. */
function findLatestAdjustment({ form, decisions }: StoredRequest): CConfig {
  // The forms are in order of entry, the applicant's first, so findLast meets the latest
  // approver's before the earlier ones. If none has the section, the form itself is returned, and
  // callers need no test for null.
  const forms = [form, ...decisions.map((decision) => decision.form)];
  return forms.findLast((one) => one.IsSubkeyExist("Vacation Adj."))?.ObtainSubkey("Vacation Adj.") ?? form;
}
/**
 * Negative changes arrive as unsigned 32-bit numbers, and "| 0" gives them their sign back:
 * 4294967236 becomes -60.
 */
const readSignedNumber = (tree: CConfig, name: string): number => tree.ReadDWord("", name) | 0;

export function addAdjustmentSchemes(company: Company): void {
  for (const { name, phrase: searchWords, sections } of adjustmentSchemes) {
    // Compares identity, not content. It decides whether the approver gets the adjustment fields
    // too; in the manual scheme the applicant has already filled them in.
    const isManualAdjustment = sections === adjustmentColumns;
    // The schemes share one request type, so the type alone doesn't tell a manual correction from
    // a compensation.
    requestStoreOf(company).addScheme({
      name,
      searchWords,
      type: requestTypeIds.nChangeVaTypeWftId,
      columns: {
        "Vacation Info": { Precursor: "qword", Employee: "dword", "Vacation Type": "dword", Reason: "text" },
        ...sections,
      },
      steps: [{ approverCode: "R,2", ...(!isManualAdjustment && { fields: adjustmentColumns }) }],
      targetIdOf: makeEmployeeIdReader("Vacation Info"),
      // The employee found is discarded. The check fails only if the lookup throws.
      checkRequest: ({ form }) => void employeeOf(company, form.ObtainSubkey("Vacation Info")),
      makeSummaryValues(request) {
        const vacationInfo = request.form.getSubkeyOrEmpty("Vacation Info");
        const adjustment = findLatestAdjustment(request);
        // The second item of the comma-separated text is the length of a day in hours; multiplied
        // by 60 below, it stands in minutes beside the change. A change of -60 with a length of 8
        // is shown as "-60/480", and a missing item counts as 0.
        const [, dayLength = "0"] = adjustment.ReadString("", "!AdjDurationsResult").split(",");
        const adjustmentMinutes = readSignedNumber(adjustment, "Remaining Minutes Detla");
        // Text that isn't a number gives NaN, which "|| 0" turns into no change.
        const addedVacationUses = Number(adjustment.ReadString("", "!AdjTimes")) || 0;
        const adjustmentCells = [
          vacationInfo.ReadDWord("", "Vacation Type"),
          adjustmentMinutes,
          addedVacationUses,
          `${adjustmentMinutes}/${Number(dayLength) * 60}`,
        ];
        return [...adjustmentCells, vacationInfo.ReadString("", "Reason"), ""];
      },
      // The balance changes only here, on approval. The amounts come from the same lookup as the
      // summary, so what is booked is what was shown.
      onApproved(request) {
        const vacationInfo = request.form.ObtainSubkey("Vacation Info");
        const adjustment = findLatestAdjustment(request);
        const [person, type] = [employeeOf(company, vacationInfo), vacationInfo.ReadDWord("", "Vacation Type")];
        // A remaining count of -1 stands for no limit. Adding 2 uses to it would give 1 and so
        // turn it into a real limit, which is why the change is 0 in that case. The minutes are
        // still booked.
        const isUnlimited = remainingVacationUsesOf(person, type) === -1;
        addToBalance(person, type, {
          "_Remaining Minutes": readSignedNumber(adjustment, "Remaining Minutes Detla"),
          "_Roll-in Minutes": readSignedNumber(adjustment, "Roll-in Minutes Detla"),
          "_Remaining Times": isUnlimited ? 0 : Number(adjustment.ReadString("", "!AdjTimes")) || 0,
        });
      },
    });
  }
}
