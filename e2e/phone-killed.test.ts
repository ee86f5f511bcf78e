/** Phones kill apps when they need memory. Unsaved input must be there after the next start, but only for the same user. */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { RequestState, requestStoreOf } from "../server/requests.ts";
import { names, openWith, write } from "./conversations.ts";
import { chooseHost, hostOf, logIn, logInAs, PhoneApp, patience } from "./phone-app.ts";
import { withPhones } from "./phones.ts";
import { begin, field, pick, tapBar } from "./request-forms.ts";

// One poll may last a whole `patience`, and a test has several of them, so its own limit is four
// times as long.
vi.setConfig({ testTimeout: 4 * patience });

const phones = withPhones();
let app: PhoneApp;
/**
 * The tests share this phone and run in order. Each one expects the main list and the login that
 * the one before it has left. The variable changes with each start, so read it again after a
 * restart.
 */
let page: Page;
beforeAll(async () => {
  app = await PhoneApp.install("dist", true);
  page = await app.start();
  await logIn(page, hostOf(phones.server));
});
afterAll(() => app.remove());

const soon = <T>(read: () => T | Promise<T>) => expect.poll(read, { timeout: patience });
const remarks = "textarea[name=Remarks]";
const reply = ".thread textarea";
const comments = ".approve-page textarea";
const isAtHome = () => page.locator("#idListRequestAndApproval").waitFor();

/** Waits until the client has saved unsaved input. Then kills the app and starts it again. */
async function endAndStart(): Promise<void> {
  await page.waitForTimeout(1300);
  await app.end();
  page = await app.start();
}

/**
 * Reads still work in this state, but writes and removals through these three plugins fail.
 */
const isFull = { plugins: ["CapacitorSQLite", "Filesystem", "SecureStorage"], how: "full" } as const;

async function openNotice(): Promise<void> {
  await page.click("#idListInfoPubItem");
  await page.click(".notice >> text=周六登山活动");
  await page.click("#idInfoPubDetailPnl >> text=Diz");
}

async function backToMain(): Promise<void> {
  // The number of steps back depends on what is open. Without the pause, the loop could press
  // again before the last press has taken effect.
  while (!(await page.locator("#idListRequestAndApproval").isVisible())) {
    await app.pressBack();
    await page.waitForTimeout(300);
  }
}

/**
 * Leaves the question open, because `logOut` clicks the last button of the dialog that is already
 * showing. So call this before `logOut`.
 */
async function openLogout(): Promise<string> {
  await page.getByLabel("Logout").first().click();
  return page.getByRole("alertdialog").innerText();
}
async function logOut(): Promise<void> {
  await page.getByRole("alertdialog").getByRole("button").last().click();
  await page.locator("#idLoginUserName").waitFor();
}

test("restores a comment, a message, a failed message and a new request with rows", async () => {
  await openNotice();
  await page.fill(reply, "We are four");
  await backToMain();
  // Covers repeated attempts too, so that the message ends in the failed state with its retry
  // button.
  phones.server.faults.add({ path: "/KVB/GEN/IM/SendTxt", closesConnection: true, times: 10 });
  await openWith(page, names.hr);
  await write(page, "never sent");
  await page.waitForSelector(".message-retry");
  phones.server.faults.clear();
  await app.pressBack();
  await openWith(page, names.manager);
  // This text and the failed message are the two unsent messages that the logout question counts
  // below. The text on the notice is the one comment.
  await page.locator(".message-field").pressSequentially("See you at");
  await backToMain();
  await begin(page, "费用报销");
  await pick(page, "Expense Info_Category", "差旅");
  await page.fill(`${field("Details_Grid_Amount")} input >> nth=0`, "35.5");

  await endAndStart();
  // The form must come back by itself: nothing navigates to it after the restart.
  await soon(() => page.inputValue(`${field("Details_Grid_Amount")} input >> nth=0`)).toBe("35.5");
  await app.pressBack();
  // Discards the restored request, so it is missing from the list in the logout question.
  await page.click(`text="Don't save"`);
  await backToMain();
  // Must be created after the restart, because a locator stays bound to the page that it was made
  // from.
  const talkField = page.locator(".message-field");
  await openWith(page, names.manager);
  expect(await talkField.innerText()).toBe("See you at");
  await app.pressBack();
  await openWith(page, names.hr);
  expect(await page.locator(".message.failed").innerText()).toContain("never sent");
  await backToMain();
  await openNotice();
  expect(await page.inputValue(reply)).toBe("We are four");
  await backToMain();

  // the logout question lists the unsaved input, and the next user doesn't see it
  expect(await openLogout()).toMatch(/would be lost:\s+Unsent messages: 2\s+Comments not posted: 1/);
  // Removing a row or a secret counts as a write, so the logout can't erase what these plugins
  // hold. The next users must get an empty field all the same.
  app.state.trouble = isFull;
  await logOut();
  await app.end();
  page = await app.start();
  // The logout must outlast a restart even though the saved login couldn't be removed.
  await page.locator("#idLoginUserName").waitFor();
  app.state.trouble = null;
  await logInAs(page, "manager");
  await openNotice();
  expect(await page.inputValue(reply)).toBe("");
  await backToMain();
  expect(await openLogout()).not.toContain("lost");
  await logOut();
  // This is the user who typed the comment. It must be gone for them too, because the logout
  // announced its loss.
  await logInAs(page, "employee");
  await openNotice();
  expect(await page.inputValue(reply)).toBe("");
  await backToMain();
});

