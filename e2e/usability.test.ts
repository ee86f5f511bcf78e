/** Details of the screens that would annoy or confuse users if they were wrong. */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { RequestState, requestStoreOf } from "../server/requests.ts";
import { pressBack } from "./harness.ts";
import { withPhones } from "./phones.ts";
import { begin, field, pickFound } from "./request-forms.ts";

const phones = withPhones();

it("back on the main list leaves the page at once, also after other views were open", async () => {
  // The phone starts on another page of the same server, so that the history holds an entry from
  // before the main page. Without it the last back would have nowhere to go.
  const { page } = await phones.openPhone({ account: "employee", path: "/about/en.htm" });
  await page.goto(`${phones.server.url}/mobile/main.html`);
  await page.click("#idListRequestAndApproval");
  await page.click(".record >> nth=0");
  // The request and the list are closed with their title bars, the message view below with the
  // browser's own back, so both ways have run before the last press.
  await page.click(".request-view .title-bar .tap >> nth=0");
  await page.click(".request-lists .icon-more");
  await page.click(".choice-sheet >> text=Refresh");
  await page.click(".request-lists .title-bar .tap >> nth=0");
  await page.waitForSelector("#idMainNavUL");
  await page.click("#idListIMsgItem");
  await page.goBack();
  await page.waitForSelector("#idMainNavUL");
  // Polled, because the browser handles a step back asynchronously. Depth 0 means that none of the
  // views opened before has left an entry behind.
  await expect.poll(() => page.evaluate(() => history.state.mobileClient.depth)).toBe(0);
  await pressBack(page);
  // `commit` is enough: the address has changed by then, and the other page needn't finish
  // loading.
  await page.waitForURL("**/about/en.htm", { waitUntil: "commit" });
});

it("a rejected request says so, with the reason and the approver", async () => {
  const page = await phones.open("employee");
  const { company } = phones.server;
  // Asks the server's store directly for rejected requests, so that missing data fails here with a
  // clear message and not as a timeout while looking for the row.
  const rejected = requestStoreOf(company).listRequests(company.people.get(1)!, {
    nExportFor: 0,
    nState: RequestState.rejected,
  });
  expect(rejected.length).toBeGreaterThan(0);
  await page.click("#idListRequestAndApproval");
  await page.click('.record:has-text("Rejected") >> nth=0');
  await page.waitForSelector(".step-title >> text=Rejected");
  // The `>` takes only direct children. `innerText` puts a line break between a field's label and
  // its value, and `toEqual` on the rest after the first also fails on a surplus field.
  const facts = await page.locator(".request-info > .shown-field").allInnerTexts();
  expect(facts.slice(1)).toEqual(["State:\nRejected", "陈悦:\n请补充说明"]);
});

it("a tap on a number field selects its text, so that typing replaces it", async () => {
  const page = await phones.open("employee");
  await begin(page, "用印申请");
  const number = page.locator('[data-field="用印信息_份数"] input');
  await number.fill("1");
  // `fill` leaves the number field focused. Going to another field first makes the next click a
  // fresh entry into it.
  await page.click('[data-field="用印信息_文件名称"] input');
  await number.click();
  const selected = () => number.evaluate((box: HTMLInputElement) => [box.selectionStart, box.selectionEnd]);
  // The text is the single character "1", so [0, 1] is all of it. Typing 3 then gives "3"; with a
  // mere cursor it would give "13" or "31".
  await expect.poll(selected).toEqual([0, 1]);
  await page.keyboard.type("3");
  expect(await number.inputValue()).toBe("3");
});

