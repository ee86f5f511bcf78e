/** Repayment: an employee pays money back to the company and names the settled loans and expenses. */
import { defineFormModel, defineRequestType, type Form, fieldSet, requestPicker } from "#forms";
import { requestTypeIds } from "../request-types.ts";
import { amountRowsField, bindTotalsToAmountRows } from "./amount-rows.ts";
import {
  applicantFields,
  fillApplicantFields,
  getterNameByOldName,
  payingDepartmentField,
  precursorField,
} from "./applicant.ts";
import { totalsListField } from "./totals.ts";

/**
 * Used twice: as the id of the type, and to limit which requests the `Precursor` field offers.
 */
const repaymentTypeId = requestTypeIds.nRepaymentWftId;

/** Offers the employee's approved requests. "<None>" is a valid answer. */
const makeRepaidRequestField = (titleIndex: number, nWfType: number) =>
  requestPicker(
    ["fin_exp.repay.details.grid", titleIndex],
    { nExportFor: 4, nState: 3, nWfType },
    { start: () => "", link: "always" },
  );

/**
 * The loan and expense columns differ only in their title index and request type, and both start
 * as "", the value that `addDetailRowRules` tests for. The totals list gets "Subtotal" where a
 * payment request passes "Currency"; stored requests of the two types differ in the same way in
 * the value directly under `Subtotal`.
 */
const formSections = {
  "Repayment Info": fieldSet("dlg.fin_exp.repay.Repayment Info", {
    Precursor: precursorField(repaymentTypeId),
    Employee: applicantFields.Employee,
    Telephone: applicantFields.Telephone,
    "!Branch": applicantFields["!Branch"],
    "!Department": applicantFields["!Department"],
    "Receive Dpt.": payingDepartmentField("fin_exp.repay.Received Department:"),
    "!Site": applicantFields["!Site"],
    "!Manager": applicantFields["!Manager"],
    "Cost Center": applicantFields["Cost Center"],
  }),
  Details: fieldSet("fin_exp.repay.Details", {
    Grid: amountRowsField("fin_exp.repay.details.grid", "Desc", {
      "Loan Proc": makeRepaidRequestField(0, requestTypeIds.nLoanWftId),
      "Exp. Proc": makeRepaidRequestField(1, requestTypeIds.nExpenseWftId),
    }),
  }),
  Subtotal: fieldSet("fin_exp.repay.Subtotal", { Grid: totalsListField("Subtotal") }),
};

export class CWftRepayment extends defineFormModel(formSections, getterNameByOldName) {}

/** Each row needs a loan or an expense claim, and totals follow the rows. */
function addDetailRowRules(form: Form<typeof formSections>): void {
  // The dependency runs one way: the loan decides whether the expense claim is required, and
  // choosing an expense claim changes nothing for the loan. A new row starts with the loan "", so
  // its expense claim is required; once a loan is chosen, it becomes optional.
  form.fields.Details.Grid.each(({ "Loan Proc": loan, "Exp. Proc": expense }) => {
    const requireExpenseIfNoLoan = () => {
      expense.required = loan.value === "";
    };
    form.on([loan], requireExpenseIfNoLoan);
    // The handler above waits for a change of the loan, so without this call a row would open with
    // a requirement that doesn't match its loan.
    requireExpenseIfNoLoan();
  });
  bindTotalsToAmountRows(form, form.fields);
}

export const repaymentRequestType = defineRequestType({
  id: repaymentTypeId,
  title: "fin_exp.Repayment WF",
  model: CWftRepayment,
  tables: ({ models }) => [models.mdlFinMgr],
  rules: {
    "Repayment Info"(form) {
      const applicantSection = form.fields["Repayment Info"];
      // The receiving department takes the place that the paying department has in the other
      // request types.
      fillApplicantFields(form, applicantSection, applicantSection["Receive Dpt."]);
    },
    Details: addDetailRowRules,
  },
});
