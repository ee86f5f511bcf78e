/** Checks that no task of the page is so long that it would delay a tap. These tests run alone, because they measure time. */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { RequestState, requestStoreOf } from "../server/requests.ts";
import { letViewsMove } from "./harness.ts";
import { withPhones } from "./phones.ts";

letViewsMove();
const phones = withPhones();

interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  /** Processor time in microseconds, without the time of other processes. */
  tdur?: number;
  args: { name?: string };
}

/** Starts a measurement. The returned function ends it, and returns the longest task of the page in ms. */
async function watchTasks(page: Page): Promise<() => Promise<number>> {
  const browser = page.context().browser()!;
  await browser.startTracing(page, { categories: ["toplevel"] });
  return async () => {
    const { traceEvents }: { traceEvents: TraceEvent[] } = JSON.parse(String(await browser.stopTracing()));
    const threadOf = ({ pid, tid }: TraceEvent) => `${pid} ${tid}`;
    const pages = traceEvents.filter(({ name, args }) => name === "thread_name" && args.name === "CrRendererMain");
    const own = new Set(pages.map(threadOf));
    const tasks = traceEvents.filter((event) => event.tdur !== undefined && own.has(threadOf(event)));
    expect(tasks.length).toBeGreaterThan(100);
    return Math.max(...tasks.map(({ tdur }) => tdur! / 1000));
  };
}

/** Repeats a measurement up to 5 times while it is above the limit, because a busy machine makes tasks longer. */
async function bestOf(limit: number, round: () => Promise<number>): Promise<number> {
  let best = await round();
  for (let left = 4; left > 0 && best > limit; left -= 1) best = Math.min(best, await round());
  return best;
}

async function scrollList(): Promise<number> {
  const page = await phones.open("employee");
  await page.click("#idListRequestAndApproval");
  await page.waitForSelector(".record");
  await page.waitForTimeout(1000);
  const longest = await watchTasks(page);
  for (const end of [-1, -1, -1, -1, -1, -1, -1, -1, 0, 0, 0, 0]) {
    await page.evaluate((index) => [...document.querySelectorAll(".record")].at(index)?.scrollIntoView(), end);
    await page.waitForTimeout(300);
  }
  return longest();
}

it("scrolling a long list causes no task over 50 ms", async () => {
  expect(await bestOf(50, scrollList)).toBeLessThanOrEqual(50);
});

/** Runs in the page. Scrolls up. Returns 1 if a visible post has moved by another distance, otherwise 0. */
async function scrollUp(distance: number): Promise<number> {
  const posts = [...document.querySelectorAll(".post")];
  let scroller = document.querySelector(".thread")!.parentElement!;
  while (getComputedStyle(scroller).overflowY !== "auto") scroller = scroller.parentElement!;
  const visible = posts.find((post) => post.getBoundingClientRect().top > 60)!;
  const before = visible.getBoundingClientRect().top;
  const scrolled = Math.min(distance, scroller.scrollTop);
  scroller.scrollTop -= scrolled;
  await new Promise((resolve) => setTimeout(resolve, 60));
  return Math.abs(visible.getBoundingClientRect().top - before - scrolled) > 2 ? 1 : 0;
}

it("a thread of 1,000 posts opens in order, without a task over 100 ms", async () => {
  const { company } = phones.server;
  const [author, manager] = [company.people.get(1)!, company.people.get(2)!];
  const request = requestStoreOf(company).listRequests(author, { nExportFor: 0, nState: RequestState.submitted })[0]!;
  for (let index = 1; index <= 1000; index += 1)
    request.thread.addPost(manager, { content: `**${index}** words\n\n- of a list` });
  const page = await phones.open("employee");
  await page.click("#idListRequestAndApproval");
  await page.click('.record:has-text("Submitted") >> nth=0');
  await page.waitForTimeout(500);
  const longest = await watchTasks(page);
  await page.click(".request-view .title-bar >> text=Diz");
  await page.waitForSelector(".post >> text=/^1000 words/");
  // scrolling up loads all posts, and the visible ones don't jump
  const first = page.locator(".post").first();
  const numbers = page.locator(".post .markdown-body strong");
  let jumps = 0;
  while ((await first.locator("text=/^#1$/").count()) === 0) {
    jumps += await page.evaluate(scrollUp, 1500);
  }
  const texts = await numbers.allTextContents();
  expect(texts.slice(-1000)).toEqual(Array.from({ length: 1000 }, (_, index) => String(index + 1)));
  expect(jumps).toBe(0);
  expect(await longest()).toBeLessThan(100);
});