it("the filter form opens on the visible part of a scrolled list", async () => {
  const page = await phones.open("employee");
  await page.click("#idListRequestAndApproval");
  // The sixteenth row must be there before scrolling, since a list that is still short can't be
  // scrolled far.
  await page.waitForSelector(".record >> nth=15");
  await page.locator(".request-lists").evaluate((view) => view.scrollTo(0, 900));
  await page.click(".request-lists .icon-more");
  await page.click(".choice-sheet >> text=Query");
  // `boundingBox` measures from the top of the viewport, so a form placed at the start of the
  // scrolled content would have a negative y.
  const box = await page.locator(".query-form").boundingBox();
  expect(box!.y).toBeGreaterThanOrEqual(0);
});

it("a changed row doesn't scroll the list, but the command Refresh scrolls it to the top", async () => {
  const page = await phones.open("employee");
  await page.click("#idListRequestAndApproval");
  await page.waitForSelector(".record >> nth=15");
  const view = page.locator(".request-lists");
  const scrollTop = () => view.evaluate((list) => list.scrollTop);
  const row = page.locator(".record:has-text('Rejected') >> nth=0");
  // In the centre the row is fully visible, so the click below needn't scroll the list itself and
  // spoil the comparison.
  await row.evaluate((one) => one.scrollIntoView({ block: "center" }));
  const before = await scrollTop();
  // If the list were still at the top, the comparison after going back would prove nothing.
  expect(before).toBeGreaterThan(100);
  // opening the request removes its to-do on the server, which then pushes an event
  await row.click();
  await page.waitForSelector(".request-view .form-field");
  // A fixed wait, because the event should leave nothing to see that could be polled for. It gives
  // a wrong scroll the time to happen.
  await page.waitForTimeout(500);
  await page.goBack();
  await page.waitForSelector(".request-view", { state: "detached" });
  expect(await scrollTop()).toBe(before);
  await page.click(".request-lists .icon-more");
  await page.click(".choice-sheet >> text=Refresh");
  await expect.poll(scrollTop).toBe(0);
});

it("a text area that was filled in landscape grows when the phone is turned to portrait", async () => {
  const page = await phones.open("employee");
  await page.click("#idListRequestAndApproval");
  await page.click('.bottom-bar >> text="New Request"');
  await page.setViewportSize({ width: 844, height: 390 });
  // wait a frame: the page doesn't notice a size that changes and changes back within one frame
  await page.evaluate(() => new Promise(requestAnimationFrame));
  const remarks = page.locator("#idEditWorkFlowRemarks");
  await remarks.fill("so many words that they take one line there and some more here ".repeat(4));
  await page.setViewportSize({ width: 390, height: 844 });
  // The difference is the height of the text that is cut off. Less than 2 rather than 0 allows for
  // rounding to whole pixels.
  await expect.poll(() => remarks.evaluate((field) => field.scrollHeight - field.clientHeight)).toBeLessThan(2);
});

it("the buttons below a form don't cover the text field while the phone's keyboard is open", async () => {
  const page = await phones.open("employee");
  await begin(page, "费用报销");
  await page.waitForSelector(".request-view .form-field");
  const remarks = page.locator("#idEditWorkFlowRemarks");
  await remarks.click();
  // The lower viewport stands in for the keyboard, which takes its space from the page's height.
  await page.setViewportSize({ width: 390, height: 400 });
  await page.keyboard.type("x");
  const buttons = page.locator(".request-view .bottom-bar");
  // Measures from the top of the field to the top of the buttons. A small or negative gap would
  // mean that they lie over the line being typed.
  const gap = async () => (await buttons.boundingBox())!.y - (await remarks.boundingBox())!.y;
  await expect.poll(gap).toBeGreaterThan(24);
});

it("a tap near the cross of a search box clears the search, too", async () => {
  const page = await phones.open("employee");
  await page.click("#idListRequestAndApproval");
  await page.click('.bottom-bar >> text="New Request"');
  await page.click("#idEditWorkFlowScheme");
  const input = page.locator(".pick-page input");
  await input.fill("leave");
  const box = page.locator(".search-box");
  const { width } = (await box.boundingBox())!;
  // The position counts from the box's top left corner, so this tap lands 40 pixels from the right
  // edge and close to the upper one, beside the cross.
  await box.tap({ position: { x: width - 40, y: 6 } });
  await expect.poll(() => input.inputValue()).toBe("");
});

