/** A page ends between a tap and the response: the action is done once, and no input is lost. */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import type { SimulatedFault } from "../server/faults.ts";
import { messageStoreOf } from "../server/routes/messages.ts";
import { names, openWith } from "./conversations.ts";
import { pressBack } from "./harness.ts";
import { withPhones } from "./phones.ts";
import { type Action, requestActions, typedText } from "./request-actions.ts";

const phones = withPhones();

const actions: Record<string, Action> = {
  ...requestActions(phones),
  "send a message": {
    path: "/KVB/GEN/IM/SendTxt",
    async prepare(page) {
      await openWith(page, names.manager);
      await page.locator(".message-field").pressSequentially(typedText);
    },
    tap: (page) => page.click(".talk-send"),
    inputSelector: ".message-field",
    doneSelector: `.message.own:not(.failed) >> text=${typedText}`,
    count: () => {
      const all = messageStoreOf(phones.server.company).listMessages(1, "2");
      return all.filter(({ stBody }) => stBody === typedText).length;
    },
  },
};

/** Reloads as if the phone had killed the app: discards what the page saves in `pagehide`. */
async function kill(page: Page): Promise<void> {
  await page.evaluate(() => {
    const saved = Object.entries({ ...sessionStorage, nextPage: "true" });
    window.addEventListener("pagehide", () => {
      for (const [key, value] of saved) sessionStorage.setItem(key, String(value));
    });
  });
  await page.reload();
}

/** Waits until the page has restored its views. */
const waitForRestoredViews = (page: Page) =>
  expect.poll(() => page.evaluate(() => sessionStorage.getItem("nextPage"))).toBeFalsy();
const textIn = (page: Page, box: string) =>
  page
    .locator(box)
    .evaluate((field: HTMLElement | HTMLTextAreaElement) => ("value" in field ? field.value : field.textContent));

it.each([
  ["remove", true],
  ["renew", false],
  ["comment", true],
  ["send a message", false],
  ["send a message", true],
])("%s: is done once if the page ends before the response; the server had done it: %s", async (name, isOnServer) => {
  const { path, prepare, tap, count, doneSelector, inputSelector: box } = actions[name]!;
  const page = await phones.open("employee");
  await prepare(page);
  const before = count!();
  // the input has been saved before the tap
  if (isOnServer && box)
    await expect.poll(() => page.evaluate(() => Object.values(sessionStorage).join())).toContain(typedText);
  phones.server.faults.add({ path, staysUnanswered: true, isExecutedFirst: isOnServer });
  await Promise.all([page.waitForRequest((request) => request.url().includes(path)), tap(page)]);
  if (isOnServer) await expect.poll(count!).toBe(before + 1);
  await kill(page);
  phones.server.faults.clear();
  if (name === "send a message" && !isOnServer) await page.click(".message-retry");
  else await waitForRestoredViews(page);
  await page.waitForSelector(name === "remove" ? "#idListRequestAndApproval" : doneSelector);
  // the text is sent, and isn't in the text field any more
  if (box) expect(await textIn(page, box)).toBe("");
  expect([count!(), await page.locator(".message-box, .message.failed").count()]).toEqual([before + 1, 0]);
});

/** Logs out. Returns the text of the question, which lists the input that would be lost. */
async function logOut(page: Page): Promise<string> {
  const exit = page.getByLabel("Logout").first();
  while (!(await exit.isVisible())) {
    await page.goBack();
    await page.waitForTimeout(50);
  }
  // `dispatchEvent`, because the load mask may cover the button
  await exit.dispatchEvent("click");
  const named = await page.locator(".message-box .preWrap").innerText();
  await page.click(".message-box button.main");
  return named;
}

const loginForm = "#idLoginUserName";
/** Much less than the timeout of a request: checks that logging out doesn't wait for it. */
const shortTimeout = { timeout: 20_000 };
const request = "办公用品申请";

it.each<[string, string, SimulatedFault, number]>([
  ["remove", request, { delayMs: 2000 }, 1],
  ["comment", "Comments not posted: 1", { delayMs: 1000, status: 500 }, 0],
  ["renew", request, { staysUnanswered: true }, 0],
  // the client reads the request before it submits it
  ["submit", request, { delayMs: 2000, path: "/KVB/GEN/WFE/Get" }, 1],
])(
  "%s, and log out at once: the question names it, and the logout succeeds, whatever the result",
  async (name, named, fault, done) => {
    const { path, prepare, tap, count } = actions[name]!;
    const page = await phones.open("employee");
    await prepare(page);
    const before = count!();
    const late = { path, ...fault };
    phones.server.faults.add(late);
    await Promise.all([page.waitForRequest((one) => one.url().includes(late.path)), tap(page)]);
    expect(await logOut(page)).toContain(named);
    await page.waitForSelector(loginForm, shortTimeout);
    expect(count!()).toBe(before + done);
  },
);

it("while logging out waits, the page can't be used, and back logs out at once", async () => {
  const { path, prepare, tap } = actions.remove!;
  const page = await phones.open("employee");
  await prepare(page);
  phones.server.faults.add({ path, staysUnanswered: true });
  await Promise.all([page.waitForRequest((one) => one.url().includes(path)), tap(page)]);
  await logOut(page);
  const row = page.locator("#idListIMsgItem");
  // try to focus the row, as the Tab key does
  await row.focus();
  expect(await row.evaluate((one) => one.contains(document.activeElement))).toBe(false);
  const start = Date.now();
  await pressBack(page);
  await page.waitForSelector(loginForm);
  expect(Date.now() - start).toBeLessThan(4000);
});

it.each([
  ["/KVB/GEN/WFE/RetriveList", "#idListRequestAndApproval"],
  ["/KVB/GEN/WFE/Get", "#idListRequestAndApproval", ".record >> nth=0"],
  ["/KVB/GEN/IM/GetConJs", "#idListIMsgItem"],
])("logging out doesn't wait for a request that only reads: %s", async (path, ...taps) => {
  const page = await phones.open("employee");
  phones.server.faults.add({ path, staysUnanswered: true, times: 9 });
  const isRequested = page.waitForRequest((one) => one.url().includes(path));
  for (const tap of taps) await page.click(tap);
  await isRequested;
  // go back first, because the view may still wait for the response
  await pressBack(page);
  await logOut(page);
  await page.waitForSelector(loginForm, shortTimeout);
});
