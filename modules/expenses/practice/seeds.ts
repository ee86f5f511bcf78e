/** Expense requests that the practice company starts with: approved, rejected and drafts. */
import type { Company } from "../../../server/company.ts";
import { localize } from "../../../server/localize.ts";
import { RequestState, requestStoreOf } from "../../../server/requests.ts";
import type { Scheme } from "../../../server/schemes.ts";
import { makeColumnTree, type ValueTree } from "../../../server/trees.ts";
import { sumByCurrency } from "../requests/amounts.ts";
import {
  depositType,
  type ExpenseType,
  electronicsCategory,
  meetingEquipmentCategory,
  monitorSubCategory,
  pettyCashType,
  projectorSubCategory,
  travelCategory,
  travelSubCategories,
} from "./requests.ts";

/**
 * Midnight UTC on 1 March 2024. The unit is microseconds in a bigint, so whatever is added to it
 * or multiplied with it must be a bigint as well.
 */
const firstOfMarch2024InMicroseconds = 1_709_251_200_000_000n;
const dayMicroseconds = 86_400_000_000n;
/**
 * In the practice company, 1 is offered for new amounts, while a form with 4 still shows its
 * currency by name but can't be submitted until another one is chosen.
 */
const [companyCurrencyId, deprecatedCurrencyId] = [1, 4];
const telephone = "13800000001";

/**
 * `Currency` and `Amount` are fixed because totals need them. The index signature lets
 * `makeTotalRows` read another column by its name, and lets a row hold texts and bigint dates.
 */
interface AmountRow {
  Currency: number;
  Amount: number;
  [name: string]: string | number | bigint;
}
/**
 * Keys the rows by their position from zero, with at least three digits: the first row is "000",
 * the twelfth "011". An empty list gives an empty object.
 */
const toNumberedRows = (items: readonly ValueTree[]): ValueTree =>
  Object.fromEntries(items.map((item, index) => [String(index).padStart(3, "0"), item]));

/** The totals by currency. With `payout`, the amount to pay out is stored under that name, too. */
function makeTotalRows(items: readonly AmountRow[], amountColumn = "Amount", payout?: string): ValueTree {
  // `amountColumn` matters where `Amount` isn't money, as in a purchase. `Number` is needed
  // because the index signature also allows texts and bigints. A misspelled column would give NaN
  // instead of an error.
  const sums = sumByCurrency(items.map((item) => [item.Currency, Number(item[amountColumn])]));
  const rows = sums.map(([currency, sum]) => {
    // Spreading an undefined `payout` adds nothing, so such rows have only `Subtotal`. For amounts
    // of 35.5, 47.5 and 59.5 in currency 1 with "Personal Part", the result is a row under 1 with
    // 142.5 in both columns.
    return [currency, makeColumnTree({ Subtotal: ["double", sum], ...(payout && { [payout]: ["double", sum] }) })];
  });
  return Object.fromEntries(rows);
}

/**
 * Reads the names once and keeps them in the closure, so all forms from one factory agree. The
 * methods spread these shared objects into new ones and never change them.
 */
