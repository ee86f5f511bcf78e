/** Payment request: the company pays a third party. */
import { defineWorkflow, fieldSet, formModel, selectOnlyChoice, textBox } from "#forms";
import { requestTypes } from "../request-types.ts";
import { amountRows, bindAmounts } from "./amount-rows.ts";
import { applicant, bindApplicant, extraGetters, payer, precursor, requiredIfPresent } from "./applicant.ts";
import { optionField } from "./choices.ts";
import { totalsField } from "./totals.ts";

/** Offers approved and rejected payment requests and approved purchases. */
const offeredRequestTypes = "0x00020114/3,0x00020114/4,0x00020115/3";

const sections = {
  "Payment Info": fieldSet("dlg.fin_exp.pay.Pay Info", {
    Precursor: precursor({ stWfTypes: offeredRequestTypes }),
    Type: optionField("fin_exp.pay.Type:", "Payment Type"),
    Employee: applicant.Employee,
    Telephone: textBox("fin_exp.wf.Telephone:", requiredIfPresent),
    "!Branch": applicant["!Branch"],
    "!Department": applicant["!Department"],
    "!Site": applicant["!Site"],
    "!Manager": applicant["!Manager"],
    "Pay Department": payer(),
    "Cost Center": applicant["Cost Center"],
  }),
  Details: fieldSet("fin_exp.pay.Details", {
    Grid: amountRows("fin_exp.pay.details.grid", "Desc"),
  }),
  Subtotal: fieldSet("fin_exp.pay.Subtotal", {
    Payee: textBox("fin_exp.pay.Payee:", { required: true }),
    "Account Info": textBox("fin_exp.pay.Account Info:", { required: true }),
    Grid: totalsField("Currency"),
  }),
};

export class CWftPayment extends formModel(sections, extraGetters) {}

export const paymentRequest = defineWorkflow({
  id: requestTypes.nPaymentWftId,
  title: "fin_exp.Payment WF",
  model: CWftPayment,
  tables: ({ models }) => [models.mdlFinMgr],
  prepareSuccessor: false,
  rules: {
    "Payment Info"(form) {
      const head = form.fields["Payment Info"];
      bindApplicant(form, head, head["Pay Department"]);
      selectOnlyChoice(head.Type);
    },
    Details: (form) => bindAmounts(form, form.fields),
  },
});
