/** Schemes of the expense requests on the practice server. */
import type { CConfig } from "#records";
import type { Company } from "../../../server/company.ts";
import { localize } from "../../../server/localize.ts";
import { requestStoreOf, type StoredRequest } from "../../../server/requests.ts";
import { Refusal } from "../../../server/routes.ts";
import type { Scheme } from "../../../server/schemes.ts";
import { requestTypeIds } from "../request-types.ts";
import { type CurrencyTotal, sumByCurrency } from "../requests/amounts.ts";

/** Exchange rate to the company's currency. */
type ExchangeRateLookup = (currency: number) => number;
/**
 * These texts are constants because they are both options of the schemes below and exported; a
 * form that names an option should use the same constant, so that the two can't drift apart.
 */
export const travelCategory = localize("差旅 [T]|Travel [T]");
export const travelSubCategories = ["高铁票|Train ticket", "出租车|Taxi", "酒店|Hotel"].map(localize);
export const pettyCashType = localize("备用金|Petty cash");
export const depositType = localize("押金|Deposit");
export const [electronicsCategory, monitorSubCategory] = [localize("电子设备|Electronics"), localize("显示器|Monitor")];
export const [meetingEquipmentCategory, projectorSubCategory] = [
  localize("会议设备|Meeting equipment"),
  localize("投影仪|Projector"),
];

/**
 * Reads the currency and the amount of each row and leaves the adding to sumByCurrency, the same
 * module the request forms' amounts come from. The column is a parameter because purchases add up
 * "Sum" while the others add up "Amount". A form without detail rows gives no pairs.
 */
function sumRowsByCurrency(form: CConfig, amountColumn: string): CurrencyTotal[] {
  const detailRows = form.getSubkeyOrEmpty("Details");
  const rowKeys = detailRows.listSubkeyNames(false);
  return sumByCurrency(
    rowKeys.map((name) => [detailRows.ReadDWord(name, "Currency"), detailRows.ReadDouble(name, amountColumn)]),
  );
}

/** Refuses a request whose totals differ from the sums of its rows. With `areTotalsOptional`, totals may be missing. */
function requireMatchingTotals(form: CConfig, amountColumn: string, areTotalsOptional: boolean): void {
  // The totals as the client sent them: one subkey for each currency, named by its id, with the
  // amount in "Subtotal".
  const sentTotals = form.getSubkeyOrEmpty("Subtotal\\Currency");
  // Starts with every currency that was sent. Each one found among the rows is taken out, so what
  // is left at the end has no rows.
  const unmatchedCurrencyIds = new Set(sentTotals.listSubkeyNames(false));
  for (const [currency, total] of sumRowsByCurrency(form, amountColumn)) {
    const currencyId = String(currency);
    // The delete both tells whether a total was sent and ticks it off. A total that was sent must
    // equal the sum exactly, even where totals are optional; only a missing one may pass then.
    // With rows of 880 in currency 4, a sent 879 is refused in both modes.
    if (
      unmatchedCurrencyIds.delete(currencyId)
        ? sentTotals.ReadDouble(currencyId, "Subtotal") !== total
        : !areTotalsOptional
    )
      throw new Refusal("err.fin.exp.totals");
  }
  // A total for a currency that no row uses is refused, also where totals are optional. This
  // catches the right amount under the wrong currency, such as 880 under 1 instead of 4.
  if (unmatchedCurrencyIds.size > 0) throw new Refusal("err.fin.exp.totals");
}

/**
 * Column groups that several schemes spread into their first section. A change here changes what
 * each of those requests accepts.
 */
const applicantColumns = { Precursor: "qword", Employee: "dword", "Cost Center": "dword" } as const;
const applicantAndPayingDepartmentColumns = { ...applicantColumns, "Pay Department": "text" } as const;
const startAndFinishDayColumns = { Date: "qword", "Finish Day": "qword" } as const;
/**
 * The single approval step that the schemes share; the loan spreads it into a new list to add a
 * second one, so the shared list stays as it is.
 */
const approvalSteps = [{ approverCode: "M,1" }];

/**
 * The result of addExpenseSchemes is a record over this union, so a new kind doesn't compile until
 * it has a scheme.
 */
export type ExpenseType = "claim" | "loan" | "repayment" | "payment" | "purchase" | "usage";

/**
 * Adds the schemes to the company's request store and returns them by kind, so that sample
 * requests can be made from them. The rates come in as a function and are asked for when a summary
 * is made, not when the schemes are added.
 */
