/*
 * Drives the payslip list and the salary adjustment request in pages that `phones` opens, with
 * failures injected into its server. The long test scrolls the list to its oldest day and back,
 * then checks the scroll position after a visit to one payslip, and who may read a payslip by its
 * id. `openPayslips` must come first, because `scrollThroughList` starts from the rows that are
 * already there.
 */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { withPhones } from "./phones.ts";
import { begin } from "./request-forms.ts";

const phones = withPhones();
const calls = "/KVB/DAPI/HR/PR";
/**
 * Source text rather than a function, because `evaluate` runs it in the page, where `app` lives.
 */
const manager = "app.IMPL.BASE.GetMdlMgr().mdlPayRollModelMgr.GetPayRollMgr()";

async function openPayslips(account: string): Promise<Page> {
  const page = await phones.open(account);
  await page.click("#idListPayRollItem");
  await page.waitForSelector(".payslip");
  await page.waitForFunction(() => "TOLM" in globalThis);
  return page;
}

/**
 * Scrolls through the whole list until the day `last` shows. Returns all days in the order in which they appeared. The third
 * page fails to load at first.
 */
async function scrollThroughList(page: Page, isUpwards: boolean, last: string): Promise<string[]> {
  // Reads just the rows that are in the page now. They are reversed on the way up, so that the
  // last element is the edge towards which the list scrolls in both directions.
  const shown = async () => {
    const days = await page.locator("#idMainPayRollPnl .record-title strong").allInnerTexts();
    return isUpwards ? days.reverse() : days;
  };
  const seen = await shown();
  for (let pageNumber = 1; !seen.includes(last); pageNumber += 1) {
    const end = seen.at(-1)!;
    if (pageNumber === 3) phones.server.faults.add({ path: `${calls}/SVO/Payroll/RetriveList`, status: 500 });
    await page.locator("#idPayRollIFramePanel").evaluate((view, y) => view.scrollTo(0, y), isUpwards ? 0 : 1e6);
    if (pageNumber === 3) {
      await page.waitForSelector("text=More...");
      expect((await shown()).at(-1)).toBe(end);
      await page.click("text=More...");
    }
    await expect.poll(async () => (await shown()).at(-1)).not.toBe(end);
    const days = await shown();
    // Loads overlap: if `seen` ends with D and the page now shows C, D, E, F, then E and F are
    // added. If D is gone, `indexOf` gives -1 and all rows are added.
    seen.push(...days.slice(days.indexOf(end) + 1));
  }
  return seen;
}

it("users can read all their own payslips, even if some requests fail, and nobody else's", async () => {
  // this view doesn't need the tables of settings
  phones.server.faults.add({ path: `${calls}/BatchRetriveList`, status: 500 });
  const page = await openPayslips("employee");
  const newest = new Date(`${await page.locator(".payslip strong >> nth=0").innerText()}T00:00:00Z`);
  const paid = Array.from({ length: 110 }, (_, ago) => {
    // `Date.UTC` accepts negative months: for 2026-03-15 and `ago` 3 the month is -1, which gives
    // 2025-12-15.
    const day = Date.UTC(newest.getUTCFullYear(), newest.getUTCMonth() - ago, newest.getUTCDate());
    return new Date(day).toISOString().slice(0, 10);
  });
  expect(await scrollThroughList(page, false, paid.at(-1)!)).toEqual(paid);
  // the list has dropped the newest rows, and loads them again
  expect(await scrollThroughList(page, true, paid[0]!)).toEqual(paid.toReversed());

  await page.click(`.payslip:has-text("${paid[9]}")`);
  await page.waitForSelector(".salary-rows >> text=/^基本工资/");
  const scrollTop = () => page.locator("#idPayRollIFramePanel").evaluate((view) => view.scrollTop);
  const position = await scrollTop();
  // Without this, the comparison after going back would also hold for a list that was at the top
  // all the time.
  expect(position).toBeGreaterThan(500);
  await page.goBack();
  await page.waitForSelector("#idPayRollDetailPnl", { state: "detached" });
  expect(await scrollTop()).toBe(position);
  await page.click("[aria-label=Refresh]");
  await expect.poll(scrollTop).toBe(0);

  const managerPage = await openPayslips("manager");
  const id = await managerPage.evaluate(`${manager}.RetriveList().then(({ value }) => value[0].nId)`);
  const canRead = (from: Page) => from.evaluate(`${manager}.GetById("${id}").then(({ bOk }) => bOk)`);
  // The manager's success proves that the id is valid, so the employee's false means a refusal.
  expect([await canRead(managerPage), await canRead(page)]).toEqual([true, false]);
});

it("a salary adjustment only refers to the desktop version", async () => {
  const page = await phones.open("employee");
  await begin(page, "调薪申请");
  await page.waitForSelector(".message-box >> text=Please login to the desktop version to continue");
  expect(phones.complaints()).toEqual([]);
});
