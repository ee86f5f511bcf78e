/** Loan: an employee borrows money from the company. */
import { defineFormModel, defineRequestType, fieldSet, selectOnlyChoice } from "#forms";
import { requestTypeIds } from "../request-types.ts";
import { amountRowsField, bindTotalsToAmountRows } from "./amount-rows.ts";
import {
  applicantFields,
  fillApplicantFields,
  getterNameByOldName,
  payingDepartmentField,
  precursorField,
} from "./applicant.ts";
import { schemeOptionChoiceField } from "./choices.ts";
import { bindCardFieldToPaymentMethod, paymentFields, setCardChoices } from "./payment.ts";
import { totalsListField } from "./totals.ts";

/**
 * precursorField receives this id and loanRequestType is registered under it, so both name the
 * same type.
 */
const loanTypeId = requestTypeIds.nLoanWftId;

/**
 * These section and field names also appear in stored loans and as keys of the rules below, so
 * they have to change together.
 */
const formSections = {
  "Loan Info": fieldSet("dlg.fin_exp.loan.Loan Info", {
    Precursor: precursorField(loanTypeId),
    Type: schemeOptionChoiceField("fin_exp.loan.Type:", "Loan Type"),
    Employee: applicantFields.Employee,
    Telephone: applicantFields.Telephone,
    "!Branch": applicantFields["!Branch"],
    "!Department": applicantFields["!Department"],
    "!Manager": applicantFields["!Manager"],
    "!Site": applicantFields["!Site"],
    "Pay Department": payingDepartmentField(),
    "Cost Center": applicantFields["Cost Center"],
  }),
  Details: fieldSet("fin_exp.loan.Details", {
    Grid: amountRowsField("fin_exp.loan.details.grid", "Purpose"),
  }),
  Subtotal: fieldSet("fin_exp.loan.Subtotal", { ...paymentFields, Grid: totalsListField("Currency") }),
};

/**
 * Needs no constructor of its own: "Loan Info" is the one section with a Precursor field, so there
 * is no choice to make as there is for a claim.
 */
export class CWftLoan extends defineFormModel(formSections, getterNameByOldName) {}

export const loanRequestType = defineRequestType({
  id: loanTypeId,
  title: "fin_exp.Loan WF",
  model: CWftLoan,
  tables: ({ models }) => [models.mdlFinMgr],
  rules: {
    "Loan Info"(form) {
      const { "Loan Info": applicantSection, Subtotal } = form.fields;
      // Cards are set from the person found for the Employee field, so a loan entered for somebody
      // else offers that person's cards.
      fillApplicantFields(form, applicantSection, applicantSection["Pay Department"], (person) =>
        setCardChoices(Subtotal, person),
      );
      selectOnlyChoice(applicantSection.Type);
    },
    // Takes all sections, because the amounts are in Details and their totals in Subtotal.
    Details: (form) => bindTotalsToAmountRows(form, form.fields),
    Subtotal: (form) => bindCardFieldToPaymentMethod(form, form.fields.Subtotal, form.fields["Loan Info"].Employee),
  },
});
