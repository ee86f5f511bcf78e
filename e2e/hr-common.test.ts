/*
 * Uses the appeal form, which a plug-in module supplies, in a client served from a temporary copy
 * of the build. The first test takes one appeal through the employee and two approvers and then
 * reads the result as the employee. The second test damages the module's files step by step while
 * the server runs, and opens a new page after each step. Both share the server and the folder, and
 * the damage isn't undone, so a test that needs the module has to come before the second one.
 */
import { appendFile, cp, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, it } from "vitest";
import { createPracticeServer } from "../server/practice.ts";
import { readBuildId } from "./next-build.ts";
import { withPhones } from "./phones.ts";
import { approve, begin, field, pick, picked, tapBar } from "./request-forms.ts";

/** Folder with a copy of the built client, so that the test can change a module while the server runs. */
let root: string;
/**
 * The copy has to be complete before the server gets it as its web root. Changing `dist` itself
 * would affect the other test files that serve it.
 */
const phones = withPhones(async () => {
  root = await mkdtemp(join(tmpdir(), "client-"));
  await cp("dist", root, { recursive: true });
  return createPracticeServer({ webRoots: [root] });
});
const { open } = phones;
afterAll(() => rm(root, { recursive: true }));

const scheme = "员工申诉";

it("two approvers of an appeal fill in different sections, and the employee sees both", async () => {
  const employee = await open("employee");
  await begin(employee, scheme);
  await pick(employee, "Appeal_Type", "薪资");
  await employee.click(field("Appeal_Indictee"));
  await employee.click(".pick-page li >> nth=3");
  const chosenArbiter = () => picked(employee, "Appeal_Arbiter");
  await employee.click(field("Appeal_Arbiter"));
  await employee.click(".pick-page li >> nth=4");
  const chosen = await chosenArbiter();
  expect(chosen).not.toBe("");
  // OK on the page keeps the choice, and the button beside the field removes it
  await employee.click(field("Appeal_Arbiter"));
  await employee.click(".pick-page >> text=OK");
  expect(await chosenArbiter()).toBe(chosen);
  await employee.click(`${field("Appeal_Arbiter")} .clear-value`);
  expect(await chosenArbiter()).toBe("");
  await employee.fill(`${field("Appeal_Desc")} textarea`, "加班未计");
  await employee.click(".request-view .bottom-bar >> text=Submit");
  await employee.waitForSelector(".request-lists");

  const clerk = await open("hr");
  await approve(clerk, scheme, async () => {
    await clerk.fill(`${field("Results_Conclusion")} textarea`, "补发");
    // Saving in the middle of the approval leads back to the list, so the request is opened again
    // before the second answer. This shows that a draft may be incomplete.
    await tapBar(clerk, "Save");
    await clerk.click(`.record >> text=${scheme}`);
    // this question is still unanswered after the draft was saved
    expect(await picked(clerk, "Results_Verification")).toBe("");
    await pick(clerk, "Results_Verification", "Partially truth");
  });
  const head = await open("admin");
  await approve(head, scheme, () => pick(head, "Review_Satisfaction", "Satisfied"));

  // This page has been in the request lists since the submission, so the opened request has to
  // include what the approvers entered later.
  await employee.click(".record >> nth=0");
  await employee.waitForSelector(field("Review_Satisfaction"));
  // Each approver's section is a form of its own, in the order of the approvals.
  const steps = await employee.locator("#idEditWFEApproveInfoOwnerPnl .request-form").allInnerTexts();
  expect(steps.length).toBe(2);
  // The answers appear in the order of the form and not of their entry: the clerk typed the
  // conclusion first, but it comes after the verification.
  expect(steps[0]).toMatch(/^王悦[\s\S]*Partially truth[\s\S]*补发/);
  expect(steps[1]).toMatch(/^赵悦[\s\S]*Satisfied/);
  expect(phones.complaints()).toEqual([]);
});

it("the client works after a module was updated, broken, left without texts or removed", async () => {
  const folder = join(root, "DRes/Plugin/BMOD - HR Common");
  const entry = join(folder, `fend/mobile/js/module-${await readBuildId()}.js`);
  // The file keeps its name while its content changes. The mark on the document therefore proves
  // that a newly opened page runs the current content and no stored copy.
  await appendFile(entry, ";document.documentElement.dataset.updated = 'yes';");
  const updated = await open("employee");
  expect(await updated.evaluate(() => document.documentElement.dataset.updated)).toBe("yes");

  await writeFile(entry, "throw new Error('broken')");
  const broken = await open("employee");
  // The broken module is reported in a box when the client starts. The box has to be closed before
  // the main list can be used.
  await broken.click(".message-box button.main");
  await begin(broken, scheme);
  await broken.waitForSelector(".message-box");
  // The fields come from the module, so without its code the request has none.
  expect(await broken.locator("[data-field]").count()).toBe(0);

  // without its texts the module isn't loaded
  await rm(join(folder, "fend/lpk"), { recursive: true });
  const withoutTexts = await open("employee");
  await withoutTexts.waitForSelector(".message-box >> text=Network failure");

  await rm(folder, { recursive: true });
  // The broken module and the missing texts may have left complaints already, so only those added
  // from here on count. Unlike a broken module, a removed one must not cause any.
  const before = phones.complaints().length;
  const removed = await open("employee");
  await begin(removed, scheme);
  await removed.waitForSelector(".message-box");
  expect(phones.complaints().slice(before)).toEqual([]);
});
