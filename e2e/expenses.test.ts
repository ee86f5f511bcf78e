/*
 * Takes an expense claim, a loan and a repayment through their forms, from the applicant to the
 * approvers. Each person works in a page of their own, and what one submits the next finds on the
 * shared server. The second test also reads the server's store directly, because the links between
 * requests are checked there and because it has to create a conflict that a single user couldn't.
 */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { RequestState, requestStoreOf } from "../server/requests.ts";
import { FormatBigId } from "../src/core/numbers.ts";
import { withPhones } from "./phones.ts";
import { approve, begin, field, pick, tapBar } from "./request-forms.ts";

const phones = withPhones();
const { open } = phones;

/** Values by field. A text is typed, and an array contains the choice to pick. */
type RowValues = Record<string, string | [choice: string]>;
/**
 * A marker, not the text of a choice: it makes addRow confirm the date picker with the date it
 * already shows.
 */
const today = "today";

/** Fills in the empty row at the end. The form then adds another empty one. */
async function addRow(page: Page, values: RowValues): Promise<void> {
  const rows = page.locator(`${field("Details_Grid")} > section`);
  // the form may still be loading
  await rows.first().waitFor();
  // The last section is the empty row. With two filled rows there are three sections, and the
  // index is 2.
  const row = rows.nth((await rows.count()) - 1);
  for (const [name, value] of Object.entries(values)) {
    const cell = row.locator(`[data-field="Details_Grid_${name}"]`);
    if (typeof value === "string") {
      await cell.locator("input, textarea").fill(value);
      continue;
    }
    await cell.click();
    // The quotes inside `text="…"` demand the whole text, so a choice that merely contains the
    // value isn't picked by mistake.
    await page.click(value[0] === today ? ".van-picker__confirm" : `.choice-sheet >> text="${value[0]}"`);
    // A sheet that is still closing would catch the click on the next cell.
    await page.waitForSelector(".van-popup:visible", { state: "detached" });
  }
}

it("an expense claim in two currencies can be saved, opened again, submitted and approved, and the list shows its amount", async () => {
  const employee = await open("employee");
  await begin(employee, "费用报销");
  await pick(employee, "Expense Info_Category", "差旅");
  for (const [item, currency, amount] of [
    ["出租车", "人民币", "35.5"],
    ["高铁票", "人民币", "7"],
    ["酒店", "美元", "100"],
  ] as const) {
    await addRow(employee, {
      "Sub-Category": [item],
      Begin: [today],
      End: [today],
      Currency: [currency],
      Amount: amount,
    });
  }
  // Filled rows are folded to a summary. The row has to be unfolded first, because only then is
  // its Remove button the one that is found.
  await employee.click("button.row-summary >> text=高铁票");
  await employee.click(`${field("Details_Grid")} >> [aria-label="Remove"]`);
  await employee.fill(`${field("Subtotal_Invoice Title")} input`, "恒远精密");
  await employee
    .locator(`${field("Subtotal_Grid_Personal Part")} input`)
    .nth(1)
    .fill("40");
  await pick(employee, "Card Info", "报销卡 : 招商银行(上海分行) 6214832100000001");
  await tapBar(employee, "Save");
  await employee.waitForSelector(".request-lists");

  await employee.click(".record >> text=费用报销");
  const rows = employee.locator("button.row-summary");
  // Three rows were entered and one was removed before saving, so two must come back.
  await expect.poll(() => rows.allInnerTexts()).toHaveLength(2);
  expect((await rows.nth(1).innerText()).split("\n").slice(0, 2)).toEqual(["酒店", "美元 100.00"]);
  // These summaries are no buttons: one per currency, yuan first. `[\s\S]*` is used since the two
  // amounts may be on different lines, which a dot wouldn't cross.
  expect(await employee.locator("div.row-summary").allInnerTexts()).toEqual([
    expect.stringContaining("35.50"),
    expect.stringMatching(/100\.00[\s\S]*60\.00/),
  ]);
  await tapBar(employee, "Submit");
  await employee.waitForSelector(".request-lists");

  const manager = await open("manager");
  await approve(manager, "费用报销", async () => {
    await manager.waitForSelector(`.shown >> text=报销卡`);
  });

  const list = await open("employee");
  await list.click("#idListRequestAndApproval");
  // The taxi's 35.50 yuan and 710.00 for the hotel's 100 dollars. The private 40 dollars are not
  // deducted here.
  await list.waitForSelector(".record >> text=CNY 745.50");
  expect(phones.complaints()).toEqual([]);
});

