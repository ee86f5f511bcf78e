/** Unsaved input survives the end of a session. */
import type { Page, Request } from "playwright-core";
import { expect, it } from "vitest";
import { requestStoreOf } from "../server/requests.ts";
import { names, openPictures, openWith } from "./conversations.ts";
import { withPhones } from "./phones.ts";

/**
 * Shared by the tests below. Besides opening pages, they reach through `phones.server` into the
 * running server, to end sessions, push events and read stored requests.
 */
const phones = withPhones();
const remarks = "in the tunnel";
/**
 * Session storage belongs to one tab, so this has to run in the page. The prefix must be the one
 * that the client gives its keys. With another prefix the count would be 0 at all times, and the
 * checks for 0 below would prove nothing.
 */
const countUnsavedInput = (page: Page) =>
  page.evaluate(() => Object.keys(sessionStorage).filter((key) => key.startsWith("input ")).length);

/**
 * Works only on the login page that follows an ended session, because it first waits for the
 * notice about that. After an ordinary logout there is no such notice and this would time out. It
 * returns right after the tap, so callers must wait for what they expect next.
 */
async function logIn(page: Page, account: string): Promise<void> {
  await page.waitForSelector("#idSessionEnded");
  await page.fill("#idLoginUserName", account);
  await page.fill("#idLoginPs", "practice");
  await page.click("#idLoginBtn");
}

/** Requests that the page sends without a tap: for its lists, and the long poll. */
const automaticRequests = /\/KVB\/.*\/(\w*Retrive|Get|Wait)\w*(\?|$)/;

/** Ends the session. Takes care that the server refuses the request of `act` before any other. */
async function endSessionBefore(page: Page, act: () => Promise<void>): Promise<void> {
  /** Requests that have got their response, or that are held back until `act` is done. */
  const settled = new Set<Request>();
  // The handler neither continues nor answers the request, so it stays pending and can't be the
  // one that finds the session ended. It still counts as settled, because the wait below would
  // otherwise never finish for a held request.
  await page.route(automaticRequests, (route) => void settled.add(route.request()));
  // wait for earlier requests, because otherwise one of them would be refused first
  const earlier = (await page.requests()).filter((one) => /\/KVB\/(?!LCore\/Wait)/.test(one.url()));
  // `finally` also covers requests that failed. The long poll was filtered out above, since it
  // stays open until there is something to report.
  for (const one of earlier) void one.response().finally(() => settled.add(one));
  await expect.poll(() => earlier.every((one) => settled.has(one))).toBe(true);
  // With the lists and the long poll held back, the next request to reach the server is the one
  // that `act` causes.
  phones.server.sessions.endAllSessions();
  await act();
  // After the next login the page needs its automatic requests again.
  await page.unroute(automaticRequests);
}

/**
 * Leaves the form filled in but not saved. The type is picked first, because the 用印信息 fields
 * belong to that type.
 */
async function writeRequest(page: Page): Promise<void> {
  await page.click("#idListRequestAndApproval");
  await page.click('.bottom-bar >> visible=true >> text="New Request"');
  await page.click("#idEditWorkFlowScheme");
  await page.click(".pick-page >> text=用印申请");
  await page.fill('[data-field="用印信息_文件名称"] input', "代理协议");
  await page.fill('[data-field="用印信息_份数"] input', "7");
  await page.fill("textarea[name=Remarks]", remarks);
}

it("after a new login the form is open again with all input, and can be saved", async () => {
  const page = await phones.open("employee");
  // Reads the server's store directly, so the number doesn't depend on what the page shows. Person
  // 1 is the employee.
  const count = () =>
    requestStoreOf(phones.server.company).listRequests(phones.server.company.people.get(1)!, { nExportFor: 0 }).length;
  const before = count();
  await writeRequest(page);
  await endSessionBefore(page, () => page.click('.bottom-bar >> visible=true >> text="Save"'));
  await logIn(page, "employee");
  const name = page.locator('[data-field="用印信息_文件名称"] input');
  // The form is filled some time after the login, so the first check polls. The other fields can
  // then be read at once.
  await expect.poll(() => name.inputValue()).toBe("代理协议");
  expect(await page.inputValue('[data-field="用印信息_份数"] input')).toBe("7");
  expect(await page.inputValue("textarea[name=Remarks]")).toBe(remarks);
  // The refused request stored nothing, and restoring the form doesn't save it either. Only the
  // tap below may raise the number.
  expect(count()).toBe(before);
  await page.click('.bottom-bar >> visible=true >> text="Save"');
  await page.waitForSelector(".request-lists .record");
  expect(count()).toBe(before + 1);
  await expect.poll(() => countUnsavedInput(page)).toBe(0);
});

it("another user doesn't see the input, and its author still gets it back", async () => {
  const page = await phones.open("employee");
  await writeRequest(page);
  await endSessionBefore(page, () => page.click('.bottom-bar >> visible=true >> text="Save"'));
  // The manager logs in on the same tab, so the employee's input is still within reach of the
  // page.
  await logIn(page, "manager");
  await page.click("#idListRequestAndApproval");
  // Before a record shows, the count of 0 below could just mean that the list hasn't loaded.
  await page.waitForSelector(".request-lists .record");
  expect(await page.locator("text=代理协议").count()).toBe(0);
  // Ends the session from the browser's side. The event for person 2, the manager, gets the
  // pending long poll answered, and the page's next request then goes out without a session.
  await page.context().clearCookies();
  phones.server.events.push(2, "Test", "");
  await logIn(page, "employee");
  await expect.poll(() => page.inputValue("textarea[name=Remarks]")).toBe(remarks);
});

