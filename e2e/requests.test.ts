import type { Page } from "playwright-core";
import { describe, expect, it } from "vitest";
import { requestsOf } from "../server/requests.ts";
import { withPhones } from "./phones.ts";
import { waitForLists } from "./request-actions.ts";

/** On the page. */
declare const app: { IMPL: { BASE: { GetWorkFlowMainPnl(): { iCurWf: { stId: string } } } } };

const phones = withPhones();
const open = phones.open;
const own = () => requestsOf(phones.server.company).list(phones.server.company.people.get(1)!, { nExportFor: 0 });

async function openLists(page: Page, list: "My Requests" | "My Approvals" = "My Requests"): Promise<void> {
  await page.click("#idListRequestAndApproval");
  await page.click(`.request-lists >> text=${list}`);
  await page.waitForSelector(".record");
}

const fill = (page: Page, field: string, text: string) => page.fill(`[data-field="${field}"] input`, text);
const tap = (page: Page, text: string) => page.click(`.bottom-bar >> visible=true >> text="${text}"`);
const closeBox = (page: Page) => page.click(".message-box button.main");
const firstState = (page: Page) =>
  expect.poll(() => page.locator(".record >> nth=0").locator(".strip b >> nth=0").innerText());

async function refresh(page: Page): Promise<void> {
  await page.click(".request-lists .icon-more");
  const isAnswered = page.waitForResponse("**/WFE/RetriveList*");
  await page.click(".choice-sheet >> text=Refresh");
  await isAnswered;
}

async function write(page: Page, name: string): Promise<void> {
  await tap(page, "New Request");
  await page.click("#idEditWorkFlowScheme");
  await page.click(".pick-page >> text=用印申请");
  await fill(page, "用印信息_文件名称", name);
  await fill(page, "用印信息_份数", "2");
  await fill(page, "用印信息_用途", "签约");
  await page.click('[data-field="Additional Fields_*印章"]');
  await page.click(".choice-sheet >> text=合同章");
}

async function decide(page: Page, result: "Approve" | "Reject", comments = ""): Promise<void> {
  await tap(page, "Approve...");
  await page.click(`.results >> text=${result}`);
  if (comments) await page.fill(".approve-page textarea", comments);
  await page.click(".approve-page >> text=OK");
}

const shown = (page: Page, name: string) => page.waitForSelector(`#idEditWFERequestInfoOwnerPnl >> text=${name}`);

