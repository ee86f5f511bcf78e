/** Events that the user hasn't triggered don't disturb typing and reading. */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import type { SimulatedFault } from "../server/faults.ts";
import { messageStoreOf } from "../server/routes/messages.ts";
import { todoStoreOf } from "../server/todos.ts";
import { names, openWith } from "./conversations.ts";
import { withPhones } from "./phones.ts";
import { requestActions } from "./request-actions.ts";

const phones = withPhones();
const actions = requestActions(phones);
const [employee, manager] = [1, 2];
const poll = "/KVB/LCore/Wait";
const listOfConversations = "/KVB/GEN/IM/GetConJs";

/** Makes a long poll fail. The client then refreshes its lists, because events may have been lost. */
async function failLongPoll(page: Page): Promise<void> {
  // The wait is set up before the fault and the event that lead to the response; if it started
  // later, it could miss the response.
  const fails = page.waitForResponse((response) => response.url().includes(poll) && response.status() === 500);
  phones.server.faults.add({ path: poll, status: 500 });
  phones.server.events.push(employee, "Test", "");
  await fails;
  phones.server.events.push(employee, "Test", "");
}

/** Triggers events that can happen at any time: a message, a to-do, an error, and a refresh of all lists. */
async function disturb(page: Page): Promise<void> {
  const { company, events } = phones.server;
  // The stores call push as a plain function, so it must be bound to keep its this.
  const push = events.push.bind(events);
  const sender = { user: company.people.get(manager)!, push, session: "" };
  messageStoreOf(company).sendMessage(sender, String(employee), { stBody: "news" });
  todoStoreOf(company).add({ ownerId: employee, type: 66307, targetId: employee, content: {} }, push);
  // shows a message box
  await page.evaluate("void setTimeout(() => { throw new Error('broken'); })");
  // The error was thrown in a timer, so it reached the page as an uncaught error and didn't reject
  // evaluate. Waiting for the box makes sure that it is open before the lists refresh.
  await page.waitForSelector(".message-box");
  await failLongPoll(page);
}

/**
 * Each place has a function that leads the page there, and the selector of the field to type into.
 * The keys become part of the test titles.
 */
const places: Record<string, [open: (page: Page) => Promise<void>, field: string]> = {
  "a message": [(page) => openWith(page, names.manager), ".message-field"],
  "a request": [actions.save!.prepare, "textarea[name=Remarks]"],
  "a comment": [actions.comment!.prepare, ".thread textarea"],
};
/**
 * Each entry is merged into the faults for the list requests. The empty one sets neither a status
 * nor a delay.
 */
const outcomes: Record<string, SimulatedFault> = {
  succeeds: {},
  fails: { status: 500 },
  "comes late": { delayMs: 700 },
};
/**
 * Pairs each place with each outcome: 3 places and 3 outcomes give 9 cases, such as ["a message",
 * "comes late"].
 */
const cases = Object.keys(places).flatMap((place) => Object.keys(outcomes).map((outcome) => [place, outcome]));

/** Returns the field's text, and the position of its upper and lower edge. */
const readField = (page: Page, field: string) =>
  page.locator(field).evaluate((one: HTMLElement | HTMLTextAreaElement) => {
    // A textarea has a value, other elements only text content. Editable elements may hold
    // no-break spaces where the user typed plain ones, so these are replaced before the text is
    // compared.
    const { top, bottom } = one.getBoundingClientRect();
    const text = "value" in one ? one.value : (one.textContent ?? "");
    return { text: text.replaceAll("\u00a0", " "), edges: [top, bottom] };
  });

it.each(cases)("typing %s isn't disturbed by events whose requests end with: %s", async (place, outcome) => {
  const [open, field] = places[place!]!;
  const page = await phones.open("employee");
  await open(page);
  await page.fill(field, "");
  await page.focus(field);
  // The edges are measured when the field is empty and focused, before any event, as the reference
  // for the comparison at the end.
  const { edges } = await readField(page, field);
  // The faults are added after the place has opened, so they don't affect the way there. The high
  // number of times makes them last for repeated requests.
  for (const path of ["/KVB/GEN", "/KVB/LCore/Todo"]) {
    phones.server.faults.add({ path, times: 50, ...outcomes[outcome!] });
  }
  const listRefreshes = page.waitForResponse((response) => response.url().includes(listOfConversations));
  let isDone = false;
  // Not awaited yet: the events must happen while the loop below types. The flag ends the loop
  // once the events are through and the list of conversations has been requested again.
  const done = Promise.all([disturb(page), listRefreshes]).then(() => {
    isDone = true;
  });
  let typed = "";
  while (!isDone) {
    // One round has 11 characters at 40 ms each, so it takes at least 440 ms. The flag is checked
    // only between rounds, so typed holds whole rounds and must match the field exactly.
    await page.keyboard.type("so it goes ", { delay: 40 });
    typed += "so it goes ";
  }
  await done;
  const after = await readField(page, field);
  expect(after.text).toBe(typed);
  // the field may grow, but its upper or lower edge must stay in place
  expect(after.edges.some((edge, index) => Math.abs(edge - edges[index]!) < 1)).toBe(true);

  // keyboard users reach the box with Tab
  await page.keyboard.press("Tab");
  expect(await page.evaluate("document.activeElement.closest('.message-box') !== null")).toBe(true);
  await page.keyboard.press("Escape");
  await page.waitForSelector(".message-box", { state: "detached" });
  // Nothing focuses the field here, so the keys arrive only if closing the box has given the focus
  // back. The text typed before doesn't contain "on", so a match can only come from these keys.
  await page.keyboard.type("on");
  expect((await readField(page, field)).text).toContain("on");
});

