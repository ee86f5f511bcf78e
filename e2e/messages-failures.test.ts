import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { back, choosePicture, names, openWith, talkOf, write } from "./conversations.ts";
import { withPhones } from "./phones.ts";

const phones = withPhones();
const talk = talkOf(phones);
const send = "/KVB/GEN/IM/SendTxt";
const upload = "/KVB/GEN/IM/SendAtt";

it("when events have been dropped, the list and the open conversation are read anew", async () => {
  const employee = await talk("employee", "manager");
  const [manager, hr] = [await talk("manager", "employee"), await talk("hr", "employee")];
  // the next question for news waits at the door
  phones.server.faults.add({ path: "/KVB/LCore/Wait", delay: 2500, times: 3 });
  phones.server.events.push(1, "Test", "");
  await employee.waitForTimeout(300);
  await write(manager, "Nobody told you");
  await write(hr, "Nor of this");
  await manager.waitForSelector(".message.own >> text=Nobody told you");
  await hr.waitForSelector(".message.own >> text=Nor of this");
  for (let left = 250; left > 0; left -= 1) phones.server.events.push(1, "Test", "");
  await employee.waitForSelector(".message >> text=Nobody told you");
  await back(employee);
  await employee.locator(`.conversation-row:has-text("${names.hr}") .unread-count >> nth=0`).waitFor();
});

it("back closes the emoji first, and a draft waits for its conversation", async () => {
  const page = await talk("employee", "manager");
  await page.locator(".message-field").pressSequentially("Half a <");
  await page.click("[aria-label=Emoji]");
  await page.click('.emoji-choice [aria-label="thumbs up"]');
  await page.click("[aria-label=Emoji]");
  await page.goBack();
  await page.waitForSelector(".emoji-choice", { state: "detached" });
  await back(page);
  await openWith(page, names.manager);
  const field = page.locator(".message-field");
  expect([await field.innerText(), await field.locator("img").getAttribute("alt")]).toEqual(["Half a <", "[##D00-up]"]);
  await page.click(".talk-send");
  const text = page.locator(".message.own .message-text").last();
  await expect.poll(() => text.innerText()).toBe("Half a <");
  expect(await text.locator("img").count()).toBe(1);
  // who has sent something writes on
  await page.keyboard.type("next");
  expect(await field.innerText()).toBe("next");
});

it.each([
  ["never reached the server", { silent: true }],
  ["was lost on the way back", { silent: true, afterwards: true }],
])("a text and a file whose connection %s: Retry brings each to whom it was for, once", async (_, fault) => {
  const page = await talk("employee", "manager");
  const text = `Late ${Math.random()}`;
  const [texts, files] = [page.locator(`.message-text >> text=${text}`), page.locator(".message.own .message-picture")];
  const before = await files.count();
  phones.server.faults.add({ path: send, delay: 150, times: 10, ...fault });
  await write(page, text);
  await back(page);
  await openWith(page, names.hr);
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
  await openWith(page, names.hr);
  await back(page);
  await openWith(page, names.manager);
  await page.click(".message-retry");
  await page.waitForSelector(".message.failed", { state: "detached" });

  // the server has each once, and so has whoever reads it
  const manager = await talk("manager", "employee");
  expect(await manager.locator(`.message-text >> text=${text}`).count()).toBe(1);
  expect([await texts.count(), await files.count()]).toEqual([1, before + 1]);
  expect(await manager.locator(".message:not(.own) .message-picture").count()).toBe(before + 1);
});

it("a picture that was on its way as its page was reloaded can be sent from the next one, once", async () => {
  const page = await talk("employee", "manager");
  const pictures = page.locator(".message.own .message-picture");
  const before = await pictures.count();
  phones.server.faults.add({ path: upload, never: true, afterwards: true });
  await Promise.all([page.waitForRequest(new RegExp(upload)), choosePicture(page, "left.png")]);
  // the browser writes it down
  await page.waitForTimeout(1000);
  await page.reload();
  await page.click(".message.failed:has-text('left.png') .message-retry");
  await page.waitForSelector(".message.failed", { state: "detached" });
  await page.reload();
  await page.waitForSelector("#idListIMsgItem");
  await openWith(page, names.manager);
  await expect.poll(() => pictures.count()).toBe(before + 1);
  expect(await page.locator(".message.failed").count()).toBe(0);
});

/** How many files the browser holds. */
const kept = (page: Page) =>
  page.evaluate(async () => {
    // who opens it first makes it
    if ((await indexedDB.databases()).length === 0) return 0;
    const answerTo = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve) => {
        request.onsuccess = () => resolve(request.result);
      });
    const files = await answerTo(indexedDB.open("on their way"));
    const count = await answerTo(files.transaction("files").objectStore("files").count());
    files.close();
    return count;
  });

async function logOut(page: Page): Promise<void> {
  await page.getByLabel("Logout").first().click();
  await page.click(".message-box button.main");
}

it("a picture that failed is gone from the browser when its author logs out in another tab", async () => {
  const page = await talk("employee", "manager");
  phones.server.faults.add({ path: upload, status: 500 });
  await choosePicture(page, "private.png");
  await page.click(".message-box button.main");
  await expect.poll(() => kept(page)).toBe(1);
  const other = await page.context().newPage();
  await other.goto(`${phones.server.url}/mobile/main.html`);
  await logOut(other);
  await other.waitForSelector("#idLoginUserName");
  await expect.poll(() => kept(page)).toBe(0);
});

it("a picture on its way is gone, too, when its author logs out and closes the page at once", async () => {
  const page = await talk("employee", "manager");
  phones.server.faults.add({ path: upload, never: true });
  await choosePicture(page, "private.png");
  await expect.poll(() => kept(page)).toBe(1);
  await back(page);
  await page.goBack();
  await logOut(page);
  await page.waitForSelector(".loading-w.shown", { state: "attached" });
  // a page that ends hears no more answers
  await page.evaluate(() => {
    window.addEventListener("pagehide", () => {
      const end = performance.now() + 500;
      while (performance.now() < end);
    });
  });
  const next = await page.context().newPage();
  await next.goto(`${phones.server.url}/mobile/settings.json`);
  await page.close();
  await next.waitForTimeout(1000);
  expect(await kept(next)).toBe(0);
});
