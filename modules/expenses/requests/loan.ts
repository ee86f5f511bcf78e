/** Loan: an employee borrows money from the company. */
import { defineWorkflow, fieldSet, formModel, selectOnlyChoice } from "#forms";
import { requestTypes } from "../request-types.ts";
import { amountRows, bindAmounts } from "./amount-rows.ts";
import { applicant, bindApplicant, extraGetters, payer, precursor } from "./applicant.ts";
import { optionField } from "./choices.ts";
import { bindPayment, paymentFields, setCardChoices } from "./payment.ts";
import { totalsField } from "./totals.ts";

const loanTypeId = requestTypes.nLoanWftId;

const sections = {
  "Loan Info": fieldSet("dlg.fin_exp.loan.Loan Info", {
    Precursor: precursor(loanTypeId),
    Type: optionField("fin_exp.loan.Type:", "Loan Type"),
    Employee: applicant.Employee,
    Telephone: applicant.Telephone,
    "!Branch": applicant["!Branch"],
    "!Department": applicant["!Department"],
    "!Manager": applicant["!Manager"],
    "!Site": applicant["!Site"],
    "Pay Department": payer(),
    "Cost Center": applicant["Cost Center"],
  }),
  Details: fieldSet("fin_exp.loan.Details", {
    Grid: amountRows("fin_exp.loan.details.grid", "Purpose"),
  }),
  Subtotal: fieldSet("fin_exp.loan.Subtotal", { ...paymentFields, Grid: totalsField("Currency") }),
};

export class CWftLoan extends formModel(sections, extraGetters) {}

export const loan = defineWorkflow({
  id: loanTypeId,
  title: "fin_exp.Loan WF",
  model: CWftLoan,
  tables: ({ models }) => [models.mdlFinMgr],
  rules: {
    "Loan Info"(form) {
      const { "Loan Info": head, Subtotal } = form.fields;
      bindApplicant(form, head, head["Pay Department"], (person) => setCardChoices(Subtotal, person));
      selectOnlyChoice(head.Type);
    },
    Details: (form) => bindAmounts(form, form.fields),
    Subtotal: (form) => bindPayment(form, form.fields.Subtotal, form.fields["Loan Info"].Employee),
  },
});
