/** The module's calls and records on the practice server. */
import type { CConfig } from "#records";
import type { Area } from "../../server/area.ts";
import type { Company } from "../../server/company.ts";
import { requestsOf, State } from "../../server/requests.ts";
import { PracticeTable } from "../../server/setting-table.ts";
import { columns } from "../../server/trees.ts";
import { CCurrency, CPartCurrency } from "./records.ts";

const currencies: Partial<CCurrency>[] = [
  { stName: "人民币", stAbbreviative: "CNY", nExchangeRate: 1, stSequence: "01" },
  { stName: "美元", stAbbreviative: "USD", nExchangeRate: 7.1, stSequence: "02" },
  { stName: "日元", stAbbreviative: "JPY", nExchangeRate: 0.0482, stSequence: "03" },
  { stName: "马克", stAbbreviative: "DEM", nExchangeRate: 3.6, stSequence: "09", stDeprecated: "1009843200000000" },
];

/** In the company's own currency. */
function amountOf(form: CConfig): number {
  const totals = form.ObtainSubkeyIfExist("Subtotal\\Currency");
  const amounts = totals
    .GetAllSubkeys(false)
    .map((id) => totals.ReadDouble(id, "Subtotal") * (currencies[Number(id) - 1]?.nExchangeRate ?? 0));
  return Math.round(amounts.reduce((sum, amount) => sum + amount, 0) * 100) / 100;
}

const things = ["高铁票", "出租车", "酒店"];
const march = 1_709_251_200_000_000n;
const day = 86_400_000_000n;

function trip(lines: number) {
  const amounts = Array.from({ length: lines }, (_, index) => 35.5 + index * 12);
  const details = amounts.map((Amount, index) => {
    const date = march + day * BigInt(index);
    const line = { "Sub-Category": things[index % things.length]!, Begin: date, End: date, Currency: 1, Amount };
    return [String(index).padStart(3, "0"), { ...line, Vouchers: 1, Desc: index % 5 === 0 ? "客户拜访" : "" }];
  });
  const total = amounts.reduce((sum, amount) => sum + amount, 0);
  return {
    "Expense Info": {
      Employee: 1,
      "!Employee": "林悦",
      "!Branch": "恒远精密",
      "!Department": "销售部",
      Category: "差旅 [T]",
      "Pay Department": "11",
      "Cost Center": 2,
    },
    Details: Object.fromEntries(details),
    Subtotal: {
      "Invoice Title": "恒远精密",
      "Pay Type": 1,
      Currency: columns({ 1: { Subtotal: ["double", total], "Personal Part": ["double", total] } }),
    },
  };
}

function addClaims(company: Company): void {
  const book = requestsOf(company);
  const scheme = book.addScheme({
    name: "费用报销",
    type: 131345,
    options: { "Expense Categories": { "差旅 [T]": things, 办公: ["文具", "快递"], 招待: "餐费" } },
    columns: {
      "Expense Info": {
        Precursor: "qword",
        Employee: "dword",
        "Pay Department": "text",
        "Cost Center": "dword",
        Category: "text",
        Telephone: "text",
      },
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
    target: (form) => form.ReadDWord("Expense Info", "Employee"),
    extInfo: ({ form }) => [amountOf(form)],
    steps: [{ path: "M,1" }],
  });
  book.seed({ scheme, applicant: 1, state: State.approved, days: 20, form: trip(3) });
  book.seed({ scheme, applicant: 1, state: State.preparing, days: 1, form: trip(20) });
}

export default function expenseArea(company: Company): Area {
  addClaims(company);
  const table = new PracticeTable({
    path: "/KVB/DAPI/FIN/EXP/Currency",
    right: "#fin.exp.currency.",
    parts: ["basic", "cust"],
    row: CPartCurrency,
    record: CCurrency,
    names: ({ stName }) => [stName],
    seeds: currencies,
  });
  return table.area;
}
