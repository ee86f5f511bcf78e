import { expect, it } from "vitest";
import { back, choosePicture, lastFlag, names, openWith, talkOf, write } from "./conversations.ts";
import { withPhones } from "./phones.ts";

const phones = withPhones();
const talk = talkOf(phones);

it("two people write to each other, and see what has been read", async () => {
  const employee = await talk("employee", "manager");
  const manager = await phones.open("manager");
  const mark = manager.locator("#idMainNavHasNewMsgTips.nav-hasnewmsg");
  await manager.waitForTimeout(500);
  expect(await mark.count()).toBe(0);

  await employee.locator(".message-field").pressSequentially("<b>One</b>\ntwo ");
  await employee.click("[aria-label=Emoji]");
  await employee.click(".emoji-choice [aria-label=love]");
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
  // stands for what a browser can't show, as photos of some phones
  expect(await picture.locator("img").getAttribute("alt")).toBe("plan.png");
  await picture.click();
  await manager.waitForSelector(".van-image-preview img");
  await manager.goBack();
  await manager.waitForSelector(".van-image-preview", { state: "hidden" });

  const voices = employee.locator(".message-voice");
  await voices.first().click();
  for (const index of [0, 1]) {
    await expect.poll(() => voices.nth(index).getAttribute("aria-pressed")).toBe("true");
  }
  await expect.poll(() => employee.locator(".message-voice[aria-pressed=true]").count()).toBe(0);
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
