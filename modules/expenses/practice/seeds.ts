/** What the practice company's people have filed, and what they have only begun. */
import type { Company } from "../../../server/company.ts";
import { requestsOf, State } from "../../../server/requests.ts";
import type { Scheme } from "../../../server/schemes.ts";
import { columns, type ValueTree } from "../../../server/trees.ts";
import { totalsOf } from "../requests/amounts.ts";
import { type ExpenseType, things } from "./schemes.ts";

const march = 1_709_251_200_000_000n;
const day = 86_400_000_000n;
const [own, outOfUse] = [1, 4];

interface Line {
  Currency: number;
  Amount: number;
  [name: string]: string | number | bigint;
}
const numbered = (lines: readonly ValueTree[]): ValueTree =>
  Object.fromEntries(lines.map((line, index) => [String(index).padStart(3, "0"), line]));

/** What was paid, or is to be paid to the employee, stands beside each total. */
function totals(lines: readonly Line[], amount = "Amount", beside?: string): ValueTree {
  const sums = totalsOf(lines.map((line) => [line.Currency, Number(line[amount])]));
  const rows = sums.map(([currency, sum]) => {
    return [currency, columns({ Subtotal: ["double", sum], ...(beside && { [beside]: ["double", sum] }) })];
  });
  return Object.fromEntries(rows);
}

const shown = {
  "!Employee": "林悦",
  "!Branch": "恒远精密",
  "!Department": "销售部",
  "!Manager": "陈悦",
  "!Site": "苏州",
};
const person = { Employee: 1, "Cost Center": 2, ...shown };
const Telephone = "13800000001";
const payer = { ...person, "Pay Department": "11", Telephone };
const buyer = { ...person, "Pay Department": "11", "!Telephone": Telephone };

function trip(count: number): ValueTree {
  const lines = Array.from({ length: count }, (_, index): Line => {
    const date = march + day * BigInt(index);
    const item = { "Sub-Category": things[index % things.length]!, Begin: date, End: date, Vouchers: 1 };
    return { ...item, Currency: own, Amount: 35.5 + index * 12, Desc: index % 5 === 0 ? "客户拜访" : "" };
  });
  return {
    "Expense Info": { ...payer, Category: "差旅 [T]" },
    Details: numbered(lines),
    Subtotal: { "Invoice Title": "恒远精密", "Pay Type": 1, Currency: totals(lines, "Amount", "Personal Part") },
  };
}

const borrowed = (amount: number, purpose: string, section: ValueTree = payer): ValueTree => {
  const lines = [{ Currency: own, Amount: amount, Purpose: purpose }];
  return {
    "Loan Info": { ...section, Type: "备用金" },
    Details: numbered(lines),
    Subtotal: { "Pay Type": 1, Currency: totals(lines) },
  };
};

const paidTo = (currency: number): ValueTree => {
  const lines = [{ Currency: currency, Amount: 880, Desc: "展位押金" }];
  return {
    "Payment Info": { ...payer, Type: "押金" },
    Details: numbered(lines),
    Subtotal: { Payee: "会展中心", "Account Info": "工商银行 1001", Currency: totals(lines) },
  };
};

function bought(): ValueTree {
  const item = { "Sub-Category": "显示器", Name: "27 寸显示器", Price: 1299.9, Amount: 2, Sum: 2599.8, Desc: "" };
  const lines: Line[] = [{ ...item, Currency: own }];
  return {
    "Purchase Info": { ...buyer, Category: "电子设备", Date: march, "Finish Day": march + day * 7n },
    Details: numbered(lines),
    Subtotal: { "Invoice Title": "恒远精密", Currency: totals(lines, "Sum", "Disbursements") },
  };
}

function paidBack(): ValueTree {
  const lines = [{ Currency: own, Amount: 300, Desc: "退回余款" }];
  return {
    "Repayment Info": { ...person, Telephone, "Receive Dpt.": "11" },
    Details: numbered(lines),
    Subtotal: { Currency: totals(lines) },
  };
}

const used: ValueTree = {
  "Usage Info": {
    ...person,
    "!Telephone": Telephone,
    "Owner Dpt.": "12",
    Category: "会议设备",
    Date: march,
    "Finish Day": march + day,
  },
  Details: numbered([{ "Sub-Category": "投影仪", Name: "便携投影仪", Amount: 1, Purpose: "客户演示" }]),
};

/** As clients wrote it years ago. */
const older: ValueTree = {
  Employee: 1,
  "~Loan Info_EmployeeSaveRawValue": "林悦",
  "~UserBranchSaveRawValue": "恒远精密",
  "~UserDptSaveRawValue": "销售部",
  "Cost Center": 2,
  "~Loan Info_Cost CenterSaveRawValue": "销售费用",
  "Pay Department": "11",
  "~Loan Info_Pay DepartmentSaveRawValue": "恒远精密\\销售部",
};

export function seedRequests(company: Company, schemes: Record<ExpenseType, Scheme>): void {
  const { approved, rejected, preparing } = State;
  const seeds: [type: ExpenseType, state: number, days: number, form: ValueTree][] = [
    ["claim", approved, 20, trip(3)],
    ["loan", approved, 21, borrowed(3000, "展会备用金")],
    ["loan", approved, 22, borrowed(800.5, "客户接待")],
    ["purchase", approved, 23, bought()],
    ["payment", approved, 24, paidTo(own)],
    ["claim", rejected, 31, trip(1)],
    ["loan", rejected, 32, borrowed(50000, "购车")],
    ["repayment", rejected, 33, paidBack()],
    ["payment", rejected, 34, paidTo(own)],
    ["purchase", rejected, 35, bought()],
    ["usage", rejected, 36, used],
    ["claim", preparing, 41, trip(101)],
    ["loan", preparing, 42, borrowed(120, "出差", older)],
    ["payment", preparing, 43, paidTo(outOfUse)],
  ];
  for (const [kind, state, days, form] of seeds) {
    requestsOf(company).seed({ scheme: schemes[kind], applicant: 1, state, days, form });
  }
}
