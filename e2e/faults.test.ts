/**
 * What people do, while the connection and the server fail in every way: they read what happened, what they typed is
 * there, and the same tap does it in the end, once.
 */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { messagesOf } from "../server/areas/messages.ts";
import type { Fault } from "../server/faults.ts";
import { names, openWith, write } from "./conversations.ts";
import { withPhones } from "./phones.ts";
import { type Action, requestActions, soon, typed } from "./request-actions.ts";

const phones = withPhones();
const actions = requestActions(phones);
const lost = /Network failure|ERR_CONNECTION_REFUSED/;
const foreign = /did not come from the company's server/;
/**
 * How a failure ends for the user: the page copes by itself, a message box tells them, or they are
 * led through the login back to the main page.
 */
type End = "done" | "told" | "back";
/**
 * Without a text, meet expects the words of a lost connection.
 */
type Failure = [name: string, fault: Fault, end: End, text?: RegExp];
/**
 * The order counts: the test of the actions picks its samples by the index in this list. A new
 * entry in the middle changes which action meets which fault.
 */
const failures: Failure[] = [
  ["busy for a moment", { status: 600, times: 2 }, "done"],
  ["late", { delay: 400 }, "done"],
  ["busy", { status: 600, times: 12 }, "told", /Network failure|The server is busy/],
  ["a session that is over", { status: 401, helpId: "err.websvo.invalid_session" }, "back"],
  ["a host without the service", { status: 410 }, "told"],
  ["an error without a word", { status: 500 }, "told"],
  [
    "an error with its text",
    { status: 500, helpId: "err.websvo.no_right", body: "why" },
    "told",
    /You may not do this/,
  ],
  ["a page of somebody else", { status: 200, body: "<html>Our hotel</html>" }, "told", foreign],
  ["a page of a proxy", { status: 502, body: "<html>502 Bad Gateway</html>" }, "told", foreign],
  ["a connection lost on the way there", { silent: true, times: 20 }, "told", lost],
  ["a connection lost on the way back", { silent: true, times: 20, afterwards: true }, "told", lost],
  ["no answer", { never: true, afterwards: true }, "told", /No answer from the server yet/],
];

/** A page that begins anew takes its time on a busy machine. */
const patient = { timeout: 30_000 };
/**
 * Resolves when a frame of the page arrives at the login page.
 */
const atLogin = (page: Page) =>
  page.waitForEvent("framenavigated", { ...patient, predicate: (frame) => frame.url().includes("/login.html") });

/** The minute in which no answer comes begins when the request is on its way, however busy the machine is. */
async function tapInVain(page: Page, path: string, tap: () => Promise<unknown>): Promise<void> {
  // Replaces the clock of the page, so the 61 seconds below pass at once and set off all timers
  // that are due within them.
  await page.clock.install();
  const isSent = page.waitForRequest((request) => request.url().includes(path));
  await tap();
  await isSent;
  await page.clock.runFor(61_000);
}

/**
 * Lets one action fail once, checks what the user is told, and repeats the action until it is
 * done. It must leave the page without a message box and the server without faults, because the
 * next failure starts on the same page.
 */
