/** The module's request types. */
import { claim } from "./claim.ts";
import { loan } from "./loan.ts";
import { paymentRequest } from "./payment-request.ts";
import { purchase } from "./purchase.ts";
import { repayment } from "./repayment.ts";
import { usage } from "./usage.ts";

export const expenseRequestTypes: readonly { id: number; title: string; model: unknown }[] = [
  paymentRequest,
  loan,
  usage,
  purchase,
  claim,
  repayment,
];
