/*
 * Breaks the messaging in different places, such as dropped events, lost requests or responses,
 * reloads and logouts, and checks that nothing is lost, sent twice or left behind. Most failures
 * are server faults on the send and upload paths, which are cleared before a Retry is meant to
 * succeed. The server's data outlives a single test, so tests compare counts with earlier ones or
 * use a random text. The logout tests look directly into the browser's IndexedDB, where pending
 * uploads are kept.
 */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { back, choosePicture, names, onePixelPng, openWith, talkOf, write } from "./conversations.ts";
import { withPhones } from "./phones.ts";

const phones = withPhones();
const openConversation = talkOf(phones);
const send = "/KVB/GEN/IM/SendTxt";
const upload = "/KVB/GEN/IM/SendAtt";

it("if the server has dropped events, the list and the open conversation refresh", async () => {
  const employee = await openConversation("employee", "manager");
  // The employee has only the manager's conversation open. The manager's text therefore tests the
  // refresh of an open conversation, and that of hr tests the list.
  const [manager, hr] = [await openConversation("manager", "employee"), await openConversation("hr", "employee")];
  // delays the next long polls, so that more events are waiting than the server keeps
  phones.server.faults.add({ path: "/KVB/LCore/Wait", delayMs: 2500, times: 3 });
  // An event ends the polls that are already waiting. The pages then poll again, and those polls
  // meet the delay; the pause below gives them time to do so.
  phones.server.events.push(1, "Test", "");
  await employee.waitForTimeout(300);
  await write(manager, "First dropped");
  await write(hr, "Second dropped");
  await manager.waitForSelector(".message.own >> text=First dropped");
  await hr.waitForSelector(".message.own >> text=Second dropped");
  for (let left = 250; left > 0; left -= 1) phones.server.events.push(1, "Test", "");
  await employee.waitForSelector(".message >> text=First dropped");
  await back(employee);
  await employee.locator(`.conversation-row:has-text("${names.hr}") .unread-count >> nth=0`).waitFor();
});

it("back closes the emoji first, and unsaved text is restored when the conversation opens again", async () => {
  const page = await openConversation("employee", "manager");
  // The "<" would get lost or change the text if the draft were saved or restored as markup
  // without escaping.
  await page.locator(".message-field").pressSequentially("Half a <");
  await page.click("[aria-label=Emoji]");
  await page.click('.emoji-choice [aria-label="thumbs up"]');
  await page.click("[aria-label=Emoji]");
  await page.goBack();
  await page.waitForSelector(".emoji-choice", { state: "detached" });
  await back(page);
  await openWith(page, names.manager);
  const field = page.locator(".message-field");
  // The emoji is an image, so innerText leaves it out, and its alt text has to be checked
  // separately.
  expect([await field.innerText(), await field.locator("img").getAttribute("alt")]).toEqual(["Half a <", "[##D00-up]"]);
  await page.click(".talk-send");
  const text = page.locator(".message.own .message-text").last();
  await expect.poll(() => text.innerText()).toBe("Half a <");
  expect(await text.locator("img").count()).toBe(1);
  // the text field keeps the focus
  await page.keyboard.type("next");
  expect(await field.innerText()).toBe("next");
});

// In the first case the server never acts on the message. In the second it does and only the
// answer is lost, so a Retry that counted as a new message would show up twice.
it.each([
  ["request", { closesConnection: true }],
  ["response", { closesConnection: true, isExecutedFirst: true }],
])("after a lost %s, Retry sends a text and a file once, and to the right conversation", async (_, fault) => {
  const page = await openConversation("employee", "manager");
  const text = `Late ${Math.random()}`;
  const [texts, files] = [page.locator(`.message-text >> text=${text}`), page.locator(".message.own .message-picture")];
  const before = await files.count();
  // The delay leaves time to switch to another conversation before the sending fails. Ten times
  // covers repeated attempts, so that the message stays failed until the faults are cleared.
  phones.server.faults.add({ path: send, delayMs: 150, times: 10, ...fault });
  await write(page, text);
  await back(page);
  await openWith(page, names.hr);
  // 400 ms is longer than the delay of 150 ms, so the failure arrives while the conversation with
  // hr is open. It must not appear there.
  await page.waitForTimeout(400);
  expect(await page.locator(".message.failed").count()).toBe(0);
  await back(page);
  await openWith(page, names.manager);
  await page.waitForSelector(".message-retry");
  phones.server.faults.clear();
  await page.click(".message-retry");
  await page.waitForSelector(".message.failed", { state: "detached" });
  expect(await texts.count()).toBe(1);

  phones.server.faults.add({ path: upload, times: 10, ...fault });
  await choosePicture(page, "late.png");
  await page.click(".message-box button.main");
  phones.server.faults.clear();
  await page.waitForSelector(".message.failed >> text=late.png");
  await back(page);
  // Visiting another conversation in between shows that the failed upload is kept with the
  // manager's and not just on the screen.
  await openWith(page, names.hr);
  await back(page);
  await openWith(page, names.manager);
  await page.click(".message-retry");
  await page.waitForSelector(".message.failed", { state: "detached" });

  // both users see the text and the file once
  const manager = await openConversation("manager", "employee");
  expect(await manager.locator(`.message-text >> text=${text}`).count()).toBe(1);
  expect([await texts.count(), await files.count()]).toEqual([1, before + 1]);
  // Pictures from the earlier case are still there, so the counts are compared with the one taken
  // at the beginning.
  expect(await manager.locator(".message:not(.own) .message-picture").count()).toBe(before + 1);
});

