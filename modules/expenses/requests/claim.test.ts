/*
 * Opens claims in a practice environment that is started again for each test, types into fields as
 * a user would, and compares checks, totals and saved trees. `open` takes a form as text and
 * returns the live form, while the fields are reached through `model`. Several tests save with
 * `toTree`, turn the tree into text with `toIni` and open that again, to see what survives
 * storage. Fields must be read from `model` again after each `open`. The last test needs no form
 * and calls the functions for amounts directly.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { models } from "../../../src/app/models.ts";
import { lines, startPractice, tree, tryForms } from "../for-tests/start-practice.ts";
import { addAmounts, formatMoney, sumByCurrency } from "./amounts.ts";
import { CWftExpense, claimRequestType } from "./claim.ts";

/**
 * These three are assigned again before each test, so nothing outside tests and hooks may read
 * them.
 */
let open: ReturnType<typeof tryForms<CWftExpense>>["open"];
let model: CWftExpense;
let columns: string;
beforeEach(async () => {
  const forms = tryForms(await startPractice(), claimRequestType, CWftExpense);
  open = forms.open;
  model = forms.model;
  // The columns of an empty claim as text. Tests open it with `isBlank` to begin a new claim, or
  // remove a column first.
  columns = forms.exportColumns();
});

/** A claim as other clients store it: columns at the top level, rows by number, totals by currency. */
const stored = `[Expense Info]
  Precursor:QWORD=727415193600000001
  Pay Department:STRING=11
  !Pay Department:STRING=Sales then
  Cost Center:DWORD=2
  !Cost Center:STRING=Center then
  Category:STRING=旧类 [T]
  Telephone:STRING=
  Employee:DWORD=1
  !Employee:STRING=Name then
  !Branch:STRING=Branch then
  !Department:STRING=Department then
  !Manager:STRING=Manager then
  !Site:STRING=Site then
  [Details]
  Sub-Category:STRING=
  Begin:QWORD=0
  End:QWORD=0
  Currency:DWORD=0
  Amount:FLOAT=0
  [Details\\000]
  Sub-Category:STRING=旧项
  Begin:QWORD=1709251200000000
  End:QWORD=1709337600000000
  Currency:DWORD=4
  Amount:FLOAT=1.234
  Vouchers:DWORD=0
  Desc:STRING=a
  Participants:STRING=
  [Details\\001]
  Sub-Category:STRING=酒店
  Begin:QWORD=1709251200000000
  End:QWORD=1709251200000000
  Currency:DWORD=1
  Amount:FLOAT=3000000000.5
  Vouchers:DWORD=2
  Desc:STRING=
  Participants:STRING=b
  [Subtotal]
  Invoice Title:STRING=title
  Pay Type:DWORD=0
  Card Info:STRING=6222
  !Card Info:STRING=Card then
  Currency:DWORD=0
  [Subtotal\\Currency\\1]
  Subtotal:FLOAT=3000000000.5
  Personal Part:FLOAT=7.25
  [Subtotal\\Currency\\4]
  Subtotal:FLOAT=1.234
  Personal Part:FLOAT=0
  [Travel Info]
  Precursor:QWORD=727415193600000002
  [Travel Info\\000]
  Number:STRING=G1`;

