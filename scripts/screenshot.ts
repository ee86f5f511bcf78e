/** Takes a screenshot of the built client: node scripts/run.mjs scripts/screenshot.ts PICTURE.png [account] [locale] [text to tap]… */
import { closeBrowser, openPhone, startServer } from "../e2e/harness.ts";

const [picturePath = "page.png", account, locale, ...tappedTexts] = process.argv.slice(2);
const server = await startServer();
const { page, complaints } = await openPhone(server, { account, locale });
await page.waitForTimeout(1500);
for (const text of tappedTexts) {
  await page.getByText(text).last().click();
  await page.waitForTimeout(800);
}
await page.screenshot({ path: picturePath });
console.log(page.url(), complaints);
await closeBrowser();
await server.close();
