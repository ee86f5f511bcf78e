/** Dismissal of an employee, proposed by a manager. */
import { defineWorkflow, fieldSet, formModel, textArea } from "#forms";
import { bindEmployeeSection, linkSamePrecursor, omitBranchFromDepartment } from "./employee-section.ts";
import { scoreGetters, scores } from "./scores.ts";
import {
  contractEndDetail,
  detailNames,
  employee,
  employments,
  hireDay,
  precursor,
  snapshotFields,
  statusDetail,
  typeDetail,
} from "./snapshot-fields.ts";

const names = detailNames("UserFire");

const sections = {
  Employee: fieldSet("hr_em.wf.Employee", {
    Precursor: precursor({ nExportFor: 3, ...employments }),
    UID: employee(),
    ...snapshotFields(names),
    "!Type": typeDetail(names, { legacyNames: "UserType" }),
    "!HireDate": hireDay(names, { readOnly: false, required: true }),
    "!Status": statusDetail(names),
    "!EndDate": contractEndDetail(names),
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
  rules: { Employee: (form) => bindEmployeeSection(form, form.fields.Employee) },
  shownRules: { Employee: omitBranchFromDepartment },
  prepareSuccessor: linkSamePrecursor,
});
