import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { withPhones } from "./phones.ts";

const phones = withPhones();
const { open } = phones;

const field = (name: string) => `.request-view [data-field="${name}"]`;
const tapBar = (page: Page, text: string) => page.click(`.bottom-bar >> visible=true >> text="${text}"`);

async function pick(page: Page, name: string, text: string): Promise<void> {
  await page.locator(field(name)).last().click();
  await page.click(`.choice-sheet >> text="${text}"`);
}

/** Into the empty line at the end, which the first answer makes the last but one. */
async function addLine(page: Page, item: string, currency: string, amount: string): Promise<void> {
  const lines = page.locator(`${field("Details_Grid")} > section`);
  const line = lines.nth((await lines.count()) - 1);
  const cell = (name: string) => line.locator(`[data-field="Details_Grid_${name}"]`);
  await cell("Sub-Category").click();
  await page.click(`.choice-sheet >> text="${item}"`);
  for (const name of ["Begin", "End"]) {
    await cell(name).click();
    await page.click(".van-picker__confirm");
    await page.waitForSelector(".van-picker", { state: "detached" });
  }
  await cell("Currency").click();
  await page.click(`.choice-sheet >> text="${currency}"`);
  await cell("Amount").locator("input").fill(amount);
}

it("an expense claim in two currencies is kept, opened again, filed and approved, with its amount in the list", async () => {
  const employee = await open("employee");
  await employee.click("#idListRequestAndApproval");
  await tapBar(employee, "New Request");
  await employee.click("#idEditWorkFlowScheme");
  await employee.click(".pick-page >> text=费用报销");
  await pick(employee, "Expense Info_Category", "差旅");
  await addLine(employee, "出租车", "人民币", "35.5");
  await addLine(employee, "高铁票", "人民币", "7");
  await addLine(employee, "酒店", "美元", "100");
  await employee.click("button.line-brief >> text=高铁票");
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
  const lines = employee.locator("button.line-brief");
  await expect.poll(() => lines.allInnerTexts()).toHaveLength(2);
  expect((await lines.nth(1).innerText()).split("\n").slice(0, 2)).toEqual(["酒店", "美元 100.00"]);
  expect(await employee.locator("div.line-brief").allInnerTexts()).toEqual([
    expect.stringContaining("35.50"),
    expect.stringMatching(/100\.00[\s\S]*60\.00/),
  ]);
  await tapBar(employee, "Submit");
  await employee.waitForSelector(".request-lists");

  const manager = await open("manager");
  await manager.click("#idListRequestAndApproval");
  await manager.click("text=My Approvals");
  await manager.click(".record >> text=费用报销");
  await manager.waitForSelector(`.finished >> text=报销卡`);
  await manager.click(".request-view .bottom-bar >> text=Approve");
  await manager.click(".approve-page .result-0");
  await manager.click(".approve-page >> text=OK");
  await manager.waitForSelector(".request-lists");

  const later = await open("employee");
  await later.click("#idListRequestAndApproval");
  await later.waitForSelector(".record >> text=CNY 745.50");
  expect(phones.complaints()).toEqual([]);
});
