/** Draws the picture of the README after a build: node scripts/run.mjs scripts/readme-picture.ts */
import { writeFile } from "node:fs/promises";
import type { Page } from "playwright-core";

process.env.COMPANY = "en";
// imported after COMPANY is set, because the practice company reads this variable when it is imported
const { closeBrowser, closePhone, openPhone, startServer, theBrowser } = await import("../e2e/harness.ts");

const pictureFile = "docs/phones.webp";
/** Physical pixels per CSS pixel. */
const pixelScale = 2;
const fieldSelectorOf = (name: string) => `.request-view [data-field="Leave Info_${name}"]`;

/** The year, month and day of next Monday. */
function getNextMondayParts(): string[] {
  const nextMonday = new Date();
  // `(getDay() + 6) % 7` counts the days since Monday. On a Monday that is 0, so the result is 7
  // days later; on a Sunday it is 6, so it is the next day. `setDate` carries over into the next
  // month.
  nextMonday.setDate(nextMonday.getDate() + 7 - ((nextMonday.getDay() + 6) % 7));
  return [nextMonday.getFullYear(), nextMonday.getMonth() + 1, nextMonday.getDate()].map((part) =>
    String(part).padStart(2, "0"),
  );
}

async function pickNextMonday(page: Page, name: string): Promise<void> {
  await page.click(fieldSelectorOf(name));
  // The columns are year, month and day, in the order of the parts. The quotes ask for the exact
  // text, so "03" needs its zero. A dispatched click also reaches entries that are scrolled out of
  // view.
  for (const [column, part] of getNextMondayParts().entries())
    await page.locator(".van-picker-column").nth(column).locator(`li >> text="${part}"`).dispatchEvent("click");
  await page.waitForTimeout(500);
  await page.click(".van-picker__confirm");
  // The next date may only be picked when this picker is gone: `nth` would count the columns of
  // both.
  await page.waitForSelector(".van-picker", { state: "detached" });
}

/**
 * One entry for each phone in the picture, from left to right. Each starts at the main list, and
 * the first one stays there.
 */
const screenOpeners: ((page: Page) => Promise<void>)[] = [
  async () => {},
  async (page) => {
    await page.click("#idListRequestAndApproval");
    await page.click(".bottom-bar >> text=New Request");
    await page.click("#idEditWorkFlowScheme");
    await page.click('.pick-page li >> text="Leave"');
    await page.click(fieldSelectorOf("Vacation Type"));
    await page.click('.choice-sheet >> text="Annual Leave"');
    await pickNextMonday(page, "Begin Day");
    await pickNextMonday(page, "End Day");
    await page.fill(`${fieldSelectorOf("Reason")} textarea`, "Visiting my family");
    // Takes the focus from the text field, so that no cursor is in the picture.
    await page.evaluate(() => (document.activeElement as HTMLElement).blur());
  },
  async (page) => {
    await page.click("#idListIMsgItem");
    await page.click(".conversation-row >> nth=0");
  },
];

async function takeScreenshot(openScreen: (page: Page) => Promise<void>): Promise<string> {
  // Each screen has a phone of its own, so the openers can run at the same time.
  const phone = await openPhone(server, { account: "employee" });
  const { page, context } = phone;
  await page.waitForSelector("#idListIMsgItem");
  await openScreen(page);
  await page.waitForTimeout(2000);
  const devTools = await context.newCDPSession(page);
  // 390 by 844 at a scale of 2 gives 780 by 1688 pixels, the size at which `drawPhones` places
  // each screen.
  const deviceMetrics = { width: 390, height: 844, deviceScaleFactor: pixelScale, mobile: true };
  await devTools.send("Emulation.setDeviceMetricsOverride", deviceMetrics);
  await page.waitForTimeout(500);
  const { data } = await devTools.send("Page.captureScreenshot");
  await closePhone(phone);
  return `data:image/png;base64,${data}`;
}

/** Draws the screens side by side, each in a dark frame with round corners. */
async function drawPhones(pictureUrls: string[], size: number): Promise<string> {
  const [width, height, frame, gap] = [390 * size, 844 * size, 10 * size, 22 * size];
  const canvas = document.createElement("canvas");
  // The last phone has no gap after it. For three phones at size 2 that is 3 * (780 + 40 + 44) -
  // 44 = 2548 pixels.
  canvas.width = pictureUrls.length * (width + 2 * frame + gap) - gap;
  canvas.height = height + 2 * frame;
  const canvasContext = canvas.getContext("2d")!;
  for (const [index, src] of pictureUrls.entries()) {
    const image = Object.assign(new Image(), { src });
    await image.decode();
    const left = index * (width + 2 * frame + gap);
    // Saved for each phone, because the clip below would otherwise stay and hide the next ones.
    canvasContext.save();
    canvasContext.beginPath();
    canvasContext.roundRect(left, 0, width + 2 * frame, height + 2 * frame, 44 * size);
    canvasContext.fillStyle = "#2b3036";
    canvasContext.fill();
    canvasContext.beginPath();
    // The frame's radius less its width, 44 - 10, keeps the border equally thick around the
    // corners.
    canvasContext.roundRect(left + frame, frame, width, height, 34 * size);
    canvasContext.clip();
    canvasContext.drawImage(image, left + frame, frame, width, height);
    canvasContext.restore();
  }
  // Cuts off the data URL's prefix; the base64 text follows the comma.
  return canvas.toDataURL("image/webp", 0.8).split(",")[1]!;
}

const server = await startServer();
/**
 * The pictures keep the order of the openers, whichever is done first.
 */
const pictureUrls = await Promise.all(screenOpeners.map(takeScreenshot));
const page = await (await theBrowser()).newPage();
/**
 * The function's source text runs in the page, where there is a canvas. So it can use only its
 * arguments and the browser's own objects, nothing from this module.
 */
const pictureData = await page.evaluate(`(${drawPhones})(${JSON.stringify(pictureUrls)}, ${pixelScale})`);
await writeFile(pictureFile, Buffer.from(pictureData as string, "base64"));
await closeBrowser();
await server.close();