it("the comments of a decision and of a discussion are restored", async () => {
  const page = await phones.open("manager");
  await page.click("#idListRequestAndApproval");
  await page.click(".request-lists >> text=My Approvals");
  await page.click(".record >> nth=0");
  await page.click(".request-view .title-bar >> text=Diz");
  await page.fill(".thread textarea", "which bank?");
  // Leaves the discussion without sending the comment, so two unsaved texts exist in two views
  // when the session ends.
  await page.click(".request-view .title-bar >> text=Info");
  await page.click('.bottom-bar >> visible=true >> text="Approve..."');
  await page.click(".results >> text=Reject");
  await page.fill(".approve-page textarea", "no bank");
  await endSessionBefore(page, () => page.click(".approve-page >> text=OK"));
  await logIn(page, "manager");
  await page.waitForSelector(".approve-page textarea");
  expect(await page.inputValue(".approve-page textarea")).toBe("no bank");
  // The chosen result must come back along with the text. Otherwise the restored comment could be
  // submitted with another decision.
  expect(await page.getAttribute(".result-1", "aria-checked")).toBe("true");
  await page.goBack();
  await page.click(".request-view .title-bar >> text=Diz");
  expect(await page.inputValue(".thread textarea")).toBe("which bank?");
});

it("a message that was being sent is in its conversation's text field again", async () => {
  const page = await phones.open("employee");
  await openWith(page, names.manager);
  // The field isn't an input element, so its text is read with `innerText`, as `inputValue` would
  // throw.
  const field = page.locator(".message-field");
  await field.pressSequentially("See you at 9");
  await endSessionBefore(page, () => page.click(".talk-send"));
  await logIn(page, "employee");
  await page.waitForSelector(`.talk-page .title-bar >> text=${names.manager}`);
  expect(await field.innerText()).toBe("See you at 9");
});

it("after an interrupted upload the conversation is open again", async () => {
  const page = await phones.open("employee");
  await openWith(page, names.manager);
  const choose = await openPictures(page);
  // Choosing the file is what starts the upload, so its request is the one refused. Only the
  // conversation is expected back, not the picture.
  await endSessionBefore(page, () => choose("plan.png"));
  await logIn(page, "employee");
  await page.waitForSelector(`.talk-page .title-bar >> text=${names.manager}`);
});

/**
 * The keys become test titles. `type` must leave exactly `remarks` in one field without sending
 * it, and `shown` must read that same field after the new login, without any navigation of its
 * own.
 */
const typing: Record<string, { account: string; type(page: Page): Promise<void>; shown(page: Page): Promise<string> }> =
  {
    "a new request": {
      account: "employee",
      type: writeRequest,
      shown: (page) => page.inputValue("textarea[name=Remarks]"),
    },
    "a remark without a type of request": {
      account: "employee",
      // No type is picked here, so the remark is the only input there is to keep.
      async type(page) {
        await page.click("#idListRequestAndApproval");
        await page.click('.bottom-bar >> visible=true >> text="New Request"');
        await page.fill("textarea[name=Remarks]", remarks);
      },
      shown: (page) => page.inputValue("textarea[name=Remarks]"),
    },
    "a decision": {
      account: "manager",
      async type(page) {
        await page.click("#idListRequestAndApproval");
        await page.click(".request-lists >> text=My Approvals");
        await page.click(".record >> nth=1");
        await page.click('.bottom-bar >> visible=true >> text="Approve..."');
        await page.fill(".approve-page textarea", remarks);
      },
      shown: (page) => page.inputValue(".approve-page textarea"),
    },
    "a comment": {
      account: "manager",
      async type(page) {
        await page.click("#idListRequestAndApproval");
        await page.click(".request-lists >> text=My Approvals");
        await page.click(".record >> nth=1");
        await page.click(".request-view .title-bar >> text=Diz");
        await page.fill(".thread textarea", remarks);
      },
      shown: (page) => page.inputValue(".thread textarea"),
    },
    "a message": {
      account: "employee",
      async type(page) {
        await openWith(page, names.manager);
        await page.locator(".message-field").pressSequentially(remarks);
      },
      shown: (page) => page.locator(".message-field").innerText(),
    },
  };

it.each(Object.entries(typing))("%s is restored if the long poll finds that the session has ended", async (_, one) => {
  const page = await phones.open(one.account);
  await one.type(page);
  await page.context().clearCookies();
  // The table has accounts of both users, so both get an event. The one for the user who isn't
  // logged in has no effect on this page.
  for (const user of [1, 2]) phones.server.events.push(user, "Test", "");
  await logIn(page, one.account);
  await expect.poll(() => one.shown(page)).toBe(remarks);
});

it("logging out removes unsaved input", async () => {
  const page = await phones.open("employee");
  await openWith(page, names.manager);
  await page.locator(".message-field").pressSequentially(remarks);
  await page.goBack();
  await page.goBack();
  await page.click(".icon-exit");
  await page.click(".message-box button.main");
  await page.waitForSelector("#idLoginUserName");
  // Comparing both numbers at once shows both if the test fails. The second 0 means that a logout
  // by choice isn't presented as an ended session.
  expect([await countUnsavedInput(page), await page.locator("#idSessionEnded").count()]).toEqual([0, 0]);
  // opening the main page without a session ends none
  await page.goto(`${phones.server.url}/mobile/main.html`);
  await page.waitForSelector("#idLoginUserName");
  expect(await page.locator("#idSessionEnded").count()).toBe(0);
});
