/** The ways in which the connection and the server fail, and what people meet then. */
import type { Page, Response } from "playwright-core";
import { expect, it } from "vitest";
import type { Fault } from "../server/faults.ts";
import type { Phones } from "./phones.ts";
import { type Action, requestActions, typedText } from "./request-actions.ts";

export const networkErrorText = /Network failure|ERR_CONNECTION_REFUSED/;
export const foreignHtmlText = /did not come from the company's server/;
type End = "done" | "told" | "back";
type Failure = [name: string, fault: Fault, end: End, text?: RegExp];
export const failures: Failure[] = [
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
  ["a page of somebody else", { status: 200, body: "<html>Our hotel</html>" }, "told", foreignHtmlText],
  ["a page of a proxy", { status: 502, body: "<html>502 Bad Gateway</html>" }, "told", foreignHtmlText],
  ["a connection lost on the way there", { silent: true, times: 20 }, "told", networkErrorText],
  ["a connection lost on the way back", { silent: true, times: 20, afterwards: true }, "told", networkErrorText],
  ["no answer", { never: true, afterwards: true }, "told", /No answer from the server yet/],
];

/** A page that begins anew takes its time on a busy machine. */
const reachLogin = (page: Page) =>
  page.waitForEvent("framenavigated", { predicate: (frame) => frame.url().includes("/login.html") });

/**
 * The minute in which no answer comes begins when the request is on its way, however busy the machine is; where the
 * server counts what has come, when it has. A sign of life that the page hears of late begins it anew.
 */
export async function tapUntilTimeout(
  page: Page,
  path: string,
  tap: () => Promise<unknown>,
  count?: () => number,
): Promise<void> {
  // that clock begins at 0: what guards the last tap would go on for ever
  const now = await page.evaluate(() => performance.now());
  await page.clock.install();
  await page.clock.fastForward(now + 500);
  await Promise.all([page.waitForRequest((request) => request.url().includes(path)), tap()]);
  if (count) await expect.poll(count).toBe(1);
  const told = page.locator(".message-box, .message.failed");
  const waitInVain = async () => {
    await page.clock.runFor(61_000);
    return told.count();
  };
  await expect.poll(waitInVain).toBe(1);
}

async function performWithFault(
  { server }: Phones,
  page: Page,
  action: Action,
  [, fault, end, text = networkErrorText]: Failure,
): Promise<void> {
  const { path, prepare, tap, doneSelector, count } = action;
  await prepare(page);
  server.faults.add({ path, ...fault });
  // the page that still stands there meanwhile is on its way out
  const isBack = end === "back" && reachLogin(page).then(() => page.waitForURL("**/main.html*"));
  const isGood = (reply: Response) => reply.url().includes(path) && reply.status() === 200;
  const isRenewed = end === "done" && page.waitForResponse(isGood);
  if (fault.never) await tapUntilTimeout(page, path, () => tap(page), count);
  else await tap(page);
  await isBack;
  // what it renews has stood there before
  await isRenewed;
  if (end === "told") {
    const told = await page.locator(".message-box", { hasText: text }).innerText();
    expect(told).not.toMatch(/\berr\.|undefined|null|\[object/);
    await page.click(".message-box button.main");
    await page.waitForSelector(".message-box", { state: "detached" });
  }
  server.faults.clear();
  if (end !== "done" && !(fault.afterwards && action.noticesSuccess)) {
    // there the request is open again
    if (end === "back" && count) await page.waitForSelector(action.inputSelector ?? ".request-view");
    if (action.inputSelector) await expect.poll(() => page.inputValue(action.inputSelector!)).toBe(typedText);
    else if (end === "back" && !count) {
      await page.waitForSelector("#idListRequestAndApproval");
      await prepare(page);
    }
    if (end !== "back" || !action.resumesAfterLogin) await tap(page);
  }
  await page.waitForSelector(doneSelector);
  // a file that is chosen again is another file
  const isAnother = fault.afterwards && path.includes("/ATT/");
  if (count) await expect.poll(count).toBe(isAnother ? 2 : 1);
  expect(await page.locator(".message-box").count()).toBe(0);
}

/** Where most is at stake everything is tried; of the rest every second fault, in turn, and none that takes seconds. */
const fullyTested = ["submit", "approve", "comment", "upload"];

export function testWithFailures(phones: Phones, names: readonly string[]): void {
  const actions = requestActions(phones);
  it.each(names)(
    "%s",
    async (name) => {
      const action = actions[name]!;
      const page = await phones.open(action.account ?? "employee");
      const turn = Object.keys(actions).indexOf(name) % 2;
      const isSample = (fault: string, index: number) => index % 2 === turn && fault !== "busy";
      const met = failures.filter(([fault], index) => fullyTested.includes(name) || isSample(fault, index));
      for (const failure of met) {
        await performWithFault(phones, page, action, failure).catch((error) => {
          throw new Error(`${failure[0]}: ${error.message}`);
        });
      }
    },
    180_000,
  );
}
