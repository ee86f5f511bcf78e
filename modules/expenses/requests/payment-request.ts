/** Payment request: the company pays a third party. */
import { defineFormModel, defineRequestType, fieldSet, selectOnlyChoice, textBox } from "#forms";
import { requestTypeIds } from "../request-types.ts";
import { amountRowsField, bindTotalsToAmountRows } from "./amount-rows.ts";
import {
  applicantFields,
  fillApplicantFields,
  getterNameByOldName,
  payingDepartmentField,
  precursorField,
  requiredFieldOptions,
} from "./applicant.ts";
import { schemeOptionChoiceField } from "./choices.ts";
import { totalsListField } from "./totals.ts";

/** Offers approved and rejected payment requests and approved purchases. */
const offeredPrecursorTypes = "0x00020114/3,0x00020114/4,0x00020115/3";

/**
 * Section and field keys double as the names in stored requests: the test text for this type holds
 * `Pay Department` under `Payment Info` and `Payee` under `Subtotal`. Renaming a key would
 * therefore cut stored requests off from their values, while the label texts beside the keys can
 * change freely.
 */
const formSections = {
  "Payment Info": fieldSet("dlg.fin_exp.pay.Pay Info", {
    Precursor: precursorField({ stWfTypes: offeredPrecursorTypes }),
    Type: schemeOptionChoiceField("fin_exp.pay.Type:", "Payment Type"),
    Employee: applicantFields.Employee,
    Telephone: textBox("fin_exp.wf.Telephone:", requiredFieldOptions),
    "!Branch": applicantFields["!Branch"],
    "!Department": applicantFields["!Department"],
    "!Site": applicantFields["!Site"],
    "!Manager": applicantFields["!Manager"],
    "Pay Department": payingDepartmentField(),
    "Cost Center": applicantFields["Cost Center"],
  }),
  Details: fieldSet("fin_exp.pay.Details", {
    Grid: amountRowsField("fin_exp.pay.details.grid", "Desc"),
  }),
  Subtotal: fieldSet("fin_exp.pay.Subtotal", {
    Payee: textBox("fin_exp.pay.Payee:", { required: true }),
    "Account Info": textBox("fin_exp.pay.Account Info:", { required: true }),
    Grid: totalsListField("Currency"),
  }),
};

/**
 * The body stays empty because the sections define all the fields. The class gives the generated
 * model a name that serves both as a type and as the constructor passed to `defineRequestType`.
 */
export class CWftPayment extends defineFormModel(formSections, getterNameByOldName) {}

export const paymentRequestType = defineRequestType({
  id: requestTypeIds.nPaymentWftId,
  title: "fin_exp.Payment WF",
  model: CWftPayment,
  tables: ({ models }) => [models.mdlFinMgr],
  prepareSuccessor: false,
  rules: {
    "Payment Info"(form) {
      // The paying department goes in as a separate argument because its key differs between
      // request types: `Pay Department` here, `Receive Dpt.` in a repayment.
      const applicantSection = form.fields["Payment Info"];
      fillApplicantFields(form, applicantSection, applicantSection["Pay Department"]);
      selectOnlyChoice(applicantSection.Type);
    },
    // All sections are handed over, since the rows stand in `Details` and their totals in
    // `Subtotal`.
    Details: (form) => bindTotalsToAmountRows(form, form.fields),
  },
});
