import { appendFile, cp, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, it } from "vitest";
import { createPracticeServer } from "../server/practice.ts";
import { withPhones } from "./phones.ts";
import { approve, begin, field, pick, picked, tapBar } from "./request-forms.ts";

/** A served tree of its own, so that the module can be changed under a running server. */
let root: string;
const phones = withPhones(async () => {
  root = await mkdtemp(join(tmpdir(), "client-"));
  await cp("dist", root, { recursive: true });
  return createPracticeServer({ webRoots: [root] });
});
const { open } = phones;
afterAll(() => rm(root, { recursive: true }));

const scheme = "员工申诉";

it("an appeal gets its results from one approver and its review from another, and each keeps their own", async () => {
  const employee = await open("employee");
  await begin(employee, scheme);
  await pick(employee, "Appeal_Type", "薪资");
  await employee.click(field("Appeal_Indictee"));
  await employee.click(".pick-page li >> nth=3");
  const arbiter = () => picked(employee, "Appeal_Arbiter");
  await employee.click(field("Appeal_Arbiter"));
  await employee.click(".pick-page li >> nth=4");
  const chosen = await arbiter();
  expect(chosen).not.toBe("");
  // who only looks keeps the choice; one that was made by mistake is taken back
  await employee.click(field("Appeal_Arbiter"));
  await employee.click(".pick-page >> text=OK");
  expect(await arbiter()).toBe(chosen);
  await employee.click(`${field("Appeal_Arbiter")} .take-back`);
  expect(await arbiter()).toBe("");
  await employee.fill(`${field("Appeal_Desc")} textarea`, "加班未计");
  await employee.click(".request-view .bottom-bar >> text=Submit");
  await employee.waitForSelector(".request-lists");

  const clerk = await open("hr");
  await approve(clerk, scheme, async () => {
    await clerk.fill(`${field("Results_Conclusion")} textarea`, "补发");
    await tapBar(clerk, "Save");
    await clerk.click(`.record >> text=${scheme}`);
    // nobody has answered it yet
    expect(await picked(clerk, "Results_Verification")).toBe("");
    await pick(clerk, "Results_Verification", "Partially truth");
  });
  const head = await open("admin");
  await approve(head, scheme, () => pick(head, "Review_Satisfaction", "Satisfied"));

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
  const entry = join(folder, "fend/mobile/js/module.js");
  await appendFile(entry, ";document.documentElement.dataset.updated = 'yes';");
  const updated = await open("employee");
  expect(await updated.evaluate(() => document.documentElement.dataset.updated)).toBe("yes");

  await writeFile(entry, "throw new Error('broken')");
  const broken = await open("employee");
  await broken.click(".message-box button.main");
  await begin(broken, scheme);
  await broken.waitForSelector(".message-box");
  expect(await broken.locator("[data-field]").count()).toBe(0);

  // without its texts the module stays away
  await rm(join(folder, "fend/lpk"), { recursive: true });
  const speechless = await open("employee");
  await speechless.waitForSelector(".message-box >> text=Network failure");

  await rm(folder, { recursive: true });
  const before = phones.complaints().length;
  const removed = await open("employee");
  await begin(removed, scheme);
  await removed.waitForSelector(".message-box");
  expect(phones.complaints().slice(before)).toEqual([]);
});
