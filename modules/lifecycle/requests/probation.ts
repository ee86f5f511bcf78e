/** End of a probation: a manager proposes to confirm or to dismiss the employee. */
import { choice, date, defineFormModel, defineRequestType, fieldSet, makeChoicesFromRows, textArea } from "#forms";
import { autofillEmployeeSection, linkPrecursorOfCopiedRequest, omitBranchFromDepartment } from "./employee-section.ts";
import { toServerDay } from "./getters.ts";
import { makeManagerSuggestionField, scoreFields, scoreGetters } from "./scores.ts";
import {
  makeEmployeeDetailFields,
  makeEmployeeDetailNaming,
  makeEmployeeField,
  makeEmployeeStatusChoices,
  makePrecursorField,
} from "./snapshot-fields.ts";

/**
 * Used as the `nStatus` filter of the `UID` picker, so the list holds employees who have this
 * status now. It is independent of the `Status` field, which holds the proposed status.
 */
const userStatusOnProbation = 2;

const probationSections = {
  Employee: fieldSet("hr_em.wf.Employee", {
    Precursor: makePrecursorField({ nExportFor: 3, nState: 3, nWfType: 66305 }),
    UID: makeEmployeeField({
      choices: ({ models }) =>
        makeChoicesFromRows(models.GetUserMgr().listUserChoices({ nStatus: userStatusOnProbation })),
    }),
    ...makeEmployeeDetailFields(makeEmployeeDetailNaming("UserHireOrFire")),
    Status: choice("dword", "usr.Status:", {
      required: true,
      // A new form proposes status 0. The choices are cut to two texts, where
      // makeEmployeeStatusChoices would give nine by default.
      start: () => 0,
      choices: () => makeEmployeeStatusChoices(2),
    }),
    "Effective Day": date("hr_em.wf.Effective Day:", { required: true }),
  }),
  Suggestion: fieldSet("hr_em.wf.Manager Suggestion", {
    Positive: makeManagerSuggestionField("hr_em.prob.Type:", "hr_em.prob.lst_type"),
    Reason: textArea("hr_em.prob.Reason:"),
    ...scoreFields,
  }),
};

export class CWftHireOrFire extends defineFormModel(probationSections, {
  ...scoreGetters,
  GetEmployee: "GetUID",
  GetEffectiveDay: ({ Employee }) => toServerDay(Employee["Effective Day"], "0"),
  // This is the saved copy of the employee's type. `??` keeps a type of 0 and turns only a lacking
  // value into "".
  GetType: ({ Employee }) => Employee["!Type"].value ?? "",
  // A saved false stays false; only a lacking value counts as true.
  GetPositive: ({ Suggestion }) => Suggestion.Positive.value ?? true,
}) {
  /**
   * The scores are spread into the `Suggestion` section, so `iEvaluation.nPerformance` is read
   * from the suggestion's own members.
   */
  get iEvaluation() {
    return this.iSuggestion;
  }
}

/**
 * The id is 0x00010303, which employmentRequestsQuery lists; both must change together.
 */
export const probationRequestType = defineRequestType({
  id: 66307,
  title: "hr_em.Probation WF",
  model: CWftHireOrFire,
  rules: { Employee: (form) => autofillEmployeeSection(form, form.fields.Employee) },
  shownRules: { Employee: omitBranchFromDepartment },
  prepareSuccessor: linkPrecursorOfCopiedRequest,
});
