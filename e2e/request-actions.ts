/** What people do with requests, each thing up to the tap that does it: for tests of what may go wrong with it. */
import type { Page } from "playwright-core";
import { expect } from "vitest";
import { type Request, requestsOf, State } from "../server/requests.ts";
import { noPush } from "../server/todos.ts";
import { values } from "../server/trees.ts";
import { CConfig } from "../src/core/config.ts";
import type { Phones } from "./phones.ts";

interface Panel {
  iCurWf: { stId: string };
  OnEditWfe(id: string, o: object): Promise<void>;
  ActiveMain(): void;
}
/** On the page. */
declare const app: { IMPL: { BASE: { GetWorkFlowMainPnl(): Panel | null } } };

export interface Action {
  account?: string;
  path: string;
  /** Goes to where one tap does it, with everything typed. */
  prepare(page: Page): Promise<void>;
  tap(page: Page): Promise<void>;
  /** What was typed or chosen shows, while it is not done. */
  inputSelector?: string;
  doneSelector: string;
  /** Whoever has got no answer sees that it is done, and taps no more. */
  noticesSuccess?: true;
  /** It is on its way again by itself when its user has logged in anew. */
  resumesAfterLogin?: true;
  /** How often it has happened on the server. */
  count?(): number;
}

export const typedText = "in the tunnel";
const lists = ".request-lists >> visible=true";

/** The names by which tests reach it come after the main list, and after all types of requests. */
const waitForPanel = (page: Page) =>
  expect.poll(() => page.evaluate("Boolean(globalThis.app?.IMPL?.BASE.GetWorkFlowMainPnl?.())")).toBe(true);

/** Who enters the lists has them brought up to date: a fault would meet that first. Types add to what rows tell. */
export async function waitForLists(page: Page): Promise<void> {
  await waitForPanel(page);
  const asked = (await page.requests()).filter((one) => one.url().includes("/WFE/RetriveList"));
  await Promise.all(asked.map((one) => one.response()));
}

