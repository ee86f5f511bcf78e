/** A page ends between a tap and its answer: what was tapped is done once, and nothing that was typed is lost. */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { messagesOf } from "../server/areas/messages.ts";
import { names, openWith } from "./conversations.ts";
import { withPhones } from "./phones.ts";
import { type Action, requestActions, typed } from "./request-actions.ts";

const phones = withPhones();

const actions: Record<string, Action> = {
  ...requestActions(phones),
  "send a message": {
    path: "/KVB/GEN/IM/SendTxt",
    async begin(page) {
      await openWith(page, names.manager);
      await page.locator(".message-field").pressSequentially(typed);
    },
    tap: (page) => page.click(".talk-send"),
    typed: ".message-field",
    done: `.message.own:not(.failed) >> text=${typed}`,
    count: () => {
      const all = messagesOf(phones.server.company).all(1, "2");
      return all.filter(({ stBody }) => stBody === typed).length;
    },
  },
};

/** A phone ends its app, and the page learns nothing of it: the next one finds what was kept by then. */
async function kill(page: Page): Promise<void> {
  await page.evaluate(() => {
    const kept = Object.entries({ ...sessionStorage, nextPage: "true" });
    window.addEventListener("pagehide", () => {
      for (const [key, value] of kept) sessionStorage.setItem(key, String(value));
    });
  });
  await page.reload();
}

/** All that opens by itself has opened. */
const restIsThere = (page: Page) =>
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
])("%s, and the server has it: %s", async (name, isOnServer) => {
  const { path, begin, tap, count, done, typed: box } = actions[name]!;
  const page = await phones.open("employee");
  await begin(page);
  const before = count!();
  // what was typed has been kept as it was before the tap
  if (isOnServer && box)
    await expect.poll(() => page.evaluate(() => Object.values(sessionStorage).join())).toContain(typed);
  phones.server.faults.add({ path, never: true, afterwards: isOnServer });
  await Promise.all([page.waitForRequest((request) => request.url().includes(path)), tap(page)]);
  if (isOnServer) await expect.poll(count!).toBe(before + 1);
  await kill(page);
  phones.server.faults.clear();
  if (name === "send a message" && !isOnServer) await page.click(".message-retry");
  else await restIsThere(page);
  await page.waitForSelector(name === "remove" ? "#idListRequestAndApproval" : done);
  // it stands there once, and in no box
  if (box) expect(await textIn(page, box)).toBe("");
  expect([count!(), await page.locator(".message-box, .message.failed").count()]).toEqual([before + 1, 0]);
});

async function logOut(page: Page): Promise<void> {
  const exit = page.getByLabel("Logout").first();
  while (!(await exit.isVisible())) {
    await page.goBack();
    await page.waitForTimeout(50);
  }
  // the mask of what is being done may lie over it by now
  await exit.dispatchEvent("click");
  await page.click(".message-box button.main");
}

it.each([
  ["remove", 0],
  ["comment", 500],
  // the request is read before it is sent
  ["submit", 0, "/KVB/GEN/WFE/Get"],
])("%s, and log out at once: it arrives, or its author learns that it hasn't", async (name, status, first = "") => {
  const { path, begin, tap, count } = actions[name]!;
  const page = await phones.open("employee");
  await begin(page);
  const before = count!();
  const late = first || path;
  phones.server.faults.add({ path: late, delay: 2000, status });
  await Promise.all([page.waitForRequest((request) => request.url().includes(late)), tap(page)]);
  await logOut(page);
  await page.waitForSelector(status ? ".message-box >> text=Network failure" : "#idLoginUserName");
  expect(count!()).toBe(before + Number(!status));
});

it("a list that never comes keeps nobody from logging out", async () => {
  const page = await phones.open("employee");
  phones.server.faults.add({ path: "/KVB/GEN/WFE/RetriveList", never: true, times: 9 });
  await Promise.all([page.waitForRequest(/WFE\/RetriveList/), page.click("#idListRequestAndApproval")]);
  await logOut(page);
  await page.waitForSelector("#idLoginUserName", { timeout: 20_000 });
});
