/**
 * What people do, while the connection and the server fail in every way: they read what happened, what they typed is
 * there, and the same tap does it in the end, once.
 */
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { messagesOf } from "../server/areas/messages.ts";
import type { Fault } from "../server/faults.ts";
import { type Request, requestsOf, State } from "../server/requests.ts";
import { quietly } from "../server/todos.ts";
import { values } from "../server/trees.ts";
import { CConfig } from "../src/core/config.ts";

import { names, openWith, write } from "./conversations.ts";
import { withPhones } from "./phones.ts";

interface Panel {
  iCurWf: { stId: string };
  OnEditWfe(id: string, o: object): Promise<void>;
  showLists(): void;
}
/** On the page. */
declare const app: { IMPL: { BASE: { GetWorkFlowMainPnl(): Panel | null } } };

interface Action {
  account?: string;
  path: string;
  /** Goes to where one tap does it, with everything typed. */
  begin(page: Page): Promise<void>;
  tap(page: Page): Promise<void>;
  /** What was typed or chosen shows, while it is not done. */
  typed?: string;
  done: string;
  /** How a session that is over is told, where the page stays. */
  refusal?: RegExp;
  /** How often it has happened on the server. */
  count?(): number;
}

const phones = withPhones();
const book = () => requestsOf(phones.server.company);
const person = (id: number) => phones.server.company.people.get(id)!;
const own = () => book().list(person(1), { nExportFor: 0 });
const word = (page: Page, text: string) => page.click(`.bottom-bar >> visible=true >> text="${text}"`);
const soon = <T>(ask: () => T) => expect.poll(ask, { timeout: 4000 });
const lists = ".request-lists >> visible=true";

const typed = "in the tunnel";
let request: Request;
function file(state: number): Request {
  const acting = { user: person(1), push: quietly };
  const scheme = book().schemes.find(({ name }) => name === "办公用品申请")!;
  request = book().create(acting, scheme.id);
  const step = state === State.submitted ? "submit" : "save";
  book()[step](acting, request.id, values({ 用品: { 名称: "打印纸", 数量: 1 } }));
  return request;
}

async function open(page: Page, state: number): Promise<void> {
  const { id } = file(state);
  await soon(() => page.evaluate("Boolean(globalThis.app?.IMPL?.BASE.GetWorkFlowMainPnl?.())")).toBe(true);
  await page.evaluate((one) => app.IMPL.BASE.GetWorkFlowMainPnl()!.OnEditWfe(one, { bIsNeedSetActive: true }), id);
  // what was open before is on its way out
  await soon(() => page.evaluate(() => app.IMPL.BASE.GetWorkFlowMainPnl()!.iCurWf.stId)).toBe(id);
  await soon(() => page.locator(".request-view").count()).toBe(1);
}

const submit = (page: Page) => word(page, "Submit");
const decide = (result: "Approve" | "Reject"): Action => ({
  account: "manager",
  path: "/KVB/GEN/WFE/Approve",
  async begin(page) {
    await open(page, State.submitted);
    await word(page, "Approve...");
    await page.click(`.results >> text=${result}`);
    await page.fill(".approve-page textarea", typed);
  },
  tap: (page) => page.click(".approve-page .buttons >> text=OK"),
  typed: ".approve-page textarea",
  done: lists,
  count: () => request.decisions.length,
});

