import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { withPhones } from "./phones.ts";

const phones = withPhones();

const open = (page: Page, title: string) => page.click(`.record:has-text("${title}") >> nth=-1`);
const top = (page: Page) => page.locator(".layer-page").last();

it("back finds each folder as it was left, and a text brings no script along", async () => {
  const page = await phones.open("employee");
  await page.click("#idListDocMgr");
  await open(page, "会议纪要");
  await page.waitForSelector("text=第 130 次周会");
  await top(page).evaluate((view) => view.scrollTo(0, 1700));
  await page.waitForSelector("text=第 95 次周会");
  await open(page, "第 110 次周会");
  await page.waitForSelector(".document >> text=第 110 次周会的纪要");
  const place = await page.locator(".layer-page >> nth=0").evaluate((view) => view.scrollTop);
  expect(place).toBeGreaterThan(500);
  await page.goBack();
  await page.waitForSelector(".document", { state: "detached" });
  expect(await top(page).evaluate((view) => view.scrollTop)).toBe(place);
  await page.goBack();

  await open(page, "规章制度");
  await page.waitForSelector("text=制度总则");
  await open(page, "人事");
  await open(page, "安全须知");
  await page.click(".document a");
  await page.click(".document >> text=请先阅读");
  expect(await page.title()).not.toMatch(/click|script|error|link/);
  for (const title of ["人事", "规章制度"]) {
    await page.goBack();
    await expect.poll(() => top(page).getAttribute("aria-label")).toBe(title);
  }
  // the browser tells of what it stopped before the text was cleaned
  expect(phones.complaints().filter((one) => !/nowhere|inline event handler/.test(one))).toEqual([]);
});

it("folders that fail can be asked for again, documents come by themselves, and a text that was closed stays closed", async () => {
  // the start fails silently, and so does the panel before anybody has opened it
  phones.server.faults.add({ path: "/KVB/DAPI/GEN/DMGR/DocTree", status: 500, times: 99 });
  const page = await phones.open("employee");
  await page.click("#idListDocMgr");
  await page.click(".message-box >> text=OK");
  await page.click(".page-list >> text=Refresh");
  await page.click(".message-box >> text=OK");
  phones.server.faults.clear();
  const calls = "/KVB/DAPI/GEN/DMGR/SVO/Doc";
  phones.server.faults.add({ path: `${calls}/RetriveList`, status: 500 });
  await open(page, "会议纪要");
  await page.click(".message-box >> text=OK");
  await page.waitForSelector("text=第 130 次周会");
  let answer = () => {};
  const until = new Promise<void>((resolve) => {
    answer = resolve;
  });
  phones.server.faults.add({ path: `${calls}/Get`, until });
  const isAnswered = page.waitForResponse(`**${calls}/Get*`);
  await open(page, "第 130 次周会");
  await expect.poll(() => page.locator(".layer-page").count()).toBe(2);
  await page.goBack();
  await expect.poll(() => page.locator(".layer-page").count()).toBe(1);
  answer();
  await isAnswered;
  await page.waitForTimeout(300);
  expect([await page.locator(".document").count(), await top(page).getAttribute("aria-label")]).toEqual([
    0,
    "会议纪要",
  ]);

  // somebody follows a notification; the main list leads to the top again
  await page.evaluate("app.ActiveInfoPubPnl()");
  await page.waitForSelector("#idInfoPubIFramePanel .notice");
  await page.goBack();
  await page.click("#idListDocMgr");
  await page.waitForSelector(".folders >> text=会议纪要");
  expect(await page.locator(".layer-page").count()).toBe(0);
  await page.goBack();
  await page.waitForSelector("#idListDocMgr");
});
