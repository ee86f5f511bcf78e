/** Ids of the request types with a total amount, under the names that third-party code uses. */
export const requestTypeIds = {
  nExpenseWftId: 131345,
  nLoanWftId: 131346,
  nRepaymentWftId: 131347,
  nPaymentWftId: 131348,
  nPurchaseWftId: 131349,
} as const;
