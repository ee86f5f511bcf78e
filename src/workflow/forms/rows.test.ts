/** Lists of rows that users fill in, and lists that the form makes itself. */
import { beforeEach, expect, it } from "vitest";
import { openForm } from "../../../server/for-tests/open-form.ts";
import { startPracticeClient, tree } from "../../../server/for-tests/try-forms.ts";
import type { Field, FieldSet, FieldTypes, Rows } from "./field.ts";
import * as k from "./field-types.ts";
import type { FormInput } from "./form-input.ts";
import { defineFormModel } from "./form-model.ts";
import type { RequestPicker } from "./request-picker.ts";
import { makeRowSummary } from "./row-summary.ts";

beforeEach(() => startPracticeClient());

/**
 * Opens a form with the single section A, read from `text`. Each call defines a new model, so two
 * forms in one test share no fields; pass the `input` of one form to carry its entries over to
 * another.
 */
async function open<F extends FieldTypes>(A: FieldSet<F>, text: string, isNew = false, input?: FormInput | null) {
  const model = new (defineFormModel({ A }))();
  const form = await openForm({}, model, tree(text), { isBlank: isNew, input });
  // `sent` writes the tree anew at each call, so it shows the inputs made up to then. Blank lines
  // are dropped, and the section line "[A]" counts as an entry.
  return { form, fields: model.fields.A, sent: () => form.toTree().toIni().trim().split("\r\n").filter(Boolean) };
}

/**
 * Only Item is required, so a row that is filled in elsewhere but has no Item is incomplete.
 */
const item = { Item: k.textBox("Item", { required: true }), Amount: k.number("double", "Amount") };

it("rows that are named by a cell keep their names, in numerical order", async () => {
  const totals = k.rowList(
    { Currency: k.choice("id", "C"), Sum: k.number("double", "S") },
    { with: "Currency", subkey: "Currency", key: "Currency", grows: false, allColumns: true },
  );
  // The rows hold no Currency value; it comes from the names of their subkeys. 10 is stored before
  // 2, and a sort by text would keep it there, so only a numerical sort gives [2, 10].
  const stored =
    "[A]\nCurrency:DWORD=0\n[A\\Currency]\n[A\\Currency\\10]\nSum:FLOAT=1.5\n[A\\Currency\\2]\nSum:FLOAT=0";
  const { fields, sent } = await open(k.fieldSet("A", { Grid: totals }), stored);
  expect(fields.Grid.rows.map(({ Currency }) => Currency.value)).toEqual([2, 10]);
  // Both sides are sorted, so this checks which lines are saved but not their order.
  expect([fields.Grid.canUserAddRows, sent().sort()]).toEqual([false, stored.split("\n").sort()]);
});

it("the columns are saved beside the rows, so that the form has them when it is opened again", async () => {
  const lines = k.rowList(item, { with: "Item", digits: 3 });
  const stored = "[A]\nItem:STRING=\nAmount:FLOAT=0\nOther:QWORD=5\n~~ItemSaveRawValue:STRING=x";
  const { fields, sent } = await open(k.fieldSet("A", { Grid: lines }), stored);
  // The empty row isn't saved, only its columns. Other belongs to no cell and is kept, while the
  // "~~" entry is dropped.
  expect(sent()).toEqual(["[A]", "Item:STRING=", "Amount:FLOAT=0", "Other:QWORD=5"]);
  fields.Grid.rows[0]!.Item.input("a");
  // The first four entries are the section and its columns, as above. The row follows them, and
  // `digits: 3` makes its name "000".
  expect(sent().slice(4)).toEqual(["[A\\000]", "Item:STRING=a", "Amount:FLOAT=0"]);
});

