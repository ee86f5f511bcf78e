/** Checks the main screens with axe-core, for users of screen readers and keyboards. */
import axe from "axe-core";
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { withPhones } from "./phones.ts";
import { field } from "./request-forms.ts";

const phones = withPhones();

/**
 * Returns one text for each faulty element, and an empty list if the page has no faults.
 */
async function faultsOf(page: Page): Promise<string[]> {
  // Defines the global axe inside the page. Navigation discards it, so it is injected anew for
  // each check.
  await page.evaluate(axe.source);
  // The callback runs in the browser, where the import of this module doesn't exist. It therefore
  // takes axe from globalThis, and uses the import only as a type.
  const { violations } = await page.evaluate(() => (globalThis as unknown as { axe: typeof axe }).axe.run());
  // A rule that fails on three elements gives three entries. The HTML is cut to 200 characters to
  // keep the report readable.
  const faults = violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html.slice(0, 200)}`));
  // axe accepts choices without a name for the whole group
  const unnamedGroups = page.locator("[role=radiogroup]:not([aria-label], [aria-labelledby])");
  // A group without any text still adds an empty string, so it counts as a fault when the length
  // is checked.
  return [...faults, ...(await unnamedGroups.allInnerTexts())];
}

const requests = "#idListRequestAndApproval";
/**
 * The first three taps lead to the list of schemes and the fourth picks one, so slice(0, 3) stops
 * with the list still open.
 */
const leave = [requests, ".request-lists .bottom-bar button", "#idEditWorkFlowScheme", ".pick-page >> text=请假"];
/**
 * The first three taps open a request and the fourth starts the decision, so slice(0, 3) stops at
 * the request.
 */
const decision = [requests, "text=My Approvals", ".record >> nth=0", ".request-view .bottom-bar >> text=Approve"];

/** For each screen: selectors of the elements to tap, and at the end a selector of the screen itself. */
const screens: Record<string, readonly string[]> = {
  "the main list": [requests],
  "a question": [".icon-exit", ".message-box"],
  settings: [".icon-gear", ".settings"],
  "the to-dos": ["#idMainNavWrap", ".todo-item"],
  "one's own card": ["#idMainNavWrap", ".tab-bar button >> nth=0", ".user-card"],
  "one's requests": [requests, ".request-lists .record"],
  "a menu": [requests, ".request-lists .icon-more", ".choice-sheet"],
  "a query": [requests, ".request-lists .icon-more", ".choice-sheet >> text=Query", ".query-form"],
  "schemes to pick from": [...leave.slice(0, 3), ".pick-page li"],
  "a form": [...leave, field("Leave Info_Vacation Type")],
  "choices of a field": [...leave, field("Leave Info_Vacation Type"), ".choice-sheet"],
  "the wheels of a date": [...leave, field("Leave Info_Begin Day"), ".van-picker"],
  "a request": [...decision.slice(0, 3), ".request-view .form-field"],
  "its approvals": [...decision.slice(0, 3), "text=Approvals Info", ".steps"],
  "a decision": [...decision, ".approve-page"],
  conversations: ["#idListIMsgItem", ".conversation-row"],
  "a conversation": ["#idListIMsgItem", ".conversation-row >> nth=0", ".talk-page .message"],
  notices: ["text=Information Publishing", ".notice"],
  "a notice": ["text=Information Publishing", ".notice >> nth=0", ".text-page"],
  attendance: ["text=Attendance Info", ".journal .record"],
  payslips: ["text=Payroll", ".record"],
  documents: ["text=Document Management", ".view:not(:has(#idMainNavUL))"],
};

it("axe finds no faults on the main screens", async () => {
  const faults: Record<string, string[]> = {};
  // Records the faults under the name of the screen instead of failing at once, so a single run
  // reports every screen that has some. Names must differ, or a later result replaces an earlier
  // one.
  const check = async (page: Page, name: string) => {
    const found = await faultsOf(page);
    if (found.length > 0) faults[name] = found;
  };
  const { page: login } = await phones.openPhone();
  await login.waitForSelector("#idLoginUserName");
  await check(login, "the login page");
  const page = await phones.open("manager");
  for (const [name, steps] of Object.entries(screens)) {
    // remove unsaved input, because the next page would restore it
    await page.goto(`${phones.server.url}/mobile/settings.json`);
    // sessionStorage belongs to the origin, so it can be cleared from settings.json, after the
    // app's page has been left and before main.html loads.
    await page.evaluate("sessionStorage.clear()");
    await page.goto(`${phones.server.url}/mobile/main.html`);
    // The last selector is waited for, not tapped. The main list has just one entry, so nothing is
    // tapped there.
    for (const tap of steps.slice(0, -1)) await page.click(tap);
    await page.waitForSelector(steps.at(-1)!);
    await check(page, name);
  }
  expect(faults).toEqual({});
});