describe("a request", () => {
  it("is filed with an attachment, decided in two steps by two people, and finished", async () => {
    const [employee, manager, clerk] = [await open("employee"), await open("manager"), await open("hr")];
    const badge = clerk.locator("#idMainNavLoginUserTodoCount");
    const waiting = Number(await badge.innerText());
    await openLists(employee);
    await write(employee, "代理协议");
    await fill(employee, "Additional Fields_单价", "2.5");
    await fill(employee, "Additional Fields_件数", "3");
    await employee.waitForSelector('[data-field="Additional Fields_运费"] >> text=7.5');
    const chooser = employee.waitForEvent("filechooser");
    await employee.click(".attachments .file-pick");
    await (await chooser).setFiles({ name: "a'b.txt", mimeType: "text/plain", buffer: Buffer.from("x") });
    await employee.waitForSelector(".attachments >> text=a'b.txt");
    // the file has brought it to the server
    await employee.click(".request-view .icon-more");
    await employee.waitForSelector('.choice-sheet >> text="Remove"');
    await employee.goBack();
    await tap(employee, "Submit");
    await employee.waitForSelector(".record");
    await firstState(employee).toBe("Submitted");

    await openLists(manager, "My Approvals");
    await manager.click(".record >> nth=0");
    await shown(manager, "代理协议");
    await manager.waitForSelector(".attachments >> text=a'b.txt");
    await decide(manager, "Approve");
    await manager.waitForSelector(".request-lists >> visible=true");

    // the next one in the chain learns of it without asking
    await expect.poll(() => badge.innerText()).toBe(String(waiting + 1));
    await openLists(clerk, "My Approvals");
    await clerk.click(".record >> nth=0");
    await shown(clerk, "代理协议");
    await fill(clerk, "用印登记_登记编号", "A-7");
    await decide(clerk, "Approve");
    await clerk.waitForSelector(".approve-page", { state: "detached" });
    await clerk.click(".request-lists .icon-back");
    await expect.poll(() => badge.innerText()).toBe(String(waiting));

    await refresh(employee);
    await firstState(employee).toBe("Approved");
    await employee.click(".record >> nth=0");
    await employee.waitForSelector("#idEditWFEApproveInfoOwnerPnl >> text=A-7");
    expect(phones.complaints()).toEqual([]);
  });

  it("is rejected with a reason, and renewed once", async () => {
    const [employee, manager] = [await open("employee"), await open("manager")];
    await openLists(employee);
    await write(employee, "旧协议");
    await tap(employee, "Submit");
    await employee.waitForSelector(".record");
    await openLists(manager, "My Approvals");
    await manager.click(".record >> nth=0");
    await shown(manager, "旧协议");
    await decide(manager, "Reject");
    // nothing is sent without a reason
    await manager.fill(".approve-page textarea", "请改用新模板");
    await manager.click(".approve-page >> text=OK");
    await manager.waitForSelector(".approve-page", { state: "detached" });

    await refresh(employee);
    await firstState(employee).toBe("Rejected");
    await employee.click(".record >> nth=0");
    await tap(employee, "Renew from this");
    await employee.waitForSelector('.request-view [data-field="用印信息_文件名称"] input');
    expect(await employee.inputValue('[data-field="用印信息_文件名称"] input')).toBe("旧协议");
    await fill(employee, "用印信息_文件名称", "新协议");
    await tap(employee, "Save");
    await employee.waitForSelector(".record");
    await firstState(employee).toBe("Uncommitted");
  });

  it("is opened from a to-do, and back leads to the to-dos", async () => {
    const manager = await open("manager");
    await manager.click("#idMainNavLoginUserTodoCount");
    await manager.click(".todo-item >> nth=15");
    await manager.waitForSelector("#idEditWFERequestInfoOwnerPnl .form-field");
    await manager.click(".request-view .icon-back");
    await manager.waitForSelector(".todo-item");
    // where the list was left
    expect(await manager.locator(".user-part").evaluate((view) => view.scrollTop)).toBeGreaterThan(100);
    await manager.goBack();
    // not the request that was opened before
    await manager.click("#idListRequestAndApproval");
    await manager.waitForSelector(".request-lists");
  });

  it("is left step by step with the back button, also from the decision", async () => {
    const manager = await open("manager");
    await openLists(manager, "My Approvals");
    await manager.click(".record >> nth=0");
    await tap(manager, "Approve...");
    await manager.waitForSelector(".approve-page");
    for (const view of [".request-view", ".request-lists", "#idMainNavUL"]) {
      await manager.goBack();
      await manager.waitForSelector(view);
    }
  });

  it("asks before what was typed is left, and back from the question leads to it again", async () => {
    const employee = await open("employee");
    await openLists(employee);
    await write(employee, "草稿");
    const before = own().length;
    for (const answer of ["back", "Keep editing", "Don't save"]) {
      await employee.goBack();
      await employee.waitForSelector(".message-box");
      if (answer === "back") await employee.goBack();
      else await employee.click(`.message-box >> text=${answer}`);
      await employee.waitForSelector(".message-box", { state: "detached" });
      await expect.poll(() => employee.locator(".request-view").count()).toBe(answer === "Don't save" ? 0 : 1);
    }
    expect(own().length).toBe(before);
    await employee.goBack();
    await employee.waitForSelector("#idMainNavUL");
  });

  it("is stored as it stands there, also when the cursor stays in a box and the answer is late", async () => {
    const employee = await open("employee");
    await openLists(employee);
    await write(employee, "慢速协议");
    const remarks = employee.locator("textarea[name=Remarks]");
    await remarks.pressSequentially("first");
    let answer = () => {};
    const until = new Promise<void>((resolve) => {
      answer = resolve;
    });
    phones.server.faults.add({ path: "/KVB/GEN/WFE/SaveDraft", until });
    const isSent = employee.waitForRequest("**/SaveDraft*");
    // some phones leave the cursor where it is
    await employee.locator('.bottom-bar >> visible=true >> text="Save"').dispatchEvent("click");
    await isSent;
    await employee.keyboard.type(" second");
    const seen = await remarks.inputValue();
    answer();
    await employee.waitForSelector(".record");
    expect(own()[0]!.remarks).toBe(seen);
  });

  it("that was rejected has one successor, which cites it", async () => {
    const [employee, clerk] = [await open("employee"), await open("hr")];
    await openLists(employee);
    await tap(employee, "New Request");
    await employee.click("#idEditWorkFlowScheme");
    await employee.click(".pick-page >> text=员工申诉");
    await employee.click('[data-field="Appeal_Type"]');
    await employee.click(".choice-sheet >> text=薪资");
    await employee.fill('[data-field="Appeal_Desc"] textarea', "加班未计");
    await tap(employee, "Submit");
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
    const id = await employee.evaluate(() => app.IMPL.BASE.GetWorkFlowMainPnl().iCurWf.stId);
    await tap(employee, "Renew from this");
    const precursor = employee.locator('[data-field="Appeal_Precursor"]');
    await expect.poll(async () => (await precursor.innerText()).replace(/\D/g, "")).toBe(id);
    await tap(employee, "Save");
    await employee.waitForSelector(".record");
    await employee.click(".record >> text=Rejected");
    await tap(employee, "Successor");
    await employee.waitForSelector('.bottom-bar >> visible=true >> text="Submit"');
    // the view that leaves is still on its way out
    await expect.poll(async () => (await precursor.last().innerText()).replace(/\D/g, "")).toBe(id);
  });

  it("is neither lost nor filed twice when the server fails in the middle", async () => {
    const [employee, manager] = [await open("employee"), await open("manager")];
    await openLists(employee);
    await write(employee, "断线协议");
    const before = own().length;
    for (const call of ["Create", "Submit"]) {
      phones.server.faults.add({ path: `/KVB/GEN/WFE/${call}`, status: 500, afterwards: call === "Create" });
      await tap(employee, "Submit");
      await closeBox(employee);
      expect(await employee.inputValue('[data-field="用印信息_文件名称"] input')).toBe("断线协议");
    }
    await employee.dblclick('.bottom-bar >> visible=true >> text="Submit"');
    await employee.waitForSelector(".record");
    await firstState(employee).toBe("Submitted");
    expect(own().length).toBe(before + 1);

    await openLists(manager, "My Approvals");
    await manager.click(".record >> nth=0");
    await shown(manager, "断线协议");
    // the decision is made, its answer is lost: the second tap must not decide the next step
    phones.server.faults.add({ path: "/KVB/GEN/WFE/Approve", status: 500, afterwards: true });
    await decide(manager, "Approve");
    await closeBox(manager);
    await manager.click(".approve-page >> text=OK");
    await manager.waitForSelector(".approve-page", { state: "hidden" });
    const [request] = own();
    expect([request!.decisions.length, request!.step]).toEqual([1, 1]);
  });
});

