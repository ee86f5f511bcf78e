/*
 * Tests what the client shows when a response comes later than an event or a step of the user that
 * it normally precedes. A response is held back either in the browser, by `delayResponse`, or by a
 * fault in the simulated server. In both cases a promise blocks it, and the test keeps the
 * function that resolves the promise. The order matters throughout: first block, then act, then
 * wait for the competing event, and only then release.
 */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { back, lastFlag, names, openWith, talkOf, write } from "./conversations.ts";
import { withPhones } from "./phones.ts";

const phones = withPhones();
const openConversation = talkOf(phones);
const send = "/KVB/GEN/IM/SendTxt";

/**
 * Delays the response to the next request with this path until the returned function is called. The server handles the
 * request at once. The returned function resolves when the page has the response.
 */
async function delayResponse(page: Page, path: string): Promise<() => Promise<unknown>> {
  // The promise runs its callback at once, so the real function has replaced this empty one before
  // the route exists.
  let respond = () => {};
  const canRespond = new Promise<void>((resolve) => {
    respond = resolve;
  });
  // Callers must await this registration before the action that sends the request. Because of
  // `times`, later requests with the same path pass unhindered.
  await page.route(
    `**${path}*`,
    async (route) => {
      const response = await route.fetch();
      await canRespond;
      await route.fulfill({ response });
    },
    { times: 1 },
  );
  return () => {
    // Starts to listen before the release, otherwise the response could slip past.
    const hasArrived = page.waitForResponse(`**${path}*`);
    respond();
    return hasArrived;
  };
}

it("a message is shown as read if that event arrives before the response to sending it, also after a retry", async () => {
  const [employee, manager] = [
    await openConversation("employee", "manager"),
    await openConversation("manager", "employee"),
  ];
  const respond = await delayResponse(employee, send);
  // Listens before the message is written, since the event may come as soon as the manager's open
  // conversation shows it. The body is searched because the same address delivers all kinds of
  // events.
  const isRead = employee.waitForResponse(
    async (events) => events.url().includes("/LCore/Wait") && (await events.text()).includes("IM.DstRead"),
  );
  await write(employee, "Read early");
  await manager.waitForSelector(".message >> text=Read early");
  // This wait creates the tested order: the event has reached the page while the response to
  // sending is still blocked.
  await isRead;
  await respond();
  await employee.waitForSelector(".message.own >> text=Read early");
  await expect.poll(() => lastFlag(employee).innerText()).toBe("Read");

  // The server stores the message and then drops the connection, so the manager has it while the
  // employee sees a failure. Ten times are meant to outlast the client's own repeated attempts.
  phones.server.faults.add({ path: send, closesConnection: true, isExecutedFirst: true, times: 10 });
  await write(employee, "Answer lost");
  await manager.waitForSelector(".message >> text=Answer lost");
  await employee.waitForSelector(".message.failed");
  phones.server.faults.clear();
  await employee.click(".message-retry");
  await employee.waitForSelector(".message.failed", { state: "detached" });
  // The message was read before the retry was answered, so the flag must come from the earlier
  // event.
  await expect.poll(() => lastFlag(employee).innerText()).toBe("Read");
});

it("a conversation that loads after the user has left doesn't open, and stays unread", async () => {
  const [employee, hr] = [await phones.open("employee"), await openConversation("hr", "employee")];
  await employee.click("#idListIMsgItem");
  await write(hr, "Have you seen this?");
  const count = employee.locator(`.conversation-row:has-text("${names.hr}") >> nth=0`).locator(".unread-count");
  await count.waitFor();
  const before = await count.innerText();
  // Only the next loading of messages is held back, which is the one that the tap on the row
  // starts.
  const respond = await delayResponse(employee, "/KVB/GEN/IM/GetMsgs");
  await employee.click(`.conversation-row:has-text("${names.hr}") >> nth=0`);
  // the first step cancels the loading, the second leaves the list
  for (let steps = 2; steps > 0; steps -= 1) await employee.goBack();
  await employee.click("#idListRequestAndApproval");
  await employee.waitForSelector(".request-lists");
  await respond();
  // Nothing is expected to happen, so there is nothing to wait for. The pause gives a conversation
  // that opens wrongly the time to show up.
  await employee.waitForTimeout(300);
  expect(await employee.locator(".request-lists").isVisible()).toBe(true);
  expect(await employee.locator(".talk-page").count()).toBe(0);
  await employee.goBack();
  await employee.click("#idListIMsgItem");
  await employee.click(".conversation-lists [aria-label=Menu]");
  const hasRefreshed = employee.waitForResponse(/GetConJs/);
  await employee.click("text=Refresh");
  // Without this wait the old count could be compared with itself instead of with the server's
  // answer.
  await hasRefreshed;
  expect(await count.innerText()).toBe(before);
  await openWith(employee, names.hr);
  await back(employee);
  // Opening the conversation properly does remove the count, which shows that the check above
  // could have failed.
  expect(await count.count()).toBe(0);
});

it("unread messages that a refresh has counted aren't counted again when their events arrive", async () => {
  const [employee, hr] = [await phones.open("employee"), await openConversation("hr", "employee")];
  // Reading everything first brings the count to zero, so exactly 3 can be expected later.
  await openWith(employee, names.hr);
  await back(employee);
  phones.server.faults.add({ path: "/KVB/LCore/Wait", delayMs: 2500, times: 2 });
  // Ends the request for events that is already waiting, so that the next one is subject to the
  // delay. The pause below lets the client send it.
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
  // Longer than the delay of 2.5 seconds, so the held events have arrived by then. Counted a
  // second time, the three messages would make 6.
  await employee.waitForTimeout(3000);
  expect(await count.innerText()).toBe("3");
});

it("visible conversations don't move when further ones load or a message arrives", async () => {
  const [employee, hr] = [await phones.open("employee"), await openConversation("hr", "employee")];
  await employee.click("#idListIMsgItem");
  const rows = employee.locator(".conversation-row");
  await expect.poll(() => rows.count()).toBe(20);
  let respond = () => {};
  const responseBlocker = new Promise<void>((resolve) => {
    respond = resolve;
  });
  phones.server.faults.add({ path: "/KVB/GEN/IM/GetConJs", responseBlocker });
  const hasRequested = employee.waitForRequest(/GetConJs/);
  // Scrolling to the end of the 20 rows makes the client request further ones.
  await rows.last().evaluate((row) => row.scrollIntoView());
  await hasRequested;
  // A handle stays with this element, whereas `rows.nth(8)` would point to another conversation as
  // soon as the order changes.
  const visibleRow = (await rows.nth(8).elementHandle())!;
  await visibleRow.evaluate((row) => row.scrollIntoView());
  const top = () => visibleRow.evaluate((row) => row.getBoundingClientRect().top);
  const before = await top();
  respond();
  await expect.poll(() => rows.count()).toBeGreaterThan(20);
  expect(await top()).toBe(before);
  await write(hr, "Are you there?");
  await expect.poll(() => rows.first().innerText()).toContain(names.hr);
  // The conversation with hr is now first. A row that moves up from below would push this one down
  // unless the scroll position is corrected.
  expect(await top()).toBe(before);
  // the command Refresh scrolls to the top
  await employee.click(".conversation-lists [aria-label=Menu]");
  await employee.click("text=Refresh");
  // While the list is scrolled down, the first row lies above the window and its top is negative.
  await expect.poll(() => rows.first().evaluate((row) => row.getBoundingClientRect().top)).toBeGreaterThan(0);
});
