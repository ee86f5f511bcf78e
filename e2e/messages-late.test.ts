import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { back, lastFlag, names, openWith, talkOf, write } from "./conversations.ts";
import { withPhones } from "./phones.ts";

const phones = withPhones();
const talk = talkOf(phones);
const send = "/KVB/GEN/IM/SendTxt";
/** The server does its part at once, and its next answer waits until it is let go. */
async function holdBack(page: Page, path: string): Promise<() => Promise<unknown>> {
  let letGo = () => {};
  const wait = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  await page.route(
    `**${path}*`,
    async (route) => {
      const response = await route.fetch();
      await wait;
      await route.fulfill({ response });
    },
    { times: 1 },
  );
  return () => {
    const isThere = page.waitForResponse(`**${path}*`);
    letGo();
    return isThere;
  };
}

it("what is read before its sender has an answer counts as read, also after a retry", async () => {
  const [employee, manager] = [await talk("employee", "manager"), await talk("manager", "employee")];
  const letGo = await holdBack(employee, send);
  const isRead = employee.waitForResponse(
    async (news) => news.url().includes("/LCore/Wait") && (await news.text()).includes("IM.DstRead"),
  );
  await write(employee, "Read early");
  await manager.waitForSelector(".message >> text=Read early");
  await isRead;
  await letGo();
  await employee.waitForSelector(".message.own >> text=Read early");
  await expect.poll(() => lastFlag(employee).innerText()).toBe("Read");

  phones.server.faults.add({ path: send, silent: true, afterwards: true, times: 10 });
  await write(employee, "Answer lost");
  await manager.waitForSelector(".message >> text=Answer lost");
  await employee.waitForSelector(".message.failed");
  phones.server.faults.clear();
  await employee.click(".message-retry");
  await employee.waitForSelector(".message.failed", { state: "detached" });
  await expect.poll(() => lastFlag(employee).innerText()).toBe("Read");
});

it("a conversation that comes late covers nothing, and stays unread until somebody sees it", async () => {
  const [employee, hr] = [await phones.open("employee"), await talk("hr", "employee")];
  await employee.click("#idListIMsgItem");
  await write(hr, "Have you seen this?");
  const count = employee.locator(`.conversation-row:has-text("${names.hr}") >> nth=0`).locator(".unread-count");
  await count.waitFor();
  const before = await count.innerText();
  const letGo = await holdBack(employee, "/KVB/GEN/IM/GetMsgs");
  await employee.click(`.conversation-row:has-text("${names.hr}") >> nth=0`);
  // from the waiting, and from the list
  for (let steps = 2; steps > 0; steps -= 1) await employee.goBack();
  await employee.click("#idListRequestAndApproval");
  await employee.waitForSelector(".request-lists");
  await letGo();
  await employee.waitForTimeout(300);
  expect(await employee.locator(".request-lists").isVisible()).toBe(true);
  expect(await employee.locator(".talk-page").count()).toBe(0);
  await employee.goBack();
  await employee.click("#idListIMsgItem");
  await employee.click(".conversation-lists [aria-label=Menu]");
  const isRenewed = employee.waitForResponse(/GetConJs/);
  await employee.click("text=Refresh");
  await isRenewed;
  expect(await count.innerText()).toBe(before);
  await openWith(employee, names.hr);
  await back(employee);
  expect(await count.count()).toBe(0);
});

it("what the list has counted is not counted again when its event comes late", async () => {
  const [employee, hr] = [await phones.open("employee"), await talk("hr", "employee")];
  await openWith(employee, names.hr);
  await back(employee);
  phones.server.faults.add({ path: "/KVB/LCore/Wait", delay: 2500, times: 2 });
  phones.server.events.push(1, "Test", "");
  await employee.waitForTimeout(300);
  for (const text of ["one", "two", "three"]) {
    await write(hr, text);
    await hr.waitForSelector(`.message.own >> text=${text}`);
  }
  await employee.click(".conversation-lists [aria-label=Menu]");
  await employee.click("text=Refresh");
  const count = employee.locator(`.conversation-row:has-text("${names.hr}") >> nth=0`).locator(".unread-count");
  await expect.poll(() => count.innerText()).toBe("3");
  await employee.waitForTimeout(3000);
  expect(await count.innerText()).toBe("3");
});

it("the list stays where its reader looks: when its next page comes late, and when somebody writes", async () => {
  const [employee, hr] = [await phones.open("employee"), await talk("hr", "employee")];
  await employee.click("#idListIMsgItem");
  const rows = employee.locator(".conversation-row");
  await expect.poll(() => rows.count()).toBe(20);
  let arrive = () => {};
  const until = new Promise<void>((resolve) => {
    arrive = resolve;
  });
  phones.server.faults.add({ path: "/KVB/GEN/IM/GetConJs", until });
  const isAsked = employee.waitForRequest(/GetConJs/);
  await rows.last().evaluate((row) => row.scrollIntoView());
  await isAsked;
  const read = (await rows.nth(8).elementHandle())!;
  await read.evaluate((row) => row.scrollIntoView());
  const place = () => read.evaluate((row) => row.getBoundingClientRect().top);
  const before = await place();
  arrive();
  await expect.poll(() => rows.count()).toBeGreaterThan(20);
  expect(await place()).toBe(before);
  await write(hr, "Are you there?");
  await expect.poll(() => rows.first().innerText()).toContain(names.hr);
  expect(await place()).toBe(before);
  // who asks for the newest ones sees them
  await employee.click(".conversation-lists [aria-label=Menu]");
  await employee.click("text=Refresh");
  await expect.poll(() => rows.first().evaluate((row) => row.getBoundingClientRect().top)).toBeGreaterThan(0);
});
