/** The module's request types. */
import { claimRequestType } from "./claim.ts";
import { loanRequestType } from "./loan.ts";
import { paymentRequestType } from "./payment-request.ts";
import { purchaseRequestType } from "./purchase.ts";
import { repaymentRequestType } from "./repayment.ts";
import { equipmentUsageRequestType } from "./usage.ts";

/**
 * `unknown` hides the models' different types, so that all fit into one list. `readonly` keeps
 * importing code from adding, removing or reordering entries at compile time.
 */
export const expenseRequestTypes: readonly { id: number; title: string; model: unknown }[] = [
  paymentRequestType,
  loanRequestType,
  equipmentUsageRequestType,
  purchaseRequestType,
  claimRequestType,
  repaymentRequestType,
];
