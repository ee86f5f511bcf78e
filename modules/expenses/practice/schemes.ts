/** How the practice company handles money: what each kind of request asks, and who decides. */
import type { CConfig } from "#records";
import { Refusal } from "../../../server/area.ts";
import type { Company } from "../../../server/company.ts";
import { type Request, requestsOf } from "../../../server/requests.ts";
import type { Scheme } from "../../../server/schemes.ts";
import { requestTypes } from "../request-types.ts";
import { type Total, totalsOf } from "../requests/amounts.ts";

/** To the company's own currency. */
type RateOf = (currency: number) => number;
/**
 * Also the options under the travel category of the claim below, so changing an entry changes what
 * that scheme offers.
 */
export const things = ["高铁票", "出租车", "酒店"];

/**
 * Gives one total for each currency in the lines, taken from the column named by amount. Both the
 * check and the summary call it, so they can't disagree on what the lines add up to.
 */
function linesTotals(form: CConfig, amount: string): Total[] {
  const lines = form.ObtainSubkeyIfExist("Details");
  const names = lines.GetAllSubkeys(false);
  return totalsOf(names.map((name) => [lines.ReadDWord(name, "Currency"), lines.ReadDouble(name, amount)]));
}

/** What a request says about itself must be what its lines say; where people type beside the totals some may lack. */
function mustAddUp(form: CConfig, amount: string, mayLack: boolean): void {
  // What the client sent, keyed by currency id, with the number in "Subtotal".
  const sent = form.ObtainSubkeyIfExist("Subtotal\\Currency");
  // Holds the sent currencies that haven't been met in the lines yet.
  const left = new Set(sent.GetAllSubkeys(false));
  for (const [currency, total] of linesTotals(form, amount)) {
    const id = String(currency);
    // If the currency was sent, delete returns true and the two numbers must be identical, with no
    // tolerance. If it wasn't, the request passes only with mayLack. Lines of 50 in currency 2
    // with nothing sent are thus fine for a claim, but refused for a loan.
    if (left.delete(id) ? sent.ReadDouble(id, "Subtotal") !== total : !mayLack) throw new Refusal("err.fin.exp.totals");
  }
  // Sent totals that no line accounts for are left over here. They are refused even with mayLack,
  // which excuses missing totals but not surplus ones.
  if (left.size > 0) throw new Refusal("err.fin.exp.totals");
}

/**
 * The columns that every kind asks for; payer adds the paying department, which repayments and
 * equipment loans don't have.
 */
const head = { Precursor: "qword", Employee: "dword", "Cost Center": "dword" } as const;
const payer = { ...head, "Pay Department": "text" } as const;
const days = { Date: "qword", "Finish Day": "qword" } as const;
/**
 * Shared by all kinds, so the loan copies it into a new list instead of pushing its second step
 * onto it.
 */
const steps = [{ path: "M,1" }];

export type ExpenseType = "claim" | "loan" | "repayment" | "payment" | "purchase" | "usage";

/**
 * Adds one scheme for each kind to the company's requests and hands them back by name. The return
 * type requires an entry for each ExpenseType, so none can be forgotten.
 */
export function addSchemes(company: Company, rateOf: RateOf): Record<ExpenseType, Scheme> {
  const book = requestsOf(company);
  // Returns a reader for the employee a request is about. The section differs by kind, so it is
  // fixed here and the form follows later.
  const about = (section: string) => (form: CConfig) => form.ReadDWord(section, "Employee");
  // The parts that kinds with money have in common. By default it adds up "Amount" and insists on
  // totals; the purchase passes "Sum", and claim and purchase pass true to let totals be missing.
  const counted = (section: string, amount = "Amount", mayLack = false) => ({
    target: about(section),
    check: ({ form }: Request) => mustAddUp(form, amount, mayLack),
    extInfo({ form }: Request) {
      // Each currency's total is turned into the company's currency first, as only then can they
      // be added. With 10 at 7.1 and 29 at 1 the result is 71 + 29 = 100.
      const amounts = linesTotals(form, amount).map(([currency, total]) => total * rateOf(currency));
      // Multiplying by 100, rounding and dividing again keeps two decimals, so 12.345678 is stored
      // as 12.35. Without lines the result is 0.
      return [Math.round(amounts.reduce((all, one) => all + one, 0) * 100) / 100];
    },
  });
  // The spread of counted must name the same section that the columns of its scheme declare, or
  // the employee would be read from a section that the form doesn't have. The equipment loan has
  // no currencies and so only sets target.
  return {
    claim: book.addScheme({
      name: "费用报销",
      phrase: "expense claim reimbursement",
      type: requestTypes.nExpenseWftId,
      options: { "Expense Categories": { "差旅 [T]": things, 办公: ["文具", "快递"], 招待: "餐费" } },
      columns: {
        "Expense Info": { ...payer, Category: "text", Telephone: "text" },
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
      steps,
      ...counted("Expense Info", "Amount", true),
    }),
    loan: book.addScheme({
      name: "员工借款",
      phrase: "loan advance",
      type: requestTypes.nLoanWftId,
      options: { "Loan Type": ["备用金", "差旅借款"] },
      columns: {
        "Loan Info": { ...payer, Type: "text", Telephone: "text" },
        Details: { Currency: "dword", Amount: "double", Purpose: "text" },
        Subtotal: { "Pay Type": "dword", "Card Info": "text", Currency: "dword" },
      },
      // who pays the money out may choose another way
      steps: [...steps, { path: "R,2", fields: { Subtotal: { "Pay Type": "dword", "Card Info": "text" } } }],
      ...counted("Loan Info"),
    }),
    repayment: book.addScheme({
      name: "员工还款",
      phrase: "repayment",
      type: requestTypes.nRepaymentWftId,
      columns: {
        "Repayment Info": { ...head, "Receive Dpt.": "text", Telephone: "text" },
        Details: { "Loan Proc": "qword", "Exp. Proc": "qword", Currency: "dword", Amount: "double", Desc: "text" },
        Subtotal: { Subtotal: "double" },
      },
      steps,
      ...counted("Repayment Info"),
    }),
    payment: book.addScheme({
      name: "对外付款",
      phrase: "payment request",
      type: requestTypes.nPaymentWftId,
      options: { "Payment Type": ["货款", "服务费", "押金"] },
      columns: {
        "Payment Info": { ...payer, Type: "text", Telephone: "text" },
        Details: { Currency: "dword", Amount: "double", Desc: "text" },
        Subtotal: { Payee: "text", "Account Info": "text", Currency: "dword" },
      },
      steps,
      ...counted("Payment Info"),
    }),
    purchase: book.addScheme({
      name: "采购申请",
      phrase: "purchase",
      type: requestTypes.nPurchaseWftId,
      options: { "Product Categories": { 电子设备: ["笔记本电脑", "显示器", "手机"], 办公家具: ["桌椅", "文件柜"] } },
      columns: {
        "Purchase Info": { ...payer, ...days, Category: "text" },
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
      steps,
      ...counted("Purchase Info", "Sum", true),
    }),
    usage: book.addScheme({
      name: "设备领用",
      phrase: "equipment",
      type: 131350,
      options: { "Equipment Categories": { 会议设备: ["投影仪", "音响", "摄像机"] } },
      columns: {
        "Usage Info": { ...head, ...days, "Owner Dpt.": "text", Category: "text" },
        Details: { "Sub-Category": "text", Name: "text", Amount: "dword", Purpose: "text" },
      },
      steps,
      target: about("Usage Info"),
    }),
  };
}
