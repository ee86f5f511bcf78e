/*
 * Walks through the folders of the document manager, goes back, and lets the server fail or answer
 * late on the way. Each opened folder or document lies as a `.layer-page` above the earlier ones:
 * the top folder has none, a folder in it makes one, and a document in that makes two. The tests
 * therefore read from the number of layers and from the label of the last one where the user is.
 */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { withPhones } from "./phones.ts";

const phones = withPhones();

/**
 * Takes the last match, because a lower layer that stays in the page may contain the same text.
 */
const openRow = (page: Page, title: string) => page.click(`.record:has-text("${title}") >> nth=-1`);
const topLayer = (page: Page) => page.locator(".layer-page").last();

it("back returns to each folder's scroll position, and scripts in a document don't run", async () => {
  const page = await phones.open("employee");
  await page.click("#idListDocMgr");
  await openRow(page, "会议纪要");
  await page.waitForSelector("text=第 130 次周会");
  await topLayer(page).evaluate((view) => view.scrollTo(0, 1700));
  await page.waitForSelector("text=第 95 次周会");
  await openRow(page, "第 110 次周会");
  await page.waitForSelector(".document >> text=第 110 次周会的纪要");
  // Measured again instead of assuming 1700, because the click on a row may have scrolled the
  // list. The folder is now the lower of two layers, hence `nth=0`.
  const scrollTop = await page.locator(".layer-page >> nth=0").evaluate((view) => view.scrollTop);
  // A position near 0 would prove nothing, since a list that is built anew starts there too.
  expect(scrollTop).toBeGreaterThan(500);
  await page.goBack();
  await page.waitForSelector(".document", { state: "detached" });
  expect(await topLayer(page).evaluate((view) => view.scrollTop)).toBe(scrollTop);
  await page.goBack();

  await openRow(page, "规章制度");
  await page.waitForSelector("text=制度总则");
  await openRow(page, "人事");
  await openRow(page, "安全须知");
  await page.click(".document a");
  await page.click(".document >> text=请先阅读");
  expect(await page.title()).not.toMatch(/click|script|error|link/);
  // The way back leads through the folders from the inside out.
  for (const title of ["人事", "规章制度"]) {
    await page.goBack();
    await expect.poll(() => topLayer(page).getAttribute("aria-label")).toBe(title);
  }
  // expected: a missing picture, and event handlers that the page's security policy has blocked
  expect(phones.complaints().filter((error) => !/nowhere|inline event handler/.test(error))).toEqual([]);
});

it("folders can be refreshed after an error, documents are retried, and a document that was closed while loading stays closed", async () => {
  phones.server.faults.add({ path: "/KVB/DAPI/GEN/DMGR/DocTree", status: 500, times: 99 });
  const page = await phones.open("employee");
  await page.click("#idListDocMgr");
  await page.click(".page-list >> text=Refresh");
  await page.click(".message-box >> text=OK");
  phones.server.faults.clear();
  const calls = "/KVB/DAPI/GEN/DMGR/SVO/Doc";
  phones.server.faults.add({ path: `${calls}/RetriveList`, status: 500 });
  await openRow(page, "会议纪要");
  // The list appears although its first request failed, and no tap was needed for that.
  await page.waitForSelector("text=第 130 次周会");
  let sendResponse = () => {};
  const responseBlocker = new Promise<void>((resolve) => {
    sendResponse = resolve;
  });
  phones.server.faults.add({ path: `${calls}/Get`, responseBlocker });
  // Registered before the click, so that the response can't be missed.
  const hasArrived = page.waitForResponse(`**${calls}/Get*`);
  await openRow(page, "第 130 次周会");
  await expect.poll(() => page.locator(".layer-page").count()).toBe(2);
  await page.goBack();
  await expect.poll(() => page.locator(".layer-page").count()).toBe(1);
  sendResponse();
  await hasArrived;
  // That something doesn't appear can't be polled: the check would succeed at once. The pause
  // gives a late document the time to open wrongly.
  await page.waitForTimeout(300);
  expect([await page.locator(".document").count(), await topLayer(page).getAttribute("aria-label")]).toEqual([
    0,
    "会议纪要",
  ]);

  // after another view was open, the main list leads to the top folder again
  await page.evaluate("app.ActiveInfoPubPnl()");
  await page.waitForSelector("#idInfoPubIFramePanel .notice");
  await page.goBack();
  await page.click("#idListDocMgr");
  await page.waitForSelector(".folders >> text=会议纪要");
  expect(await page.locator(".layer-page").count()).toBe(0);
  await page.goBack();
  await page.waitForSelector("#idListDocMgr");
});
