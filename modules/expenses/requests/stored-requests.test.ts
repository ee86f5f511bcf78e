/** Requests of other clients keep their values when they are opened and saved, under the current names. */
import { beforeAll, describe, expect, it } from "vitest";
import type { Field, Rows } from "#forms";
import type { CConfig } from "#records";
import { type Practice, startPractice, tree, tryForms } from "../for-tests/start-practice.ts";
import { CWftExpense, claimRequestType } from "./claim.ts";
import { CWftLoan, loanRequestType } from "./loan.ts";
import { CWftPayment, paymentRequestType } from "./payment-request.ts";
import { CWftPurchase, purchaseRequestType } from "./purchase.ts";
import { CWftRepayment, repaymentRequestType } from "./repayment.ts";
import { CWftUsage, equipmentUsageRequestType } from "./usage.ts";

/**
 * Assigned in `beforeAll`, so it is still undefined while `describe.each` collects the tests. Read
 * it only inside a test body. All tests share the one instance.
 */
let practice: Practice;
beforeAll(async () => {
  practice = await startPractice();
});

/**
 * Days are written as texts, exactly as they stand in a stored request, and the tests compare them
 * unchanged.
 */
const friday = "1709251200000000";
/**
 * Stored for `End` and `Finish Day` in the requests below. It has to come back as it is, not be
 * dropped or turned into 0.
 */
const noDay = "-62135596800000000";
/**
 * The type is part of each key. For example, the path `Travel Info\000` with `Number:STRING` set
 * to `G1` gives the line `[Travel Info\000]` followed by `Number:STRING=G1`.
 */
const section = (path: string, values: Record<string, string | number>): string =>
  [`[${path}]`, ...Object.entries(values).map(([name, value]) => `${name}=${value}`)].join("\n");

/** Returns the details of a request with 101 rows, the last one first: the rows' numbers define their order. */
function details(columns: Record<string, string | number>, line: (index: number) => Record<string, string | number>) {
  // The rows are numbered 000 to 100, so the last one really needs the third digit.
  const rows = Array.from({ length: 101 }, (_, index) => {
    return section(`Details\\${String(index).padStart(3, "0")}`, line(index));
  });
  // The section with the columns comes first, then row 100 down to row 000. A reader that numbered
  // rows by their place in the text would move values to other paths, and the comparison by path
  // would fail.
  return [section("Details", columns), ...rows.reverse()].join("\n");
}

/**
 * The three request types that pay, receive or own name their department differently, hence
 * `payer`. Ids are texts because they exceed the integers that a JavaScript number holds exactly:
 * 727415193600000001 and 727415193600000002 would become the same number. The names ending in
 * "then" must survive as saved, even where the id next to them has another name by now.
 */
const head = (name: string, payer: string, more: Record<string, string | number>) =>
  section(name, {
    "Precursor:QWORD": "727415193600000001",
    [`${payer}:STRING`]: "11",
    [`!${payer}:STRING`]: "Sales then",
    "Cost Center:DWORD": 2,
    "!Cost Center:STRING": "Center then",
    "Employee:DWORD": 1,
    "!Employee:STRING": "Name then",
    "!Branch:STRING": "Branch then",
    "!Department:STRING": "Department then",
    "!Manager:STRING": "Manager then",
    "!Site:STRING": "Site then",
    ...more,
  });

/**
 * Shared by the purchase and the equipment usage, the two types here that store a date, a finish
 * day and a saved telephone.
 */
const days = { "Date:QWORD": friday, "Finish Day:QWORD": noDay, "!Telephone:STRING": "555" };
/**
 * Column entries for the `Details` section itself; the rows bring their own currency and amount.
 */
const amounts = { "Currency:DWORD": 0, "Amount:FLOAT": 0 };
/**
 * The remainder is 0, 1 or 2, so the lookup can't miss and the `!` is sound. Three amounts add up
 * to 78, so 101 rows make 33 × 78 + 35.1 + 35.2 = 2644.3, and 100 rows make 2609.1.
 */
