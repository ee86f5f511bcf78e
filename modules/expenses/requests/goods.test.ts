/*
 * Checks purchases and equipment usage by typing into form fields as a user would, then reading
 * the fields, the totals and the tree that would be sent. The practice environment is started anew
 * before each test, so nothing typed or stored in one test reaches the next. The form tests get a
 * model and an open function from tryForms; after opening, the model's fields are those of the
 * open form. Totals follow from the detail rows, so the order of inputs matters, and total rows
 * are fetched again after the detail rows change. The rounding test needs no form and calls
 * multiplyAmounts directly.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { lines, type Practice, startPractice, tryForms } from "../for-tests/start-practice.ts";
import { multiplyAmounts } from "./amounts.ts";
import { CWftPurchase, purchaseRequestType } from "./purchase.ts";
import { CWftUsage, equipmentUsageRequestType } from "./usage.ts";

let practice: Practice;
beforeEach(async () => {
  practice = await startPractice();
});

describe("a purchase", () => {
  it("calculates the sums of its rows unless the user changes them, and the difference to the paid amount", async () => {
    const { model, open, exportColumns } = tryForms(practice, purchaseRequestType, CWftPurchase);
    const form = await open(exportColumns(), { isBlank: true });
    const { "Purchase Info": head, Details, Subtotal } = model.fields;
    expect([head["!Telephone"].value, head.Date.value]).toEqual(["13800000001", ""]);
    const [row] = Details.Grid.rows;
    const { Price, Amount, Sum, Currency } = row!;
    Price.input(3);
    // A price without an amount already gives a sum, with the missing factor counted as 0.
    expect([Sum.value, Sum.text]).toEqual([0, "0.00"]);
    Amount.input(2.5);
    // 3 × 2.5 = 7.5, but there is no total yet, because the row has no currency.
    expect([Sum.value, Subtotal.Grid.rows.length]).toEqual([7.5, 0]);
    Currency.input(2);
    Sum.input(8);
    // An input in an unrelated field must not recalculate the sum that was just changed by hand to
    // 8.
    row!.Name.input("n");
    const paid = () => Subtotal.Grid.rows.map((row) => [row.Subtotal.value, row.Disbursements.value, row.Rebate.text]);
    // With nothing paid, the difference is the whole total: (0 − 8) / 8 = −100%.
    expect([Sum.value, paid()]).toEqual([8, [[8, null, "-100%"]]]);
    const total = Subtotal.Grid.rows[0]!;
    // The percentage is relative to the total of 8: (10 − 8) / 8 = 25% and (7.5 − 8) / 8 = −6.25%.
    // Equal amounts show a text instead of 0%.
    for (const [amount, rebate] of [
      [10, "25%"],
      [7.5, "-6.25%"],
      [8, "〈None〉"],
    ] as const) {
      total.Disbursements.input(amount);
      expect(total.Rebate.text).toBe(rebate);
    }
    Amount.input(3);
    // A new amount overwrites the sum entered by hand, 3 × 3 = 9, and the changed total loses its
    // paid amount.
    expect(paid()).toEqual([[9, null, "-100%"]]);
    Price.input(null);
    Amount.input(null);
    // The row still has its currency, so its total stays, at 0. There is no percentage of 0, so
    // the text for no difference appears, also after 5 is paid below.
    expect([Sum.value, paid()]).toEqual([null, [[0, null, "〈None〉"]]]);
    Subtotal.Grid.rows[0]!.Disbursements.input(5);
    expect(paid()).toEqual([[0, 5, "〈None〉"]]);
    Subtotal.Grid.rows[0]!.Disbursements.input(null);
    // A total of 0 without a paid amount is left out of the sent request.
    expect(form.toTree().getSubkeyOrEmpty("Subtotal\\Currency").listSubkeyNames()).toEqual([]);
  });

  it("stores totals with a paid amount; read-only forms calculate the others", async () => {
    // Sum deliberately differs from Price × Amount. Two such rows must total 5 + 5 = 10, not 2,
    // which proves that the stored sums are used.
    const row = "Sub-Category:STRING=手机\nName:STRING=n\nCurrency:DWORD=1\nPrice:FLOAT=1\nAmount:FLOAT=1\nSum:FLOAT=5";
    const stored = `[Purchase Info]\nEmployee:DWORD=1\n[Details]\nSub-Category:STRING=\n[Details\\000]\n${row}
      [Details\\001]\n${row}\n[Subtotal]\nCurrency:DWORD=0`;
    const read = tryForms(practice, purchaseRequestType, CWftPurchase);
    await read.open(stored, { editable: false });
    const [total] = read.model.fields.Subtotal.Grid.rows;
    // In a read-only form the unpaid total has an empty difference, not −100%.
    expect([total!.Subtotal.value, total!.Rebate.text]).toEqual([10, ""]);

    const edited = tryForms(practice, purchaseRequestType, CWftPurchase);
    // a stored total without a paid amount counts as unpaid as long as it matches the rows
    for (const [total, sent] of [
      [10, ["Subtotal:FLOAT=10", "Disbursements:FLOAT=0"]],
      [5, [""]],
    ] as const) {
      const form = await edited.open(`${stored}\n[Subtotal\\Currency\\1]\nSubtotal:FLOAT=${total}`);
      expect(edited.model.fields.Subtotal.Grid.rows[0]!.Subtotal.value).toBe(10);
      expect(lines(form.toTree().getSubkeyOrEmpty("Subtotal\\Currency\\1"))).toEqual(sent);
    }
  });

  it("restores the paid amount, also with an incomplete row", async () => {
    const { model, open, exportColumns } = tryForms(practice, purchaseRequestType, CWftPurchase);
    const form = await open(exportColumns(), { isBlank: true });
    const { Details, Subtotal } = model.fields;
    for (const name of ["n", ""]) {
      // Filling in a row adds an empty one below it, so the last row is the one to type in. Two
      // passes leave three rows.
      const row = Details.Grid.rows.at(-1)!;
      row["Sub-Category"].input("手机");
      row.Name.input(name);
      row.Currency.input(1);
      row.Price.input(3);
      row.Amount.input(1);
    }
    Subtotal.Grid.rows[0]!.Disbursements.input(8);
    await open(exportColumns(), { isBlank: true, input: form.input });
    const [total] = model.fields.Subtotal.Grid.rows;
    expect([Details.Grid.rows.length, total!.Disbursements.value]).toEqual([3, 8]);
  });

  it("a row with only a description counts as empty", async () => {
    const { model, open, exportColumns } = tryForms(practice, purchaseRequestType, CWftPurchase);
    const form = await open(exportColumns(), { isBlank: true });
    const { "Purchase Info": head, Details, Subtotal } = model.fields;
    head.Category.input(head.Category.choices[0]!.value as string);
    // Everything outside the rows is filled in first, so that the checks below depend on the rows
    // alone.
    for (const day of [head.Date, head["Finish Day"]]) day.input("2024-03-01");
    Subtotal["Invoice Title"].input("title");
    const row = Details.Grid.rows[0]!;
    row.Desc.input("black");
    expect([Details.Grid.rows.length, form.check()]).toEqual([1, true]);
    row.Name.input("n");
    // A name does begin the row: an empty row follows, and the missing sub-category now fails the
    // check.
    expect([Details.Grid.rows.length, form.check(), form.focused]).toEqual([2, false, row["Sub-Category"]]);
  });

  it("rounds half a hundredth up", () => {
    // 1.115 × 3 is 3.345, which a binary product can miss by a hair and then round down to 3.34.
    // Plain multiplication of 0.1 by 0.2 leaves 0.020000000000000004.
    expect([multiplyAmounts(1.115, 3), multiplyAmounts(0.1, 0.2), multiplyAmounts(1299.9, 2)]).toEqual([
      3.35, 0.02, 2599.8,
    ]);
  });
});

it("equipment usage selects the only category, adds a row after any input, and accepts only whole numbers", async () => {
  const { model, open, exportColumns } = tryForms(practice, equipmentUsageRequestType, CWftUsage);
  const form = await open(exportColumns(), { isBlank: true });
  const { "Usage Info": head, Details } = model.fields;
  expect([head.Category.value, head["Owner Dpt."].value, head["Cost Center"].value]).toEqual(["会议设备", "", 2]);
  const [row] = Details.Grid.rows;
  row!.Purpose.input("a talk");
  // Unlike a purchase's description, the purpose begins a row, and the added row offers the same
  // three sub-categories.
  expect(Details.Grid.rows.map((row) => row["Sub-Category"].choices.length)).toEqual([3, 3]);
  for (const day of [head.Date, head["Finish Day"]]) day.input("2024-03-01");
  head["Owner Dpt."].input("12");
  expect([form.check(), form.focused]).toEqual([false, row!["Sub-Category"]]);
  row!["Sub-Category"].input("音响");
  row!.Name.input("n");
  // 0 is a valid amount here and doesn't count as a missing answer.
  row!.Amount.input(0);
  expect(form.check()).toBe(true);
  // Days are sent in microseconds since 1970, at midnight UTC: 1709251200 seconds × 1000000.
  expect(form.toTree().ReadQWord("Usage Info", "Date")).toBe("1709251200000000");
});
