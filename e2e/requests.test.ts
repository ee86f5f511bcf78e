/*
 * Drives the request pages in a browser as employee, manager and clerk, and checks both what shows
 * and what the server's store holds. A typical test opens the lists, fills in a form, submits it,
 * then switches to an approver's page and back. The store belongs to the same server that `phones`
 * gives to the pages, so `ownRequests()` can confirm an outcome without the browser. Failures and
 * delays are planned through `phones.server.faults` before the tap that meets them. Many steps
 * address a row as `nth=0`, so they rely on the newest request standing first.
 */
import type { Page } from "playwright-core";
import { describe, expect, it } from "vitest";
import { requestStoreOf } from "../server/requests.ts";
import { skipPush } from "../server/todos.ts";
import { withPhones } from "./phones.ts";
import { waitForLists } from "./request-actions.ts";
import { tapBar } from "./request-forms.ts";

/** A global of the page. */
declare const app: { IMPL: { BASE: { GetWorkFlowMainPnl(): { iCurWf: { stId: string } } } } };

const phones = withPhones();
const open = phones.open;
/**
 * Reads the store directly, for the person with id 1, whose requests the employee's page shows.
 * Element 0 is taken as the newest request. One test keeps that element and polls its `step`
 * later, so the store must hand out its own objects and not copies. The count is fresh at each
 * call.
 */
const ownRequests = () =>
  requestStoreOf(phones.server.company).listRequests(phones.server.company.people.get(1)!, { nExportFor: 0 });

/**
 * Starts where the main navigation is visible. The wait for `.record` means that the chosen list
 * must have at least one row; with an empty list this times out.
 */
async function openLists(page: Page, list: "My Requests" | "My Approvals" = "My Requests"): Promise<void> {
  await page.click("#idListRequestAndApproval");
  await page.click(`.request-lists >> text=${list}`);
  await page.waitForSelector(".record");
}

/**
 * Works for fields with an `input`. A text area or a choice needs its own steps, as with
 * "Appeal_Desc" below.
 */
const fill = (page: Page, field: string, text: string) => page.fill(`[data-field="${field}"] input`, text);
/**
 * The click waits for the button, so this also fails the test if no message box appears.
 */
const closeBox = (page: Page) => page.click(".message-box button.main");
/**
 * Returns an unfinished poll: the caller adds the matcher and must await it. Polling is needed
 * because the list can still be loading or showing its old rows.
 */
const expectFirstState = (page: Page) =>
  expect.poll(() => page.locator(".record >> nth=0").locator(".strip b >> nth=0").innerText());

async function refresh(page: Page): Promise<void> {
  await page.click(".request-lists .icon-more");
  // The wait has to be set up before the tap, or a quick response could arrive unnoticed. It ends
  // with the response, not when the rows are drawn, so callers poll or wait for the content
  // afterwards.
  const hasLoaded = page.waitForResponse("**/WFE/RetriveList*");
  await page.click(".choice-sheet >> text=Refresh");
  await hasLoaded;
}

/**
 * Starts from the lists and leaves the form open with unsaved input; the caller decides whether to
 * submit, save or leave. The name should be unique within a test, because approvers' pages are
 * checked by it.
 */
async function fillInNewRequest(page: Page, name: string): Promise<void> {
  await tapBar(page, "New Request");
  await page.click("#idEditWorkFlowScheme");
  await page.click(".pick-page >> text=用印申请");
  await fill(page, "用印信息_文件名称", name);
  await fill(page, "用印信息_份数", "2");
  await fill(page, "用印信息_用途", "签约");
  // The seal is chosen from a sheet, so `fill` can't set it.
  await page.click('[data-field="Additional Fields_*印章"]');
  await page.click(".choice-sheet >> text=合同章");
}

/**
 * Returns right after the tap on OK, without waiting for the outcome. The caller must wait for the
 * approval page to close, or for a message box if the call is to fail. Empty comments leave the
 * text area untouched.
 */
async function decide(page: Page, result: "Approve" | "Reject", comments = ""): Promise<void> {
  await tapBar(page, "Approve...");
  await page.click(`.results >> text=${result}`);
  if (comments) await page.fill(".approve-page textarea", comments);
  await page.click(".approve-page >> text=OK");
}

/**
 * A tap on a row loads the request from the server. Waiting for its name ensures that the right
 * request is open before someone decides on it.
 */