it("a picture that was in flight during a reload can be sent again, and arrives once", async () => {
  const page = await openConversation("employee", "manager");
  const pictures = page.locator(".message.own .message-picture");
  const before = await pictures.count();
  // The server carries out the upload but never answers. After the reload the page can't know that
  // the file arrived, so Retry sends it again and the server must not show it twice.
  phones.server.faults.add({ path: upload, staysUnanswered: true, isExecutedFirst: true });
  await Promise.all([page.waitForRequest(new RegExp(upload)), choosePicture(page, "left.png")]);
  // wait until the browser has stored the file
  await page.waitForTimeout(1000);
  await page.reload();
  await page.click(".message.failed:has-text('left.png') .message-retry");
  await page.waitForSelector(".message.failed", { state: "detached" });
  // After a second reload the pictures can't come from what the page remembered about sending
  // them.
  await page.reload();
  await page.waitForSelector("#idListIMsgItem");
  await openWith(page, names.manager);
  await expect.poll(() => pictures.count()).toBe(before + 1);
  expect(await page.locator(".message.failed").count()).toBe(0);
});

/**
 * Returns the sizes of the pending uploads that the browser has stored. The version before reads them in the same way. With
 * `earlier`, first stores a file under a key of earlier versions.
 */
const storedUploads = (page: Page, earlier?: string) =>
  page.evaluate(async (token) => {
    // opening the database would create it
    if ((await indexedDB.databases()).length === 0) return [];
    const resultOf = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve) => {
        request.onsuccess = () => resolve(request.result);
      });
    const database = await resultOf(indexedDB.open("on their way"));
    const files = database.transaction("files", "readwrite").objectStore("files");
    // Both requests belong to one transaction and run in order, so getAll already includes the
    // file that was just put.
    if (token) files.put({ content: new Blob(["x"]) }, token);
    const stored = await resultOf<{ content: Blob }[]>(files.getAll());
    // A connection left open would block a deletion or an upgrade of the database by another page.
    database.close();
    return stored.map(({ content }) => content.size);
  }, earlier);

async function logOut(page: Page): Promise<void> {
  await page.getByLabel("Logout").first().click();
  await page.click(".message-box button.main");
}

it("a logout in another tab deletes a picture that couldn't be sent", async () => {
  const page = await openConversation("employee", "manager");
  phones.server.faults.add({ path: upload, status: 500 });
  await choosePicture(page, "private.png");
  await page.click(".message-box button.main");
  // Comparing the size shows that the stored entry is the chosen picture with its full content.
  await expect.poll(() => storedUploads(page)).toEqual([onePixelPng.length]);
  expect(await storedUploads(page, "a token")).toHaveLength(2);
  // A tab of the same context shares the cookies and the IndexedDB with the first one, which stays
  // open at its conversation.
  const other = await page.context().newPage();
  await other.goto(`${phones.server.url}/mobile/main.html`);
  await logOut(other);
  await other.waitForSelector("#idLoginUserName");
  // The file under the earlier kind of key has to disappear as well, not just the picture.
  await expect.poll(() => storedUploads(page)).toEqual([]);
});

it("a logout deletes a picture in flight, even if the page is closed at once", async () => {
  const page = await openConversation("employee", "manager");
  phones.server.faults.add({ path: upload, staysUnanswered: true });
  await choosePicture(page, "private.png");
  await expect.poll(() => storedUploads(page)).toEqual([onePixelPng.length]);
  await back(page);
  await page.goBack();
  await logOut(page);
  // The logout must be under way before the page is blocked and closed. The indicator only has to
  // be in the DOM, whether it is visible or not.
  await page.waitForSelector(".loading-w.shown", { state: "attached" });
  // block the page while it unloads, so that it gets no events of the database
  await page.evaluate(() => {
    window.addEventListener("pagehide", () => {
      // A busy loop holds the page's only thread for 500 ms, so no callback can run during that
      // time.
      const end = performance.now() + 500;
      while (performance.now() < end);
    });
  });
  const next = await page.context().newPage();
  // This address has the same origin, so the tab sees the same database, but it doesn't open
  // main.html.
  await next.goto(`${phones.server.url}/mobile/settings.json`);
  await page.close();
  await next.waitForTimeout(1000);
  expect(await storedUploads(next)).toEqual([]);
});
