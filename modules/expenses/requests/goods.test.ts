import { beforeEach, describe, expect, it } from "vitest";
import { lines, type Practice, startPractice, tryForms } from "../for-tests/start-practice.ts";
import { product } from "./amounts.ts";
import { CWftPurchase, purchase } from "./purchase.ts";
import { CWftUsage, usage } from "./usage.ts";

let practice: Practice;
beforeEach(async () => {
  practice = await startPractice();
});

describe("a purchase", () => {
  it("computes the sums of its lines until somebody corrects them, and compares what was paid", async () => {
    const { model, open, columns } = tryForms(practice, purchase, CWftPurchase);
    const form = await open(columns(), { isBlank: true });
    const { "Purchase Info": head, Details, Subtotal } = model.fields;
    expect([head["!Telephone"].value, head.Date.value]).toEqual(["13800000001", ""]);
    const [line] = Details.Grid.rows;
    const { Price, Amount, Sum, Currency } = line!;
    Price.input(3);
    expect([Sum.value, Sum.text]).toEqual([0, "0.00"]);
    Amount.input(2.5);
    expect([Sum.value, Subtotal.Grid.rows.length]).toEqual([7.5, 0]);
    Currency.input(2);
    Sum.input(8);
    line!.Name.input("n");
    const paid = () => Subtotal.Grid.rows.map((row) => [row.Subtotal.value, row.Disbursements.value, row.Rebate.text]);
    expect([Sum.value, paid()]).toEqual([8, [[8, null, "-100%"]]]);
    const total = Subtotal.Grid.rows[0]!;
    for (const [amount, rebate] of [
      [10, "25%"],
      [7.5, "-6.25%"],
      [8, "〈None〉"],
    ] as const) {
      total.Disbursements.input(amount);
      expect(total.Rebate.text).toBe(rebate);
    }
    Amount.input(3);
    expect(paid()).toEqual([[9, null, "-100%"]]);
    Price.input(null);
    Amount.input(null);
    expect([Sum.value, paid()]).toEqual([null, [[0, null, "〈None〉"]]]);
    expect(form.export().ObtainSubkeyIfExist("Subtotal\\Currency").GetAllSubkeys()).toEqual([]);
  });

  it("stores totals with what was paid; without it readers see those of the lines", async () => {
    const line =
      "Sub-Category:STRING=手机\nName:STRING=n\nCurrency:DWORD=1\nPrice:FLOAT=1\nAmount:FLOAT=1\nSum:FLOAT=5";
    const stored = `[Purchase Info]\nEmployee:DWORD=1\n[Details]\nSub-Category:STRING=\n[Details\\000]\n${line}
      [Details\\001]\n${line}\n[Subtotal]\nCurrency:DWORD=0`;
    const read = tryForms(practice, purchase, CWftPurchase);
    await read.open(stored, { editable: false });
    const [total] = read.model.fields.Subtotal.Grid.rows;
    expect([total!.Subtotal.value, total!.Rebate.text]).toEqual([10, ""]);

    const edited = tryForms(practice, purchase, CWftPurchase);
    // one that was stored without it counts as not paid, as long as it is the total of the lines
    for (const [total, sent] of [
      [10, ["Subtotal:FLOAT=10", "Disbursements:FLOAT=0"]],
      [5, [""]],
    ] as const) {
      const form = await edited.open(`${stored}\n[Subtotal\\Currency\\1]\nSubtotal:FLOAT=${total}`);
      expect(edited.model.fields.Subtotal.Grid.rows[0]!.Subtotal.value).toBe(10);
      expect(lines(form.export().ObtainSubkeyIfExist("Subtotal\\Currency\\1"))).toEqual(sent);
    }
  });

  it("comes back with what was paid, also when a line has gaps and its total was kept beside the draft", async () => {
    const { model, open, columns } = tryForms(practice, purchase, CWftPurchase);
    const form = await open(columns(), { isBlank: true });
    const { Details, Subtotal } = model.fields;
    for (const name of ["n", ""]) {
      const line = Details.Grid.rows.at(-1)!;
      line["Sub-Category"].input("手机");
      line.Name.input(name);
      line.Currency.input(1);
      line.Price.input(3);
      line.Amount.input(1);
    }
    Subtotal.Grid.rows[0]!.Disbursements.input(8);
    await open(columns(), { isBlank: true, input: form.input });
    const [total] = model.fields.Subtotal.Grid.rows;
    expect([Details.Grid.rows.length, total!.Disbursements.value]).toEqual([3, 8]);
  });

  it("a description alone neither begins the next line nor keeps a purchase from being submitted", async () => {
    const { model, open, columns } = tryForms(practice, purchase, CWftPurchase);
    const form = await open(columns(), { isBlank: true });
    const { "Purchase Info": head, Details, Subtotal } = model.fields;
    head.Category.input(head.Category.choices[0]!.value as string);
    for (const day of [head.Date, head["Finish Day"]]) day.input("2024-03-01");
    Subtotal["Invoice Title"].input("title");
    const line = Details.Grid.rows[0]!;
    line.Desc.input("black");
    expect([Details.Grid.rows.length, form.check()]).toEqual([1, true]);
    line.Name.input("n");
    expect([Details.Grid.rows.length, form.check(), form.focused]).toEqual([2, false, line["Sub-Category"]]);
  });

  it("counts in hundredths, half of one upwards", () => {
    expect([product(1.115, 3), product(0.1, 0.2), product(1299.9, 2)]).toEqual([3.35, 0.02, 2599.8]);
  });
});

it("equipment: the only category is chosen, any word begins the next line, and half an item is none", async () => {
  const { model, open, columns } = tryForms(practice, usage, CWftUsage);
  const form = await open(columns(), { isBlank: true });
  const { "Usage Info": head, Details } = model.fields;
  expect([head.Category.value, head["Owner Dpt."].value, head["Cost Center"].value]).toEqual(["会议设备", "", 2]);
  const [line] = Details.Grid.rows;
  line!.Purpose.input("a talk");
  expect(Details.Grid.rows.map((row) => row["Sub-Category"].choices.length)).toEqual([3, 3]);
  for (const day of [head.Date, head["Finish Day"]]) day.input("2024-03-01");
  head["Owner Dpt."].input("12");
  expect([form.check(), form.focused]).toEqual([false, line!["Sub-Category"]]);
  line!["Sub-Category"].input("音响");
  line!.Name.input("n");
  line!.Amount.input(0);
  expect(form.check()).toBe(true);
  expect(form.export().ReadQWord("Usage Info", "Date")).toBe("1709251200000000");
});
