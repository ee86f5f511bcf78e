import { defineView } from "#forms";
import { pageGlobals } from "./globals.ts";
import module from "./module.json";
import { addPrintButton } from "./print.ts";
import { CWftExpense, claim } from "./requests/claim.ts";
import { CWftLoan, loan } from "./requests/loan.ts";
import { CWftPayment, paymentRequest } from "./requests/payment-request.ts";
import { CWftPurchase, purchase } from "./requests/purchase.ts";
import { CWftRepayment, repayment } from "./requests/repayment.ts";
import { CWftUsage, usage } from "./requests/usage.ts";

defineView(module.name, {
  requests: [paymentRequest, loan, usage, purchase, claim, repayment],
  globals: {
    ...pageGlobals,
    "QXMS.MODEL": { CWftExpense, CWftLoan, CWftRepayment, CWftPayment, CWftPurchase, CWftUsage },
  },
});
addPrintButton(purchase.id, "PrintPurchase");
addPrintButton(usage.id, "PrintUsage");
