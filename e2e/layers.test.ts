/** What lies over a view goes with it, unanswered, whatever brings another one. */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { requestsOf, State } from "../server/requests.ts";
import { names } from "./conversations.ts";
import { hostOf, logIn, PhoneApp, patience, submitLogin } from "./phone-app.ts";
import { withPhones } from "./phones.ts";
import { type Action, requestActions, typed } from "./request-actions.ts";

const phones = withPhones();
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
const own = (nState: number) => requestsOf(phones.server.company).list(person("employee"), { nExportFor: 0, nState });

const openTalk = async (login: "manager" | "hr") => {
  await app.tapNotification({ id: 1, extra: { data: String(person(login).id) } });
  await page.waitForSelector(`.talk-page .title-bar >> text=${names[login]}`);
  // the conversation before may still be on its way out
  await expect.poll(() => page.locator(".talk-page").count()).toBe(1);
};
const openRequest = async (nState: number, word: string) => {
  await app.tapNotification({ id: 4, extra: { data: own(nState)[0]!.id } });
  await page.waitForSelector(`.request-view >> text=${word}`);
};

const card = ".user-part, .user-card";
/** The card of the to-dos is one step above it; after a login its script is still on the way. */
async function toMainList(): Promise<void> {
  await app.tapPush("Type:STRING=todo.add\r\n");
  await page.waitForSelector(`:is(${card}) >> visible=true`);
  await app.pressBack();
}

type Actions = Record<"reject" | "approve", Action>;

interface Top {
  open(): Promise<unknown>;
  shown: string;
}
const tops: Record<string, Top> = {
  "a question": {
    async open() {
      await openRequest(State.preparing, "Submit");
      await page.click(".request-view .icon-more");
      await page.click(".choice-sheet >> text=Remove");
    },
    shown: ".message-box",
  },
  "a sheet": {
    async open() {
      await openTalk("manager");
      await page.click(".talk-bar .file-pick");
    },
    shown: ".choice-sheet",
  },
  "a list to pick from": {
    async open() {
      await toMainList();
      await page.click("#idListRequestAndApproval");
      await page.click('.bottom-bar >> visible=true >> text="New Request"');
      await page.click("#idEditWorkFlowScheme");
    },
    shown: ".pick-page",
  },
  "a picture": {
    async open() {
      await openTalk("manager");
      const picture = page.locator(".message-picture");
      if ((await picture.count()) === 0) {
        await page.click(".talk-bar .file-pick");
        await page.click(".choice-sheet >> text=Select a file");
      }
      await picture.last().click();
    },
    shown: ".van-image-preview",
  },
  "a recording": {
    async open() {
      await openTalk("manager");
      await page.getByLabel("Voice message").click();
    },
    shown: ".recording",
  },
};

/** Each gives what shows then. */
const ways: Record<string, () => Promise<string>> = {
  async "the notification of a message"() {
    await openTalk("hr");
    return ".talk-page";
  },
  async "a request that comes late"() {
    phones.server.faults.add({ path: "/KVB/GEN/WFE/Get", delay: 800 });
    await openRequest(State.rejected, "Renew from this");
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
    phones.server.company.openAccount(employee, "employee", "another one");
    phones.server.sessions.endAll();
    phones.server.events.push(employee.id, "Test", "");
    await page.locator("#idLoginUserName").waitFor();
    phones.server.company.openAccount(employee, "employee", "practice");
    await submitLogin(page, "employee");
    // where the user was is there again, and may cover the main list at once
    const comesBack = () => page.evaluate(() => sessionStorage.getItem("nextPage"));
    await expect.poll(comesBack, { timeout: patience }).not.toBe("true");
    return ".view";
  },
};

