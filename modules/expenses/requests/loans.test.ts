/*
 * Checks loans, repayments and payment requests as applicants and approvers fill them in, against
 * a practice server that is started anew before each test. A test may change the server's user or
 * refuse a call before it opens a form, since opening is what loads the employee and the cards.
 * Approver tests open the requested form read-only first and then a blank form with a level on the
 * same model, so that the second can start from the values of the first. Results are read from the
 * model's fields, from form.check() with the field it focuses, and from the tree to be sent.
 */
import { beforeEach, expect, it } from "vitest";
import { RequestState, requestStoreOf } from "../../../server/requests.ts";
import { findRequestsToLink, type RequestPicker } from "../../../src/workflow/forms/request-picker.ts";
import { type Practice, startPractice, tree, tryForms } from "../for-tests/start-practice.ts";
import { CWftLoan, loanRequestType } from "./loan.ts";
import { CWftPayment, paymentRequestType } from "./payment-request.ts";
import { CWftRepayment, repaymentRequestType } from "./repayment.ts";

let practice: Practice;
beforeEach(async () => {
  practice = await startPractice();
});

/**
 * Name of the field that a failed check has focused, or undefined if none is.
 */
const named = (form: { focused?: { name: string } | undefined }) => form.focused?.name;

it("a loan adds empty rows, counts rows with an amount, and sends complete ones", async () => {
  const { model, open, exportColumns } = tryForms(practice, loanRequestType, CWftLoan);
  const form = await open(exportColumns(), { isBlank: true });
  const { "Loan Info": head, Details, Subtotal } = model.fields;
  expect([head.Telephone, head["Pay Department"], head["Cost Center"]].map(({ text }) => text)).toEqual([
    "13800000001",
    "恒远精密\\销售部",
    "销售费用",
  ]);
  const totals = () => Subtotal.Grid.rows.map((row) => [row.Currency.value, row.Subtotal.value]);
  const row = Details.Grid.rows[0]!;
  row.Amount.input(0);
  // An amount of 0 alone doesn't begin a row, so no empty row is added.
  expect(Details.Grid.rows.length).toBe(1);
  row.Currency.input(2);
  // With a currency the same row counts: a new row follows, and currency 2 gets a total of 0.
  expect([Details.Grid.rows.length, totals()]).toEqual([2, [[2, 0]]]);
  Details.Grid.rows[1]!.Currency.input(1);
  // The second row has a currency but no amount, so it adds no total.
  expect(totals()).toEqual([[2, 0]]);
  Details.Grid.rows[1]!.Amount.input(12.125);
  // Totals are ordered by currency, not by row: currency 1 comes first although the second row
  // holds it.
  expect(totals()).toEqual([
    [1, 12.125],
    [2, 0],
  ]);
  expect(Subtotal.Grid.rows[0]!.Subtotal.text).toBe("12.125");

  // Each failed check names the first gap, so filling the gaps one by one walks through the form
  // in order: type, purpose, card.
  expect([form.check(), named(form)]).toEqual([false, "Loan Info_Type"]);
  head.Type.input("备用金");
  expect([form.check(), named(form)]).toEqual([false, "Details_Grid_Purpose"]);
  row.Purpose.input("desk");
  Details.Grid.remove(Details.Grid.rows[1]!);
  expect([form.check(), named(form)]).toEqual([false, "Card Info"]);
  // The form starts with payment by card, which requires a card. Method 1 doesn't, so this
  // completes the form.
  Subtotal["Pay Type"].input(1);
  expect(form.check()).toBe(true);
  const sent = form.toTree();
  // The empty row at the end isn't sent. Totals are stored under their currency, here 2, not under
  // a row number.
  expect(sent.ObtainSubkey("Details").listSubkeyNames()).toEqual(["000"]);
  expect(sent.ObtainSubkey("Subtotal\\Currency").listSubkeyNames()).toEqual(["2"]);
});