const actions: Record<string, Action> = {
  "file a new request": {
    path: "/KVB/GEN/WFE/Create",
    async begin(page) {
      await openLists(page);
      before = own().length;
      await word(page, "New Request");
      await page.click("#idEditWorkFlowScheme");
      await page.click(".pick-page >> text=办公用品申请");
      await page.fill('[data-field="用品_名称"] input', "打印纸");
      await page.fill("textarea[name=Remarks]", typed);
    },
    tap: submit,
    typed: "textarea[name=Remarks]",
    done: lists,
    count: () => own().length - before,
  },
  save: {
    path: "/KVB/GEN/WFE/SaveDraft",
    async begin(page) {
      await open(page, State.preparing);
      await page.fill("textarea[name=Remarks]", typed);
    },
    tap: (page) => word(page, "Save"),
    typed: "textarea[name=Remarks]",
    done: lists,
    count: () => Number(request.remarks === typed),
  },
  submit: {
    path: "/KVB/GEN/WFE/Submit",
    async begin(page) {
      await open(page, State.preparing);
      await page.fill("textarea[name=Remarks]", typed);
    },
    tap: submit,
    typed: "textarea[name=Remarks]",
    done: lists,
    count: () => Number(request.state === State.submitted && request.remarks === typed),
  },
  approve: decide("Approve"),
  reject: decide("Reject"),
  remove: {
    path: "/KVB/GEN/WFE/Remove",
    begin: (page) => open(page, State.preparing),
    async tap(page) {
      await page.click(".request-view .icon-more");
      await page.click(".choice-sheet >> text=Remove");
      await page.click(".message-box button.main");
    },
    done: lists,
    count: () => Number(!own().includes(request)),
  },
  comment: {
    path: "/KVB/GEN/WFE/DIZ/PostMsg",
    async begin(page) {
      await open(page, State.submitted);
      await page.click(".request-view .title-bar >> text=Diz");
      await page.fill(".thread textarea", typed);
    },
    tap: (page) => page.click(".thread >> text=Post"),
    typed: ".thread textarea",
    done: ".post",
    count: () => request.thread.write(new CConfig(), person(1)).ObtainSubkey("Posts").GetAllSubkeys(false).length,
  },
  upload: {
    path: "/KVB/GEN/WFE/ATT/AddTo",
    async begin(page) {
      await open(page, State.preparing);
      await page.fill("textarea[name=Remarks]", typed);
    },
    async tap(page) {
      const chooser = page.waitForEvent("filechooser");
      await page.click(".attachments .file-pick");
      await (await chooser).setFiles({ name: "a.txt", mimeType: "text/plain", buffer: Buffer.from("x") });
    },
    typed: "textarea[name=Remarks]",
    done: ".attachments >> text=a.txt",
    refusal: /Invalid session/,
    count: () => request.files.length,
  },
  "refresh a list": {
    path: "/KVB/GEN/WFE/RetriveList",
    begin: openLists,
    async tap(page) {
      await page.click(".request-lists .icon-more");
      await page.click(".choice-sheet >> text=Refresh");
    },
    done: ".record",
  },
  "open a request": {
    path: "/KVB/GEN/WFE/Get",
    begin: openLists,
    tap: (page) => page.click(".record >> nth=0"),
    done: ".request-view .form-field",
  },
};

let before = 0;
async function openLists(page: Page): Promise<void> {
  if (await page.locator("#idListRequestAndApproval").isVisible()) await page.click("#idListRequestAndApproval");
  else await page.evaluate(() => app.IMPL.BASE.GetWorkFlowMainPnl()!.showLists());
  await page.waitForSelector(`${lists} >> .record`);
  await page.waitForSelector(".request-view", { state: "detached" });
}

const lost = /Network failure|ERR_CONNECTION_REFUSED/;
type End = "done" | "told" | "back";
type Failure = [name: string, fault: Fault, end: End, text?: RegExp];
const failures: Failure[] = [
  ["busy for a moment", { status: 600, times: 2 }, "done"],
  ["late", { delay: 400 }, "done"],
  ["busy", { status: 600, times: 12 }, "told", /Network failure|The server is busy/],
  ["a session that is over", { status: 401, helpId: "err.websvo.invalid_session" }, "back"],
  ["a host without the service", { status: 410 }, "told"],
  ["an error without a word", { status: 500 }, "told"],
  [
    "an error with its text",
    { status: 500, helpId: "err.websvo.no_right", body: "why" },
    "told",
    /You may not do this/,
  ],
  ["a page of somebody else", { status: 200, body: "<html>Our hotel</html>" }, "told", /did not come from the company/],
  ["a connection lost on the way there", { silent: true, times: 20 }, "told", lost],
  ["a connection lost on the way back", { silent: true, times: 20, afterwards: true }, "told", lost],
  ["no answer", { never: true, afterwards: true }, "told", /No answer from the server yet/],
];