describe("a stored claim", () => {
  it("shows removed choices by name, and can't be submitted with them", async () => {
    const live = await open(stored);
    // The rows come in the order of their numbers, 000 and then 001. An empty row for further
    // input follows them.
    const [old, hotel] = model.fields.Details.Grid.rows;
    expect([old!["Sub-Category"].text, old!.Currency.text, hotel!.Amount.text]).toEqual([
      "旧项",
      "[Former] 马克",
      "3,000,000,000.50",
    ]);
    // A check stops at the first field that fails and focuses it. Each correction below therefore
    // moves the focus on: category, sub-category, then currency.
    expect([live.check(), live.focused?.name]).toEqual([false, "Expense Info_Category"]);
    model.fields["Expense Info"].Category.input("差旅 [T]");
    expect([live.check(), live.focused]).toEqual([false, old!["Sub-Category"]]);
    old!["Sub-Category"].input("酒店");
    expect([live.check(), live.focused]).toEqual([false, old!.Currency]);
    old!.Currency.input(1);
    expect(live.check()).toBe(true);
  });

  it("offers its employee's cards, also if another user was loaded since", async () => {
    await open(stored);
    const card = model.fields.Subtotal["Card Info"];
    expect([card.text, card.choices[0]!.value]).toEqual(["Card then", "6222021001000001"]);
    // Loading user 5 must not replace the offered cards, which belong to employee 1 of the claim.
    await models().GetUserMgr().loadUser(5);
    model.fields.Subtotal["Pay Type"].input(1);
    expect([card.value, card.readOnly, card.required]).toEqual(["", true, false]);
    // Going back to the first pay type unlocks the card but doesn't bring back the stored 6222;
    // the user has to select again.
    model.fields.Subtotal["Pay Type"].input(0);
    expect([card.value, card.readOnly, card.choices[0]!.value]).toEqual(["", false, "6222021001000001"]);
  });

  it("calculates the totals again, and keeps what was typed beside them until they change", async () => {
    const live = await open(stored);
    const { Details, Subtotal } = model.fields;
    // Reads `model.fields` at each call, so that it also shows the totals of a form opened later
    // in the test.
    const totals = () => model.fields.Subtotal.Grid.rows.map((row) => [row.Subtotal.value, row["Personal Part"].value]);
    expect(totals()).toEqual([
      [3000000000.5, 7.25],
      [1.234, 0],
    ]);
    // The rest of the total: 3000000000.5 - 7.25.
    expect(Subtotal.Grid.rows[0]!["Organization Part"].value).toBe(2999999993.25);
    Details.Grid.rows[0]!.Desc.input("another");
    expect(totals()[0]).toEqual([3000000000.5, 7.25]);
    // Removing the only row in currency 4 removes its total. It also resets the personal part for
    // currency 1, although that subtotal stays the same.
    Details.Grid.remove(Details.Grid.rows[0]!);
    expect(totals()).toEqual([[3000000000.5, 0]]);
    expect(live.toTree().ObtainSubkey("Subtotal\\Currency").listSubkeyNames()).toEqual(["1"]);

    // The stored total of 5 contradicts the rows, so it is replaced by their sum and the 7.25
    // typed beside it is dropped.
    await open(stored.replace("Subtotal:FLOAT=3000000000.5", "Subtotal:FLOAT=5"));
    expect(totals()[0]).toEqual([3000000000.5, 0]);

    // `replace` changes only the first match, which is the amount in the row; the second call
    // changes the stored total. That total is a tiny step below 1.235, which counts as equal, so
    // it and the 0.5 beside it are kept.
    const added = stored
      .replace("1.234", "1.235")
      .replace("1.234\n  Personal Part:FLOAT=0", "1.2349999999999999\n  Personal Part:FLOAT=0.5");
    await open(added);
    expect(totals()[1]).toEqual([1.2349999999999999, 0.5]);
  });

  it("doesn't count empty rows, and keeps what was typed beside a total when incomplete rows aren't saved", async () => {
    // The first match is the default in `[Details]`, so new rows start with currency 3.
    const live = await open(stored.replace("Currency:DWORD=0", "Currency:DWORD=3"));
    const { Details, Subtotal } = model.fields;
    const row = Details.Grid.rows.at(-1)!;
    // The empty last row has a currency but no amount, so there is no third total.
    expect([row.Currency.value, Subtotal.Grid.rows.length]).toEqual([3, 2]);
    row.Currency.input(1);
    row.Amount.input(10);
    // At this point the total includes the incomplete row: 3000000000.5 + 10.
    Subtotal.Grid.rows[0]!["Personal Part"].input(5);
    const totals = () => model.fields.Subtotal.Grid.rows.map((row) => [row.Subtotal.value, row["Personal Part"].value]);
    const sent = live.toTree();
    // the user completes the row after a failed save
    row.Desc.input("filled in");
    // Saving leaves the open form alone: the row still counts and the 5 is still there. The saved
    // form has the total without that row, and must keep the 5 as well.
    expect(totals()[0]).toEqual([3000000010.5, 5]);
    await open(sent.toIni());
    expect(totals()[0]).toEqual([3000000000.5, 5]);
  });

  it("doesn't store a total with an empty personal part; read-only forms calculate it", async () => {
    const live = await open(stored);
    model.fields.Subtotal.Grid.rows[0]!["Personal Part"].input(null);
    const sent = live.toTree();
    // Currency 1 is left out because its personal part is empty, not because its total is missing.
    expect(sent.ObtainSubkey("Subtotal\\Currency").listSubkeyNames()).toEqual(["4"]);
    await open(sent.toIni(), { editable: false });
    const cells = model.fields.Subtotal.Grid.rows.map((row) => Object.values(row).map(({ text }) => text));
    expect(cells).toEqual([
      ["人民币", "3,000,000,000.50", "", ""],
      ["[Former] 马克", "1.234", "0.00", "1.234"],
    ]);
  });
});

