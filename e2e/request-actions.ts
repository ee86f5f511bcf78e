/** Actions on requests, for tests in which the last tap or its HTTP request fails. */
import type { Page } from "playwright-core";
import { expect } from "vitest";
import { RequestState, requestStoreOf, type StoredRequest } from "../server/requests.ts";
import { skipPush } from "../server/todos.ts";
import { makeTree } from "../server/trees.ts";
import { CConfig } from "../src/core/config.ts";
import type { Phones } from "./phones.ts";
import { tapBar } from "./request-forms.ts";

interface Panel {
  iCurWf: { stId: string };
  OnEditWfe(id: string, o: object): Promise<void>;
  ActiveMain(): void;
}
/** A global of the page. */
declare const app: { IMPL: { BASE: { GetWorkFlowMainPnl(): Panel | null } } };

export interface Action {
  /** The account that performs the action, by default "employee". */
  account?: string;
  /** Path of the HTTP request that performs the action. */
  path: string;
  /** Opens the view and fills it in. After that, `tap` performs the action. */
  prepare(page: Page): Promise<void>;
  tap(page: Page): Promise<void>;
  /** The text field that `prepare` has filled in with `typedText`. */
  inputSelector?: string;
  /** Matches an element that shows when the action has succeeded. */
  doneSelector: string;
  /** True if the client finds out that the action has succeeded, even if the response gets lost. */
  noticesSuccess?: true;
  /** True if the client repeats the action automatically after a new login. */
  resumesAfterLogin?: true;
  /** Returns how many times the server has performed the action. */
  count?(): number;
}

export const typedText = "in the tunnel";
const lists = ".request-lists >> visible=true";

/** Waits for the globals through which tests open requests. They load after the main list and all request types. */
const waitForPanel = (page: Page) =>
  expect.poll(() => page.evaluate("Boolean(globalThis.app?.IMPL?.BASE.GetWorkFlowMainPnl?.())")).toBe(true);

/** Waits until the lists have refreshed. Otherwise their requests would get the failure that a test adds next. */
export async function waitForLists(page: Page): Promise<void> {
  await waitForPanel(page);
  const reads = (await page.requests()).filter((request) => request.url().includes("/WFE/RetriveList"));
  await Promise.all(reads.map((request) => request.response()));
}

export function requestActions(phones: Phones): Record<string, Action> {
  const requests = () => requestStoreOf(phones.server.company);
  const person = (id: number) => phones.server.company.people.get(id)!;
  const ownRequests = () => requests().listRequests(person(1), { nExportFor: 0 });

  let request: StoredRequest;
  function createRequest(state: number): StoredRequest {
    const acting = { user: person(1), push: skipPush };
    const scheme = requests().schemes.find(({ name }) => name === "办公用品申请")!;
    request = requests().createRequest(acting, scheme.id);
    const saveOrSubmit = state === RequestState.preparing ? "saveDraft" : "submitRequest";
    requests()[saveOrSubmit](acting, request.id, makeTree({ 用品: { 名称: "打印纸", 数量: 1 } }));
    if (state !== RequestState.preparing) request.state = state;
    return request;
  }

  async function open(page: Page, state: number): Promise<void> {
    const { id } = createRequest(state);
    await waitForPanel(page);
    await page.evaluate((one) => app.IMPL.BASE.GetWorkFlowMainPnl()!.OnEditWfe(one, { bIsNeedSetActive: true }), id);
    // the view of the previous request may still slide out
    await expect.poll(() => page.evaluate(() => app.IMPL.BASE.GetWorkFlowMainPnl()!.iCurWf.stId)).toBe(id);
    await expect.poll(() => page.locator(".request-view").count()).toBe(1);
    // tap elsewhere, because the tap guard ignores taps on a control that has just appeared under the last tap
    await page.click(".request-view .title-bar >> text=Info");
  }

  const submit = (page: Page) => tapBar(page, "Submit");
  const decide = (result: "Approve" | "Reject"): Action => ({
    account: "manager",
    path: "/KVB/GEN/WFE/Approve",
    async prepare(page) {
      await open(page, RequestState.submitted);
      await tapBar(page, "Approve...");
      await page.click(`.results >> text=${result}`);
      await page.fill(".approve-page textarea", typedText);
    },
    tap: (page) => page.click(".approve-page .buttons >> text=OK"),
    inputSelector: ".approve-page textarea",
    doneSelector: lists,
    count: () => request.decisions.length,
  });

  let countBefore = 0;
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
        countBefore = ownRequests().length;
        await tapBar(page, "New Request");
        await page.click("#idEditWorkFlowScheme");
        await page.click(".pick-page >> text=办公用品申请");
        await page.fill('[data-field="用品_名称"] input', "打印纸");
        await page.fill("textarea[name=Remarks]", typedText);
      },
      tap: submit,
      inputSelector: "textarea[name=Remarks]",
      doneSelector: lists,
      count: () => ownRequests().length - countBefore,
    },
    save: {
      path: "/KVB/GEN/WFE/SaveDraft",
      async prepare(page) {
        await open(page, RequestState.preparing);
        await page.fill("textarea[name=Remarks]", typedText);
      },
      tap: (page) => tapBar(page, "Save"),
      inputSelector: "textarea[name=Remarks]",
      doneSelector: lists,
      count: () => Number(request.remarks === typedText),
    },
    submit: {
      path: "/KVB/GEN/WFE/Submit",
      async prepare(page) {
        await open(page, RequestState.preparing);
        await page.fill("textarea[name=Remarks]", typedText);
      },
      tap: submit,
      inputSelector: "textarea[name=Remarks]",
      doneSelector: lists,
      count: () => Number(request.state === RequestState.submitted && request.remarks === typedText),
    },
    approve: decide("Approve"),
    reject: decide("Reject"),
    remove: {
      path: "/KVB/GEN/WFE/Remove",
      prepare: (page) => open(page, RequestState.preparing),
      async tap(page) {
        await page.click(".request-view .icon-more");
        await page.click(".choice-sheet >> text=Remove");
        await page.click(".message-box button.main");
      },
      doneSelector: lists,
      noticesSuccess: true,
      count: () => Number(!ownRequests().includes(request)),
    },
    renew: {
      path: "/KVB/GEN/WFE/Create",
      async prepare(page) {
        await open(page, RequestState.rejected);
        countBefore = ownRequests().length;
      },
      tap: (page) => tapBar(page, "Renew from this"),
      doneSelector: '.request-view .bottom-bar >> text="Submit"',
      count: () => ownRequests().length - countBefore,
    },
    comment: {
      path: "/KVB/GEN/WFE/DIZ/PostMsg",
      async prepare(page) {
        await open(page, RequestState.submitted);
        await page.click(".request-view .title-bar >> text=Diz");
        await page.fill(".thread textarea", typedText);
      },
      tap: (page) => page.click(".thread >> text=Post"),
      inputSelector: ".thread textarea",
      doneSelector: ".post",
      count: () => request.thread.writeTo(new CConfig(), person(1)).ObtainSubkey("Posts").listSubkeyNames(false).length,
    },
    upload: {
      path: "/KVB/GEN/WFE/ATT/AddTo",
      async prepare(page) {
        await open(page, RequestState.preparing);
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