it("a page that comes back with its view is a step back of its own", async () => {
  const news = "text=Information Publishing";
  await page.click(news);
  await page.click(".notice");
  await page.waitForSelector(".layer-page");
  // the two steps back from there lead to the main list
  await openTalk("hr");
  await app.pressBack();
  await page.waitForSelector(".conversation-lists");
  await app.pressBack();
  await page.click(news);
  await page.waitForSelector(".layer-page");
  await app.pressBack();
  await page.waitForSelector(".layer-page", { state: "detached" });
  await app.pressBack();
  await page.click(news, { trial: true });
});

/** Whether something is covered, and the cursor in that. */
const covered = () =>
  page.evaluate(() => [
    document.querySelectorAll("[inert]").length > 0,
    document.activeElement?.closest("[inert]") !== null,
  ]);

it.each(Object.keys(ways))(
  "%s",
  async (way) => {
    for (const [name, { open, shown }] of Object.entries(tops)) {
      await open();
      await page.waitForSelector(shown);
      // whoever has no finger stays in it, too
      for (let left = 3; left > 0; left -= 1) await page.keyboard.press("Tab");
      expect([name, ...(await covered())]).toEqual([name, true, false]);
      const front = await ways[way]!();
      await page.waitForSelector(shown, { state: "hidden" });
      await page.click(`${front} >> visible=true >> nth=0`, { trial: true });
      expect([name, ...(await covered())]).toEqual([name, false, false]);
    }
  },
  5 * patience,
);

it("a failure that nobody has read yet stays, and back closes it before anything else", async () => {
  await openRequest(State.preparing, "Submit");
  phones.server.faults.add({ path: "/KVB/GEN/WFE/SaveDraft", status: 500 });
  await page.click('.bottom-bar >> visible=true >> text="Save"');
  const box = page.locator(".message-box");
  await box.waitFor();
  await openTalk("hr");
  await page.waitForTimeout(300);
  expect([await box.count(), ...(await covered())]).toEqual([1, true, false]);
  await app.pressBack();
  await box.waitFor({ state: "detached" });
  expect([await page.locator(".talk-page").isVisible(), ...(await covered())]).toEqual([true, false, false]);
});

it("the phone's back button closes a box over the main list before it leaves the app", async () => {
  await toMainList();
  await page.getByLabel("Logout").first().click();
  await page.waitForSelector(".message-box");
  await app.pressBack();
  await page.waitForSelector(".message-box", { state: "detached" });
  expect(app.state.handedOver).not.toContain("background");
});

it("a request that a conversation has covered doesn't come over the main list on the next page", async () => {
  await openRequest(State.rejected, "Renew from this");
  await openTalk("hr");
  await toMainList();
  // browsers lose a reload that meets the page's step home in their history
  await expect.poll(() => page.evaluate("history.state.mobileClient.depth")).toBe(0);
  await page.reload();
  // nothing waits for them any more
  await expect.poll(() => page.evaluate(() => Object.values(sessionStorage).join())).not.toContain("requests");
  await page.click("#idListRequestAndApproval", { trial: true });
});

it("a question whether to save goes with its request, which stays as it was typed", async () => {
  await openRequest(State.preparing, "Submit");
  await page.fill("textarea[name=Remarks]", typed);
  await app.pressBack();
  await page.waitForSelector(".message-box >> text=Don't save");
  await openRequest(State.rejected, "Renew from this");
  await page.waitForSelector(".message-box", { state: "detached" });
  await app.pressBack();
  await page.waitForSelector('.bottom-bar >> visible=true >> text="Submit"');
  expect(await page.inputValue("textarea[name=Remarks]")).toBe(typed);
});

it("a decision that a notification covers comes back with its words and its result", async () => {
  const manager = await phones.open("manager");
  const [{ reject }, { approve }] = [1, 2].map(() => requestActions(phones)) as [Actions, Actions];
  for (const action of [reject, approve]) await action.begin(manager);
  await approve.tap(manager);
  await expect.poll(approve.count!).toBe(1);
  await manager.click('.bottom-bar >> visible=true >> text="Approve..."');
  expect(await manager.inputValue(".approve-page textarea")).toBe(typed);
  expect(await manager.getAttribute(".result-1", "aria-checked")).toBe("true");
});