function createSampleFormFactory(company: Company) {
  const employeeName = company.findPerson(1).name;
  const [branchName, departmentName] = [company.findDepartment("1").name, company.findDepartment("11").name];
  // A plain name holds an id, and the same name with "!" the text to show for it, such as 1 under
  // `Employee` and the person's name under `!Employee`. Some texts, such as `!Branch`, have no id
  // here.
  const employeeValues = {
    Employee: 1,
    "Cost Center": 2,
    "!Employee": employeeName,
    "!Branch": branchName,
    "!Department": departmentName,
    "!Manager": company.findPerson(2).name,
    "!Site": company.sites[1]!.name,
  };
  // Only for sections that store the telephone as `Telephone` and the department as `Pay
  // Department`. Purchases, repayments and equipment requests start from `employeeValues`, because
  // they name at least one of these differently.
  const applicantSectionValues = { ...employeeValues, "Pay Department": "11", Telephone: telephone };
  /** The employee's data with the names that earlier versions of the client stored. */
  const applicantSectionValuesInOldFormat: ValueTree = {
    Employee: 1,
    "~Loan Info_EmployeeSaveRawValue": employeeName,
    "~UserBranchSaveRawValue": branchName,
    "~UserDptSaveRawValue": departmentName,
    "Cost Center": 2,
    "~Loan Info_Cost CenterSaveRawValue": company.costCenters[1]!.name,
    "Pay Department": "11",
    "~Loan Info_Pay DepartmentSaveRawValue": `${branchName}\\${departmentName}`,
  };

  return {
    applicantSectionInOldFormat: applicantSectionValuesInOldFormat,

    // Every row is one day and 12 more than the row before: row 0 is 1 March with 35.5, row 1 is 2
    // March with 47.5. The sub-categories repeat in turn, and every fifth row has a description,
    // beginning with the first.
    makeExpenseClaim(count: number): ValueTree {
      const detailRows = Array.from({ length: count }, (_, index): AmountRow => {
        // The index must become a bigint first, since multiplying a bigint by a number throws a
        // TypeError.
        const date = firstOfMarch2024InMicroseconds + dayMicroseconds * BigInt(index);
        return {
          "Sub-Category": travelSubCategories[index % travelSubCategories.length]!,
          Begin: date,
          End: date,
          Vouchers: 1,
          Currency: companyCurrencyId,
          Amount: 35.5 + index * 12,
          Desc: index % 5 === 0 ? localize("客户拜访|Customer visit") : "",
        };
      });
      return {
        "Expense Info": { ...applicantSectionValues, Category: travelCategory },
        Details: toNumberedRows(detailRows),
        Subtotal: {
          "Invoice Title": branchName,
          "Pay Type": 1,
          Currency: makeTotalRows(detailRows, "Amount", "Personal Part"),
        },
      };
    },

    // `section` replaces the whole applicant section, which is how a loan gets the names of the
    // old format. `Type` is set after the spread, so it wins over a value in the section.
    makeLoan(amount: number, purpose: string, section: ValueTree = applicantSectionValues): ValueTree {
      const detailRows = [{ Currency: companyCurrencyId, Amount: amount, Purpose: purpose }];
      return {
        "Loan Info": { ...section, Type: pettyCashType },
        Details: toNumberedRows(detailRows),
        Subtotal: { "Pay Type": 1, Currency: makeTotalRows(detailRows) },
      };
    },

    // The currency also becomes the key of the total: with 4, the 880 is stored under 4 and there
    // is no row for 1.
    makePayment(currency = companyCurrencyId): ValueTree {
      const detailRows = [{ Currency: currency, Amount: 880, Desc: localize("展位押金|Deposit for the booth") }];
      return {
        "Payment Info": { ...applicantSectionValues, Type: depositType },
        Details: toNumberedRows(detailRows),
        Subtotal: {
          Payee: localize("会展中心|Exhibition Center"),
          "Account Info": localize("工商银行 1001|ICBC 1001"),
          Currency: makeTotalRows(detailRows),
        },
      };
    },

    // `Amount` is the number of pieces here and `Sum` the money: 2 × 1299.9 = 2599.8. The total
    // must therefore name "Sum"; with the default column it would be 2.
    makePurchase(): ValueTree {
      const detailRow: AmountRow = {
        "Sub-Category": monitorSubCategory,
        Name: localize("27 寸显示器|27-inch monitor"),
        Price: 1299.9,
        Amount: 2,
        Sum: 2599.8,
        Desc: "",
        Currency: companyCurrencyId,
      };
      return {
        "Purchase Info": {
          ...employeeValues,
          "Pay Department": "11",
          "!Telephone": telephone,
          Category: electronicsCategory,
          Date: firstOfMarch2024InMicroseconds,
          "Finish Day": firstOfMarch2024InMicroseconds + dayMicroseconds * 7n,
        },
        Details: toNumberedRows([detailRow]),
        Subtotal: { "Invoice Title": branchName, Currency: makeTotalRows([detailRow], "Sum", "Disbursements") },
      };
    },

    // The department is stored as `Receive Dpt.`, and `Subtotal` has nothing but the totals.
    makeRepayment(): ValueTree {
      const detailRows = [{ Currency: companyCurrencyId, Amount: 300, Desc: localize("退回余款|Unused money") }];
      return {
        "Repayment Info": { ...employeeValues, Telephone: telephone, "Receive Dpt.": "11" },
        Details: toNumberedRows(detailRows),
        Subtotal: { Currency: makeTotalRows(detailRows) },
      };
    },

    // `Amount` counts devices, and no row has a currency, so this form has no `Subtotal` section.
    makeEquipmentUsageRequest(): ValueTree {
      const detailRow = {
        "Sub-Category": projectorSubCategory,
        Name: localize("便携投影仪|Portable projector"),
        Amount: 1,
        Purpose: localize("客户演示|Customer demo"),
      };
      return {
        "Usage Info": {
          ...employeeValues,
          "!Telephone": telephone,
          "Owner Dpt.": "12",
          Category: meetingEquipmentCategory,
          Date: firstOfMarch2024InMicroseconds,
          "Finish Day": firstOfMarch2024InMicroseconds + dayMicroseconds,
        },
        Details: toNumberedRows([detailRow]),
      };
    },
  };
}

/**
 * `schemes` needs an entry for each expense type, because the requests look theirs up by type.
 */
export function seedRequests(company: Company, schemes: Record<ExpenseType, Scheme>): void {
  const { approved, rejected, preparing } = RequestState;
  const sampleFormFactory = createSampleFormFactory(company);
  // The three drafts differ from the other requests in their content: 101 rows, names in the old
  // format, and the deprecated currency.
  const sampleRequests: [type: ExpenseType, state: number, days: number, form: ValueTree][] = [
    ["claim", approved, 20, sampleFormFactory.makeExpenseClaim(3)],
    ["loan", approved, 21, sampleFormFactory.makeLoan(3000, localize("展会备用金|Petty cash for the trade fair"))],
    ["loan", approved, 22, sampleFormFactory.makeLoan(800.5, localize("客户接待|Customer reception"))],
    ["purchase", approved, 23, sampleFormFactory.makePurchase()],
    ["payment", approved, 24, sampleFormFactory.makePayment()],
    ["claim", rejected, 31, sampleFormFactory.makeExpenseClaim(1)],
    ["loan", rejected, 32, sampleFormFactory.makeLoan(50000, localize("购车|New car"))],
    ["repayment", rejected, 33, sampleFormFactory.makeRepayment()],
    ["payment", rejected, 34, sampleFormFactory.makePayment()],
    ["purchase", rejected, 35, sampleFormFactory.makePurchase()],
    ["usage", rejected, 36, sampleFormFactory.makeEquipmentUsageRequest()],
    ["claim", preparing, 41, sampleFormFactory.makeExpenseClaim(101)],
    [
      "loan",
      preparing,
      42,
      sampleFormFactory.makeLoan(120, localize("出差|Business trip"), sampleFormFactory.applicantSectionInOldFormat),
    ],
    ["payment", preparing, 43, sampleFormFactory.makePayment(deprecatedCurrencyId)],
  ];
  for (const [type, state, daysAgo, form] of sampleRequests) {
    // The applicant is person 1, the same as `Employee` in all forms. Another id here would
    // contradict the names stored in them.
    requestStoreOf(company).addSampleRequest({ scheme: schemes[type], applicantId: 1, state, daysAgo, form });
  }
}
