/*
 * Runs the main page against a server that also serves a deliberately broken sample module, and
 * checks start-up, navigation, settings, logout and recovery from failed requests. Because that
 * module throws twice at each start, a test has to call closeReports before it can tap anything
 * under the boxes, and again after each step that starts the page anew. Failures are made in two
 * ways: browser routes abort requests before they leave, and server faults delay, refuse or break
 * the answers.
 */
import type { Page } from "playwright-core";
import { describe, expect, it } from "vitest";
import { todoStoreOf } from "../server/todos.ts";
import { type Phone, pressBack, startServer } from "./harness.ts";
import createNotesRoutes from "./modules/notes/practice.ts";
import { withPhones } from "./phones.ts";
import { begin, field } from "./request-forms.ts";

/**
 * The picture that the portrait test uploads as me.png.
 */
const dot = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==",
  "base64",
);

/**
 * The additional routes belong to the sample module, whose list entry and view many of these tests
 * use.
 */
const phones = withPhones(() => startServer(["build/e2e"], [createNotesRoutes]));
let phone: Phone;

/** Closes the error boxes of the broken sample module: its entry and its start-up task throw. Returns their number. */
async function closeReports(page: Page): Promise<number> {
  await page.waitForSelector("#idListNotes");
  const boxes = page.locator(".message-box button.main");
  // Waiting for the second box keeps the count from being taken too early. Being attached is
  // enough, since a box may lie under another one.
  await boxes.nth(1).waitFor({ state: "attached" });
  const count = await boxes.count();
  // Goes from the last box to the first, with the count taken before the first one closes. So the
  // number returned is that of the boxes found, not of those left.
  for (let left = count; left > 0; left -= 1) {
    await boxes.last().click();
    // the tap guard ignores taps on a box that has just appeared
    await page.waitForTimeout(500);
  }
  return count;
}

