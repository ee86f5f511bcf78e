/*
 * Tests conversations between two people, with a page for each side: text, emoji, pictures, voice
 * messages and the flags that tell the sender whether a message was read. One side acts and the
 * other side's page is watched, so a check passes only after the message has gone through the
 * simulated server. The last test has two pages for the same account and checks that they agree.
 */
import { expect, it } from "vitest";
import { back, choosePicture, lastFlag, names, openWith, talkOf, write } from "./conversations.ts";
import { withPhones } from "./phones.ts";

const phones = withPhones();
const openConversation = talkOf(phones);

it("messages arrive with emoji and line breaks, HTML in them is shown as text, and the sender sees that they were read", async () => {
  const employee = await openConversation("employee", "manager");
  const manager = await phones.open("manager");
  const unreadDot = manager.locator("#idMainNavHasNewMsgTips.nav-hasnewmsg");
  // `count` doesn't wait, so the dot gets half a second in which it could appear.
  await manager.waitForTimeout(500);
  expect(await unreadDot.count()).toBe(0);

  // The line break is typed as the Enter key, so the field must insert it and not send the
  // message.
  await employee.locator(".message-field").pressSequentially("<b>One</b>\ntwo ");
  await employee.click("[aria-label=Emoji]");
  await employee.click(".emoji-choice [aria-label=love]");
  await employee.click(".talk-send");
  await employee.waitForSelector(".message.own >> text=<b>One</b>");
  // The manager is still on the main page, so nothing can have been read.
  expect(await lastFlag(employee).innerText()).toBe("Unread");
  expect(await employee.locator(".message-field").innerText()).toBe("");

  await unreadDot.waitFor();
  await openWith(manager, names.employee);
  const arrived = manager.locator(".message:not(.own) .message-text").last();
  // `textContent` keeps the line break but contains nothing for an image. The emoji therefore
  // leaves only the space before it, and its code is checked in the alternative text.
  expect(await arrived.evaluate((text) => text.textContent)).toBe("<b>One</b>\ntwo ");
  expect(await arrived.locator("img").getAttribute("alt")).toBe("[##A05-love]");
  await expect.poll(() => lastFlag(employee).innerText()).toBe("Read");

  // both have the conversation open
  await write(manager, "Seen at once");
  await employee.waitForSelector(".message >> text=Seen at once");
  await expect.poll(() => lastFlag(manager).innerText()).toBe("Read");
  await back(manager);
  // The second step back, from the list to the main page, where the dot would show.
  await manager.goBack();
  await manager.waitForSelector("#idListIMsgItem");
  expect(await unreadDot.count()).toBe(0);
  expect(phones.complaints()).toEqual([]);
});

it("a picture arrives and opens, and voice messages play one after the other", async () => {
  const employee = await openConversation("employee", "manager");
  const manager = await openConversation("manager", "employee");
  await choosePicture(employee, "plan.png");
  const picture = manager.locator(".message:not(.own) .message-picture").last();
  await picture.locator("img[src*=att_id]").waitFor();
  // The width is 0 until the image has been loaded and decoded, so 1 proves that the file arrived
  // intact enough to show.
  await expect.poll(() => picture.locator("img").evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(1);
  // the name shows instead of pictures in formats that browsers can't show
  expect(await picture.locator("img").getAttribute("alt")).toBe("plan.png");
  await picture.click();
  await manager.waitForSelector(".van-image-preview img");
  await manager.goBack();
  await manager.waitForSelector(".van-image-preview", { state: "hidden" });

  const voices = employee.locator(".message-voice");
  // Only the first message is tapped. The second must start by itself when the first ends, and at
  // the end none may still be marked as playing.
  await voices.first().click();
  for (const index of [0, 1]) {
    await expect.poll(() => voices.nth(index).getAttribute("aria-pressed")).toBe("true");
  }
  await expect.poll(() => employee.locator(".message-voice[aria-pressed=true]").count()).toBe(0);
  expect(phones.complaints()).toEqual([]);
});

it("two devices of a user show the same messages, and reading on one marks them as read on the other", async () => {
  const [first, second] = [await openConversation("employee", "hr"), await phones.open("employee")];
  const hr = await openConversation("hr", "employee");
  await second.click("#idListIMsgItem");
  await write(first, "From the first");
  const row = second.locator(`.conversation-row:has-text("${names.hr}") >> nth=0`);
  // The first device leaves the conversation, otherwise it would read the answer at once and no
  // count would appear on the second.
  await back(first);
  await write(hr, "An answer");
  await row.locator(".unread-count >> text=1").waitFor();
  await openWith(first, names.hr);
  // Only the first device has opened the conversation, so the count on the second can disappear
  // only through an event.
  await row.locator(".unread-count").waitFor({ state: "detached" });
  await openWith(second, names.hr);
  // Exactly 1 on both devices: the message is neither missing on the one nor doubled on the one
  // that sent it.
  expect(await second.locator(".message-text >> text=From the first").count()).toBe(1);
  expect(await first.locator(".message-text >> text=From the first").count()).toBe(1);
  expect(phones.complaints()).toEqual([]);
});