const waitForRequest = (page: Page, name: string) =>
  page.waitForSelector(`#idEditWFERequestInfoOwnerPnl >> text=${name}`);

describe("a request", () => {
  it("can be submitted with an attachment, and is approved in two steps by two people", async () => {
    // The clerk's page is open before the request exists, so its badge can change later without a
    // reload.
    const [employee, manager, clerk] = [await open("employee"), await open("manager"), await open("hr")];
    const badge = clerk.locator("#idMainNavLoginUserTodoCount");
    // The number at the start is the baseline, because other to-dos may exist. If it is 4, it must
    // become 5 after the manager's approval and 4 again after the clerk's.
    const todoCount = Number(await badge.innerText());
    await openLists(employee);
    await fillInNewRequest(employee, "代理协议");
    await fill(employee, "Additional Fields_单价", "2.5");
    await fill(employee, "Additional Fields_件数", "3");
    // Nobody types this value: the form works it out as 2.5 × 3 = 7.5.
    await employee.waitForSelector('[data-field="Additional Fields_运费"] >> text=7.5');
    // Not awaited here, because the chooser opens with the next click; awaiting it now would block
    // the test.
    const chooser = employee.waitForEvent("filechooser");
    await employee.click(".attachments .file-pick");
    await (await chooser).setFiles({ name: "a'b.txt", mimeType: "text/plain", buffer: Buffer.from("x") });
    await employee.waitForSelector(".attachments >> text=a'b.txt");
    // the upload has saved the request as a draft, so the menu now has "Remove"
    await employee.click(".request-view .icon-more");
    await employee.waitForSelector('.choice-sheet >> text="Remove"');
    // This step back closes the menu, not the form, so "Submit" can be tapped next.
    await employee.goBack();
    await tapBar(employee, "Submit");
    await employee.waitForSelector(".record");
    await expectFirstState(employee).toBe("Submitted");

    await openLists(manager, "My Approvals");
    await manager.click(".record >> nth=0");
    await waitForRequest(manager, "代理协议");
    await manager.waitForSelector(".attachments >> text=a'b.txt");
    await decide(manager, "Approve");
    await manager.waitForSelector(".request-lists >> visible=true");

    // an event has told the next approver's page about the to-do
    await expect.poll(() => badge.innerText()).toBe(String(todoCount + 1));
    await openLists(clerk, "My Approvals");
    await clerk.click(".record >> nth=0");
    await waitForRequest(clerk, "代理协议");
    // This field belongs to the second approver's part of the form. The employee must find its
    // value in the approved request at the end.
    await fill(clerk, "用印登记_登记编号", "A-7");
    await decide(clerk, "Approve");
    await clerk.waitForSelector(".approve-page", { state: "detached" });
    await clerk.click(".request-lists .icon-back");
    await expect.poll(() => badge.innerText()).toBe(String(todoCount));

    // The employee's list was loaded before the approvals, so it is loaded again to get the final
    // state.
    await refresh(employee);
    await expectFirstState(employee).toBe("Approved");
    await employee.click(".record >> nth=0");
    await employee.waitForSelector("#idEditWFEApproveInfoOwnerPnl >> text=A-7");
    expect(phones.complaints()).toEqual([]);
  });

  it("can only be rejected with a reason, and can be renewed", async () => {
    const [employee, manager] = [await open("employee"), await open("manager")];
    await openLists(employee);
    await fillInNewRequest(employee, "旧协议");
    await tapBar(employee, "Submit");
    await employee.waitForSelector(".record");
    await openLists(manager, "My Approvals");
    await manager.click(".record >> nth=0");
    await waitForRequest(manager, "旧协议");
    await decide(manager, "Reject");
    // without a reason nothing was sent, and the page is still open
    await manager.fill(".approve-page textarea", "请改用新模板");
    // "Reject" is still chosen on the open page, so the reason and a second tap on OK are enough.
    await manager.click(".approve-page >> text=OK");
    await manager.waitForSelector(".approve-page", { state: "detached" });

    await refresh(employee);
    await expectFirstState(employee).toBe("Rejected");
    await employee.click(".record >> nth=0");
    await tapBar(employee, "Renew from this");
    // Waits for an `input`, which means a form that can be edited, before its copied value is
    // read.
    await employee.waitForSelector('.request-view [data-field="用印信息_文件名称"] input');
    expect(await employee.inputValue('[data-field="用印信息_文件名称"] input')).toBe("旧协议");
    await fill(employee, "用印信息_文件名称", "新协议");
    // Saved and not submitted, hence the state "Uncommitted" below.
    await tapBar(employee, "Save");
    await employee.waitForSelector(".record");
    await expectFirstState(employee).toBe("Uncommitted");
  });

  it("that was sent back shows the reason, and can be submitted and approved again without a change", async () => {
    const requests = requestStoreOf(phones.server.company);
    const [employee, manager] = [await open("employee"), await open("manager")];
    await openLists(employee);
    await fillInNewRequest(employee, "补充协议");
    await tapBar(employee, "Submit");
    await employee.waitForSelector(".record");
    // Taken once, right after submitting. The same object is then watched through both rounds.
    const [request] = ownRequests();
    await openLists(manager, "My Approvals");
    // In the first round the manager approves, the request is sent back with the reason, and the
    // employee submits it again. In the second round the empty reason ends the loop after the
    // approval, so the request stays at step 1.
    for (const reason of ["请确认份数", ""]) {
      await manager.click(".record >> nth=0");
      await waitForRequest(manager, "补充协议");
      await decide(manager, "Approve");
      await manager.waitForSelector(".approve-page", { state: "detached" });
      await expect.poll(() => request!.step).toBe(1);
      if (reason === "") continue;
      // Acts on the store as the approver of the current step, so no third page is needed.
      requests.sendBack({ user: requests.approverOf(request!)!, push: skipPush }, request!.id, reason);
      await refresh(employee);
      await expectFirstState(employee).toBe("Uncommitted");
      await employee.click(".record >> nth=0");
      await employee.waitForSelector(`.request-view >> text=${reason}`);
      await tapBar(employee, "Submit");
      await expectFirstState(employee).toBe("Submitted");
      // The manager's list predates the second submission, and the next round taps its first row.
      await refresh(manager);
    }
    // Sending back counts as a decision, and submitting again keeps the earlier ones: approval
    // without a comment, the reason, approval without a comment.
    expect(request!.decisions.map(({ comments }) => comments)).toEqual(["", "请确认份数", ""]);
    expect(await employee.locator(".message-box").count()).toBe(0);
  });

  it("opens from a to-do, and back leads to the to-dos", async () => {
    const manager = await open("manager");
    await manager.click("#idMainNavLoginUserTodoCount");
    // The sixteenth entry, so at least 16 to-dos must exist. The click scrolls down to it, which
    // gives the scroll position that is checked after the return.
    await manager.click(".todo-item >> nth=15");
    await manager.waitForSelector("#idEditWFERequestInfoOwnerPnl .form-field");
    await manager.click(".request-view .icon-back");
    await manager.waitForSelector(".todo-item");
    // the scroll position is kept
    expect(await manager.locator(".user-part").evaluate((view) => view.scrollTop)).toBeGreaterThan(100);
    await manager.goBack();
    // the lists open, not the request from the to-do
    await manager.click("#idListRequestAndApproval");
    await manager.waitForSelector(".request-lists");
  });

  it("closes view by view with the back button, also from the approval page", async () => {
    const manager = await open("manager");
    await openLists(manager, "My Approvals");
    await manager.click(".record >> nth=0");
    await tapBar(manager, "Approve...");
    await manager.waitForSelector(".approve-page");
    // The order matters: each step back must uncover exactly the next view, from the approval page
    // to the request, the lists and the main page.
    for (const view of [".request-view", ".request-lists", "#idMainNavUL"]) {
      await manager.goBack();
      await manager.waitForSelector(view);
    }
  });

  it("asks whether to save unsaved input, and back closes only this question", async () => {
    const employee = await open("employee");
    await openLists(employee);
    await fillInNewRequest(employee, "草稿");
    const countBefore = ownRequests().length;
    // The first two answers leave the form open, and the next step back must raise the question
    // again, so the input still counts as unsaved. The third closes the form.
    for (const response of ["back", "Keep editing", "Don't save"]) {
      await employee.goBack();
      await employee.waitForSelector(".message-box");
      if (response === "back") await employee.goBack();
      else await employee.click(`.message-box >> text=${response}`);
      await employee.waitForSelector(".message-box", { state: "detached" });
      await expect.poll(() => employee.locator(".request-view").count()).toBe(response === "Don't save" ? 0 : 1);
    }
    // Neither typing nor the answers have created a draft on the server.
    expect(ownRequests().length).toBe(countBefore);
    await employee.goBack();
    await employee.waitForSelector("#idMainNavUL");
  });

  it("is saved with exactly the text that shows, also if the user types while it is being saved", async () => {
    const employee = await open("employee");
    await openLists(employee);
    await fillInNewRequest(employee, "慢速协议");
    const remarks = employee.locator("textarea[name=Remarks]");
    // Typing key by key leaves the focus in the text area, which `keyboard.type` needs later.
    await remarks.pressSequentially("first");
    let sendResponse = () => {};
    // The promise runs its function at once, so `sendResponse` is the real one before anything
    // uses it. The server holds the answer until it is called, which keeps the save pending while
    // the user types.
    const responseBlocker = new Promise<void>((resolve) => {
      sendResponse = resolve;
    });
    phones.server.faults.add({ path: "/KVB/GEN/WFE/SaveDraft", responseBlocker });
    const isSent = employee.waitForRequest("**/SaveDraft*");
    // `dispatchEvent` leaves the focus in the text field, as some phones do
    await employee.locator('.bottom-bar >> visible=true >> text="Save"').dispatchEvent("click");
    await isSent;
    await employee.keyboard.type(" second");
    // The page may accept the late keys or ignore them. Whether "first second" or "first" shows,
    // the store must hold the same text.
    const visibleText = await remarks.inputValue();
    sendResponse();
    await employee.waitForSelector(".record");
    expect(ownRequests()[0]!.remarks).toBe(visibleText);
  });

  it("that was rejected can have one successor, which is linked to it", async () => {
    const [employee, clerk] = [await open("employee"), await open("hr")];
    await openLists(employee);
    await tapBar(employee, "New Request");
    await employee.click("#idEditWorkFlowScheme");
    await employee.click(".pick-page >> text=员工申诉");
    await employee.click('[data-field="Appeal_Type"]');
    await employee.click(".choice-sheet >> text=薪资");
    await employee.fill('[data-field="Appeal_Desc"] textarea', "加班未计");
    await tapBar(employee, "Submit");
    await employee.waitForSelector(".record");
    await openLists(clerk, "My Approvals");
    await clerk.click(".record >> nth=0");
    await clerk.click('[data-field="Results_Verification"]');
    await clerk.click(".choice-sheet button >> nth=0");
    await decide(clerk, "Reject", "请补充证据");
    await clerk.waitForSelector(".approve-page", { state: "detached" });

    await refresh(employee);
    await employee.click(".record >> nth=0");
    await employee.waitForSelector("text=Renew from this");
    // Read while the rejected request is still the open one, before the renewal replaces it.
    const id = await employee.evaluate(() => app.IMPL.BASE.GetWorkFlowMainPnl().iCurWf.stId);
    await tapBar(employee, "Renew from this");
    const precursor = employee.locator('[data-field="Appeal_Precursor"]');
    // Removing all non-digits leaves the id without the label: "No. 1042" would become "1042".
    // This works as long as the field shows no other digits.
    await expect.poll(async () => (await precursor.innerText()).replace(/\D/g, "")).toBe(id);
    await tapBar(employee, "Save");
    await employee.waitForSelector(".record");
    // The new draft now comes first in the list, so the old request is found by its state and not
    // by its position.
    await employee.click(".record >> text=Rejected");
    await tapBar(employee, "Successor");
    await employee.waitForSelector('.bottom-bar >> visible=true >> text="Submit"');
    // the previous view may still slide out
    await expect.poll(async () => (await precursor.last().innerText()).replace(/\D/g, "")).toBe(id);
  });

  it("is submitted and approved once if the server fails and the user tries again", async () => {
    const [employee, manager] = [await open("employee"), await open("manager")];
    await openLists(employee);
    await fillInNewRequest(employee, "断线协议");
    const countBefore = ownRequests().length;
    // In the first round the server creates the request but its answer is lost. In the second,
    // submitting fails before it has any effect. Each time the form must keep its input, and the
    // third attempt must go on with the request that already exists.
    for (const call of ["Create", "Submit"]) {
      phones.server.faults.add({ path: `/KVB/GEN/WFE/${call}`, status: 500, isExecutedFirst: call === "Create" });
      await tapBar(employee, "Submit");
      await closeBox(employee);
      expect(await employee.inputValue('[data-field="用印信息_文件名称"] input')).toBe("断线协议");
    }
    // Two quick taps must count as one submission too; the count below would show a second
    // request.
    await employee.dblclick('.bottom-bar >> visible=true >> text="Submit"');
    await employee.waitForSelector(".record");
    await expectFirstState(employee).toBe("Submitted");
    expect(ownRequests().length).toBe(countBefore + 1);

    await openLists(manager, "My Approvals");
    await manager.click(".record >> nth=0");
    await waitForRequest(manager, "断线协议");
    // only the response is lost: the second tap must not approve the next step
    phones.server.faults.add({ path: "/KVB/GEN/WFE/Approve", status: 500, isExecutedFirst: true });
    await decide(manager, "Approve");
    await closeBox(manager);
    await manager.click(".approve-page >> text=OK");
    await manager.waitForSelector(".approve-page", { state: "hidden" });
    const [request] = ownRequests();
    // One decision and step 1. If the repeated tap had approved again, there would be two
    // decisions.
    expect([request!.decisions.length, request!.step]).toEqual([1, 1]);
  });
});

