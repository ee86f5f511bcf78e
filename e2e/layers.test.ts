/** When another view comes to the front, the sheets and questions over the previous view close without an answer. */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { RequestState, requestStoreOf } from "../server/requests.ts";
import { names } from "./conversations.ts";
import { hostOf, logIn, PhoneApp, patience, submitLogin } from "./phone-app.ts";
import { withPhones } from "./phones.ts";
import { type Action, requestActions, typedText } from "./request-actions.ts";

const phones = withPhones();
/**
 * Most tests here share this page and start from whatever view the previous test left open. Their
 * first step therefore has to work from any view, as the notifications and `toMainList` do.
 */
let app: PhoneApp;
let page: Page;
beforeAll(async () => {
  app = await PhoneApp.install();
  page = await app.start();
  await logIn(page, hostOf(phones.server));
});
afterAll(() => app.remove());

const person = (login: string) =>
  [...phones.server.company.people.values()].find(({ account }) => account?.login === login)!;
/**
 * Reads the employee's requests in one state directly from the server's store, so that a test can
 * open one by its ID without searching the page.
 */
const own = (nState: number) =>
  requestStoreOf(phones.server.company).listRequests(person("employee"), { nExportFor: 0, nState });

/**
 * Opens a conversation from any view. The notification carries the ID of the other person as text.
 */
const openConversation = async (login: "manager" | "hr") => {
  await app.tapNotification({ id: 1, extra: { data: String(person(login).id) } });
  await page.waitForSelector(`.talk-page .title-bar >> text=${names[login]}`);
  // the previous conversation may still be sliding out
  await expect.poll(() => page.locator(".talk-page").count()).toBe(1);
};
/**
 * Opens the employee's first request in this state. The button tells the states apart: a request
 * in preparation has "Submit", a rejected one "Renew from this". Waiting for it also ensures that
 * the new request is shown and not one of the other state that was open before.
 */
const openRequest = async (nState: number, buttonText: string) => {
  await app.tapNotification({ id: 4, extra: { data: own(nState)[0]!.id } });
  await page.waitForSelector(`.request-view >> text=${buttonText}`);
};

/** The user card shows one of the user's parts, or the card itself. */
const card = ".user-part, .user-card";
/** Goes to the main list from any view: opens the user card, from which one step back leads there. */
async function toMainList(): Promise<void> {
  await app.tapPush("Type:STRING=todo.add\r\n");
  await page.waitForSelector(`:is(${card}) >> visible=true`);
  await app.pressBack();
}

type Actions = Record<"reject" | "approve", Action>;

/**
 * A layer that the triggers have to close. `open` must work from any view, because the previous
 * round ends in the view that its trigger opened. `selector` may match only while the layer is
 * open, as the test waits for it to disappear.
 */
interface TestedLayer {
  open(): Promise<unknown>;
  selector: string;
}
const testedLayers: Record<string, TestedLayer> = {
  "a question": {
    // The question is never answered, so the request in preparation survives and the later rounds
    // and tests can open it again.
    async open() {
      await openRequest(RequestState.preparing, "Submit");
      await page.click(".request-view .icon-more");
      await page.click(".choice-sheet >> text=Remove");
    },
    selector: ".message-box",
  },
  "a sheet": {
    async open() {
      await openConversation("manager");
      await page.click(".talk-bar .file-pick");
    },
    selector: ".choice-sheet",
  },
  "a list to pick from": {
    // The row that leads to the requests is on the main list only, so this one can't start from
    // any view without going there first.
    async open() {
      await toMainList();
      await page.click("#idListRequestAndApproval");
      await page.click('.bottom-bar >> visible=true >> text="New Request"');
      await page.click("#idEditWorkFlowScheme");
    },
    selector: ".pick-page",
  },
  "a picture": {
    async open() {
      await openConversation("manager");
      // Sends a picture only if the conversation has none yet. Later rounds reuse it.
      const picture = page.locator(".message-picture");
      if ((await picture.count()) === 0) {
        await page.click(".talk-bar .file-pick");
        await page.click(".choice-sheet >> text=Select a file");
      }
      await picture.last().click();
    },
    selector: ".van-image-preview",
  },
  "a recording": {
    async open() {
      await openConversation("manager");
      await page.getByLabel("Voice message").click();
    },
    selector: ".recording",
  },
};

/** Events that bring another view to the front. Each function returns a selector of that view. */
const triggers: Record<string, () => Promise<string>> = {
  async "the notification of a message"() {
    // The layers over a conversation belong to the one with the manager, so the one with hr is
    // always another view.
    await openConversation("hr");
    return ".talk-page";
  },
  async "a request that loads slowly"() {
    // The delay keeps the layer on the screen while the request is still loading, so the layer has
    // to close although the new view comes late.
    phones.server.faults.add({ path: "/KVB/GEN/WFE/Get", delayMs: 800 });
    await openRequest(RequestState.rejected, "Renew from this");
    return ".request-view";
  },
  async "a push"() {
    await app.tapPush("Type:STRING=im.msg\r\n");
    return ".conversation-lists";
  },
  async "a to-do"() {
    await app.tapPush("Type:STRING=todo.add\r\n");
    return card;
  },
  async "the session's end"() {
    const employee = person("employee");
    // While the account has another password, a login with the previous one can't succeed, so the
    // login page has to appear. The password must change before the sessions end.
    phones.server.company.createAccount(employee, "employee", "another one");
    phones.server.sessions.endAllSessions();
    phones.server.events.push(employee.id, "Test", "");
    await page.locator("#idLoginUserName").waitFor();
    // Restores the password before the login below, which is given the account's name only. Later
    // tests need it too.
    phones.server.company.createAccount(employee, "employee", "practice");
    await submitLogin(page, "employee");
    // the page may restore the view that was open before, over the main list
    const restoresView = () => page.evaluate(() => sessionStorage.getItem("nextPage"));
    await expect.poll(restoresView, { timeout: patience }).not.toBe("true");
    return ".view";
  },
};

