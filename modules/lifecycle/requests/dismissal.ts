/** Dismissal of an employee, proposed by a manager. */
import { defineWorkflow, fieldSet, formModel, textArea } from "#forms";
import { autofillEmployeeSection, linkSamePrecursor, omitBranchFromDepartment } from "./employee-section.ts";
import { scoreFields, scoreGetters } from "./scores.ts";
import {
  employmentRequestsQuery,
  makeContractEndField,
  makeDetailNaming,
  makeEmployeeDetailFields,
  makeEmployeeField,
  makeHireDayField,
  makePrecursorField,
  makeUserStatusField,
  makeUserTypeField,
} from "./snapshot-fields.ts";

const detailNaming = makeDetailNaming("UserFire");

const dismissalSections = {
  Employee: fieldSet("hr_em.wf.Employee", {
    Precursor: makePrecursorField({ nExportFor: 3, ...employmentRequestsQuery }),
    UID: makeEmployeeField(),
    ...makeEmployeeDetailFields(detailNaming),
    "!Type": makeUserTypeField(detailNaming, { legacyNames: "UserType" }),
    "!HireDate": makeHireDayField(detailNaming, { readOnly: false, required: true }),
    "!Status": makeUserStatusField(detailNaming),
    "!EndDate": makeContractEndField(detailNaming),
  }),
  Suggestion: fieldSet("hr_em.wf.Manager Suggestion", { Reason: textArea("hr_em.fire.Reason:"), ...scoreFields }),
};

export class CWftFire extends formModel(dismissalSections, {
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
  rules: { Employee: (form) => autofillEmployeeSection(form, form.fields.Employee) },
  shownRules: { Employee: omitBranchFromDepartment },
  prepareSuccessor: linkSamePrecursor,
});
