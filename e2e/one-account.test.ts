/** All tabs share one session cookie. If another user logs in in another tab, a page must not send requests as that user. */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { requestStoreOf } from "../server/requests.ts";
import { names } from "./conversations.ts";
import { withPhones } from "./phones.ts";

const phones = withPhones();
/**
 * Serves as a marker: finding this text in a page shows whose input it has.
 */
const remarks = "only mine";
const box = ".message-box >> text=/has logged in on this device/";

/**
 * Fills in a new request but doesn't submit it, so that the page holds unsaved input.
 * `visible=true` passes over bars of views that are hidden.
 */
async function beginRequest(page: Page): Promise<void> {
  await page.click("#idListRequestAndApproval");
  await page.click('.bottom-bar >> visible=true >> text="New Request"');
  await page.click("#idEditWorkFlowScheme");
  await page.click(".pick-page >> text=办公用品申请");
  await page.fill('[data-field="用品_名称"] input', "打印纸");
  await page.fill("textarea[name=Remarks]", remarks);
}

/**
 * Requests of the browser context share its cookies with the page. The session changes as if by
 * another tab, while the open page isn't told.
 */
const loginAs = (page: Page, account: string) =>
  page.context().request.get(`${phones.server.url}/practice/as/${account}`);

/**
 * Counts in the server's store instead of the page, so the result doesn't depend on who is logged
 * in.
 */
const filedBy = (user: number): number => {
  const { company } = phones.server;
  return requestStoreOf(company).listRequests(company.people.get(user)!, { nExportFor: 0 }).length;
};

it("after a login in another tab, nothing is sent in that user's name, and the input stays with its author", async () => {
  const page = await phones.open("employee");
  await beginRequest(page);
  // Both users are counted: a request sent with the new cookie would add to the second number, one
  // sent for the author to the first.
  const before = [1, 2].map(filedBy);
  await loginAs(page, "manager");
  // `dispatchEvent`, because a message box about the new login may already cover the button
  await page.dispatchEvent('.bottom-bar >> visible=true >> text="Submit"', "click");
  await page.waitForSelector(box);
  expect([1, 2].map(filedBy)).toEqual(before);
  await page.click(".message-box button.main");
  // the page reloads for the new user
  await page.waitForSelector(`.greeting strong >> text=${names.manager}`);
  await page.click("#idListRequestAndApproval");
  await page.waitForSelector(".request-lists .record");
  // The wait for a record comes first, since a list that is still empty would pass this check for
  // the wrong reason.
  expect(await page.locator(`text=${remarks}`).count()).toBe(0);

  await loginAs(page, "employee");
  await page.reload();
  // The input must have outlasted the other user's visit and two reloads; polling gives the page
  // time to restore its views.
  await expect.poll(() => page.inputValue("textarea[name=Remarks]")).toBe(remarks);
});

it("a page notices the login in another tab as soon as it gets the focus", async () => {
  const page = await phones.open("employee");
  await loginAs(page, "manager");
  // The login was a bare request, so no window lost or gained the focus, and the event has to be
  // made by hand.
  await page.evaluate(() => window.dispatchEvent(new Event("focus")));
  await page.waitForSelector(box);
});

it("a new login of the same user in another tab changes nothing", async () => {
  const page = await phones.open("employee");
  await beginRequest(page);
  const before = filedBy(1);
  await loginAs(page, "employee");
  await page.click('.bottom-bar >> visible=true >> text="Submit"');
  await page.waitForSelector(".request-lists .record");
  // Exactly one more: the new session cookie neither blocks the request nor sends it twice.
  expect(filedBy(1)).toBe(before + 1);
});

it("a logout in another tab leads to the login page, and unsaved input stays", async () => {
  const page = await phones.open("employee");
  await beginRequest(page);
  // Ends the shared session behind the page's back; the page finds out at the focus event that
  // follows.
  await page.context().request.post(`${phones.server.url}/KVB/Auth/Logout`);
  await page.evaluate(() => window.dispatchEvent(new Event("focus")));
  await page.waitForSelector("#idSessionEnded");
  await page.fill("#idLoginUserName", "employee");
  await page.fill("#idLoginPs", "practice");
  await page.click("#idLoginBtn");
  // The same user logs in again, so the text typed before the logout must return to its field.
  await expect.poll(() => page.inputValue("textarea[name=Remarks]")).toBe(remarks);
});