async function meet(page: Page, action: Action, [, fault, end, text = lost]: Failure): Promise<void> {
  const { path, begin, tap, done, refusal, count } = action;
  const isTold = end === "told" || (end === "back" && refusal !== undefined);
  await begin(page);
  if (fault.never) await page.clock.install();
  phones.server.faults.add({ path, ...fault });
  await tap(page);
  if (fault.never) {
    await page.waitForTimeout(300);
    await page.clock.runFor(61_000);
  }
  if (isTold) {
    const told = await page.locator(".message-box", { hasText: end === "back" ? refusal : text }).innerText();
    expect(told).not.toMatch(/\berr\.|undefined|null|\[object/);
    await page.click(".message-box button.main");
    await page.waitForSelector(".message-box", { state: "detached" });
  }
  phones.server.faults.clear();
  if (end !== "done") {
    if (action.typed) await soon(() => page.inputValue(action.typed!)).toBe(typed);
    else if (end === "back" && !count) {
      await page.waitForSelector("#idListRequestAndApproval");
      await begin(page);
    }
    await tap(page);
  }
  await page.waitForSelector(done);
  // a file that is chosen again is another file
  const isAnother = fault.afterwards && action === actions.upload;
  if (count) await soon(count).toBe(isAnother ? 2 : 1);
  expect(await page.locator(".message-box").count()).toBe(0);
}

/** All requests wait for a busy server in one way: it is seen where most is at stake. */
const isSample = (name: string, action: Action) => name !== "busy" || [actions.submit, actions.upload].includes(action);

it.each(Object.entries(actions))("%s", async (_, action) => {
  const page = await phones.open(action.account ?? "employee");
  page.setDefaultTimeout(6000);
  for (const failure of failures.filter(([name]) => isSample(name, action))) {
    await meet(page, action, failure).catch((error) => {
      throw new Error(`${failure[0]}: ${error.message}`);
    });
  }
});

it("a message stands in its conversation, and Retry brings it there once", async () => {
  const page = await phones.open("employee");
  await openWith(page, names.manager);
  for (const [name, fault, end] of failures.filter(([name]) => name !== "busy")) {
    const text = `${name} ${typed}`;
    if (fault.never) await page.clock.install();
    phones.server.faults.add({ path: "/KVB/GEN/IM/SendTxt", ...fault });
    await write(page, text);
    if (fault.never) {
      await page.waitForTimeout(300);
      await page.clock.runFor(61_000);
    }
    if (end === "told") {
      const failed = page.locator(".message.failed", { hasText: text });
      expect(await failed.innerText()).not.toMatch(/\berr\./);
      phones.server.faults.clear();
      await failed.locator(".message-retry").click();
    } else if (end === "back") {
      await soon(() => page.locator(".message-field").innerText()).toBe(text);
      await page.click(".talk-send");
    }
    await page.waitForSelector(`.message.own:not(.failed) >> text=${text}`);
    const arrived = messagesOf(phones.server.company)
      .all(1, "2")
      .filter(({ stBody }) => stBody === text);
    expect([name, arrived.length]).toEqual([name, 1]);
  }
});

it.each<[string, Fault, RegExp]>([
  ["busy", { status: 600 }, /The server is busy/],
  ["an error without a word", { status: 500 }, lost],
  ["an error with its text", { status: 500, helpId: "err.websvo.auth_cd" }, /wait 5 minutes/],
  ["a connection lost", { silent: true, times: 20 }, lost],
  ["no answer", { never: true }, lost],
])("a login that fails keeps name and password: %s", async (_, fault, text) => {
  const { page } = await phones.openPhone();
  await page.fill("#idLoginUserName", "employee");
  await page.fill("#idLoginPs", "practice");
  if (fault.never) await page.clock.install();
  phones.server.faults.add({ path: "/KVB/Auth/LoginAnswer", ...fault });
  await page.click("#idLoginBtn");
  if (fault.never) {
    await page.waitForTimeout(300);
    await page.clock.runFor(61_000);
  }
  await page.locator(".message-box", { hasText: text }).locator("button.main").click();
  phones.server.faults.clear();
  await page.click("#idLoginBtn");
  await page.waitForSelector("#idMainNavUL");
});
