/** A hostile text, such as a very long link, can't block the page of a user who reads it. */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { CConfig } from "../src/core/config.ts";
import { names } from "./conversations.ts";
import { withPhones } from "./phones.ts";

const phones = withPhones();
/** Limit in seconds. An idle machine needs less than 1. */
const maxTime = 2;
const filled = (piece: string, length: number): string => piece.repeat(Math.ceil(length / piece.length));

/** Returns the processor time in seconds that the page needs for an action, until the browser has drawn the result. */
async function costOf(page: Page, act: () => Promise<unknown>): Promise<number> {
  const devtools = await page.context().newCDPSession(page);
  // Thread ticks count the time in which the thread really runs, so waiting for the server or for
  // other processes adds nothing.
  await devtools.send("Performance.enable", { timeDomain: "threadTicks" });
  // TaskDuration is a running total since the measurement was enabled. Only the difference between
  // two readings tells what an action cost.
  const busy = async () => {
    const { metrics } = await devtools.send("Performance.getMetrics");
    return metrics.find(({ name }) => name === "TaskDuration")!.value;
  };
  const before = await busy();
  await act();
  // A timer set in an animation frame fires after that frame's work. Without this wait, the layout
  // that the action caused could be missing from the second reading.
  await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => setTimeout(done))));
  return (await busy()) - before;
}

it.each([
  ["incomplete emoji", filled("[##", 300_000)],
  ["emoji that don't exist", filled("[##a]", 19_000)],
  ["links", filled("a.b ", 19_000)],
  ["one endless link", filled("http://a.b,", 300_000)],
])("opening a message of %s doesn't block the reader's page", async (_, text) => {
  const { page, context } = await phones.openPhone({ account: "hr" });
  const body = new CConfig();
  body.WriteQWord("", "To", "1");
  body.WriteString("", "Body", text);
  const headers = { "content-type": "text/ini" };
  // Requests of the context share its cookies, so the message is sent in the session of hr without
  // being typed into a page.
  const sent = await context.request.post(`${phones.server.url}/KVB/GEN/IM/SendTxt`, { headers, data: body.toIni() });
  expect(sent.status()).toBe(200);
  await page.close();
  const reader = await phones.open("employee");
  await reader.click("#idListIMsgItem");
  const row = `.conversation-row:has-text("${names.hr}") >> nth=0`;
  await reader.waitForSelector(row);
  // The conversation list is already loaded here, so the measured part begins with the tap on the
  // row and ends when a message is shown.
  const open = async () => {
    await reader.click(row);
    await reader.waitForSelector(".talk-page .message");
  };
  expect(await costOf(reader, open)).toBeLessThan(maxTime);
});

it("the preview of a post with hostile Markdown doesn't block the page", async () => {
  const page = await phones.open("employee");
  await page.click("#idListRequestAndApproval");
  await page.click(".request-lists >> text=My Requests");
  await page.click('.record:has-text("Submitted") >> nth=0');
  await page.click(".request-view .title-bar >> text=Diz");
  // The sizes aim at work that grows faster than the text. The wide table has 4,000 columns and
  // 12,000 rows of a single bar; filling up each short row would create 48 million cells. A piece
  // of "many tables" has 263 characters, which makes 187 tables of 50 columns and 30 rows.
  const kinds = {
    "a wide table": `${filled("a|", 8000)}\n${filled("-|", 8000)}\n${filled("|\n", 24_000)}`,
    "many tables": filled(`${filled("a|", 100)}\n${filled("-|", 100)}\n${filled("b\n", 60)}\n`, 49_000),
    headings: filled("# a\n", 49_000),
    quotes: filled("> ", 49_000),
    pictures: filled("![", 49_000),
    emphasis: filled("**a _", 49_000),
    "a long text": filled("a **b**\n", 400_000),
  };
  const costs: Record<string, number> = {};
  for (const [kind, text] of Object.entries(kinds)) {
    // Assigning `value` fires no input event, so no handler for typing runs before the measured
    // part.
    await page.locator(".thread textarea").evaluate((box: HTMLTextAreaElement, typed) => {
      box.value = typed;
    }, text);
    const show = async () => {
      await page.click("[aria-label=Preview]");
      await page.waitForSelector(".markdown-editor .markdown-body");
    };
    costs[kind] = await costOf(page, show);
    // Closes the preview outside the measured part. If it stayed open, the next click would close
    // it instead of showing the new text.
    await page.click("[aria-label=Preview]");
  }
  // Comparing after the loop lets a failure list each kind that is too slow, together with its
  // seconds.
  expect(Object.entries(costs).filter(([, seconds]) => seconds > maxTime)).toEqual([]);
});
