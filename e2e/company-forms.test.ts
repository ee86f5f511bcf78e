/*
 * Tests forms that a company defines itself, from filling in to approval. The first test takes one
 * request through three accounts: the employee fills in, saves and submits it, then the manager
 * and the clerk approve in this order, and the employee sees both steps. Values entered early are
 * checked again later, so the order of its steps matters. The second test adds a scheme with
 * harmful scripts to the running server and submits a request with it. The helpers above the tests
 * find a field by its group and name.
 */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { requestStoreOf } from "../server/requests.ts";
import { makeColumnTree } from "../server/trees.ts";
import { withPhones } from "./phones.ts";
import { approve, begin, tapBar } from "./request-forms.ts";

const phones = withPhones();
const { open } = phones;

/**
 * The name joins group and field with an underscore, as in 活动_人数. If a field occurs in several
 * rows, row picks one, counted from 0.
 */
const field = (page: Page, name: string, row = 0) => page.locator(`.request-view [data-field="${name}"]`).nth(row);
const type = (page: Page, name: string, text: string) => field(page, name).locator("input, textarea").fill(text);
const readOnlyText = (page: Page, name: string) => field(page, name).locator("dd").innerText();

async function choose(page: Page, name: string, text: string): Promise<void> {
  await field(page, name).click();
  // The quotes demand the whole text, so 箱 doesn't match a longer choice that contains it.
  await page.click(`.choice-sheet >> text="${text}"`);
}

async function chooseToday(page: Page, name: string): Promise<void> {
  await field(page, name).click();
  // Confirms the picker as it opens, without turning the wheels, so the result is the date it
  // starts with.
  await page.click(".van-picker__confirm");
  await page.waitForSelector(".van-picker", { state: "detached" });
}

it("a company-defined form computes fields, rejects wrong values, can be saved as a draft, and is approved in two steps", async () => {
  const employee = await open("employee");
  await begin(employee, "活动申请");
  await chooseToday(employee, "Basic Info_Day");
  await type(employee, "活动_主题", "春游");
  await chooseToday(employee, "活动_日期");
  await field(employee, "活动_负责人").click();
  await employee.click(".pick-page li >> nth=2");
  await type(employee, "活动_人数", "4");
  await expect.poll(() => readOnlyText(employee, "活动_预算")).toBe("800");
  await type(employee, "采购_物品", "饮料");
  await choose(employee, "采购_规格", "箱");
  await type(employee, "采购_数量", "20");
  await type(employee, "采购_单价", "50.5");
  // 20 pieces at 50.5 make 1010, shown with two decimals. Polling is needed because the field is
  // computed after the input.
  await expect.poll(() => readOnlyText(employee, "活动_合计")).toBe("1010.00");

  // the total is above the budget of 800
  await tapBar(employee, "Submit");
  await employee.click(".message-box >> text=OK");
  // Saving has to work although submitting was just refused, and the total must still be there
  // when the draft is reopened.
  await tapBar(employee, "Save");
  await employee.waitForSelector(".request-lists");
  await employee.click(".record >> nth=0");
  await expect.poll(() => readOnlyText(employee, "活动_合计")).toBe("1010.00");
  expect(await employee.locator(".row-summary").innerText()).toMatch(/饮料\s*1010\s*规格 箱/);
  // The number of people is the only value changed before the second attempt, so the rise from 4
  // to 6 has to lift the budget far enough for the total of 1010.
  await type(employee, "活动_人数", "6");
  await tapBar(employee, "Submit");
  await employee.waitForSelector(".request-lists");

  const manager = await open("manager");
  await approve(manager, "活动申请", async () => {
    await type(manager, "经理审批_批准金额", "1000");
    await type(manager, "经理审批_承担比例", "75");
    // 75 percent of the approved 1000 is 750.
    await expect.poll(() => readOnlyText(manager, "经理审批_公司承担")).toBe("750");
  });
  // Has to follow the manager's approval, since the request passes its two steps in order.
  const clerk = await open("hr");
  await approve(clerk, "活动申请", () => choose(clerk, "行政登记_场地确认", "待预订"));

  await employee.click(".record >> nth=0");
  await employee.click("text=Approvals Info");
  const steps = await employee.locator("#idEditWFEApproveInfoOwnerPnl .request-form").allInnerTexts();
  // One form for each approver, in the order of the decisions: the manager's with the computed
  // 750, then the clerk's with the choice made there.
  expect(steps.length).toBe(2);
  expect(steps[0]).toMatch(/经理审批[\s\S]*750/);
  expect(steps[1]).toMatch(/行政登记[\s\S]*待预订/);
  expect(phones.complaints()).toEqual([]);
});

it("form scripts that loop for ever or access the page are stopped, and the form can be submitted", async () => {
  // Builds a text field whose script runs when its value changes.
  const withScript = (script: string) => ({ Value: "text", Processors: { "On Changed": ["text", script] } }) as const;
  const fields = {
    说明: withScript("for (;;);"),
    备注: withScript("document.body.remove()"),
    合计: { Value: "double" },
  } as const;
  // Goes straight into the store of the running server, and has to be there before the employee
  // looks for the scheme.
  requestStoreOf(phones.server.company).addScheme({
    name: "坏脚本",
    type: 769,
    columns: {},
    options: makeColumnTree({ Fields: { 0: { 测试: fields } } }),
    steps: [{ approverCode: "M,1" }],
  });
  const employee = await open("employee");
  await begin(employee, "坏脚本");
  // Typing sets off the script of the field. Its message box has to be closed before the next
  // field can be filled in.
  for (const name of ["说明", "备注"]) {
    await type(employee, `测试_${name}`, "x");
    await employee.click(".message-box >> text=OK");
  }
  await type(employee, "测试_合计", "7.5");
  await tapBar(employee, "Submit");
  await employee.waitForSelector(".request-lists");
  await employee.click(".record >> nth=0");
  // The typed values survive although their scripts were stopped, and the field without a script
  // reads 7.5 back as 7.50.
  expect(await Promise.all(["说明", "备注", "合计"].map((name) => readOnlyText(employee, `测试_${name}`)))).toEqual([
    "x",
    "x",
    "7.50",
  ]);
});