it("the finance step sets how a loan is paid, and the repayment is linked to the settled requests, each only once", async () => {
  const employee = await open("employee");
  await begin(employee, "员工借款");
  await pick(employee, "Loan Info_Type", "备用金");
  // The line break in the purpose must survive until the manager reads it below.
  await addRow(employee, { Currency: ["人民币"], Amount: "500", Purpose: "展会\n两天" });
  await pick(employee, "Card Info", "工资卡 : 工商银行(上海分行) 6222021001000001");
  await tapBar(employee, "Submit");
  await employee.waitForSelector(".request-lists");

  const manager = await open("manager");
  await approve(manager, "员工借款", async () => {
    await expect.poll(() => manager.innerText(".row-summary")).toContain("展会\n两天");
  });
  const clerk = await open("hr");
  await approve(clerk, "员工借款", async () => {
    await clerk.click("text=Approvals Info");
    await expect.poll(() => clerk.innerText(".steps")).toContain("ok\nthanks");
    // The pay type is a field of the form, so the clerk has to return from the tab with the
    // approvals.
    await clerk.click("text=Request Info");
    await clerk.locator(field("Subtotal_Pay Type")).last().click();
    await clerk.click('.choice-sheet >> text="Cash"');
  });
  const requests = requestStoreOf(phones.server.company);
  const applicant = phones.server.company.people.get(1)!;
  const newest = (type: number) => requests.listRequests(applicant, { nExportFor: 0, nWfType: type })[0]!;
  const [loan, expenses] = [newest(131346), newest(131345)];
  // Decision 0 is the manager's and decision 1 the clerk's. The form is kept with the decision,
  // and "Cash" is stored in it as the number 1.
  expect([loan.state, loan.decisions[1]!.form.ReadDWord("Subtotal", "Pay Type")]).toEqual([RequestState.approved, 1]);

  const repayment = await open("employee");
  await begin(repayment, "员工还款");
  const row = { Currency: ["人民币"], Amount: "250", Desc: "余款" } satisfies RowValues;
  await addRow(repayment, { "Loan Proc": [FormatBigId(loan.id)], ...row });
  // The later `Amount` replaces the one from `row`, so the total is 250 + 0.1 = 250.10.
  await addRow(repayment, { "Exp. Proc": [FormatBigId(expenses.id)], ...row, Amount: "0.1" });
  await expect.poll(() => repayment.locator(field("Subtotal_Grid")).innerText()).toContain("250.10");
  // Searches anew at each call, because the links change between the two attempts to submit.
  const linked = () => {
    const all = requests.listRequests(applicant, { nExportFor: 0 });
    return all.filter(({ successorId }) => successorId === newest(131347).id);
  };
  // another request has been linked to the expenses since they were chosen
  expenses.successorId = loan.id;
  await tapBar(repayment, "Submit");
  await repayment.click(".message-box button.main");
  // The refused repayment remains a draft. The loan is linked to it, but the link of the expenses
  // to another request isn't overwritten.
  expect([newest(131347).state, linked()]).toEqual([RequestState.preparing, [loan]]);
  // Frees the expenses again, so the same tap can succeed now.
  expenses.successorId = "0";
  await tapBar(repayment, "Submit");
  await repayment.waitForSelector(".request-lists");
  // Compared as sets, because the order of the list doesn't matter.
  expect([newest(131347).state, new Set(linked())]).toEqual([RequestState.submitted, new Set([loan, expenses])]);
  // Exactly one complaint: the conflict of the first attempt. The second one must pass without
  // any.
  expect(phones.complaints()).toEqual([expect.stringContaining("409 (Conflict)")]);
});