it("the approver who pays a loan starts with the requested method, and can choose another card of the employee", async () => {
  practice.server.userId = 3;
  const { model, open, exportColumns } = tryForms(practice, loanRequestType, CWftLoan);
  // A copy of the scheme's columns, so that writing the request's values leaves the scheme as it
  // is.
  const requestedForm = requestStoreOf(practice.server.company)
    .schemes.find(({ type }) => type === loanRequestType.id)!
    .columns.copySubtree();
  requestedForm.WriteDWord("Loan Info", "Employee", 1);
  requestedForm.WriteString("Subtotal", "Card Info", "6214832100000001");
  requestedForm.WriteString("Subtotal", "!Card Info", "Card then");
  await open(requestedForm.toIni(), { editable: false });
  const form = await open(exportColumns(1), { isBlank: true, level: 2 });
  const { "Pay Type": method, "Card Info": card } = model.fields.Subtotal;
  // The card's text comes from the employee's current cards, not from the stored "Card then". Both
  // cards of the employee are on offer although user 3 has the form open.
  expect([method.value, card.text, card.choices.length]).toEqual([
    0,
    "报销卡 : 招商银行(上海分行) 6214832100000001",
    2,
  ]);
  method.input(1);
  // Another method clears both the card and its stored text. The approver sends just the columns
  // of this level, not the whole loan.
  expect(form.toTree().toIni().trim().split("\r\n")).toEqual([
    "[Subtotal]",
    "Pay Type:DWORD=1",
    "Card Info:STRING=",
    "!Card Info:STRING=",
  ]);

  // User 5 gets no cards of the employee to choose from, so the text stored with the request is
  // shown instead.
  practice.server.userId = 5;
  const approverForms = tryForms(practice, loanRequestType, CWftLoan);
  await approverForms.open(requestedForm.toIni(), { editable: false });
  await approverForms.open(exportColumns(1), { isBlank: true, level: 2 });
  const { "Card Info": seen } = approverForms.model.fields.Subtotal;
  expect([seen.text, seen.choices]).toEqual(["Card then", []]);

  // the next approver starts with this choice
  await open(form.toTree().toIni(), { editable: false, level: 2 });
  await open(exportColumns(1), { isBlank: true, level: 3 });
  const { "Pay Type": next, "Card Info": noCard } = model.fields.Subtotal;
  expect([next.value, noCard.value]).toEqual([1, ""]);
});

it("an approver who changes the rows still sees the requested totals", async () => {
  const { model, open } = tryForms(practice, loanRequestType, CWftLoan);
  const row = "Currency:DWORD=1\nAmount:FLOAT=100.125\nPurpose:STRING=p";
  const total = "[Subtotal]\nCurrency:DWORD=0\n[Subtotal\\Currency\\1]\nSubtotal:FLOAT=100.125";
  await open(`[Loan Info]\nEmployee:DWORD=1\n[Details\\000]\n${row}\n${total}`, { editable: false });
  // The approver's form has blank rows. If the totals followed these, the requested total would
  // vanish.
  await open("[Details]\nCurrency:DWORD=0\nAmount:FLOAT=0\nPurpose:STRING=", { isBlank: true, level: 1 });
  // 100.125 is shown with two decimals, rounded up to 100.13.
  expect(model.fields.Subtotal.Grid.rows.map((row) => row.Subtotal.text)).toEqual(["100.13"]);
});

it("a draft for another employee offers the cards of that employee", async () => {
  // Replaces the practice from beforeEach, because here user 3 drafts a loan for employee 1.
  practice = await startPractice(3);
  const { model, open } = tryForms(practice, loanRequestType, CWftLoan);
  await open("[Loan Info]\nEmployee:DWORD=1\n[Subtotal]\nPay Type:DWORD=0\nCard Info:STRING=");
  expect(model.fields.Subtotal["Card Info"].choices[0]!.value).toBe("6222021001000001");
});

it("only the applicant's form starts with the user as employee", async () => {
  const { model, open } = tryForms(practice, loanRequestType, CWftLoan);
  // Marks the calls made so far, so that the test can tell whether opening the two forms below
  // causes more.
  const callCount = practice.server.calls.length;
  const nobody = "[Loan Info]\nEmployee:DWORD=0";
  for (const o of [{ editable: false }, { level: 1 }]) {
    await open(nobody, o);
    expect(model.fields["Loan Info"].Employee.text).toBe("");
  }
  // An empty employee in a read-only or an approver's form is left empty, and nobody is looked up
  // on the server.
  expect(practice.server.calls.slice(callCount)).toEqual([]);
  // The same stored value in the applicant's own form is replaced by the user.
  await open(nobody);
  expect(model.fields["Loan Info"].Employee.text).toBe("林悦");
});

it("the only type is selected automatically in an editable form", async () => {
  const { model, open, exportColumns } = tryForms(practice, loanRequestType, CWftLoan);
  const without = tree(exportColumns());
  without.RemoveValue("Loan Info", "Type");
  // The single option is selected whether the scheme lists it as a set or as one string. Without a
  // Type column nothing is selected or sent.
  for (const [form, listed, type] of [
    [exportColumns(), "STRING_SET", "备用金"],
    [exportColumns(), "STRING", "备用金"],
    [without.toIni(), "STRING_SET", ""],
  ] as const) {
    const options = tree(`Loan Type:${listed}=备用金`);
    const sent = (await open(form, { isBlank: true, options })).toTree();
    expect([model.fields["Loan Info"].Type.value, sent.ReadString("Loan Info", "Type")]).toEqual([type, type]);
  }
});

