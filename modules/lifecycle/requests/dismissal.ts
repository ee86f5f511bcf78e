/** A manager proposes to dismiss somebody. */
import { defineWorkflow, fieldSet, formModel, textArea } from "#forms";
import { citeSamePrecursor, followPerson, placeBelowBranch } from "./follow-person.ts";
import {
  contractEndFact,
  employee,
  employments,
  hireDay,
  named,
  precursor,
  presentData,
  statusFact,
  typeFact,
} from "./present-data.ts";
import { scoreGetters, scores } from "./scores.ts";

const by = named("UserFire");

const sections = {
  Employee: fieldSet("hr_em.wf.Employee", {
    Precursor: precursor({ nExportFor: 3, ...employments }),
    UID: employee(),
    ...presentData(by),
    "!Type": typeFact(by, { legacyNames: "UserType" }),
    "!HireDate": hireDay(by, { readOnly: false, required: true }),
    "!Status": statusFact(by),
    "!EndDate": contractEndFact(by),
  }),
  Suggestion: fieldSet("hr_em.wf.Manager Suggestion", { Reason: textArea("hr_em.fire.Reason:"), ...scores }),
};

export class CWftFire extends formModel(sections, {
  ...scoreGetters,
  GetEmployee: "GetUID",
}) {
  get iEvaluation() {
    return this.iSuggestion;
  }
}

export const dismissal = defineWorkflow({
  id: 66311,
  title: "hr_em.Fire WF",
  model: CWftFire,
  rules: { Employee: (form) => followPerson(form, form.fields.Employee) },
  shownRules: { Employee: placeBelowBranch },
  prepareSuccessor: citeSamePrecursor,
});
