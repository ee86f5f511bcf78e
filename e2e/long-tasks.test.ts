/** Checks that no task of the page is so long that it would delay a tap. These tests run alone, because they measure time. */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { RequestState, requestStoreOf } from "../server/requests.ts";
import { letViewsMove } from "./harness.ts";
import { withPhones } from "./phones.ts";

letViewsMove();
const phones = withPhones();
/** A task is too long if it takes this many times longer than the reference rows. */
const longTask = 2.5;

interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  /** Begin and duration in microseconds. */
  ts: number;
  dur: number;
  /** Processor time in microseconds, without the time of other processes. */
  tdur?: number;
}

/** Runs in the page. Draws 300 rows without the client's code, which takes about 30 ms on an idle computer. */
function drawReferenceRows(): void {
  performance.mark("reference");
  const make = (tag: string, ...content: (Node | string)[]): HTMLElement => {
    const element = document.createElement(tag);
    element.addEventListener("click", () => {});
    element.append(...content);
    return element;
  };
  const list = make("div");
  for (let row = 0; row < 300; row += 1) {
    const values = { name: `Name ${row}`, state: `State ${row}`, day: new Date(row * 1e9).toLocaleDateString() };
    list.append(
      make("div", ...Object.entries(values).map(([key, value]) => make("p", make("b", key), make("i", value)))),
    );
  }
  document.body.append(list);
  list.getBoundingClientRect();
  list.remove();
}

/**
 * Starts a measurement, during which `drawReferenceRows` must run several times. The returned function ends it, and returns
 * how many times longer the page's longest task takes than these rows. On a slow or busy computer, both take longer.
 */
async function watchTasks(page: Page): Promise<() => Promise<number>> {
  const browser = page.context().browser()!;
  await browser.startTracing(page, { categories: ["toplevel", "blink.user_timing"] });
  return async () => {
    const { traceEvents }: { traceEvents: TraceEvent[] } = JSON.parse(String(await browser.stopTracing()));
    const marks = traceEvents.filter(({ name }) => name === "reference");
    const [{ pid, tid }] = marks as [TraceEvent];
    const tasks = traceEvents.filter((event) => event.tdur !== undefined && event.pid === pid && event.tid === tid);
    expect(tasks.length).toBeGreaterThan(100);
    const isReference = ({ ts, dur }: TraceEvent) => marks.some((mark) => mark.ts >= ts && mark.ts <= ts + dur);
    const referenceTimes = tasks.filter(isReference).map(({ tdur }) => tdur!);
    const medianReferenceTime = referenceTimes.sort((a, b) => a - b)[Math.floor(referenceTimes.length / 2)]!;
    return Math.max(...tasks.filter((task) => !isReference(task)).map(({ tdur }) => tdur!)) / medianReferenceTime;
  };
}

/** Repeats a measurement up to 5 times while it is above the limit, because single tasks can be delayed by chance. */
async function bestOf(limit: number, round: () => Promise<number>): Promise<number> {
  let best = await round();
  for (let left = 4; left > 0 && best > limit; left -= 1) best = Math.min(best, await round());
  return best;
}

async function scrollList(): Promise<number> {
  const page = await phones.open("employee");
  await page.waitForTimeout(1000);
  const longest = await watchTasks(page);
  await page.click("#idListRequestAndApproval");
  await page.waitForSelector(".record");
  for (const end of [-1, -1, -1, -1, -1, -1, -1, -1, 0, 0, 0, 0]) {
    await page.evaluate((index) => [...document.querySelectorAll(".record")].at(index)?.scrollIntoView(), end);
    await page.waitForTimeout(300);
    await page.evaluate(drawReferenceRows);
  }
  return longest();
}

it("opening and scrolling a long list causes no long task", async () => {
  const { company } = phones.server;
  const requests = requestStoreOf(company);
  const scheme = requests.schemes[0]!;
  for (let daysAgo = 0; daysAgo < 1000; daysAgo += 1)
    requests.addSampleRequest({ scheme, applicantId: 1, state: RequestState.submitted, daysAgo });
  expect(await bestOf(longTask, scrollList)).toBeLessThan(longTask);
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

it("a thread of 1,000 posts opens in order, without a long task", async () => {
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
  do {
    jumps += await page.evaluate(scrollUp, 1500);
    await page.evaluate(drawReferenceRows);
  } while ((await first.locator("text=/^#1$/").count()) === 0);
  const texts = await numbers.allTextContents();
  expect(texts.slice(-1000)).toEqual(Array.from({ length: 1000 }, (_, index) => String(index + 1)));
  expect(jumps).toBe(0);
  expect(await longest()).toBeLessThan(longTask);
});