describe("long lists", () => {
  it("page down and up again without gaps, and go on after a lost page", async () => {
    const page = await open("employee");
    await openLists(page);
    await waitForLists(page);
    const rows = page.locator(".request-lists .record");
    const seen = new Set<string>();
    const isLost = page.waitForResponse((response) => response.status() === 500);
    phones.server.faults.add({ path: "/KVB/GEN/WFE/RetriveList", status: 500 });
    const readOn = async () => {
      await rows.nth(-7).scrollIntoViewIfNeeded();
      await rows.last().scrollIntoViewIfNeeded();
      // a row that leaves the page meanwhile has no lines any more, but the same text
      for (const text of await rows.allTextContents()) seen.add(text);
      return seen.size;
    };
    await expect.poll(readOn, { timeout: 60_000 }).toBe(own().length);
    await isLost;
    expect(await page.locator(".message-box").count()).toBe(0);
    expect(await rows.count()).toBeLessThanOrEqual(100);
    const last = await rows.last().innerText();
    const readUp = async () => {
      await rows.first().scrollIntoViewIfNeeded();
      return rows.last().innerText();
    };
    await expect.poll(readUp, { timeout: 60_000 }).not.toBe(last);
  });

  async function query(page: Page, name: string, value: string): Promise<void> {
    await page.click(".request-lists .icon-more");
    await page.click(".choice-sheet >> text=Query");
    await page.click(`.query-form >> text=${name}`);
    await page.click(`.choice-sheet >> text=${value}`);
    await page.click(".query-form >> text=OK");
  }

  it("show only what a query asks for", async () => {
    const page = await open("employee");
    await openLists(page);
    await query(page, "State:", "Rejected");
    await firstState(page).toBe("Rejected");
    const states = await page.locator(".record .strip b:first-of-type").allInnerTexts();
    expect(states.filter((state) => ["Submitted", "Approved", "Uncommitted"].includes(state))).toEqual([]);
  });

  it("tell what they are searched for, and offer the way back to all rows", async () => {
    const page = await open("employee");
    await openLists(page);
    await query(page, "Scheme:", "离职手续");
    await page.waitForSelector(".empty");
    expect(await page.innerText(".query-in-force")).toMatch(/^Scheme: 离职手续\s+Category: My Request\s+Clear Query$/);
    await page.click(".query-in-force >> text=Clear Query");
    await page.waitForSelector(".record");
    await page.waitForSelector(".query-in-force", { state: "detached" });
  });
});