it("a restored row without a value in a `countsBy` cell still counts as empty", async () => {
  const cells = { ...item, Unit: k.textBox("Unit", { start: () => "kg" }) };
  const lines = k.rowList(cells, { countsBy: ["Item", "Unit"] });
  const columns = "[A]\nItem:STRING=\nAmount:FLOAT=0\nUnit:STRING=";
  const { form, fields } = await open(k.fieldSet("A", { Grid: lines }), columns, true);
  // Amount isn't in `countsBy`, and Unit still has its initial "kg", so this row doesn't count as
  // filled. Its 5 must still survive the way through `form.input`.
  fields.Grid.rows[0]!.Amount.input(5);
  const again = await open(k.fieldSet("A", { Grid: lines }), columns, true, form.input);
  expect(again.fields.Grid.rows.map(({ Amount }) => Amount.value)).toEqual([5]);
  expect(again.fields.Grid.filled).toEqual([]);
  expect(again.form.input).toEqual(form.input);
});

it("rows with only initial values count as empty, and so do rows that were emptied again", async () => {
  const lines = k.rowList({ ...item, Unit: k.textBox("Unit", { start: () => "kg" }), Paid: k.checkBox("Paid") });
  const columns = "[A]\nItem:STRING=\nAmount:FLOAT=0\nUnit:STRING=\nPaid:BOOL=false";
  const { form, fields } = await open(k.fieldSet("A", { Grid: lines }), columns, true);
  const { Grid } = fields;
  const lengths = () => [Grid.rows.length, Grid.filled.length, Grid.complete.length, Grid.incomplete.length];
  // The value is set by code and not by `input`. The row still counts as empty, and the 1 doesn't
  // change that in the steps below either.
  Grid.each((row) => {
    row.Amount.value = 1;
  });
  expect([lengths(), form.check()]).toEqual([[1, 0, 0, 0], true]);
  Grid.rows[0]!.Unit.input("g");
  // Changing "kg" to "g" fills the row, which adds a second, empty one. The first is now
  // incomplete for want of its Item.
  expect([lengths(), form.check(), form.firstMissingCells]).toEqual([[2, 1, 0, 1], false, [Grid.rows[0]!.Item]]);
  Grid.rows[0]!.Unit.input("");
  // An emptied Unit counts as empty although it differs from the initial "kg". The added row
  // stays, hence still two rows.
  expect([lengths(), form.check()]).toEqual([[2, 0, 0, 0], true]);
  Grid.rows[0]!.Item.input("a");
  expect(lengths()).toEqual([2, 1, 1, 0]);
  // hidden cells aren't required
  Grid.rows[0]!.Item.input("");
  Grid.rows[0]!.Unit.input("g");
  Grid.rows[0]!.Item.hidden = true;
  expect([lengths(), form.check()]).toEqual([[2, 1, 1, 0], true]);
});

it("third-party code gets the rows in numerical order, also with more than a hundred", async () => {
  // In a plain JavaScript object "100" is an integer key and would be listed before "000" and
  // "099", so these names tell numerical order from key order.
  const stored = ["100", "000", "099"].map((name) => `[A\\${name}]\nItem:STRING=${name}`).join("\n");
  const model = new (defineFormModel({ A: k.fieldSet("A", { Grid: k.rowList(item, { digits: 3 }) }) }))(tree(stored));
  const lines = model._ReadProperty<{ ID: string }[]>("iA", "gitems")!;
  expect(lines.map(({ ID }) => ID)).toEqual(["000", "099", "100"]);
});

it("`grows` determines when a row is added, `sendsAll` and `sendsWith` which rows are saved", async () => {
  const isBegun = (row: Record<string, Field>) => row.Item!.value !== "";
  const lines = k.rowList(item, { sendsAll: true, grows: isBegun as never });
  const { form, fields, sent } = await open(k.fieldSet("A", { Grid: lines }), "[A]\nItem:STRING=\nAmount:FLOAT=0");
  const heard: number[] = [];
  // The listener notes the number of rows after each change: 1 after Amount, as `isBegun` looks
  // only at Item, 2 after Item, when a row was added, and 1 after the removal.
  form.on([fields.Grid], () => heard.push(fields.Grid.rows.length));
  const [first] = fields.Grid.rows;
  first!.Amount.input(5);
  first!.Item.input("a");
  // With `sendsAll`, the added row is saved too, although it is still empty.
  expect(sent().filter((line) => line.startsWith("[A\\"))).toEqual(["[A\\0000]", "[A\\0001]"]);
  fields.Grid.remove(first!);
  expect(heard).toEqual([1, 2, 1]);

  const paid = k.rowList(item, { grows: false, sendsWith: "Amount" });
  const paidRows = await open(k.fieldSet("A", { Grid: paid }), "[A]\nItem:STRING=\nAmount:FLOAT=0");
  // The first row has no Amount and isn't saved. The second has one, and 0 is enough. In the
  // result, the line "Item:STRING=" is the column and not a row.
  paidRows.fields.Grid.set([{ Item: "a" }, { Item: "b", Amount: 0 }]);
  expect([
    paidRows.form.check(),
    paidRows.form.firstMissingCells,
    paidRows.sent().filter((line) => line.startsWith("Item")),
  ]).toEqual([true, [], ["Item:STRING=", "Item:STRING=b"]]);
});

