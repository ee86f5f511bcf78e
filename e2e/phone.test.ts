import { afterAll, beforeAll, expect, test } from "vitest";
import type { PracticeServer } from "../server/practice.ts";
import { closeBrowser, startServer } from "./harness.ts";
import { PhoneApp } from "./phone-app.ts";

let server: PracticeServer;
let app: PhoneApp;
beforeAll(async () => {
  server = await startServer();
  app = await PhoneApp.install();
});
afterAll(async () => {
  await app.remove();
  await closeBrowser();
  await server.close();
});

const host = () => server.url.replace("http://localhost", "127.0.0.1");

test("the first start asks for the host and the login, the next one for nothing", async () => {
  let page = await app.start();
  await page.locator("#idResetHostName").fill("127.0.0.1:1");
  const refused = page.waitForEvent("dialog");
  await page.locator("#idResetHostOkBtn").click();
  const box = await refused;
  expect(box.message()).toBe("Specified host does not providing RA VIV service");
  await box.accept();
  await page.locator("#idResetHostName").fill(` ${host()} `);
  await page.keyboard.press("Enter");
  await page.locator("#idLoginUserName").fill("employee");
  await page.locator("#idLoginPs").fill("practice");
  await page.locator("#idLoginBtn").click();
  await page.locator("#idListRequestAndApproval").waitFor();
  page = await app.start();
  await page.locator("#idListRequestAndApproval").waitFor();
  expect(app.complaints).toEqual([]);
});
