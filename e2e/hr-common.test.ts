import { appendFile, cp, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, expect, it } from "vitest";
import { createPracticeServer } from "../server/practice.ts";
import { withPhones } from "./phones.ts";

/** A served tree of its own, so that the module can be changed under a running server. */
let root: string;
const phones = withPhones(async () => {
  root = await mkdtemp(join(tmpdir(), "client-"));
  await cp("dist", root, { recursive: true });
  return createPracticeServer({ webRoots: [root] });
});
const { open } = phones;
afterAll(() => rm(root, { recursive: true }));

const field = (name: string) => `.request-view [data-field="${name}"]`;

async function pick(page: Page, name: string, text: string): Promise<void> {
  await page.click(field(name));
  await page.click(`text="${text}"`);
}

async function beginAppeal(page: Page): Promise<void> {
  await page.click("#idListRequestAndApproval");
  await page.click(".bottom-bar >> text=New Request");
  await page.click("#idEditWorkFlowScheme");
  await page.click(".pick-page >> text=员工申诉");
}

async function decide(page: Page, fill: () => Promise<void>): Promise<void> {
  await page.click("#idListRequestAndApproval");
  await page.click("text=My Approvals");
  await page.click(".record >> nth=0");
  await fill();
  await page.click(".request-view .bottom-bar >> text=Approve");
  await page.click(".approve-page .result-0");
  await page.fill(".approve-page textarea", "ok");
  await page.click(".approve-page >> text=OK");
  await page.waitForSelector(".request-lists");
}

it("an appeal gets its results from one approver and its review from another, and each keeps their own", async () => {
  const employee = await open("employee");
  await beginAppeal(employee);
  await pick(employee, "Appeal_Type", "薪资");
  await employee.click(field("Appeal_Indictee"));
  await employee.click(".pick-page li >> nth=3");
  // somebody chosen by mistake is taken back
  await employee.click(field("Appeal_Arbiter"));
  await employee.click(".pick-page li >> nth=4");
  await employee.click(`${field("Appeal_Arbiter")} .take-back`);
  expect(await employee.inputValue(`${field("Appeal_Arbiter")} input`)).toBe("");
  await employee.fill(`${field("Appeal_Desc")} textarea`, "加班未计");
  await employee.click(".request-view .bottom-bar >> text=Submit");
  await employee.waitForSelector(".request-lists");

  const clerk = await open("hr");
  await decide(clerk, async () => {
    await pick(clerk, "Results_Verification", "Partially truth");
    await clerk.fill(`${field("Results_Conclusion")} textarea`, "补发");
  });
  const head = await open("admin");
  await decide(head, () => pick(head, "Review_Satisfaction", "Satisfied"));

  await employee.click(".record >> nth=0");
  await employee.waitForSelector(field("Review_Satisfaction"));
  const steps = await employee.locator("#idEditWFEApproveInfoOwnerPnl .request-form").allInnerTexts();
  expect(steps.length).toBe(2);
  expect(steps[0]).toMatch(/^王悦[\s\S]*Partially truth[\s\S]*补发/);
  expect(steps[1]).toMatch(/^赵悦[\s\S]*Satisfied/);
  expect(phones.complaints()).toEqual([]);
});

it("the module is updated, broken, left without texts and removed without touching the shell", async () => {
  const folder = join(root, "DRes/Plugin/BMOD - HR Common");
  const entry = join(folder, "fend/mobile/js/entry.js");
  await appendFile(entry, ";document.documentElement.dataset.updated = 'yes';");
  const updated = await open("employee");
  expect(await updated.evaluate(() => document.documentElement.dataset.updated)).toBe("yes");

  await writeFile(entry, "throw new Error('broken')");
  const broken = await open("employee");
  await broken.click(".message-box button.main");
  await beginAppeal(broken);
  await broken.waitForSelector(".message-box");
  expect(await broken.locator("[data-field]").count()).toBe(0);

  // without its texts the module stays away
  await rm(join(folder, "fend/lpk"), { recursive: true });
  const speechless = await open("employee");
  await speechless.waitForSelector(".message-box >> text=Network failure");

  await rm(folder, { recursive: true });
  const before = phones.complaints().length;
  const removed = await open("employee");
  await beginAppeal(removed);
  await removed.waitForSelector(".message-box");
  expect(phones.complaints().slice(before)).toEqual([]);
});