const amountOf = (index: number) => [35.1, 35.2, 7.7][index % 3]!;
/** A sum with the rounding error of other clients: 2644.2999999999975. */
const sumOf = (count: number) => Array.from({ length: count }, (_, index) => amountOf(index)).reduce((a, b) => a + b);
/**
 * Stored unrounded in most requests below, so the tests check two things at once: the stored value
 * keeps its rounding error, and the shown text doesn't have it.
 */
const sum = sumOf(101);

/** Each request type with the total that its form shows, and the text of a stored request. */
const types: [string, { id: number }, new () => object, total: string | undefined, text: string][] = [
  [
    "expense claim",
    claimRequestType,
    CWftExpense,
    "2,644.30",
    [
      head("Expense Info", "Pay Department", { "Category:STRING": "差旅 [T]", "Telephone:STRING": "" }),
      details({ "Sub-Category:STRING": "", "Begin:QWORD": 0, ...amounts }, (index) => ({
        "Sub-Category:STRING": "酒店",
        "Begin:QWORD": friday,
        "End:QWORD": noDay,
        "Currency:DWORD": 1,
        "Amount:FLOAT": amountOf(index),
        "Vouchers:DWORD": 0,
        "Desc:STRING": "",
        "Participants:STRING": "b",
      })),
      section("Subtotal", {
        "Invoice Title:STRING": "title",
        "Pay Type:DWORD": 0,
        "Card Info:STRING": 6222,
        "!Card Info:STRING": "Card then",
        "Currency:DWORD": 0,
      }),
      section("Subtotal\\Currency\\1", { "Subtotal:FLOAT": sum, "Personal Part:FLOAT": 7.25 }),
      section("Travel Info", { "Precursor:QWORD": "727415193600000002" }),
      section("Travel Info\\000", { "Number:STRING": "G1" }),
    ].join("\n"),
  ],
  [
    "loan",
    loanRequestType,
    CWftLoan,
    "2,644.30",
    [
      head("Loan Info", "Pay Department", { "Type:STRING": "no longer listed", "Telephone:STRING": "1" }),
      details({ ...amounts, "Purpose:STRING": "" }, (index) => ({
        "Currency:DWORD": 4,
        "Amount:FLOAT": amountOf(index),
        "Purpose:STRING": `for ${index}`,
      })),
      section("Subtotal", {
        "Pay Type:DWORD": 1,
        "Card Info:STRING": "",
        "!Card Info:STRING": "",
        "Currency:DWORD": 0,
      }),
      section("Subtotal\\Currency\\4", { "Subtotal:FLOAT": sum }),
    ].join("\n"),
  ],
  [
    "repayment",
    repaymentRequestType,
    CWftRepayment,
    "2,644.30",
    [
      head("Repayment Info", "Receive Dpt.", { "Telephone:STRING": "1" }),
      details({ "Loan Proc:QWORD": 0, "Exp. Proc:QWORD": 0, ...amounts, "Desc:STRING": "" }, (index) => ({
        "Loan Proc:QWORD": index % 2 ? "727415193600000003" : 0,
        "Exp. Proc:QWORD": 0,
        "Currency:DWORD": 2,
        "Amount:FLOAT": amountOf(index),
        "Desc:STRING": "d",
      })),
      section("Subtotal", { "Subtotal:FLOAT": 0 }),
      section("Subtotal\\Currency\\2", { "Subtotal:FLOAT": sum }),
    ].join("\n"),
  ],
  [
    "payment request",
    paymentRequestType,
    CWftPayment,
    "2,609.10",
    [
      head("Payment Info", "Pay Department", { "Type:STRING": "押金", "Telephone:STRING": "1" }),
      details({ ...amounts, "Desc:STRING": "" }, (index) => ({
        "Currency:DWORD": index === 0 ? 3 : 1,
        "Amount:FLOAT": index === 0 ? 0 : amountOf(index - 1),
        "Desc:STRING": "d",
      })),
      section("Subtotal", { "Payee:STRING": "P", "Account Info:STRING": "A", "Currency:DWORD": 0 }),
      section("Subtotal\\Currency\\1", { "Subtotal:FLOAT": sumOf(100) }),
      section("Subtotal\\Currency\\3", { "Subtotal:FLOAT": 0 }),
    ].join("\n"),
  ],
  [
    "purchase",
    purchaseRequestType,
    CWftPurchase,
    "2,644.3",
    [
      head("Purchase Info", "Pay Department", { "Category:STRING": "电子设备", ...days }),
      details({ "Sub-Category:STRING": "", "Name:STRING": "", "Desc:STRING": "" }, (index) => ({
        "Sub-Category:STRING": "no longer listed",
        "Name:STRING": `n${index}`,
        "Currency:DWORD": 1,
        "Price:FLOAT": 3,
        "Amount:FLOAT": 2.5,
        "Sum:FLOAT": amountOf(index), // changed by the user
        "Desc:STRING": "",
      })),
      section("Subtotal", { "Invoice Title:STRING": "title", "Currency:DWORD": 0 }),
      section("Subtotal\\Currency\\1", { "Subtotal:FLOAT": sum, "Disbursements:FLOAT": 500.25 }),
    ].join("\n"),
  ],
  [
    "equipment usage",
    equipmentUsageRequestType,
    CWftUsage,
    undefined,
    [
      head("Usage Info", "Owner Dpt.", { "Category:STRING": "会议设备", ...days }),
      details({ "Sub-Category:STRING": "", "Amount:DWORD": 0 }, (index) => ({
        "Sub-Category:STRING": "音响",
        "Name:STRING": "n",
        "Amount:DWORD": index,
        "Purpose:STRING": "p",
      })),
    ].join("\n"),
  ],
];