it("a new claim starts with the user, and keeps what was typed while their record was loading", async () => {
  const users = models().GetUserMgr();
  const load = users.loadUser;
  // Types the telephone number just before the real loading starts, so the employee's record
  // arrives when the field is already filled. The spy must be in place before `open`, which
  // triggers the loading.
  vi.spyOn(users, "loadUser").mockImplementation((...asked) => {
    model.fields["Expense Info"].Telephone.input("my own");
    return load.apply(users, asked);
  });
  const live = await open(columns, { isBlank: true });
  const { "Expense Info": head, Details, Subtotal } = model.fields;
  const shown = [head.Employee, head["!Branch"], head["!Department"], head.Telephone, head["Pay Department"]];
  expect(shown.map(({ text }) => text)).toEqual(["林悦", "恒远精密", "销售部", "my own", "恒远精密\\销售部"]);
  expect([head["Cost Center"].value, Subtotal["Card Info"].choices.length]).toEqual([2, 2]);
  // Without a category there is nothing to offer, so the category has to be set before the rows
  // are filled in.
  expect(Details.Grid.rows[0]!["Sub-Category"].choices).toEqual([]);
  head.Category.input("差旅 [T]");
  for (const [currency, amount] of [
    [2, 0.1],
    [1, 5],
    [2, 0.2],
  ] as const) {
    // Completing a row adds an empty one below it, so the last row is a new one in each round.
    const row = Details.Grid.rows.at(-1)!;
    row["Sub-Category"].input(row["Sub-Category"].choices[0]!.value as string);
    for (const day of [row.Begin, row.End]) day.input("2024-03-05");
    row.Currency.input(currency);
    row.Amount.input(amount);
  }
  // Sorted by currency id, not by input: 1 comes first although 2 was typed first. The two amounts
  // in currency 2 give exactly 0.3.
  expect(Subtotal.Grid.rows.map((row) => [row.Currency.text, row.Subtotal.value])).toEqual([
    ["人民币", 5],
    ["美元", 0.3],
  ]);
  Subtotal["Invoice Title"].input("title");
  Subtotal["Card Info"].input("6222021001000001");
  expect(live.check()).toBe(true);
  const sent = live.toTree();
  expect(sent.ReadString("Subtotal", "!Card Info")).toBe("工资卡 : 工商银行(上海分行) 6222021001000001");
  await open(sent.toIni());
  // `complete` leaves out the empty row at the end, so only the three typed rows count.
  expect(model.fields.Details.Grid.complete.length).toBe(3);
});

it("without a column for the employee, none is set and the applicant's cards are offered", async () => {
  // Removes one column from a fresh copy of the empty claim, as if the scheme didn't have it.
  const without = (section: string, column: string) => {
    const form = tree(columns);
    form.RemoveValue(section, column);
    return form.toIni();
  };
  const live = await open(without("Expense Info", "Employee"), { isBlank: true });
  expect(model.fields.Subtotal["Card Info"].choices.length).toBe(2);
  expect(lines(live.toTree().ObtainSubkey("Expense Info"))).toEqual(
    expect.arrayContaining(["Employee:DWORD=0", "!Employee:STRING=", "!Branch:STRING=", "!Site:STRING="]),
  );
  // Without a pay type, the claim is saved with 0 for it and with no card.
  const unpaid = await open(without("Subtotal", "Pay Type"), { isBlank: true });
  expect(lines(unpaid.toTree().ObtainSubkey("Subtotal"))).toEqual(
    expect.arrayContaining(["Pay Type:DWORD=0", "Card Info:STRING=", "!Card Info:STRING="]),
  );
});

it("amounts are added without rounding errors", () => {
  // 1e-7 is written with an exponent, which has to count as seven decimals. Without arguments the
  // sum is 0.
  expect([addAmounts(0.1, 0.2), addAmounts(1.234, 1), addAmounts(1e-7, 1), addAmounts()]).toEqual([
    0.3, 2.234, 1.0000001, 0,
  ]);
  // The difference is a tiny negative number that rounds to -0; it must become a plain 0, or the
  // text would be "-0.00".
  expect(formatMoney(addAmounts(78, -78.00000000000001))).toBe("0.00");
  const rows: [number | null, number | null][] = [
    [3, 1],
    [null, 5],
    [1, null],
    [2, 0],
    [3, 0.5],
  ];
  // Rows without a currency or an amount are skipped, but an amount of 0 counts and gives currency
  // 2 a total of 0.
  expect(sumByCurrency(rows)).toEqual([
    [2, 0],
    [3, 1.5],
  ]);
});