export function requestActions(phones: Phones): Record<string, Action> {
  const book = () => requestsOf(phones.server.company);
  const person = (id: number) => phones.server.company.people.get(id)!;
  const own = () => book().list(person(1), { nExportFor: 0 });
  const word = (page: Page, text: string) => page.click(`.bottom-bar >> visible=true >> text="${text}"`);

  let request: Request;
  function file(state: number): Request {
    const acting = { user: person(1), push: noPush };
    const scheme = book().schemes.find(({ name }) => name === "办公用品申请")!;
    request = book().create(acting, scheme.id);
    const step = state === State.preparing ? "save" : "submit";
    book()[step](acting, request.id, values({ 用品: { 名称: "打印纸", 数量: 1 } }));
    if (state !== State.preparing) request.state = state;
    return request;
  }

  async function open(page: Page, state: number): Promise<void> {
    const { id } = file(state);
    await waitForPanel(page);
    await page.evaluate((one) => app.IMPL.BASE.GetWorkFlowMainPnl()!.OnEditWfe(one, { bIsNeedSetActive: true }), id);
    // what was open before is on its way out
    await expect.poll(() => page.evaluate(() => app.IMPL.BASE.GetWorkFlowMainPnl()!.iCurWf.stId)).toBe(id);
    await expect.poll(() => page.locator(".request-view").count()).toBe(1);
    // people tap their way here: what has just come where the last tap was takes none
    await page.click(".request-view .title-bar >> text=Info");
  }

  const submit = (page: Page) => word(page, "Submit");
  const decide = (result: "Approve" | "Reject"): Action => ({
    account: "manager",
    path: "/KVB/GEN/WFE/Approve",
    async prepare(page) {
      await open(page, State.submitted);
      await word(page, "Approve...");
      await page.click(`.results >> text=${result}`);
      await page.fill(".approve-page textarea", typedText);
    },
    tap: (page) => page.click(".approve-page .buttons >> text=OK"),
    inputSelector: ".approve-page textarea",
    doneSelector: lists,
    count: () => request.decisions.length,
  });

  let before = 0;
  async function openLists(page: Page): Promise<void> {
    await waitForPanel(page);
    if (await page.locator("#idListRequestAndApproval").isVisible()) await page.click("#idListRequestAndApproval");
    else await page.evaluate(() => app.IMPL.BASE.GetWorkFlowMainPnl()!.ActiveMain());
    await page.waitForSelector(`${lists} >> .record`);
    await page.waitForSelector(".request-view", { state: "detached" });
  }

  return {
    "file a new request": {
      path: "/KVB/GEN/WFE/Create",
      async prepare(page) {
        await openLists(page);
        before = own().length;
        await word(page, "New Request");
        await page.click("#idEditWorkFlowScheme");
        await page.click(".pick-page >> text=办公用品申请");
        await page.fill('[data-field="用品_名称"] input', "打印纸");
        await page.fill("textarea[name=Remarks]", typedText);
      },
      tap: submit,
      inputSelector: "textarea[name=Remarks]",
      doneSelector: lists,
      count: () => own().length - before,
    },
    save: {
      path: "/KVB/GEN/WFE/SaveDraft",
      async prepare(page) {
        await open(page, State.preparing);
        await page.fill("textarea[name=Remarks]", typedText);
      },
      tap: (page) => word(page, "Save"),
      inputSelector: "textarea[name=Remarks]",
      doneSelector: lists,
      count: () => Number(request.remarks === typedText),
    },
    submit: {
      path: "/KVB/GEN/WFE/Submit",
      async prepare(page) {
        await open(page, State.preparing);
        await page.fill("textarea[name=Remarks]", typedText);
      },
      tap: submit,
      inputSelector: "textarea[name=Remarks]",
      doneSelector: lists,
      count: () => Number(request.state === State.submitted && request.remarks === typedText),
    },
    approve: decide("Approve"),
    reject: decide("Reject"),
    remove: {
      path: "/KVB/GEN/WFE/Remove",
      prepare: (page) => open(page, State.preparing),
      async tap(page) {
        await page.click(".request-view .icon-more");
        await page.click(".choice-sheet >> text=Remove");
        await page.click(".message-box button.main");
      },
      doneSelector: lists,
      noticesSuccess: true,
      count: () => Number(!own().includes(request)),
    },
    renew: {
      path: "/KVB/GEN/WFE/Create",
      async prepare(page) {
        await open(page, State.rejected);
        before = own().length;
      },
      tap: (page) => word(page, "Renew from this"),
      doneSelector: '.request-view .bottom-bar >> text="Submit"',
      count: () => own().length - before,
    },
    comment: {
      path: "/KVB/GEN/WFE/DIZ/PostMsg",
      async prepare(page) {
        await open(page, State.submitted);
        await page.click(".request-view .title-bar >> text=Diz");
        await page.fill(".thread textarea", typedText);
      },
      tap: (page) => page.click(".thread >> text=Post"),
      inputSelector: ".thread textarea",
      doneSelector: ".post",
      count: () => request.thread.write(new CConfig(), person(1)).ObtainSubkey("Posts").GetAllSubkeys(false).length,
    },
    upload: {
      path: "/KVB/GEN/WFE/ATT/AddTo",
      async prepare(page) {
        await open(page, State.preparing);
        await page.fill("textarea[name=Remarks]", typedText);
      },
      async tap(page) {
        const chooser = page.waitForEvent("filechooser");
        await page.click(".attachments .file-pick");
        await (await chooser).setFiles({ name: "a.txt", mimeType: "text/plain", buffer: Buffer.from("x") });
      },
      inputSelector: "textarea[name=Remarks]",
      doneSelector: ".attachments >> text=a.txt",
      resumesAfterLogin: true,
      count: () => request.files.length,
    },
    "refresh a list": {
      path: "/KVB/GEN/WFE/RetriveList",
      async prepare(page) {
        await openLists(page);
        await waitForLists(page);
      },
      async tap(page) {
        await page.click(".request-lists .icon-more");
        await page.click(".choice-sheet >> text=Refresh");
      },
      doneSelector: ".record",
    },
    "open a request": {
      path: "/KVB/GEN/WFE/Get",
      prepare: openLists,
      tap: (page) => page.click(".record >> nth=0"),
      doneSelector: ".request-view .form-field",
    },
  };
}