it("an open notice is open again when its view returns; back closes the notice first, and then leaves the view", async () => {
  const news = "text=Information Publishing";
  await page.click(news);
  await page.click(".notice");
  await page.waitForSelector(".layer-page");
  // two steps back lead from the conversation to the main list
  await openConversation("hr");
  await app.pressBack();
  await page.waitForSelector(".conversation-lists");
  await app.pressBack();
  await page.click(news);
  await page.waitForSelector(".layer-page");
  await app.pressBack();
  await page.waitForSelector(".layer-page", { state: "detached" });
  await app.pressBack();
  // A trial click only checks that the row is visible and would receive the tap. It proves that
  // nothing covers the main list, without leaving it.
  await page.click(news, { trial: true });
});

/** Returns whether something is covered by a layer, and whether the focus is in it. */
const readCovered = () =>
  page.evaluate(() => [
    [...document.querySelectorAll("[inert]")].some((one) => one.checkVisibility()),
    document.activeElement?.closest("[inert]") !== null,
  ]);

it.each(Object.keys(triggers))(
  "%s closes each kind of layer",
  async (trigger) => {
    // Five layers with five triggers make 25 combinations. All layers of a trigger run in one
    // test, one after the other, which is why the time limit is a multiple of `patience`.
    for (const [name, { open, selector }] of Object.entries(testedLayers)) {
      await open();
      await page.waitForSelector(selector);
      // Tab doesn't leave the layer
      for (let left = 3; left > 0; left -= 1) await page.keyboard.press("Tab");
      // The name is part of both values so that a failure tells which layer it concerns. While the
      // layer is open, something behind it is inert, and the focus is outside that part.
      expect([name, ...(await readCovered())]).toEqual([name, true, false]);
      const view = await triggers[trigger]!();
      await page.waitForSelector(selector, { state: "hidden" });
      // Several views can be in the document at once, so only a visible one counts. The check
      // after this makes sure that nothing visible has stayed inert.
      await page.click(`${view} >> visible=true >> nth=0`, { trial: true });
      expect([name, ...(await readCovered())]).toEqual([name, false, false]);
    }
  },
  5 * patience,
);

it("an error that the user hasn't read yet stays over another view, and back closes it first", async () => {
  await openRequest(RequestState.preparing, "Submit");
  phones.server.faults.add({ path: "/KVB/GEN/WFE/SaveDraft", status: 500 });
  await page.click('.bottom-bar >> visible=true >> text="Save"');
  const box = page.locator(".message-box");
  await box.waitFor();
  await openConversation("hr");
  // A fixed wait, because nothing is supposed to change: it gives the box time to close by mistake
  // before the check.
  await page.waitForTimeout(300);
  expect([await box.count(), ...(await readCovered())]).toEqual([1, true, false]);
  // One step back takes away the box only. The conversation below stays and can be used again.
  await app.pressBack();
  await box.waitFor({ state: "detached" });
  expect([await page.locator(".talk-page").isVisible(), ...(await readCovered())]).toEqual([true, false, false]);
});

it("the phone's back button closes a box over the main list instead of leaving the app", async () => {
  await toMainList();
  await page.getByLabel("Logout").first().click();
  await page.waitForSelector(".message-box");
  await app.pressBack();
  await page.waitForSelector(".message-box", { state: "detached" });
  expect(app.state.handedOver).not.toContain("background");
});

it("a reload on the main list doesn't reopen a request that a conversation has covered", async () => {
  await openRequest(RequestState.rejected, "Renew from this");
  await openConversation("hr");
  await toMainList();
  // wait, because a step in the browser's history would cancel the reload
  await expect.poll(() => page.evaluate("history.state.mobileClient.depth")).toBe(0);
  await page.reload();
  // wait until the page has restored its views
  await expect.poll(() => page.evaluate(() => Object.values(sessionStorage).join())).not.toContain("requests");
  await page.click("#idListRequestAndApproval", { trial: true });
});

it("the question whether to save closes when another request opens, and the input stays", async () => {
  await openRequest(RequestState.preparing, "Submit");
  // The unsaved text is what makes the next step back ask a question.
  await page.fill("textarea[name=Remarks]", typedText);
  await app.pressBack();
  await page.waitForSelector(".message-box >> text=Don't save");
  await openRequest(RequestState.rejected, "Renew from this");
  await page.waitForSelector(".message-box", { state: "detached" });
  // The rejected request lies over the one in preparation, so going back shows the latter again
  // with its text, which was never saved.
  await app.pressBack();
  await page.waitForSelector('.bottom-bar >> visible=true >> text="Submit"');
  expect(await page.inputValue("textarea[name=Remarks]")).toBe(typedText);
});

it("an approval that another request has covered keeps its text and its result", async () => {
  const manager = await phones.open("manager");
  // Takes each action from a set of its own, so that both can be prepared side by side. The order
  // matters: the rejection is prepared first and then covered by the approval.
  const [{ reject }, { approve }] = [1, 2].map(() => requestActions(phones)) as [Actions, Actions];
  for (const action of [reject, approve]) await action.prepare(manager);
  await approve.tap(manager);
  await expect.poll(approve.count!).toBe(1);
  // After the approval is sent, the covered request is in front again. Its text and its chosen
  // result must come from its own preparation and not from the approval that was just given.
  await manager.click('.bottom-bar >> visible=true >> text="Approve..."');
  expect(await manager.inputValue(".approve-page textarea")).toBe(typedText);
  expect(await manager.getAttribute(".result-1", "aria-checked")).toBe("true");
});