async function meet(page: Page, action: Action, [, fault, end, text = lost]: Failure): Promise<void> {
  const { path, begin, tap, done, count } = action;
  await begin(page);
  phones.server.faults.add({ path, ...fault });
  // the page that still stands there meanwhile is on its way out
  const isBack = end === "back" && atLogin(page).then(() => page.waitForURL("**/main.html*", patient));
  if (fault.never) await tapInVain(page, path, () => tap(page));
  else await tap(page);
  await isBack;
  if (end === "told") {
    const told = await page.locator(".message-box", { hasText: text }).innerText();
    // Internal ids and values that were turned into text by accident must never reach the user.
    expect(told).not.toMatch(/\berr\.|undefined|null|\[object/);
    await page.click(".message-box button.main");
    await page.waitForSelector(".message-box", { state: "detached" });
  }
  // Faults with many `times` may not be used up yet, and the second tap has to succeed.
  phones.server.faults.clear();
  if (end !== "done") {
    // there the request is open again
    if (end === "back" && count) await page.waitForSelector(action.typed ?? ".request-view", patient);
    if (action.typed) await soon(() => page.inputValue(action.typed!)).toBe(typed);
    else if (end === "back" && !count) {
      // Nothing was typed and no request is open again, so the user starts over from the main
      // list.
      await page.waitForSelector("#idListRequestAndApproval");
      await begin(page);
    }
    // Skipped for "done", where the first tap has to be enough.
    await tap(page);
  }
  await page.waitForSelector(done);
  // a file that is chosen again is another file
  const isAnother = fault.afterwards && action === actions.upload;
  // A response that was lost on the way back leaves the work done on the server. The second tap
  // must not do it twice, so the count remains 1, except for an upload, where it makes 2.
  if (count) await soon(count).toBe(isAnother ? 2 : 1);
  expect(await page.locator(".message-box").count()).toBe(0);
}

/** Where most is at stake everything is tried; of the rest every second fault, in turn, and none that takes seconds. */
const matters = ["submit", "approve", "comment", "upload"];

it.each(Object.entries(actions))(
  "%s",
  async (name, action) => {
    const page = await phones.open(action.account ?? "employee");
    // Actions at even positions take the faults with an even index and the others those with an
    // odd one, so two neighbours together cover the list. The first action, unless it is in
    // `matters`, gets the faults 0, 4, 6, 8 and 10, because 2 is "busy".
    const turn = Object.keys(actions).indexOf(name) % 2;
    const isSample = (fault: string, index: number) => index % 2 === turn && fault !== "busy";
    const met = failures.filter(([fault], index) => matters.includes(name) || isSample(fault, index));
    for (const failure of met) {
      await meet(page, action, failure).catch((error) => {
        // All failures run within one test, so the error has to say which of them it was.
        throw new Error(`${failure[0]}: ${error.message}`);
      });
    }
  },
  180_000,
);

it("a message stands in its conversation, and Retry brings it there once", async () => {
  const page = await phones.open("employee");
  await openWith(page, names.manager);
  for (const [name, fault, end] of failures.filter(([name]) => name !== "busy")) {
    // The name of the fault makes each text unique, so a message can be found in the page and
    // counted on the server.
    const text = `${name} ${typed}`;
    const path = "/KVB/GEN/IM/SendTxt";
    phones.server.faults.add({ path, ...fault });
    if (fault.never) await tapInVain(page, path, () => write(page, text));
    else await write(page, text);
    // A failed message stays in the conversation with its own Retry. With "done" neither branch
    // runs, because the page gets the message through by itself.
    if (end === "told") {
      const failed = page.locator(".message.failed", { hasText: text });
      expect(await failed.innerText()).not.toMatch(/\berr\./);
      phones.server.faults.clear();
      await failed.locator(".message-retry").click();
    } else if (end === "back") {
      // After the login the text is in the field again, not yet sent.
      await soon(() => page.locator(".message-field").innerText()).toBe(text);
      await page.click(".talk-send");
    }
    await page.waitForSelector(`.message.own:not(.failed) >> text=${text}`);
    const arrived = messagesOf(phones.server.company)
      .all(1, "2")
      .filter(({ stBody }) => stBody === text);
    // The name is compared only to appear in the output when the number is wrong.
    expect([name, arrived.length]).toEqual([name, 1]);
  }
});

it.each<[string, Fault, RegExp]>([
  ["busy", { status: 600 }, /The server is busy/],
  ["an error without a word", { status: 500 }, lost],
  ["an error with its text", { status: 500, helpId: "err.websvo.auth_cd" }, /wait 5 minutes/],
  ["a connection lost", { silent: true, times: 20 }, lost],
  ["a page of somebody else", { status: 200, body: "<html>Our hotel</html>" }, foreign],
  ["a page of a proxy", { status: 502, body: "<html>502 Bad Gateway</html>" }, foreign],
  ["no answer", { never: true }, lost],
])("a login that fails keeps name and password: %s", async (_, fault, text) => {
  const { page } = await phones.openPhone();
  await page.fill("#idLoginUserName", "employee");
  await page.fill("#idLoginPs", "practice");
  const path = "/KVB/Auth/LoginAnswer";
  phones.server.faults.add({ path, ...fault });
  const logIn = () => page.click("#idLoginBtn");
  if (fault.never) await tapInVain(page, path, logIn);
  else await logIn();
  await page.locator(".message-box", { hasText: text }).locator("button.main").click();
  phones.server.faults.clear();
  // The fields aren't filled again: this login succeeds only if name and password are still there.
  await logIn();
  await page.waitForSelector("#idMainNavUL");
});

it("a start that meets a proxy's page says so in the same words", async () => {
  // Opens a plain file of the same server first, so the fault is set before the app starts.
  const { page } = await phones.openPhone({ account: "employee", path: "/mobile/settings.json" });
  phones.server.faults.add({ path: "/KVB/LCore/Self/Get", status: 502, body: "<html>502 Bad Gateway</html>" });
  await page.goto(`${phones.server.url}/mobile/main.html`);
  expect(await page.locator(".message-box", { hasText: foreign }).innerText()).not.toContain("Bad Gateway");
  await page.click("text=Try again");
  await page.waitForSelector("#idMainNavUL");
});