describe("the main page", () => {
  it("starts with a broken module: that is reported, and everything else works", async () => {
    phone = await phones.openPhone({ account: "employee" });
    const { page } = phone;
    await page.waitForSelector("#idListNotes");
    expect(await closeReports(page)).toBe(2);
    const rowIds = await page.locator(".main-nav-li-flag").evaluateAll((rows) => rows.map(({ id }) => id));
    const expectedIds = ["idListIMsgItem", "idListNotes", "idListRequestAndApproval"];
    // Filtering keeps the page's own order, so this checks that the three rows exist and how they
    // are ordered, while other rows may stand between them.
    expect(rowIds.filter((id) => expectedIds.includes(id))).toEqual(expectedIds);
    await page.click("#idListNotes");
    // this also tests that the module's view uses the page's copy of Vue
    await page.click("text=<b>Milk</b>");
    // back closes the picture, then the text, then the list
    await page.click(".document img");
    // Each step back must close just the topmost layer. The next round waits for the layer below
    // to be shown, so a step that closed two at once would fail there.
    for (const shown of [".van-image-preview", ".document", ".van-cell >> text=<b>Milk</b>"]) {
      await page.waitForSelector(shown);
      await page.goBack();
      await page.waitForSelector(shown, { state: "hidden" });
    }
    await page.waitForSelector("#idListNotes");
  });

  it("has working globals for third-party code", async () => {
    phone = await phones.openPhone({ account: "employee" });
    const { page } = phone;
    await closeReports(page);
    await page.waitForFunction(() => "TOLM" in globalThis);
    // The code is passed as a string because it uses globals of the page that TypeScript doesn't
    // know here. Backslashes are therefore unescaped twice: the four in AppointJoin become two in
    // the template and one in the page, which gives "b\c".
    const answers = await page.evaluate(`[
      app.IMPL.BASE.GetMdlMgr().GetAppMgr().GetLoginUserId() > 0,
      g_lpkMain._("Request and Approval"),
      new TOLM.CConfig().SaveIni(),
      TOOLS.ToFixedStr(2.3, 2),
      QXMS.BITS_READ,
      app.stLoginPageUrl,
      app.CurActiveIsMainPanel(),
      g_stAppVersion > 0,
      [4, "5"].IndexOf(5),
      ["a", "b", "c"].AppointJoin(1, 2, "\\\\"),
      Object.keys([7]).join() + "a.b".replaceAll(".", "-"),
      typeof new QXMS.CONTROLLER.CMobileAppCtl().CancelNotification,
    ]`);
    // The last four answers. IndexOf(5) finds the string "5" at index 1, so it compares loosely.
    // "0a-b" is the only key of [7] followed by "a.b" with its dot replaced, which shows that
    // replaceAll takes the dot literally and not as a pattern.
    const own = [1, "b\\c", "0a-b", "function"];
    expect(answers).toEqual([true, "Request and Approval", "", "2.30", 7, "/mobile/login.html", true, true, ...own]);
    const panels = "[typeof QXMS.UI.MOBILE.CWorkFlowPanel, typeof QXMS.UI.MOBILE.UserDetailPanel]";
    // Polled, because the two panels may be defined later than the globals above.
    await expect.poll(() => page.evaluate(panels)).toEqual(["function", "function"]);
  });

  it("counts a to-do that was pushed before the start once, and a later one at once", async () => {
    const { company, events } = phones.server;
    const todo = { ownerId: 3, type: 9, targetId: 3, content: {} };
    const add = () => todoStoreOf(company).add(todo, (...event) => events.push(...event));
    // This to-do is added before the phone opens, so it is part of the total that the server
    // reports. If the page also counted it as a new event, the greeting would show one too many.
    add();
    phone = await phones.openPhone({ account: "hr" });
    const { page, context } = phone;
    const list = await context.request.post(`${phones.server.url}/KVB/LCore/Todo/RetriveList`);
    const total = Number(/^Total:DWORD=(\d+)/m.exec(await list.text())?.[1]);
    await closeReports(page);
    // allInnerTexts doesn't wait and returns an empty list if there is no number, which reads as
    // 0. Two matching spans would be joined with a comma and give NaN, so duplicates fail the
    // comparison too.
    const count = async () => Number((await page.locator(".greeting .todo span").allInnerTexts()).join());
    expect(await count()).toBe(total);
    // Waits until somebody listens for events, so that the next to-do reaches a page that is
    // already waiting.
    await expect.poll(() => phones.server.events.hasListeners).toBe(true);
    add();
    await expect.poll(count).toBe(total + 1);
  });

  it("shows an error for a view that can't be loaded at a tap, and everything else works", async () => {
    phone = await phones.openPhone({ account: "employee", path: "/mobile/settings.json" });
    const { page } = phone;
    await page.route(/assets\/shared-.*\.js/, (route) => route.abort());
    // The wait begins before goto, since the script is requested during the start and its failure
    // could otherwise be missed. Awaiting it makes sure that the loss comes before the tap.
    const lost = page.waitForEvent("requestfailed");
    await page.goto(`${phones.server.url}/mobile/main.html`);
    await lost;
    await closeReports(page);
    await page.click("#idListNotes");
    await page.waitForSelector(".message-box >> text=Network failure");
    await page.click(".message-box button.main");
    await page.click("#idListRequestAndApproval");
    await page.waitForSelector(".request-lists .record");
    // when the network is back, a request's form loads its type, and the next tap loads the view
    await page.unroute(/assets\/shared-.*\.js/);
    await page.goBack();
    await begin(page, "请假");
    await page.waitForSelector(field("Leave Info_Vacation Type"));
    await page.goBack();
    await page.goBack();
    await page.click("#idListNotes");
    await page.waitForSelector("text=<b>Milk</b>");
  });

  it("the requests view loads with the second tap if its script has failed to load", async () => {
    phone = await phones.openPhone({ account: "employee", path: "/mobile/settings.json" });
    const { page } = phone;
    const script = /assets\/requests-.*\.js/;
    await page.route(script, (route) => route.abort());
    const lost = page.waitForEvent("requestfailed");
    await page.goto(`${phones.server.url}/mobile/main.html`);
    // The script has failed once before anybody taps. The tap that follows still meets the route
    // and must show an error instead of doing nothing.
    await lost;
    await closeReports(page);
    const errorBox = ".message-box >> text=Network failure";
    await page.click("#idListRequestAndApproval");
    await page.waitForSelector(errorBox);
    await page.click(".message-box button.main");
    await page.unroute(script);
    await page.click("#idListRequestAndApproval");
    await page.waitForSelector(".request-lists .record");
  });

  it("reports a lost network in the user's language", async () => {
    phone = await phones.openPhone({ account: "employee" });
    const { page, context } = phone;
    await closeReports(page);
    await page.click("#idListRequestAndApproval");
    await page.waitForSelector(".request-lists .record");
    // The network goes only after the list is shown, so it is opening a single request that fails.
    await context.setOffline(true);
    await page.click(".request-lists .record >> nth=0");
    await page.waitForSelector(".message-box >> text=Network failure");
  });

  it("shows the user's card with a new portrait and the parts of modules", async () => {
    phone = await phones.openPhone({ account: "employee" });
    const { page } = phone;
    await closeReports(page);
    await page.click("#idMainNavWrap");
    // The inner quotes make Playwright match the whole text exactly, including its case.
    await page.click('.tab-bar >> text="Notes"');
    await page.waitForSelector("#idOwnNotes >> text=<b>Milk</b>");
    await page.click(".tab-bar >> text=User");
    // The promise has to exist before the click that opens the chooser, and is awaited only after
    // it. Awaiting it here would block the test for good, as the click would never come.
    const chooser = page.waitForEvent("filechooser");
    await page.click("#idUserDetailPortraitWrap");
    await (await chooser).setFiles({ name: "me.png", mimeType: "image/png", buffer: dot });
    // The selector waits until the address contains att_id, so the value is read after the upload.
    // The main page must show the same address at once, and again after a reload, when it can no
    // longer come from the page's memory.
    const source = await page.locator("#idUserDetailPortrait[src*=att_id]").getAttribute("src");
    await page.goBack();
    expect(await page.locator("#idMainNavLoginUserPortraitImg").getAttribute("src")).toBe(source);
    // wait until the page is back at its first history entry: browsers cancel a reload during a history step
    await expect.poll(() => page.evaluate("history.state.mobileClient.depth")).toBe(0);
    await page.reload();
    expect(await page.locator("#idMainNavLoginUserPortraitImg").getAttribute("src")).toBe(source);
  });

  it("changes language and theme", async () => {
    phone = await phones.openPhone({ account: "hr" });
    const { page } = phone;
    await closeReports(page);
    await expect.poll(() => page.evaluate("globalThis.app?.GetExtLocale?.()")).toBeTruthy();
    // Only the first request for this file is aborted. The first visit to the settings therefore
    // ends in an error box, and the second one has to load the file again.
    await page.route("**/lpk/index.json*", (route) => route.abort(), { times: 1 });
    await page.click(".icon-gear");
    await page.click(".message-box button.main");
    await page.click(".settings .icon-back");
    await page.click(".icon-gear");
    await page.click("text=简体中文");
    // The two reports appear once more because choosing a language starts the page anew. The same
    // holds for the theme below.
    await closeReports(page);
    expect(await page.locator("#idListRequestAndApproval_Text").innerText()).toBe("申请与审批");
    await page.click(".icon-gear");
    await page.click("text=科技蓝");
    await closeReports(page);
    expect(await page.evaluate(() => document.documentElement.className)).toBe("cust-blue");
  });

  it("logs out, even if the logout request fails", async () => {
    phone = await phones.openPhone({ account: "manager" });
    const { page } = phone;
    const logOut = async () => {
      await closeReports(page);
      await page.click(".icon-exit");
      await page.click(".message-box button.main");
      await page.waitForSelector("#idLoginUserName");
    };
    // The session cookie is copied before the logout, because the browser may not have it
    // afterwards. The default only satisfies the types if there is no cookie.
    const [{ name, value } = { name: "", value: "" }] = await phone.context.cookies();
    // during this delay, the main list returns to its history entry, which must not cancel the navigation
    phones.server.faults.add({ path: "/mobile/login.html", delayMs: 1000 });
    await logOut();
    const headers = { cookie: `${name}=${value}` };
    // Sends the old cookie from outside the browser. The 401 shows that the session has ended on
    // the server and that the cookie wasn't merely removed from the phone.
    expect((await fetch(`${phones.server.url}/KVB/CLI/VerifySession`, { headers })).status).toBe(401);
    // back doesn't lead to a page of the user who has logged out
    await Promise.all([page.waitForEvent("framenavigated"), pressBack(page)]);
    await expect.poll(() => page.url()).toMatch(/login\.html$|^about:blank$/);

    // Requests of the context share its cookies with the page, so this signs the manager in again
    // without the login form.
    await phone.context.request.get(`${phones.server.url}/practice/as/manager`);
    await page.goto(`${phones.server.url}/mobile/main.html`);
    // The server drops the connection at the logout request, yet logOut still has to reach the
    // login page.
    phones.server.faults.add({ path: "/KVB/Auth/Logout", closesConnection: true });
    await logOut();
  });

  it("offers to reload if its texts can't be loaded", async () => {
    phone = await phones.openPhone({ account: "employee", path: "/mobile/settings.json" });
    const { page } = phone;
    // twice, because the prefetch and the start request this file
    phones.server.faults.add({ path: "/lpk/en/main-", status: 503, times: 2 });
    await page.goto(`${phones.server.url}/mobile/main.html`);
    await page.waitForSelector(".message-box >> text=503");
    await page.click(".message-box button.main");
    await page.waitForSelector("#idListNotes");
  });

  it("offers to reload if the user's data can't be loaded", async () => {
    phone = await phones.openPhone({ account: "employee", path: "/mobile/settings.json" });
    const { page } = phone;
    phones.server.faults.add({ path: "/KVB/LCore/Self/Get", status: 500, errorId: "err.x" });
    await page.goto(`${phones.server.url}/mobile/main.html`);
    await page.waitForSelector("text=Unable to accomplish the specified operation");
    // The fault has to be cleared before the tap, so that trying again gets the real answer.
    phones.server.faults.clear();
    await page.click("text=Try again");
    await page.waitForSelector("#idListNotes");
  });
});