describe("long lists", () => {
  it("load further rows in both directions without gaps, also after an error", async () => {
    const page = await open("employee");
    await openLists(page);
    await waitForLists(page);
    const rows = page.locator(".request-lists .record");
    // The page holds a limited number of rows and drops others, so the texts are collected across
    // many scrolls. Equal texts would count once, so rows must differ for the size to reach the
    // number of requests.
    const seen = new Set<string>();
    const hasFailed = page.waitForResponse((response) => response.status() === 500);
    phones.server.faults.add({ path: "/KVB/GEN/WFE/RetriveList", status: 500 });
    const scrollDown = async () => {
      // Going up to the seventh row from the end first lets the view move again when it already
      // stands at the end, as after the failed load.
      await rows.nth(-7).scrollIntoViewIfNeeded();
      await rows.last().scrollIntoViewIfNeeded();
      // not `innerText`, because it has no line breaks if the row has just been removed
      for (const text of await rows.allTextContents()) seen.add(text);
      return seen.size;
    };
    // A gap would keep the number of seen rows below the store's count, and the poll would time
    // out.
    await expect.poll(scrollDown, { timeout: 60_000 }).toBe(ownRequests().length);
    // Proves that the planned failure really happened during the scrolling.
    await hasFailed;
    expect(await page.locator(".message-box").count()).toBe(0);
    expect(await rows.count()).toBeLessThanOrEqual(100);
    const last = await rows.last().innerText();
    const scrollUp = async () => {
      await rows.first().scrollIntoViewIfNeeded();
      return rows.last().innerText();
    };
    // As earlier rows return at the top, rows at the bottom must be dropped, so the last row
    // changes.
    await expect.poll(scrollUp, { timeout: 60_000 }).not.toBe(last);
  });

  // Opens the query form from the menu, sets one criterion and applies it. It doesn't wait for the
  // filtered rows.
  async function query(page: Page, name: string, value: string): Promise<void> {
    await page.click(".request-lists .icon-more");
    await page.click(".choice-sheet >> text=Query");
    await page.click(`.query-form >> text=${name}`);
    await page.click(`.choice-sheet >> text=${value}`);
    await page.click(".query-form >> text=OK");
  }

  it("show only rows that match the filter", async () => {
    const page = await open("employee");
    await openLists(page);
    await query(page, "State:", "Rejected");
    await expectFirstState(page).toBe("Rejected");
    const states = await page.locator(".record .strip b:first-of-type").allInnerTexts();
    // An empty list would pass this check too, but the poll above has already found a rejected
    // row.
    expect(states.filter((state) => ["Submitted", "Approved", "Uncommitted"].includes(state))).toEqual([]);
  });

  it("show the active filter, which can be cleared", async () => {
    const page = await open("employee");
    await openLists(page);
    // The employee has no request of this scheme, so the list is empty and the bar with the filter
    // can be checked alone.
    await query(page, "Scheme:", "离职手续");
    await page.waitForSelector(".empty");
    expect(await page.innerText(".query-in-force")).toMatch(/^Scheme: 离职手续\s+Category: My Request\s+Clear Query$/);
    await page.click(".query-in-force >> text=Clear Query");
    await page.waitForSelector(".record");
    await page.waitForSelector(".query-in-force", { state: "detached" });
  });
});