it("a key that is held down or pressed twice doesn't answer a question that it has opened", async () => {
  const page = await phones.open("employee");
  const { prepare, count, doneSelector } = actions.remove!;
  await prepare(page);
  await page.click(".request-view .icon-more");
  await page.focus('.choice-sheet >> text="Remove"');
  // Repeated down calls without an up act like a key that is held: after the first, the browser
  // gets auto-repeated key events.
  for (let repeated = 0; repeated < 20; repeated += 1) await page.keyboard.down("Enter");
  await page.waitForSelector(".message-box button:focus");
  // Now the button of the question has the focus. Another repeat, the release and a quick second
  // press must all leave it unanswered: nothing is removed, and the box is still open.
  await page.keyboard.down("Enter");
  await page.keyboard.up("Enter");
  await page.keyboard.press("Enter");
  expect([count!(), await page.locator(".message-box").count()]).toEqual([0, 1]);
  // After this pause the same key counts as a deliberate answer, and the removal happens exactly
  // once.
  await page.waitForTimeout(600);
  await page.keyboard.press("Enter");
  await page.waitForSelector(doneSelector);
  expect(count!()).toBe(1);
});

it("an automatic refresh doesn't move the visible rows of a list, and shows no error if it fails", async () => {
  const page = await phones.open("employee");
  await page.click("#idListIMsgItem");
  const rows = page.locator(".conversation-row");
  await expect.poll(() => rows.count()).toBe(20);
  // Scrolling to the last of the first 20 rows makes the list load more.
  await rows.last().evaluate((row) => row.scrollIntoView());
  await expect.poll(() => rows.count()).toBeGreaterThan(30);
  // Index 28 lies beyond the first 20 rows, so this row would vanish if a refresh cut the list
  // back to its first part.
  const row = rows.nth(28);
  await row.evaluate((one) => one.scrollIntoView());
  // Number of rows, text and vertical position together show whether the list was cut, reordered
  // or scrolled.
  const readRow = async () => [await rows.count(), await row.innerText(), (await row.boundingBox())!.y];
  const before = await readRow();
  // In the first round the refresh fails with 500, in the second it gets a normal response. Both
  // must leave the row as it was and open no box.
  for (const status of [500, undefined]) {
    if (status) phones.server.faults.add({ path: listOfConversations, status });
    const refreshes = page.waitForResponse((response) => response.url().includes(listOfConversations));
    await failLongPoll(page);
    // The response event comes with the headers. Waiting for the body, and then a little longer,
    // gives the page time to render a change that the test would otherwise miss.
    await (await refreshes).finished();
    await page.waitForTimeout(300);
    expect([await readRow(), await page.locator(".message-box").count()]).toEqual([before, 0]);
  }
});

it("data that the server refuses shows an error in its view, or once at the start if it has none", async () => {
  const reason = "The server does not know how to do this";
  for (const path of ["/KVB/DAPI", "/KVB/GEN"])
    phones.server.faults.add({ path, status: 404, errorId: "err.websvo.no_such_call", times: 1000 });
  const { page } = await phones.openPhone({ account: "employee" });
  const boxes = page.locator(".message-box");
  // The currencies have no view that could show the error, so their box appears at the start. It
  // must be closed before the rows can be clicked.
  await boxes.filter({ hasText: "currency" }).getByText("OK").click();
  await boxes.waitFor({ state: "detached" });
  for (const row of ["PayRollItem", "AmItem", "DocMgr", "InfoPubItem", "IMsgItem", "RequestAndApproval"]) {
    await page.click(`#idList${row}`);
    await page.locator(".page-list", { hasText: reason }).filter({ visible: true }).first().waitFor();
    // The row's name is on both sides, so a failure tells which list has opened a box.
    expect([row, await boxes.count()]).toEqual([row, 0]);
    await page.goBack();
  }
});

it("when the session ends, the page stays until the user stops typing", async () => {
  const page = await phones.open("employee");
  await openWith(page, names.manager);
  await page.focus(".message-field");
  await page.keyboard.type("begun ", { delay: 40 });
  const sessionEnds = page.waitForResponse((response) => response.status() === 401);
  phones.server.sessions.endAllSessions();
  phones.server.events.push(employee, "Test", "");
  await sessionEnds;
  // These 11 characters take about 1.1 seconds, so the user is still typing well after the 401 has
  // arrived. A page that left at once would lose part of the text.
  await page.keyboard.type("and gone on", { delay: 100 });
  expect((await readField(page, ".message-field")).text).toBe("begun and gone on");
  await page.waitForSelector("#idSessionEnded");
});