it("a type that the scheme no longer offers stays in a draft, but can't be submitted", async () => {
  const { model, open } = tryForms(practice, loanRequestType, CWftLoan);
  // The stored type isn't among the offered ones. It survives in the tree, so saving the draft
  // loses nothing, but the check treats it as unanswered.
  const form = await open("[Loan Info]\nEmployee:DWORD=1\n!Employee:STRING=E\n!Branch:STRING=B\nType:STRING=旧类");
  expect([form.check(), named(form), form.toTree().ReadString("Loan Info", "Type")]).toEqual([
    false,
    "Loan Info_Type",
    "旧类",
  ]);
  model.fields["Loan Info"].Type.input("备用金");
  expect(form.check()).toBe(true);
});

it("after a failure the cards are loaded again when payment by card is selected", async () => {
  const { model, open, exportColumns } = tryForms(practice, loanRequestType, CWftLoan);
  const call = "POST /KVB/LCore/User/Get";
  // The refusal has to be in place before the form opens, because that is when the cards are first
  // requested.
  practice.server.refusedCalls.add(call);
  const form = await open(exportColumns(), { isBlank: true });
  const { "Pay Type": method, "Card Info": card } = model.fields.Subtotal;
  // The failure costs one message box and the cards, but the employee is still filled in.
  expect([practice.boxTexts.length, model.fields["Loan Info"].Employee.value, card.choices.length]).toEqual([1, 1, 0]);
  practice.server.refusedCalls.delete(call);
  // Going to another method and back to 0 selects payment by card again, which starts a new
  // request for the cards.
  method.input(1);
  method.input(0);
  // The cards arrive asynchronously, so the counts are right only after this wait.
  await form.isReadyToSave();
  // Both cards are on offer, none is selected, and no second message box has appeared.
  expect([card.choices.length, card.value, practice.boxTexts.length]).toEqual([2, "", 1]);
});

it("a repayment requires a loan and an expense in each row, or the answer that there is none, and links them at each save", async () => {
  const { model, open, exportColumns } = tryForms(practice, repaymentRequestType, CWftRepayment);
  const form = await open(exportColumns(), { isBlank: true });
  const { Grid } = model.fields.Details;
  const row = Grid.rows[0]!;
  row.Currency.input(1);
  row.Amount.input(5);
  row.Desc.input("rest");
  // The row has its amounts but neither request, so it is incomplete and the check stops at "Exp.
  // Proc".
  expect([form.check(), named(form), form.firstMissingCells, Grid.complete.length]).toEqual([
    false,
    "Details_Grid_Exp. Proc",
    [row["Exp. Proc"]],
    0,
  ]);
  await row["Loan Proc"].loadMore();
  expect(row["Loan Proc"].choices.length).toBe(2);
  const lent = row["Loan Proc"].choices[0]!.value as string;
  row["Loan Proc"].input(lent);
  // Selecting a loan is enough to complete the row. The open expense is then sent as "0", which
  // stands for none.
  expect([form.check(), findRequestsToLink(form.requestPickers)]).toEqual([true, [lent]]);
  expect(form.toTree().ReadQWord("Details\\000", "Exp. Proc")).toBe("0");

  const other = Grid.rows[1]!;
  other["Exp. Proc"].input("0");
  // Answering that there is no expense doesn't begin the row, so no third row appears.
  expect(Grid.rows.length).toBe(2);
  // a selected request already begins the row, so an amount of 0 adds the next one
  other.Amount.input(0);
  expect(Grid.rows.length).toBe(3);
  other["Loan Proc"].input(lent);
  other.Currency.input(1);
  other.Amount.input(0.1);
  other.Desc.input("more");
  // the row's requests are linked once per save
  const reopened = await tryForms(practice, repaymentRequestType, CWftRepayment).open(form.toTree().toIni());
  const pickers: readonly RequestPicker[] = reopened.requestPickers;
  // Both rows select the same loan, but it is listed once.
  expect([findRequestsToLink(pickers), pickers.filter(({ readOnly }) => readOnly).length]).toEqual([[lent], 2]);
});

it("a payment request can refer to payment requests and approved purchases; the user's own come first", async () => {
  const { model, open, exportColumns } = tryForms(practice, paymentRequestType, CWftPayment);
  const form = await open(exportColumns(), { isBlank: true });
  const head = model.fields["Payment Info"];
  await head.Precursor.loadMore();
  const requests = requestStoreOf(practice.server.company);
  const reader = practice.server.company.people.get(1)!;
  // Choices carry request ids, so each request is looked up on behalf of user 1 to learn its type
  // and state.
  const offered = head.Precursor.choices.map(({ value }) => requests.findRequest(String(value), reader));
  // The order matters here, not just the set. A rejected request may be referred to as well.
  expect(offered.map(({ scheme, state }) => [scheme.type, state])).toEqual([
    [131349, RequestState.approved],
    [131348, RequestState.approved],
    [131348, RequestState.rejected],
  ]);
  // Type is filled in so that the emptied telephone number is the first gap the check finds.
  head.Type.input("押金");
  head.Telephone.input("");
  expect([form.check(), named(form)]).toEqual([false, "Payment Info_Telephone"]);
});
