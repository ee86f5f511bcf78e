/** A phone ends its app between a tap and its answer: what was tapped is done once, and nothing that was typed is lost. */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { messagesOf } from "../server/areas/messages.ts";
import { names, openWith } from "./conversations.ts";
import { withPhones } from "./phones.ts";
import { type Action, requestActions, soon, typed } from "./request-actions.ts";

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
    done: `.message.own:not(.failed) >> text=${typed}`,
    count: () => {
      const all = messagesOf(phones.server.company).all(1, "2");
      return all.filter(({ stBody }) => stBody === typed).length;
    },
  },
};

/** The page learns nothing of its end: the next one finds what was kept by then. */
async function kill(page: Page): Promise<void> {
  await page.evaluate(() => {
    const kept = Object.entries({ ...sessionStorage, nextPage: "true" });
    window.addEventListener("pagehide", () => {
      for (const [key, value] of kept) sessionStorage.setItem(key, String(value));
    });
  });
  await page.reload();
}

const again = (name: string) => async (page: Page) => {
  const { typed: box, tap } = actions[name]!;
  if (box) await soon(() => page.inputValue(box)).toBe(typed);
  await tap(page);
};
/** All that opens by itself has opened. */
const nothing = (page: Page) => soon(() => page.evaluate(() => sessionStorage.getItem("nextPage"))).toBeFalsy();

it.each<[name: string, isOnServer: boolean, goOn: (page: Page) => Promise<void>]>([
  ["file a new request", true, again("file a new request")],
  ["submit", false, again("submit")],
  ["remove", true, nothing],
  ["renew", false, nothing],
  ["comment", true, nothing],
  ["send a message", false, (page) => page.click(".message-retry")],
  ["send a message", true, nothing],
])("%s, and the server has it: %s", async (name, isOnServer, goOn) => {
  const { path, begin, tap, count, done, typed: box } = actions[name]!;
  const page = await phones.open("employee");
  await begin(page);
  const before = count!();
  // it has been kept as it was before the tap
  if (isOnServer && name !== "remove")
    await soon(() => page.evaluate(() => Object.values(sessionStorage).join())).toContain(typed);
  phones.server.faults.add({ path, never: true, afterwards: isOnServer });
  await Promise.all([page.waitForRequest((request) => request.url().includes(path)), tap(page)]);
  if (isOnServer) await soon(count!).toBe(before + 1);
  await kill(page);
  phones.server.faults.clear();
  await goOn(page);
  await page.waitForSelector(name === "remove" ? "#idListRequestAndApproval" : done, { timeout: 15_000 });
  // it stands there once, and in no box
  if (goOn === nothing && box) expect(await page.inputValue(box)).toBe("");
  expect([count!(), await page.locator(".message-box, .message.failed").count()]).toEqual([before + 1, 0]);
});