test("restores changes of a draft, also on a full phone and after a failed 'Submit'", async () => {
  await page.click("#idListRequestAndApproval");
  await page.click('.record:has-text("Uncommitted") >> nth=0');
  await page.fill(remarks, "half");
  // "half" must be stored before the trouble begins, because it is the value that the restart has
  // to bring back.
  await page.waitForTimeout(1300);
  // Listening starts before the input that causes the dialog. Playwright closes a dialog by itself
  // if nobody listens.
  const dialog = page.waitForEvent("dialog");
  // Long writes fail now, but a removal still succeeds because it carries just a key. A client
  // that removed the old copy before it wrote the new one would lose both.
  app.state.trouble = { ...isFull, how: "nearly full" };
  await page.fill(remarks, "half a remark");
  const box = await dialog;
  expect(box.message()).toContain("what you type may be lost");
  await box.accept();
  await endAndStart();
  await soon(() => page.inputValue(remarks)).toBe("half");
  app.state.trouble = null;

  await page.fill(remarks, "whole");
  phones.server.faults.add({ path: "/KVB/GEN/WFE/Submit", status: 500, times: 10 });
  await tapBar(page, "Submit");
  await page.waitForSelector(".message-box");
  await endAndStart();
  phones.server.faults.clear();
  await soon(() => page.inputValue(remarks)).toBe("whole");

  // The app is killed while the request is still open, so the client can't know whether the server
  // has received it.
  phones.server.faults.add({ path: "/KVB/GEN/WFE/Submit", staysUnanswered: true, times: 10 });
  await tapBar(page, "Submit");
  await endAndStart();
  phones.server.faults.clear();
  await soon(() => page.inputValue(remarks)).toBe("whole");
  await tapBar(page, "Submit");
  await page.waitForSelector(".request-lists");
  const own = requestStoreOf(phones.server.company).listRequests(phones.server.company.people.get(1)!, {
    nExportFor: 0,
    nState: RequestState.submitted,
  });
  // "Submit" was tapped three times: one answer was an error, one never came, and one succeeded.
  // Exactly one submitted request may result.
  expect(own.filter((one) => one.remarks === "whole").length).toBe(1);
  // without unsaved input the app starts with the main list
  await page.click(".request-lists .record >> nth=0");
  await page.waitForSelector(".request-view");
  await endAndStart();
  await isAtHome();
  // An absence can't be awaited. The pause gives a view that is wrongly restored the time to
  // appear.
  await page.waitForTimeout(1000);
  expect(await page.locator(".request-view").count()).toBe(0);
});

test("continues the upload of a photo for a new request", async () => {
  // Without a state filter the list includes requests that aren't submitted yet, such as the one
  // that the upload creates.
  const own = () =>
    requestStoreOf(phones.server.company).listRequests(phones.server.company.people.get(1)!, { nExportFor: 0 });
  const before = own().length;
  await begin(page, "办公用品申请");
  phones.server.faults.add({ path: "/KVB/GEN/WFE/ATT/AddTo", staysUnanswered: true });
  await page.click(".attachments .file-pick");
  await page.click(".choice-sheet >> text=Select a file");
  // The request is stored before its file has arrived, so the count grows although the upload
  // hangs.
  await soon(() => own().length).toBe(before + 1);
  await endAndStart();
  await page.waitForSelector(".attachments >> text=.png");
  // One file, not two: the continued upload must not add the photo again.
  expect(own()[0]!.files).toHaveLength(1);
  await backToMain();
});

test("a full phone that can't store a new host asks for it again, instead of using the old one", async () => {
  await openLogout();
  await logOut();
  // The new address can't be written, and the old one can't be replaced. After the restart the app
  // must ask, not connect to the stored host.
  app.state.trouble = isFull;
  await page.click("#idResetHostBtn");
  await chooseHost(page, hostOf(phones.server));
  await app.end();
  page = await app.start();
  app.state.trouble = null;
  // Succeeds if the app asks for a host again. The manager stays logged in, because the next test
  // needs someone with approvals.
  await logIn(page, hostOf(phones.server), "manager");
});

test("restores a decision and a comment on the same request", async () => {
  await page.click("#idListRequestAndApproval");
  await page.click(".request-lists >> text=My Approvals");
  await page.click(".record >> nth=0");
  await page.click(".request-view .title-bar >> text=Diz");
  await page.fill(reply, "which bank?");
  await page.click(".request-view .title-bar >> text=Info");
  await tapBar(page, "Approve...");
  await page.click(".results >> text=Reject");
  // The request now has two unsaved texts, one in its discussion and one for the decision. Neither
  // may replace the other.
  await page.fill(comments, "no bank");
  await endAndStart();
  await soon(() => page.inputValue(comments)).toBe("no bank");
  // The chosen result is restored too, not just the text that belongs to it.
  expect(await page.getAttribute(".result-1", "aria-checked")).toBe("true");
  await app.pressBack();
  await page.click(".request-view .title-bar >> text=Diz");
  expect(await page.inputValue(reply)).toBe("which bank?");
});
