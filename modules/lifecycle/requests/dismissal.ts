/** Dismissal of an employee, proposed by a manager. */
import { defineFormModel, defineRequestType, fieldSet, textArea } from "#forms";
import { autofillEmployeeSection, linkPrecursorOfCopiedRequest, omitBranchFromDepartment } from "./employee-section.ts";
import { scoreFields, scoreGetters } from "./scores.ts";
import {
  employmentRequestsQuery,
  makeContractEndField,
  makeEmployeeDetailFields,
  makeEmployeeDetailNaming,
  makeEmployeeField,
  makeHireDayField,
  makePrecursorField,
  makeUserStatusField,
  makeUserTypeField,
} from "./snapshot-fields.ts";

const employeeDetailNaming = makeEmployeeDetailNaming("UserFire");

/**
 * "!HireDate" is editable and required, unlike in the shared defaults, so it can be typed even if
 * the employee's record fails to load. A typed day is kept when the record arrives later, because
 * just empty details are filled.
 */
const dismissalSections = {
  Employee: fieldSet("hr_em.wf.Employee", {
    Precursor: makePrecursorField({ nExportFor: 3, ...employmentRequestsQuery }),
    UID: makeEmployeeField(),
    ...makeEmployeeDetailFields(employeeDetailNaming),
    "!Type": makeUserTypeField(employeeDetailNaming, { legacyNames: "UserType" }),
    "!HireDate": makeHireDayField(employeeDetailNaming, { readOnly: false, required: true }),
    "!Status": makeUserStatusField(employeeDetailNaming),
    "!EndDate": makeContractEndField(employeeDetailNaming),
  }),
  Suggestion: fieldSet("hr_em.wf.Manager Suggestion", { Reason: textArea("hr_em.fire.Reason:"), ...scoreFields }),
};

export class CWftFire extends defineFormModel(dismissalSections, {
  ...scoreGetters,
  GetEmployee: "GetUID",
}) {
  /**
   * The same object as iSuggestion under a second name.
   */
  get iEvaluation() {
    return this.iSuggestion;
  }
}

/**
 * No extra fields or fill function are passed, so a change of employee affects the details and the
 * precursor alone. A copied request takes over the precursor of the old one through
 * prepareSuccessor.
 */
export const dismissalRequestType = defineRequestType({
  id: 66311,
  title: "hr_em.Fire WF",
  model: CWftFire,
  rules: { Employee: (form) => autofillEmployeeSection(form, form.fields.Employee) },
  shownRules: { Employee: omitBranchFromDepartment },
  prepareSuccessor: linkPrecursorOfCopiedRequest,
});
