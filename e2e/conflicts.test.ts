/** Settings or a request are changed on another device while a page that shows them is open. */
import { expect, it } from "vitest";
import { RequestState, requestStoreOf } from "../server/requests.ts";
import { CConfig } from "../src/core/config.ts";
import { withPhones } from "./phones.ts";

const phones = withPhones();

it("changing the language keeps settings that were changed on another device", async () => {
  const page = await phones.open("employee");
  const account = phones.server.company.people.get(1)!.account!;
  // Changes the account on the server behind the open page, which was loaded with the earlier
  // settings.
  account.standardSettings = { ...account.standardSettings, nPageSize: 47 };
  await page.click(".icon-gear");
  // Starts waiting for the load before the click, since a quick reload could otherwise be missed.
  await Promise.all([page.waitForEvent("load"), page.click("text=简体中文")]);
  // Fails if the page sends back its whole old copy of the settings instead of just the language.
  expect(account.standardSettings).toMatchObject({ nPageSize: 47, stLocale: "chs" });
});

it("approving a request that was already decided elsewhere shows one message and then the decided request", async () => {
  const requests = requestStoreOf(phones.server.company);
  const user = phones.server.company.people.get(2)!;
  // The page later opens the first row of its list, so the first request here has to be the same
  // one.
  const [request] = requests.listRequests(user, { nExportFor: 1 });
  const { id, step } = request!;
  const page = await phones.open("manager");
  await page.click("#idListRequestAndApproval");
  await page.click(".request-lists >> text=My Approvals");
  await page.click(".page-list-row >> nth=0");
  await page.click('.request-view >> text="Approve..."');
  await page.click(".approve-page .result-0");
  // Decides while the approval page is already open with a result chosen, so that page sends its
  // decision for a step that is over.
  requests.decideRequest({ user, push() {} }, id, { result: 1, step, comments: "not now", form: new CConfig() });
  await page.click('.approve-page >> text="OK"');
  await page.click(".message-box button.main");
  // The late approval must not overturn the rejection.
  expect(request!.state).toBe(RequestState.rejected);
  await page.waitForSelector(".approve-page", { state: "detached" });
  await page.waitForSelector(".request-view .remarks");
  expect(await page.locator('.request-view >> text="Approve..."').count()).toBe(0);
  // One step back leads to the list and a second to the main page, so the closed approval page
  // must not remain in the history.
  await page.goBack();
  await page.waitForSelector(".request-lists .page-list-row");
  await page.goBack();
  await page.waitForSelector("#idListRequestAndApproval");
});