it("requests that are chosen in rows are also linked, before the precursor", async () => {
  const loan = k.requestPicker("Loan", {}, { start: () => "" });
  const set = k.fieldSet("A", { Precursor: k.requestPicker("P", {}), Grid: k.rowList({ Loan: loan }) });
  const { form, fields } = await open(set, "[A]\nPrecursor:QWORD=0\nLoan:QWORD=0", true);
  fields.Grid.rows[0]!.Loan.input("7");
  // The picker in the row comes first, although Precursor is declared before the list.
  // `linkRequests` goes through pickers in the order it is given.
  const picked = [fields.Grid.rows[0]!.Loan, fields.Precursor] as RequestPicker[];
  expect([form.requestPickers, form.precursorPicker]).toEqual([picked, fields.Precursor]);
  const without = await open(k.fieldSet("A", { Grid: k.rowList({ Loan: loan }) }), "[A]\nLoan:QWORD=7");
  // A request picker inside a row is never taken as the precursor, even if it is the only one in
  // the form.
  expect(without.form.precursorPicker).toBeUndefined();
});

it("a hidden section is saved unchanged", async () => {
  const stored = ["[A]", "Precursor:QWORD=7", "Unknown:FLOAT=1.5", "[A\\0]", "Number:STRING=G1"];
  const { form, fields, sent } = await open(
    k.hiddenSection({ Precursor: k.requestPicker("P", {}) }),
    stored.join("\n"),
  );
  // The hidden field still reads its value, but the section gives no group to show. Entries and
  // subkeys that no field knows are written back too.
  expect([fields.Precursor.value, form.fieldGroups, sent()]).toEqual(["7", [], stored]);
});

it("the summary of a finished row shows two days as a period, and leaves out empty values", () => {
  const cell = (control: string, label: string, text: string, hidden = false) =>
    ({ control, label, text, styledText: text, hidden, present: true }) as unknown as Field;
  // The order of the cells matters: Begin and End become a period only because they are
  // neighbours. Note has no text, Rest is hidden, and the value of Loan equals its `noneValue`, so
  // all three are left out.
  const row = {
    Item: cell("choice", "Item", "Taxi"),
    Begin: cell("day", "Begin", "2024-03-05"),
    End: cell("day", "End", "2024-03-06"),
    Currency: cell("choice", "Currency", "EUR"),
    Amount: cell("number", "Amount", "12.50"),
    Vouchers: cell("number", "Vouchers", "2"),
    Note: cell("area", "Note", ""),
    Team: cell("text", "Team", "3"),
    Rest: cell("text", "Rest", "x", true),
    Loan: { ...cell("request", "Loan", "<None>"), value: "0", noneValue: "0" } as unknown as Field,
  };
  const brief: NonNullable<Rows["summary"]> = { title: "Item", amount: ["Currency", "Amount"] };
  const more = ["2024-03-05 – 2024-03-06", "Vouchers 2", "Team 3"];
  expect(makeRowSummary(row, brief)).toEqual({ title: "Taxi", amount: "EUR 12.50", more });
  // Two equal days are shown as one day, not as a period. Vouchers is missing because it is passed
  // as a field shown below the summary.
  expect(makeRowSummary({ ...row, End: row.Begin }, brief, [row.Vouchers]).more).toEqual(["2024-03-05", "Team 3"]);
});
