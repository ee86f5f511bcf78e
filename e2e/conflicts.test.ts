/** What changes around a page that stays open: the settings of its user, and the time of the place where they are. */
import { expect, it } from "vitest";
import { requestsOf, State } from "../server/requests.ts";
import { CConfig } from "../src/core/config.ts";
import { names, openWith, write } from "./conversations.ts";
import { withPhones } from "./phones.ts";

const phones = withPhones();

it("a new language leaves the settings that were chosen at the desk meanwhile", async () => {
  const page = await phones.open("employee");
  const { std } = phones.server.company.people.get(1)!.account!;
  phones.server.company.people.get(1)!.account!.std = { ...std, nPageSize: 47 };
  await page.click(".icon-gear");
  await Promise.all([page.waitForEvent("load"), page.click("text=简体中文")]);
  expect(phones.server.company.people.get(1)!.account!.std).toMatchObject({ nPageSize: 47, stLocale: "chs" });
});

it("after a flight all times are those of the new place, and what was open and begun is there", async () => {
  const page = await phones.open("manager");
  await openWith(page, names.employee);
  await write(page, "landed");
  const times = page.locator(".message.own .message-time");
  const before = await times.last().innerText();
  await page.locator(".message-field").pressSequentially("See you at");
  const browser = await page.context().newCDPSession(page);
  await browser.send("Emulation.setTimezoneOverride", { timezoneId: "Asia/Kathmandu" });
  await page.waitForEvent("load");
  await expect.poll(() => page.locator(".message-field").innerText()).toBe("See you at");
  expect(await times.last().innerText()).not.toBe(before);
});

it("who decides on what has been decided elsewhere is told once, sees it as it is, and gets back", async () => {
  const book = requestsOf(phones.server.company);
  const user = phones.server.company.people.get(2)!;
  const [request] = book.list(user, { nExportFor: 1 });
  const { id, step } = request!;
  const page = await phones.open("manager");
  await page.click("#idListRequestAndApproval");
  await page.click(".request-lists >> text=My Approvals");
  await page.click(".page-list-row >> nth=0");
  await page.click('.request-view >> text="Approve..."');
  await page.click(".approve-page .result-0");
  book.decide({ user, push() {} }, id, { result: 1, step, comments: "not now", form: new CConfig() });
  await page.click('.approve-page >> text="OK"');
  await page.click(".message-box button.main");
  expect(request!.state).toBe(State.rejected);
  await page.waitForSelector(".approve-page", { state: "detached" });
  await page.waitForSelector(".request-view .remarks");
  expect(await page.locator('.request-view >> text="Approve..."').count()).toBe(0);
  await page.goBack();
  await page.waitForSelector(".request-lists .page-list-row");
  await page.goBack();
  await page.waitForSelector("#idListRequestAndApproval");
});
