/** Loan: money that somebody borrows from the company. */
import { defineWorkflow, fieldSet, formModel, selectOnlyChoice } from "#forms";
import { requestTypes } from "../request-types.ts";
import { amountLines, followAmounts } from "./amount-lines.ts";
import { applicant, followApplicant, headNames, payer, precursor } from "./applicant.ts";
import { oneListed } from "./offered.ts";
import { followPayment, offerCards, payment } from "./payment.ts";
import { totalsList } from "./totals.ts";

const loanType = requestTypes.nLoanWftId;

const sections = {
  "Loan Info": fieldSet("dlg.fin_exp.loan.Loan Info", {
    Precursor: precursor(loanType),
    Type: oneListed("fin_exp.loan.Type:", "Loan Type"),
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
    Grid: amountLines("fin_exp.loan.details.grid", "Purpose"),
  }),
  Subtotal: fieldSet("fin_exp.loan.Subtotal", { ...payment, Grid: totalsList("Currency") }),
};

export class CWftLoan extends formModel(sections, headNames) {}

export const loan = defineWorkflow({
  id: loanType,
  title: "fin_exp.Loan WF",
  model: CWftLoan,
  tables: ({ models }) => [models.mdlFinMgr],
  rules: {
    "Loan Info"(form) {
      const { "Loan Info": head, Subtotal } = form.fields;
      followApplicant(form, head, head["Pay Department"], (person) => offerCards(Subtotal, person));
      selectOnlyChoice(head.Type);
    },
    Details: (form) => followAmounts(form, form.fields),
    Subtotal: (form) => followPayment(form, form.fields.Subtotal, form.fields["Loan Info"].Employee),
  },
});
