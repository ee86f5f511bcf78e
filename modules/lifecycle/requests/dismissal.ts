/** Dismissal of an employee, proposed by a manager. */
import { defineWorkflow, fieldSet, formModel, textArea } from "#forms";
import { bindEmployeeSection, linkSamePrecursor, omitBranchFromDepartment } from "./employee-section.ts";
import { scoreFields, scoreGetters } from "./scores.ts";
import {
  employmentQuery,
  makeContractEndDetail,
  makeDetailNames,
  makeEmployeeField,
  makeHireDayDetail,
  makePrecursorField,
  makeSnapshotFields,
  makeStatusDetail,
  makeTypeDetail,
} from "./snapshot-fields.ts";

const detailNames = makeDetailNames("UserFire");

const sections = {
  Employee: fieldSet("hr_em.wf.Employee", {
    Precursor: makePrecursorField({ nExportFor: 3, ...employmentQuery }),
    UID: makeEmployeeField(),
    ...makeSnapshotFields(detailNames),
    "!Type": makeTypeDetail(detailNames, { legacyNames: "UserType" }),
    "!HireDate": makeHireDayDetail(detailNames, { readOnly: false, required: true }),
    "!Status": makeStatusDetail(detailNames),
    "!EndDate": makeContractEndDetail(detailNames),
  }),
  Suggestion: fieldSet("hr_em.wf.Manager Suggestion", { Reason: textArea("hr_em.fire.Reason:"), ...scoreFields }),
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
