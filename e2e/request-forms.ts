/** Steps of a test in request forms. */
import type { Page } from "playwright-core";
import { expect } from "vitest";

export const field = (name: string) => `.request-view [data-field="${name}"]`;
export const tapBar = (page: Page, text: string) => page.click(`.bottom-bar >> visible=true >> text="${text}"`);

/** Opens the form of a new request. */
export async function begin(page: Page, scheme: string): Promise<void> {
  await page.click("#idListRequestAndApproval");
  await tapBar(page, "New Request");
  await page.click("#idEditWorkFlowScheme");
  await pickFound(page, scheme);
}

/** Searches for `typed` and taps the row with `text`. Waits for the search first, because rows move until it is done. */
export async function pickFound(page: Page, typed: string, text = typed): Promise<void> {
  await page.fill(".pick-page input", typed);
  const isFound = (rows: string[]) => rows.length > 0 && rows.every((row) => row.includes(text));
  await expect.poll(async () => isFound(await page.locator(".pick-page li").allInnerTexts())).toBe(true);
  await page.click(`.pick-page li >> text=${text}`);
}

/** Returns the text of the chosen record. */
export const picked = (page: Page, name: string) => page.innerText(`${field(name)} .pick-field button >> nth=0`);
/** Chooses from a short list, or from a page with a search. */
export async function pick(page: Page, name: string, text: string): Promise<void> {
  await page.click(field(name));
  await page.click(`:is(.choice-sheet, .pick-page) >> text="${text}"`);
  await page.waitForSelector(".choice-sheet, .pick-page", { state: "detached" });
}
export async function pickAll(page: Page, choices: Record<string, string>): Promise<void> {
  for (const [name, text] of Object.entries(choices)) await pick(page, name, text);
}

/** Chooses a day or a time; each part has its own column. */
async function pickInColumns(page: Page, name: string, parts: string[]): Promise<void> {
  await page.click(field(name));
  for (const [column, part] of parts.entries()) {
    await page.locator(".van-picker-column").nth(column).locator(`li >> text="${part}"`).dispatchEvent("click");
  }
  const chosen = page.locator(".van-picker-column__item--selected");
  await expect.poll(() => chosen.allInnerTexts()).toEqual(parts);
  await page.click(".van-picker__confirm");
  await page.waitForSelector(".van-picker", { state: "detached" });
}
export const pickDay = (page: Page, name: string, day: string) => pickInColumns(page, name, day.split("-"));
export const pickTime = (page: Page, name: string, time: string) => pickInColumns(page, name, time.split(":"));

/** Opens a request under "My Approvals" and approves it. `fill` fills in the approver's form. */
export async function approve(page: Page, scheme: string, fill = async () => {}): Promise<void> {
  await page.click("#idListRequestAndApproval");
  await page.click("text=My Approvals");
  await page.click(`.record >> text=${scheme}`);
  await fill();
  await page.click(".request-view .bottom-bar >> text=Approve");
  await page.click(".approve-page .result-0");
  await page.fill(".approve-page textarea", "ok\nthanks");
  await page.click(".approve-page >> text=OK");
  await page.waitForSelector(".request-lists");
}
