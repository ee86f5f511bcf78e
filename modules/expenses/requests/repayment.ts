/** Repayment: money that goes back to the company, with the loans and expenses that it settles. */
import { defineWorkflow, fieldSet, formModel, request } from "#forms";
import { requestTypes } from "../request-types.ts";
import { amountLines, followAmounts } from "./amount-lines.ts";
import { applicant, followApplicant, headNames, payer, precursor } from "./applicant.ts";
import { totalsList } from "./totals.ts";

const repaymentType = requestTypes.nRepaymentWftId;

/** An approved request that is about the reader; "<None>" is an answer too. */
const settled = (title: number, nWfType: number) =>
  request(
    ["fin_exp.repay.details.grid", title],
    { nExportFor: 4, nState: 3, nWfType },
    { start: () => "", link: "always" },
  );

const sections = {
  "Repayment Info": fieldSet("dlg.fin_exp.repay.Repayment Info", {
    Precursor: precursor(repaymentType),
    Employee: applicant.Employee,
    Telephone: applicant.Telephone,
    "!Branch": applicant["!Branch"],
    "!Department": applicant["!Department"],
    "Receive Dpt.": payer("fin_exp.repay.Received Department:"),
    "!Site": applicant["!Site"],
    "!Manager": applicant["!Manager"],
    "Cost Center": applicant["Cost Center"],
  }),
  Details: fieldSet("fin_exp.repay.Details", {
    Grid: amountLines("fin_exp.repay.details.grid", "Desc", {
      "Loan Proc": settled(0, requestTypes.nLoanWftId),
      "Exp. Proc": settled(1, requestTypes.nExpenseWftId),
    }),
  }),
  Subtotal: fieldSet("fin_exp.repay.Subtotal", { Grid: totalsList("Subtotal") }),
};

export class CWftRepayment extends formModel(sections, headNames) {}

export const repayment = defineWorkflow({
  id: repaymentType,
  title: "fin_exp.Repayment WF",
  model: CWftRepayment,
  tables: ({ models }) => [models.mdlFinMgr],
  rules: {
    "Repayment Info"(form) {
      const head = form.fields["Repayment Info"];
      followApplicant(form, head, head["Receive Dpt."]);
    },
    Details(form) {
      form.fields.Details.Grid.each(({ "Loan Proc": loan, "Exp. Proc": expense }) => {
        const needOne = () => {
          expense.required = loan.value === "";
        };
        form.on([loan], needOne);
        needOne();
      });
      followAmounts(form, form.fields);
    },
  },
});
