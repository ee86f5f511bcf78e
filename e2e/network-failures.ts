/** Performs actions while the connection or the server fails in different ways. */
import type { Page, Response } from "playwright-core";
import { expect, it } from "vitest";
import type { SimulatedFault } from "../server/faults.ts";
import type { Phones } from "./phones.ts";
import { type Action, requestActions, typedText } from "./request-actions.ts";

export const networkErrorText = /Network failure|ERR_CONNECTION_REFUSED/;
export const foreignHtmlText = /did not come from the company's server/;
export const serverDownText = /server can't be reached at the moment/;
/** "succeeds": the client retries automatically. "login": the page goes to the login page and returns. */
type Outcome = "succeeds" | "error" | "login";
type Failure = [name: string, fault: SimulatedFault, outcome: Outcome, errorText?: RegExp];
/** This failure takes seconds, because the client retries several times. */
export const slowFailure = "a server that stays busy";
export const failures: Failure[] = [
  ["a server that is busy for a moment", { status: 600, times: 2 }, "succeeds"],
  ["a slow response", { delayMs: 400 }, "succeeds"],
  [slowFailure, { status: 600, times: 12 }, "error", /Network failure|The server is busy/],
  ["an expired session", { status: 401, errorId: "err.websvo.invalid_session" }, "login"],
  ["a host without the service", { status: 410 }, "error"],
  ["an error without a reason", { status: 500 }, "error"],
  [
    "an error with a reason",
    { status: 500, errorId: "err.websvo.no_right", body: "why" },
    "error",
    /You may not do this/,
  ],
  ["a captive portal's page", { status: 200, body: "<html>Wi-Fi login</html>" }, "error", foreignHtmlText],
  ["a proxy's error page", { status: 502, body: "<html>502 Bad Gateway</html>" }, "error", serverDownText],
  ["a lost request", { closesConnection: true, times: 20 }, "error", networkErrorText],
  ["a lost response", { closesConnection: true, times: 20, isExecutedFirst: true }, "error", networkErrorText],
  ["no response", { staysUnanswered: true, isExecutedFirst: true }, "error", /The server hasn't answered/],
];

const waitForLoginPage = (page: Page) =>
  page.waitForEvent("framenavigated", { predicate: (frame) => frame.url().includes("/login.html") });

/**
 * Taps, and then moves the page's clock until the client reports a timeout.
 *
 * The clock starts only when the request has been sent and, if `count` is given, performed by the server. If the page
 * notices progress of the request later, its timeout starts again, so another minute may pass.
 */
export async function tapUntilTimeout(
  page: Page,
  path: string,
  tap: () => Promise<unknown>,
  count?: () => number,
): Promise<void> {
  // the new clock begins at 0, but the tap guard compares it with the time of the last tap
  const now = await page.evaluate(() => performance.now());
  await page.clock.install();
  await page.clock.fastForward(now + 500);
  await Promise.all([page.waitForRequest((request) => request.url().includes(path)), tap()]);
  if (count) await expect.poll(count).toBe(1);
  const errors = page.locator(".message-box, .message.failed");
  const waitOneMinute = async () => {
    await page.clock.runFor(61_000);
    return errors.count();
  };
  await expect.poll(waitOneMinute).toBe(1);
}

/** Performs an action with one failure. Checks that an error shows, that no input is lost, and that the next tap succeeds. */
async function performWithFailure(
  { server }: Phones,
  page: Page,
  action: Action,
  [, fault, outcome, errorText = networkErrorText]: Failure,
): Promise<void> {
  const { path, prepare, tap, doneSelector, inputSelector, count } = action;
  await prepare(page);
  server.faults.add({ path, ...fault });
  // wait for the login page first, because the page already has the main page's address
  const hasReturned = outcome === "login" && waitForLoginPage(page).then(() => page.waitForURL("**/main.html*"));
  const isSuccess = (response: Response) => response.url().includes(path) && response.status() === 200;
  const hasSucceeded = outcome === "succeeds" && page.waitForResponse(isSuccess);
  if (fault.staysUnanswered) await tapUntilTimeout(page, path, () => tap(page), count);
  else await tap(page);
  await hasReturned;
  // wait for the response, because `doneSelector` may match earlier, for example when a list is refreshed
  await hasSucceeded;
  if (outcome === "error") {
    const error = await page.locator(".message-box", { hasText: errorText }).innerText();
    expect(error).not.toMatch(/\berr\.|undefined|null|\[object/);
    await page.click(".message-box button.main");
    await page.waitForSelector(".message-box", { state: "detached" });
  }
  server.faults.clear();
  if (outcome !== "succeeds" && !(fault.isExecutedFirst && action.noticesSuccess)) {
    // after the login, the request is open again
    if (outcome === "login" && count) await page.waitForSelector(inputSelector ?? ".request-view");
    if (inputSelector) await expect.poll(() => page.inputValue(inputSelector)).toBe(typedText);
    else if (outcome === "login" && !count) {
      await page.waitForSelector("#idListRequestAndApproval");
      await prepare(page);
    }
    if (outcome !== "login" || !action.resumesAfterLogin) await tap(page);
  }
  await page.waitForSelector(doneSelector);
  // the server has stored the file at the first tap; the same file, chosen again, is a second one
  const isSecondFile = fault.isExecutedFirst && path.includes("/ATT/");
  if (count) await expect.poll(count).toBe(isSecondFile ? 2 : 1);
  expect(await page.locator(".message-box").count()).toBe(0);
}

/** Actions that are tested with all failures. To save time, others are tested with half of them, without the slow one. */
const importantActions = ["submit", "approve", "comment", "upload"];

export function testWithFailures(phones: Phones, names: readonly string[]): void {
  const actions = requestActions(phones);
  it.each(names)(
    "%s: each failure is reported or retried, the input stays, and the action is performed once",
    async (name) => {
      const action = actions[name]!;
      const page = await phones.open(action.account ?? "employee");
      const parity = Object.keys(actions).indexOf(name) % 2;
      const isSample = (failure: string, index: number) => index % 2 === parity && failure !== slowFailure;
      const tested = failures.filter(([failure], index) => importantActions.includes(name) || isSample(failure, index));
      for (const failure of tested) {
        await performWithFailure(phones, page, action, failure).catch((error) => {
          throw new Error(`${failure[0]}: ${error.message}`);
        });
      }
    },
    180_000,
  );
}
