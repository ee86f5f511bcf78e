import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { withPhones } from "./phones.ts";

const phones = withPhones();

const dot = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==",
  "base64",
);
const names = { employee: "林悦", manager: "陈悦", hr: "王悦" };
const send = "/KVB/GEN/IM/SendTxt";
const upload = "/KVB/GEN/IM/SendAtt";

async function openWith(page: Page, name: string): Promise<void> {
  if (await page.locator("#idListIMsgItem").isVisible()) await page.click("#idListIMsgItem");
  await page.click(`.conversation-row:has-text("${name}") >> nth=0`);
  await page.waitForSelector(`.talk-page .title-bar >> text=${name}`);
}
const talk = async (account: keyof typeof names, other: keyof typeof names): Promise<Page> => {
  const page = await phones.open(account);
  await openWith(page, names[other]);
  return page;
};
async function write(page: Page, text: string): Promise<void> {
  await page.locator(".message-field").pressSequentially(text);
  await page.click(".talk-send");
}
const back = async (page: Page) => {
  await page.goBack();
  await page.waitForSelector(".talk-page", { state: "detached" });
};
const lastFlag = (page: Page) => page.locator(".message-flag").last();
const choosePicture = async (page: Page, name: string) => {
  const chooser = page.waitForEvent("filechooser");
  await page.click(".talk-bar .file-pick");
  await (await chooser).setFiles({ name, mimeType: "image/png", buffer: dot });
};

it("two people write to each other, and see what has been read", async () => {
  const employee = await talk("employee", "manager");
  const manager = await phones.open("manager");
  const mark = manager.locator("#idMainNavHasNewMsgTips.nav-hasnewmsg");
  await manager.waitForTimeout(500);
  expect(await mark.count()).toBe(0);

  await employee.locator(".message-field").pressSequentially("<b>One</b>\ntwo ");
  await employee.click("[aria-label=Emoji]");
  await employee.click("[aria-label=love]");
  await employee.click(".talk-send");
  await employee.waitForSelector(".message.own >> text=<b>One</b>");
  expect(await lastFlag(employee).innerText()).toBe("Unread");
  expect(await employee.locator(".message-field").innerText()).toBe("");

  await mark.waitFor();
  await openWith(manager, names.employee);
  const arrived = manager.locator(".message:not(.own) .message-text").last();
  expect(await arrived.evaluate((one) => one.textContent)).toBe("<b>One</b>\ntwo ");
  expect(await arrived.locator("img").getAttribute("alt")).toBe("[##A05-love]");
  await expect.poll(() => lastFlag(employee).innerText()).toBe("Read");

  // now both look at it
  await write(manager, "Seen at once");
  await employee.waitForSelector(".message >> text=Seen at once");
  await expect.poll(() => lastFlag(manager).innerText()).toBe("Read");
  await back(manager);
  await manager.goBack();
  await manager.waitForSelector("#idListIMsgItem");
  expect(await mark.count()).toBe(0);
  expect(phones.complaints()).toEqual([]);
});

it("a picture arrives and opens, and voice messages play one after the other", async () => {
  const employee = await talk("employee", "manager");
  const manager = await talk("manager", "employee");
  await choosePicture(employee, "plan.png");
  const picture = manager.locator(".message:not(.own) .message-picture").last();
  await picture.locator("img[src*=att_id]").waitFor();
  await expect.poll(() => picture.locator("img").evaluate((one: HTMLImageElement) => one.naturalWidth)).toBe(1);
  await picture.click();
  await manager.waitForSelector(".van-image-preview img");
  await manager.goBack();
  await manager.waitForSelector(".van-image-preview", { state: "hidden" });

  const voices = employee.locator(".message-voice");
  await voices.first().click();
  for (const index of [0, 1]) {
    await expect.poll(() => voices.nth(index).getAttribute("aria-pressed"), { timeout: 5000 }).toBe("true");
  }
  await expect.poll(() => employee.locator(".message-voice[aria-pressed=true]").count(), { timeout: 5000 }).toBe(0);
  expect(phones.complaints()).toEqual([]);
});

it("one person's two devices have the same conversation", async () => {
  const [one, other] = [await talk("employee", "hr"), await phones.open("employee")];
  const hr = await talk("hr", "employee");
  await other.click("#idListIMsgItem");
  await write(one, "From the first");
  const row = other.locator(`.conversation-row:has-text("${names.hr}") >> nth=0`);
  await back(one);
  await write(hr, "An answer");
  await row.locator(".unread-count >> text=1").waitFor();
  // read on one device, it is read on the other too
  await openWith(one, names.hr);
  await row.locator(".unread-count").waitFor({ state: "detached" });
  await openWith(other, names.hr);
  expect(await other.locator(".message-text >> text=From the first").count()).toBe(1);
  expect(await one.locator(".message-text >> text=From the first").count()).toBe(1);
  expect(phones.complaints()).toEqual([]);
});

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
  await page.click("[aria-label=up]");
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
