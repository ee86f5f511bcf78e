/** Expense requests that the practice company starts with: approved, rejected and drafts. */
import type { Company } from "../../../server/company.ts";
import { requestsOf, State } from "../../../server/requests.ts";
import { say } from "../../../server/say.ts";
import type { Scheme } from "../../../server/schemes.ts";
import { columns, type ValueTree } from "../../../server/trees.ts";
import { totalsOf } from "../requests/amounts.ts";
import {
  deposit,
  type ExpenseType,
  electronics,
  meetingEquipment,
  monitor,
  pettyCash,
  projector,
  travelCategory,
  travelItems,
} from "./requests.ts";

const march = 1_709_251_200_000_000n;
const day = 86_400_000_000n;
const [companyCurrency, deprecatedCurrency] = [1, 4];
const telephone = "13800000001";

interface Item {
  Currency: number;
  Amount: number;
  [name: string]: string | number | bigint;
}
const numbered = (items: readonly ValueTree[]): ValueTree =>
  Object.fromEntries(items.map((item, index) => [String(index).padStart(3, "0"), item]));

/** The totals by currency. With `payout`, the amount to pay out is stored under that name, too. */
function totals(items: readonly Item[], amount = "Amount", payout?: string): ValueTree {
  const sums = totalsOf(items.map((item) => [item.Currency, Number(item[amount])]));
  const rows = sums.map(([currency, sum]) => {
    return [currency, columns({ Subtotal: ["double", sum], ...(payout && { [payout]: ["double", sum] }) })];
  });
  return Object.fromEntries(rows);
}

function formsOf(company: Company) {
  const employee = company.person(1).name;
  const [branch, department] = [company.group("1").name, company.group("11").name];
  const person = {
    Employee: 1,
    "Cost Center": 2,
    "!Employee": employee,
    "!Branch": branch,
    "!Department": department,
    "!Manager": company.person(2).name,
    "!Site": company.sites[1]!.name,
  };
  const payer = { ...person, "Pay Department": "11", Telephone: telephone };
  /** The employee's data with the names that earlier versions of the client stored. */
  const legacyPayer: ValueTree = {
    Employee: 1,
    "~Loan Info_EmployeeSaveRawValue": employee,
    "~UserBranchSaveRawValue": branch,
    "~UserDptSaveRawValue": department,
    "Cost Center": 2,
    "~Loan Info_Cost CenterSaveRawValue": company.costCenters[1]!.name,
    "Pay Department": "11",
    "~Loan Info_Pay DepartmentSaveRawValue": `${branch}\\${department}`,
  };

  return {
    legacyPayer,

    claim(count: number): ValueTree {
      const items = Array.from({ length: count }, (_, index): Item => {
        const date = march + day * BigInt(index);
        return {
          "Sub-Category": travelItems[index % travelItems.length]!,
          Begin: date,
          End: date,
          Vouchers: 1,
          Currency: companyCurrency,
          Amount: 35.5 + index * 12,
          Desc: index % 5 === 0 ? say("客户拜访|Customer visit") : "",
        };
      });
      return {
        "Expense Info": { ...payer, Category: travelCategory },
        Details: numbered(items),
        Subtotal: { "Invoice Title": branch, "Pay Type": 1, Currency: totals(items, "Amount", "Personal Part") },
      };
    },

    loan(amount: number, purpose: string, section: ValueTree = payer): ValueTree {
      const items = [{ Currency: companyCurrency, Amount: amount, Purpose: purpose }];
      return {
        "Loan Info": { ...section, Type: pettyCash },
        Details: numbered(items),
        Subtotal: { "Pay Type": 1, Currency: totals(items) },
      };
    },

    payment(currency = companyCurrency): ValueTree {
      const items = [{ Currency: currency, Amount: 880, Desc: say("展位押金|Deposit for the booth") }];
      return {
        "Payment Info": { ...payer, Type: deposit },
        Details: numbered(items),
        Subtotal: {
          Payee: say("会展中心|Exhibition Center"),
          "Account Info": say("工商银行 1001|ICBC 1001"),
          Currency: totals(items),
        },
      };
    },

    purchase(): ValueTree {
      const item: Item = {
        "Sub-Category": monitor,
        Name: say("27 寸显示器|27-inch monitor"),
        Price: 1299.9,
        Amount: 2,
        Sum: 2599.8,
        Desc: "",
        Currency: companyCurrency,
      };
      return {
        "Purchase Info": {
          ...person,
          "Pay Department": "11",
          "!Telephone": telephone,
          Category: electronics,
          Date: march,
          "Finish Day": march + day * 7n,
        },
        Details: numbered([item]),
        Subtotal: { "Invoice Title": branch, Currency: totals([item], "Sum", "Disbursements") },
      };
    },

    repayment(): ValueTree {
      const items = [{ Currency: companyCurrency, Amount: 300, Desc: say("退回余款|Unused money") }];
      return {
        "Repayment Info": { ...person, Telephone: telephone, "Receive Dpt.": "11" },
        Details: numbered(items),
        Subtotal: { Currency: totals(items) },
      };
    },

    usage(): ValueTree {
      const item = {
        "Sub-Category": projector,
        Name: say("便携投影仪|Portable projector"),
        Amount: 1,
        Purpose: say("客户演示|Customer demo"),
      };
      return {
        "Usage Info": {
          ...person,
          "!Telephone": telephone,
          "Owner Dpt.": "12",
          Category: meetingEquipment,
          Date: march,
          "Finish Day": march + day,
        },
        Details: numbered([item]),
      };
    },
  };
}

export function seedRequests(company: Company, schemes: Record<ExpenseType, Scheme>): void {
  const { approved, rejected, preparing } = State;
  const forms = formsOf(company);
  const seeds: [type: ExpenseType, state: number, days: number, form: ValueTree][] = [
    ["claim", approved, 20, forms.claim(3)],
    ["loan", approved, 21, forms.loan(3000, say("展会备用金|Petty cash for the trade fair"))],
    ["loan", approved, 22, forms.loan(800.5, say("客户接待|Customer reception"))],
    ["purchase", approved, 23, forms.purchase()],
    ["payment", approved, 24, forms.payment()],
    ["claim", rejected, 31, forms.claim(1)],
    ["loan", rejected, 32, forms.loan(50000, say("购车|New car"))],
    ["repayment", rejected, 33, forms.repayment()],
    ["payment", rejected, 34, forms.payment()],
    ["purchase", rejected, 35, forms.purchase()],
    ["usage", rejected, 36, forms.usage()],
    ["claim", preparing, 41, forms.claim(101)],
    ["loan", preparing, 42, forms.loan(120, say("出差|Business trip"), forms.legacyPayer)],
    ["payment", preparing, 43, forms.payment(deprecatedCurrency)],
  ];
  for (const [type, state, days, form] of seeds) {
    requestsOf(company).seed({ scheme: schemes[type], applicant: 1, state, days, form });
  }
}
