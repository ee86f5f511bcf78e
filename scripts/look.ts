/** Takes pictures of the running client: node scripts/run.mjs scripts/look.ts FOLDER [account] [locale] */
import { closeBrowser, openPhone, startServer } from "../e2e/harness.ts";

const [folder = ".", account, locale] = process.argv.slice(2);
const server = await startServer();
const { page, complaints } = await openPhone(server, { account, locale });
await page.waitForTimeout(1500);
await page.screenshot({ path: `${folder}/page.png` });
console.log(page.url(), complaints);
await closeBrowser();
await server.close();