export function addExpenseSchemes(company: Company, rateOf: ExchangeRateLookup): Record<ExpenseType, Scheme> {
  const requestStore = requestStoreOf(company);
  // Takes the section name now and the form later, because each kind keeps its employee in a
  // section of its own.
  const makeEmployeeReader = (section: string) => (form: CConfig) => form.ReadDWord(section, "Employee");
  // Builds the three functions that every kind with money needs, to be spread into its scheme.
  // Checking and summarizing use the same amount column, so the total in lists is made from the
  // rows that were checked.
  const makeAmountRules = (section: string, amountColumn = "Amount", areTotalsOptional = false) => ({
    targetIdOf: makeEmployeeReader(section),
    checkRequest: ({ form }: StoredRequest) => requireMatchingTotals(form, amountColumn, areTotalsOptional),
    makeSummaryValues({ form }: StoredRequest) {
      // Converts the sum of each currency before adding them up, since amounts in different
      // currencies can't be added: 100 at 7.1 and 880 at 3.6 give 710 + 3168 = 3878.
      const convertedTotals = sumRowsByCurrency(form, amountColumn).map(
        ([currency, total]) => total * rateOf(currency),
      );
      // Rounds once, after adding, to two decimals: 1234.567 becomes 1234.57. The starting value 0
      // makes a form without rows give 0 instead of an error. The list holds one value, the amount
      // that lists show.
      return [Math.round(convertedTotals.reduce((all, one) => all + one, 0) * 100) / 100];
    },
  });
  // Claims and purchases may lack totals; loans, repayments and payments may not. Equipment loans
  // have no currency column and their "Amount" is a whole number, so they get only the employee
  // reader and neither a check of totals nor a summary.
  return {
    claim: requestStore.addScheme({
      name: localize("费用报销|Expense Claim"),
      searchWords: "expense claim reimbursement",
      type: requestTypeIds.nExpenseWftId,
      options: {
        "Expense Categories": {
          [travelCategory]: travelSubCategories,
          [localize("办公|Office")]: [localize("文具|Stationery"), localize("快递|Courier")],
          [localize("招待|Entertainment")]: localize("餐费|Meals"),
        },
      },
      columns: {
        "Expense Info": { ...applicantAndPayingDepartmentColumns, Category: "text", Telephone: "text" },
        Details: {
          "Sub-Category": "text",
          Begin: "qword",
          End: "qword",
          Currency: "dword",
          Amount: "double",
          Vouchers: "dword",
          Desc: "text",
          Participants: "text",
        },
        Subtotal: { "Invoice Title": "text", "Pay Type": "dword", "Card Info": "text", Currency: "dword" },
      },
      steps: approvalSteps,
      ...makeAmountRules("Expense Info", "Amount", true),
    }),
    loan: requestStore.addScheme({
      name: localize("员工借款|Cash Advance"),
      searchWords: "loan advance",
      type: requestTypeIds.nLoanWftId,
      options: { "Loan Type": [pettyCashType, localize("差旅借款|Travel advance")] },
      columns: {
        "Loan Info": { ...applicantAndPayingDepartmentColumns, Type: "text", Telephone: "text" },
        Details: { Currency: "dword", Amount: "double", Purpose: "text" },
        Subtotal: { "Pay Type": "dword", "Card Info": "text", Currency: "dword" },
      },
      // the approver who pays may change the payment method
      steps: [
        ...approvalSteps,
        { approverCode: "R,2", fields: { Subtotal: { "Pay Type": "dword", "Card Info": "text" } } },
      ],
      ...makeAmountRules("Loan Info"),
    }),
    repayment: requestStore.addScheme({
      name: localize("员工还款|Repayment of an Advance"),
      searchWords: "repayment",
      type: requestTypeIds.nRepaymentWftId,
      columns: {
        "Repayment Info": { ...applicantColumns, "Receive Dpt.": "text", Telephone: "text" },
        Details: { "Loan Proc": "qword", "Exp. Proc": "qword", Currency: "dword", Amount: "double", Desc: "text" },
        Subtotal: { Subtotal: "double" },
      },
      steps: approvalSteps,
      ...makeAmountRules("Repayment Info"),
    }),
    payment: requestStore.addScheme({
      name: localize("对外付款|Payment to a Third Party"),
      searchWords: "payment request",
      type: requestTypeIds.nPaymentWftId,
      options: { "Payment Type": [localize("货款|Goods"), localize("服务费|Services"), depositType] },
      columns: {
        "Payment Info": { ...applicantAndPayingDepartmentColumns, Type: "text", Telephone: "text" },
        Details: { Currency: "dword", Amount: "double", Desc: "text" },
        Subtotal: { Payee: "text", "Account Info": "text", Currency: "dword" },
      },
      steps: approvalSteps,
      ...makeAmountRules("Payment Info"),
    }),
    purchase: requestStore.addScheme({
      name: localize("采购申请|Purchase Request"),
      searchWords: "purchase",
      type: requestTypeIds.nPurchaseWftId,
      options: {
        "Product Categories": {
          [electronicsCategory]: [localize("笔记本电脑|Laptop"), monitorSubCategory, localize("手机|Phone")],
          [localize("办公家具|Office furniture")]: [localize("桌椅|Desk and chair"), localize("文件柜|Filing cabinet")],
        },
      },
      columns: {
        "Purchase Info": { ...applicantAndPayingDepartmentColumns, ...startAndFinishDayColumns, Category: "text" },
        Details: {
          "Sub-Category": "text",
          Name: "text",
          Currency: "dword",
          Price: "double",
          Amount: "double",
          Sum: "double",
          Desc: "text",
        },
        Subtotal: { "Invoice Title": "text", Currency: "dword" },
      },
      steps: approvalSteps,
      ...makeAmountRules("Purchase Info", "Sum", true),
    }),
    usage: requestStore.addScheme({
      name: localize("设备领用|Equipment Loan"),
      searchWords: "equipment",
      type: 131350,
      options: {
        "Equipment Categories": {
          [meetingEquipmentCategory]: [projectorSubCategory, localize("音响|Loudspeakers"), localize("摄像机|Camera")],
        },
      },
      columns: {
        "Usage Info": { ...applicantColumns, ...startAndFinishDayColumns, "Owner Dpt.": "text", Category: "text" },
        Details: { "Sub-Category": "text", Name: "text", Amount: "dword", Purpose: "text" },
      },
      steps: approvalSteps,
      targetIdOf: makeEmployeeReader("Usage Info"),
    }),
  };
}
