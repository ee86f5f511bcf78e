/*
 * Takes an improvement plan from the manager's form through two approvals and back to the manager,
 * and checks how to-dos about evaluations are shown. Each role has its own page, and the steps are
 * awaited one after the other, because an approver can act only on what the previous role has
 * submitted. `findTodo` serves the tests that need a row further down the list of to-dos.
 */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { withPhones } from "./phones.ts";
import { approve, begin, field, pickFound, tapBar } from "./request-forms.ts";

const phones = withPhones();
const { open } = phones;

/** Approves the plan with a result and a conclusion. The last form on the page is the approver's own. */
const approveWithResult = (page: Page, result: string, conclusion: string) =>
  approve(page, "绩效改进", async () => {
    await page.locator(field("Results_Result")).last().click();
    await page.click(`.choice-sheet >> text="${result}"`);
    await page
      .locator(`${field("Results_Conclusion")} textarea`)
      .last()
      .fill(conclusion);
  });

/** Scrolls the list of to-dos until the to-do with this text has loaded. */
async function findTodo(page: Page, text: string): Promise<void> {
  await page.click("#idMainNavLoginUserTodoCount");
  await page.waitForSelector(".todo-item");
  const wanted = page.locator(`.todo-item >> text="${text}"`);
  // Each attempt scrolls to the last row loaded so far, which makes the list load more, and then
  // counts again. The count must be exactly 1, so a to-do that appears twice fails as well as a
  // missing one.
  await expect
    .poll(async () => {
      await page.locator(".todo-item").last().scrollIntoViewIfNeeded();
      return wanted.count();
    })
    .toBe(1);
}

it("an improvement plan follows the chosen employee, and shows the results of both approvers", async () => {
  const manager = await open("manager");
  await begin(manager, "绩效改进");
  const departmentAndManager = () =>
    manager.locator(`${field("_UserDpt")}, ${field("_UserDptManager")}`).allInnerTexts();
  // Two employees in turn, because the second choice shows that the department is replaced, not
  // just filled in once: 研发部 for 林浩, then 销售部 for 林悦.
  for (const [name, department] of [
    ["林浩", "研发部"],
    ["林悦", "销售部"],
  ] as const) {
    await manager.click(field("PIP_Indictee"));
    await pickFound(manager, name);
    await expect.poll(departmentAndManager).toContainEqual(expect.stringContaining(department));
  }
  await manager.fill(`${field("PIP_Desc")} textarea`, "回访不及时");
  await manager.fill(`${field("PIP_Solution")} textarea`, "每周回访");
  await tapBar(manager, "Submit");
  await manager.waitForSelector(".request-lists");

  // The order matters: the manager's view is expected to list the result of hr before that of
  // admin.
  await approveWithResult(await open("hr"), "Partially improved", "有进步");
  await approveWithResult(await open("admin"), "Completely improved", "已达标");

  const later = await open("manager");
  await later.click("#idListRequestAndApproval");
  await later.click(".record >> text=绩效改进");
  // `allInnerTexts` doesn't wait, so wait for the last approver's conclusion before reading the
  // steps.
  await later.waitForSelector("text=已达标");
  const steps = await later.locator("#idEditWFEApproveInfoOwnerPnl .request-form").allInnerTexts();
  // `[\s\S]*` also spans the line breaks between result and conclusion, which a dot wouldn't.
  // Comparing the whole array also fixes the number of steps at two.
  expect(steps).toEqual([
    expect.stringMatching(/Partially improved[\s\S]*有进步/),
    expect.stringMatching(/Completely improved[\s\S]*已达标/),
  ]);
  expect(phones.complaints()).toEqual([]);
});

it.each([
  ["en-US", "A 销售部 PE process is rejected", "Please login to the desktop version to continue"],
  ["zh-CN", "销售部的绩效评估被退回", "请登录桌面版继续操作"],
])(
  "to-dos about evaluations are translated, and a tap refers to the desktop version: %s",
  async (locale, text, box) => {
    const { page, complaints } = await phones.openPhone({ account: "employee", locale });
    await findTodo(page, text);
    await page.click(`.todo-item >> text="${text}"`);
    await page.waitForSelector(`.message-box >> text=${box}`);
    // Checks all loaded rows, not just the one that was tapped.
    expect(await page.locator(".todo-item >> text=/hr_pe/").count()).toBe(0);
    expect(complaints).toEqual([]);
  },
);

it("the main list and to-dos work if the evaluation settings can't be loaded", async () => {
  // Must be added before the page opens, or the settings could already have loaded.
  phones.server.faults.add({ path: "/KVB/DAPI/HR/PE/BatchRetriveList", status: 500 });
  const page = await open("employee");
  expect(await page.locator(".message-box").count()).toBe(0);
  await findTodo(page, "A 销售部 PE process is rejected");
});