/** Returns the request as an earlier version of the client stored it: the saved texts have other names. */
const older = (text: string): string =>
  text
    .replace(/!(Branch):/g, "~~UserBranchSaveRawValue:")
    .replace(/!(Department):/g, "~~UserDptSaveRawValue:")
    .replace(/!(Manager|Site|Telephone):/g, "~~$1SaveRawValue:")
    .replace(/!Card Info:/g, "Subtotal_Card InfoSaveRawValue:")
    .replace(/^\[(\w+ Info)\]$[^[]*/gm, (whole, name) => whole.replace(/^!(.*?):/gm, `~~${name}_$1SaveRawValue:`));

/** Returns all values with their paths, sorted. */
const valuesOf = (form: CConfig): string[] =>
  form
    .listValueNames(true)
    .map(({ stKey, stValue }) =>
      [`${stKey}\\${stValue}`, form.GetValueType(stKey, stValue), form.ReadRawValue(stKey, stValue)].join(),
    )
    .sort();

// `today` is the stored text in the current naming. It serves as input and also as the expected
// result for the older text.
describe.each(types)("a stored %s", (_, type, Model, total, today) => {
  it.each([
    ["today's", today],
    ["an older", older(today)],
  ])("of %s client keeps its values, under the current names", async (_, text) => {
    // The form is opened and turned back into a tree without any input, so each difference found
    // below comes from opening or saving.
    const form = await tryForms(practice, type, Model).open(text);
    // Both texts are compared with today's, so an older name that is left over fails just like a
    // lost value. The entries contain path, type and value, so a number saved under another type
    // fails too. Sorting makes the order of the sections irrelevant.
    expect(valuesOf(form.toTree())).toEqual(valuesOf(tree(today)));
    // Opening must not bring up a message, even for choices that are no longer listed, such as the
    // loan's type.
    expect(practice.boxTexts).toEqual([]);
  });

  it("shows a rounded total", async () => {
    const form = await tryForms(practice, type, Model).open(today, { editable: false });
    // Equipment usage has no `Subtotal` section, so the optional steps end in undefined, which is
    // the total expected for it.
    const totals = form.findField("Subtotal_Grid") as Rows | undefined;
    // Only the first total is checked. In the payment request that is currency 1 with 2,609.10,
    // although the first detail row has currency 3 and amount 0. A purchase shows 2,644.3 without
    // the trailing zero, as its totals use up to two decimals.
    expect((totals?.rows[0]?.Subtotal as Field | undefined)?.text).toBe(total);
  });
});