/** Delays requests to this address until the returned function is called. */
async function delayRequests(page: Page, url: string): Promise<() => void> {
  // A promise runs its function at once, so `send` is already the real `resolve` when it is
  // returned. The empty function only gives the variable a value until then.
  let send = () => {};
  const canSend = new Promise<void>((resolve) => {
    send = resolve;
  });
  // All matching requests wait for the same promise, and once it is resolved later ones pass
  // without delay. Await this before the action that sends the request, or the request may slip
  // through.
  await page.route(url, async (route) => {
    await canSend;
    await route.continue();
  });
  return send;
}

it("lists and fields that are still loading don't say that they are empty", async () => {
  const page = await phones.open("employee");
  await page.click("#idListRequestAndApproval");
  await page.click('.bottom-bar >> visible=true >> text="New Request"');
  const sendSchemes = await delayRequests(page, "**/RetriveListForApplicant?*");
  await page.click("#idEditWorkFlowScheme");
  await page.waitForSelector(".loading-w.shown", { state: "attached" });
  // The answer is still held back here, so the count can't depend on how fast the server is.
  expect(await page.locator(".pick-page .empty").count()).toBe(0);
  sendSchemes();
  await page.waitForSelector(".pick-page li");
  await page.fill(".pick-page input", "no such request");
  // Also proves that the selector used for the count of 0 does match when a list is really empty.
  await page.waitForSelector(".pick-page .empty");

  const sendPerson = await delayRequests(page, "**/LCore/User/Get?*");
  await pickFound(page, "费用报销");
  const manager = page.locator(`${field("_Manager")} dd`);
  // An empty `dd` may have no size and then doesn't count as visible, so only its presence is
  // awaited.
  await manager.waitFor({ state: "attached" });
  expect(await manager.innerText()).toBe("");
  sendPerson();
  await expect.poll(() => manager.innerText()).toBe("陈悦");
});

it("a form's row doesn't move when its first value adds an empty row below", async () => {
  const page = await phones.open("employee");
  await begin(page, "费用报销");
  await page.waitForSelector(".pick-page", { state: "detached" });
  await page.waitForSelector(".loading-w.shown", { state: "detached" });
  const currency = page.locator('[data-field="Details_Grid_Currency"]').first();
  await currency.evaluate((field) => {
    const view = field.closest(".request-view")!;
    // Brings the field to 60 pixels below the top of the screen: from 500, say, the view scrolls
    // 440 further.
    view.scrollTop += field.getBoundingClientRect().top - 60;
  });
  const top = async () => (await currency.boundingBox())!.y;
  const before = await top();
  // not `click`, because it could scroll the field first
  await page.touchscreen.tap(100, before + 20);
  await page.click(".choice-sheet-card > button >> nth=0");
  await page.waitForSelector(".rows-field section >> nth=1");
  // Leaves time for a late shift of the layout, which a measurement right after the new row
  // appears could miss.
  await page.waitForTimeout(100);
  expect(await top()).toBe(before);
});

it("a field's choices can be opened again after back has cancelled their loading", async () => {
  const page = await phones.open("employee");
  await begin(page, "员工还款");
  const sendRequests = await delayRequests(page, "**/WFE/RetriveList?*");
  const loan = `${field("Details_Grid_Loan Proc")} >> nth=0`;
  const mask = (state: "attached" | "detached") => page.waitForSelector(".loading-w.shown", { state });
  await page.click(loan);
  await mask("attached");
  await page.goBack();
  await mask("detached");
  await page.click(loan);
  // The first request is still held back, so the mask can only come from the second tap. If the
  // cancelled loading still counted as running, this would time out.
  await mask("attached");
  sendRequests();
  await page.waitForSelector(".choice-sheet");
});
