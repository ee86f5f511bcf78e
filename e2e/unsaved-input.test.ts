/** Unsaved input and pending uploads must survive each way in which a page can end. */
import type { Page } from "playwright-core";
import { beforeEach, expect, it } from "vitest";
import { RequestState, requestStoreOf } from "../server/requests.ts";
import { messageStoreOf } from "../server/routes/messages.ts";
import { names, openWith, write } from "./conversations.ts";
import { pressBack } from "./harness.ts";
import { withPhones } from "./phones.ts";
import { begin, tapBar } from "./request-forms.ts";

const phones = withPhones();
const typedText = "See you at";
// a test may have changed the account's language
beforeEach(() => {
  phones.server.company.people.get(1)!.account!.standardSettings.stLocale = "en";
});
const field = (page: Page) => page.locator(".message-field");

/**
 * Goes back twice to reach the page with the settings, so a conversation must be open when this is
 * called. The wait for the load event starts along with the click, because choosing a theme or
 * language reloads the page.
 */
async function chooseIn(page: Page, setting: string): Promise<void> {
  await page.goBack();
  await page.goBack();
  await page.click(".icon-gear");
  await Promise.all([page.waitForEvent("load"), page.click(`text=${setting}`)]);
}

/**
 * Each entry ends the page in its own way. isOpen tells whether the conversation is expected to be
 * open again by itself afterwards; if not, the test opens it.
 */
const ends: Record<string, { end(page: Page): Promise<unknown>; isOpen: boolean }> = {
  "a reload": { end: (page) => page.reload(), isOpen: true },
  "another page, and back": {
    async end(page) {
      await page.goto(`${phones.server.url}/about/en.htm`);
      // a page from the back/forward cache fires no load event
      await pressBack(page);
      await page.waitForURL("**/main.html*", { waitUntil: "commit" });
    },
    isOpen: true,
  },
  "a new theme": { end: (page) => chooseIn(page, "Tech Blue"), isOpen: false },
  "a new language": { end: (page) => chooseIn(page, "简体中文"), isOpen: false },
};

it.each(Object.entries(ends))("a message that was typed but not sent survives %s", async (_, { end, isOpen }) => {
  const page = await phones.open("employee");
  await openWith(page, names.manager);
  await field(page).pressSequentially(typedText);
  await end(page);
  // the conversation opens again only if it was open
  if (!isOpen) {
    await page.waitForSelector("#idListIMsgItem");
    // The list can be in the page while a load mask still covers it, so wait until the mask is
    // gone before clicking.
    await expect.poll(() => page.locator(".loading-w.shown").count()).toBe(0);
    await openWith(page, names.manager);
  }
  await expect.poll(() => field(page).innerText()).toBe(typedText);
  await page.click(".talk-send");
  await page.waitForSelector(`.message.own >> text="${typedText}"`);
  // A second reload checks the opposite: text that has been sent must not come back as unsent
  // input.
  await page.reload();
  await page.waitForSelector("#idListIMsgItem");
  await openWith(page, names.manager);
  expect(await field(page).innerText()).toBe("");
});

it("a reload restores a new request", async () => {
  const page = await phones.open("employee");
  await page.click("#idListRequestAndApproval");
  await page.click('.bottom-bar >> visible=true >> text="New Request"');
  await page.click("#idEditWorkFlowScheme");
  await page.click(".pick-page >> text=办公用品申请");
  await page.fill("textarea[name=Remarks]", typedText);
  await page.reload();
  await expect.poll(() => page.inputValue("textarea[name=Remarks]")).toBe(typedText);
});

/**
 * The wait for the file chooser starts before the click that opens it. The file's content is its
 * own name, so a test can recognize the content on the server.
 */
async function attach(page: Page, place: string, file: string): Promise<void> {
  const [chooser] = await Promise.all([page.waitForEvent("filechooser"), page.click(`${place} .file-pick`)]);
  await chooser.setFiles({ name: file, mimeType: "text/plain", buffer: Buffer.from(file) });
}
const create = "/KVB/GEN/WFE/Create";
const addFile = "/KVB/GEN/WFE/ATT/AddTo";

// Each row gives the path whose response is withheld, whether the server still carries out that
// call, and the button that is tapped meanwhile. For example, create with true means that the
// request exists on the server, but the page never learns of it.
it.each([
  ["before a new request is created", create, false, ""],
  ["after the request was created, but before the response", create, true, ""],
  ["after the file was stored, but before the response", addFile, true, ""],
  ["while the request is being saved", addFile, false, "Save"],
  ["while the request is being submitted", addFile, false, "Submit"],
])("uploads continue if the page reloads %s; each file arrives once", async (_, path, isExecutedFirst, action) => {
  const page = await phones.open("employee");
  // Reads the requests of the employee, user 1, straight from the server's store. The checks below
  // take the first one as the request that this test creates.
  const own = () =>
    requestStoreOf(phones.server.company).listRequests(phones.server.company.people.get(1)!, { nExportFor: 0 });
  const before = own().length;
  await begin(page, "办公用品申请");
  await page.fill('[data-field="用品_名称"] input', typedText);
  await page.fill('[data-field="用品_数量"] input', "1");
  // The fault applies twice, which leaves room for the calls of both files.
  phones.server.faults.add({ path, staysUnanswered: true, isExecutedFirst, times: 2 });
  // Continues only when the first upload's request has gone out, so the reload below interrupts a
  // call that is really under way.
  await Promise.all([page.waitForRequest((one) => one.url().includes(path)), attach(page, ".attachments", "one.txt")]);
  // the form stays usable: a load mask would appear after 200 ms
  await page.waitForTimeout(300);
  await attach(page, ".attachments", "two.txt");
  if (action) await tapBar(page, action);
  // wait until the browser has stored the files
  await page.waitForTimeout(500);
  // Without this, a fault that is left over could also swallow the calls that the page repeats
  // after the reload.
  phones.server.faults.clear();
  await page.reload();
  for (const name of ["one", "two"]) await page.waitForSelector(`.attachments >> text=${name}.txt`);
  expect(await page.inputValue('[data-field="用品_名称"] input')).toBe(typedText);
  // Exactly one request was added, even if the server had created it before the page lost the
  // response. It is still in preparation, so an interrupted "Submit" isn't completed by the reload
  // alone.
  expect([own().length, own()[0]!.state, await page.locator(".message-box").count()]).toEqual([
    before + 1,
    RequestState.preparing,
    0,
  ]);
  await tapBar(page, "Submit");
  await expect.poll(() => own()[0]!.state).toBe(RequestState.submitted);
  // The files may arrive in either order, so the names are sorted. The exact comparison also fails
  // if a file arrives twice.
  expect(
    own()[0]!
      .files.map(([, name]) => name)
      .sort(),
  ).toEqual(["one.txt", "two.txt"]);
});

/** These functions run in the page. Each changes how the page stores a file in the browser's database. */
const stores: Record<string, () => void> = {
  "as a file": () => {},
  "as bytes, because the browser refuses files": () => {
    // The prototype is changed, so the change applies to every object store of the page. It lasts
    // until the reload, which brings back the browser's own put.
    const { put } = IDBObjectStore.prototype;
    IDBObjectStore.prototype.put = function (value, key) {
      // Only a value that is itself a Blob is refused, so the page can still store the same
      // content in another form.
      if (value instanceof Blob) throw new DOMException("BlobURLs are not yet supported", "DataCloneError");
      return put.call(this, value, key);
    };
  },
  "by an earlier version, with the token alone as key": () => {
    const { put } = IDBObjectStore.prototype;
    IDBObjectStore.prototype.put = function (value, key) {
      // The page passes an array as key, with the token as its second element. Storing under the
      // token alone leaves a record like those of the earlier version, which the page must still
      // find after the reload.
      return put.call(this, value, (key as string[])[1]);
    };
  },
};

it.each(Object.entries(stores))("a file that was stored %s is uploaded unchanged after a reload", async (_, store) => {
  const page = await phones.open("employee");
  await page.click("#idListRequestAndApproval");
  await page.click('.record:has-text("Uncommitted") >> nth=0');
  // Must run before the file is attached, because it changes how that file gets stored.
  await page.evaluate(store);
  phones.server.faults.add({ path: addFile, staysUnanswered: true });
  // A random name, which is also the content, tells this file apart from others on the server.
  const name = `${Math.random()}.txt`;
  await Promise.all([page.waitForRequest(/ATT\/AddTo/), attach(page, ".attachments", name)]);
  await page.waitForTimeout(500);
  await page.reload();
  // Lists content and type of the files with this name. The comparison below thus checks that the
  // file arrived once, with its bytes and its type unchanged.
  const uploaded = () =>
    [...phones.server.company.files.values()]
      .filter((file) => file.name === name)
      .map(({ content, type }) => [String(content), type]);
  await expect.poll(uploaded).toEqual([[name, "text/plain"]]);
});

it("a draft with only a resumed upload can be left without a question", async () => {
  const page = await phones.open("employee");
  await page.click("#idListRequestAndApproval");
  await page.click('.record:has-text("Uncommitted") >> nth=0');
  phones.server.faults.add({ path: addFile, staysUnanswered: true });
  await Promise.all([page.waitForRequest(/ATT\/AddTo/), attach(page, ".attachments", "late.txt")]);
  await page.waitForTimeout(500);
  await page.reload();
  // The upload has been resumed once the file shows up again. It isn't input of the user, so going
  // back must reach the list without a question.
  await page.waitForSelector(".attachments >> text=late.txt");
  await page.goBack();
  await page.waitForSelector(".request-lists .record");
  expect(await page.locator(".message-box").count()).toBe(0);
});

it("the upload for a new request continues after the session has expired", async () => {
  const page = await phones.open("employee");
  await begin(page, "办公用品申请");
  phones.server.faults.add({ path: create, status: 401, errorId: "err.websvo.invalid_session" });
  // The test doesn't reload here: the page does so itself when the server rejects the session, and
  // the load event shows it.
  await Promise.all([page.waitForEvent("load"), attach(page, ".attachments", "late.txt")]);
  await page.waitForSelector(".attachments >> text=late.txt");
});

it("a message names the file if the browser has lost it", async () => {
  const page = await phones.open("employee");
  await page.click("#idListRequestAndApproval");
  await page.click('.record:has-text("Uncommitted") >> nth=0');
  phones.server.faults.add({ path: addFile, staysUnanswered: true });
  await Promise.all([page.waitForRequest(/ATT\/AddTo/), attach(page, ".attachments", "gone.txt")]);
  // Deletes the database in which the page keeps files until they are uploaded. The void keeps
  // evaluate from returning the request object.
  await page.evaluate(() => void indexedDB.deleteDatabase("on their way"));
  await page.reload();
  await page.waitForSelector(".message-box >> text=gone.txt");
});

it("the upload for a comment continues when the discussion opens, and the file isn't posted yet", async () => {
  const page = await phones.open("employee");
  await page.click("#idListRequestAndApproval");
  await page.click('.record:has-text("Submitted") >> nth=0');
  await page.click(".request-view .title-bar >> text=Diz");
  // Only the call that adds a file to a comment is held back, so the discussion itself loads as
  // usual.
  phones.server.faults.add({ path: "/KVB/GEN/WFE/DIZ/AddPendAtt", staysUnanswered: true });
  await Promise.all([page.waitForRequest(/AddPendAtt/), attach(page, ".thread", "map.txt")]);
  await page.waitForTimeout(500);
  await page.reload();
  await expect.poll(() => page.locator(".pending >> text=map.txt").count()).toBe(1);
  // The button is no longer busy when the upload has ended. The count is checked before and after
  // this, because the file must stay pending, neither doubled nor posted.
  await page.waitForSelector(".thread .file-pick[aria-busy=false]");
  expect(await page.locator(".pending >> text=map.txt").count()).toBe(1);
});

it("a request that was submitted during the reload opens as submitted, without a question", async () => {
  const page = await phones.open("employee");
  const own = () =>
    requestStoreOf(phones.server.company).listRequests(phones.server.company.people.get(1)!, { nExportFor: 0 });
  await begin(page, "办公用品申请");
  await page.fill('[data-field="用品_名称"] input', typedText);
  await page.fill('[data-field="用品_数量"] input', "1");
  // The server submits the request but never answers, so the page can't know of it when it
  // reloads.
  phones.server.faults.add({ path: "/KVB/GEN/WFE/Submit", staysUnanswered: true, isExecutedFirst: true });
  await tapBar(page, "Submit");
  await expect.poll(() => own()[0]!.state).toBe(RequestState.submitted);
  await page.reload();
  // The form would hold this text as the value of an input. Finding it as text in the request's
  // view shows that the request opened as submitted.
  await page.waitForSelector(`.request-view >> text="${typedText}"`);
  expect(await page.locator(".message-box").count()).toBe(0);
});

it("the user needn't wait for a restored request: it also opens from the list with its unsaved input", async () => {
  const page = await phones.open("employee");
  await page.click("#idListRequestAndApproval");
  await page.click('.record:has-text("Uncommitted") >> nth=0');
  await page.fill("textarea[name=Remarks]", typedText);
  // The reload asks for the request that was open, and this call gets no answer, so the restoring
  // hangs while the user goes on to the list.
  phones.server.faults.add({ path: "/KVB/GEN/WFE/Get", staysUnanswered: true });
  await Promise.all([page.waitForRequest(/WFE\/Get/), page.reload()]);
  await page.click("#idListRequestAndApproval");
  await page.click('.record:has-text("Uncommitted") >> nth=0');
  await expect.poll(() => page.inputValue("textarea[name=Remarks]")).toBe(typedText);
});

it("the page starts with unsaved input of another version", async () => {
  const page = await phones.open("employee");
  // This page has the same origin, and thus the same session storage, but doesn't run the client,
  // so nothing overwrites the entry before the client starts.
  await page.goto(`${phones.server.url}/about/en.htm`);
  await page.evaluate(() => sessionStorage.setItem(`input 1 ${location.origin}`, "{}"));
  await page.goto(`${phones.server.url}/mobile/main.html`);
  await page.waitForSelector("#idListRequestAndApproval");
});

it("after a time zone change the page reloads with the new local times, and restores the conversation", async () => {
  const page = await phones.open("manager");
  await openWith(page, names.employee);
  await write(page, "landed");
  const times = page.locator(".message.own .message-time");
  const before = await times.last().innerText();
  await field(page).pressSequentially(typedText);
  // The time zone is changed through the browser's debugging protocol, which works only in
  // Chromium. Kathmandu is 5 hours and 45 minutes ahead of UTC, so compared with a zone of whole
  // hours the minutes change too.
  const browser = await page.context().newCDPSession(page);
  await browser.send("Emulation.setTimezoneOverride", { timezoneId: "Asia/Kathmandu" });
  // No step of the test reloads the page; it must notice the new zone by itself.
  await page.waitForEvent("load");
  await expect.poll(() => field(page).innerText()).toBe(typedText);
  expect(await times.last().innerText()).not.toBe(before);
});

it("changing the theme waits for a message in flight", async () => {
  const page = await phones.open("employee");
  await openWith(page, names.manager);
  // The delay is long enough for the message to be still under way when the theme is chosen.
  phones.server.faults.add({ path: "/KVB/GEN/IM/SendTxt", delayMs: 2500 });
  await field(page).pressSequentially("on its way");
  await page.click(".talk-send");
  await chooseIn(page, "Lucky Red");
  await page.waitForSelector("#idListIMsgItem");
  await openWith(page, names.manager);
  // The message must have arrived exactly once, and its text must not return to the field as a
  // draft.
  const sent = messageStoreOf(phones.server.company).listMessages(1, "2");
  expect(sent.filter(({ stBody }) => stBody === "on its way").length).toBe(1);
  expect(await field(page).innerText()).toBe("");
});

it("a failed message can be retried after a reload, also if another conversation was open", async () => {
  const page = await phones.open("employee");
  await openWith(page, names.manager);
  // Applies to ten calls, so the message still fails if the client tries again by itself.
  phones.server.faults.add({ path: "/KVB/GEN/IM/SendTxt", closesConnection: true, times: 10 });
  await field(page).pressSequentially("never sent");
  await page.click(".talk-send");
  await page.waitForSelector(".message-retry");
  // Leaves the conversation with the failed message, so that another one is open when the page
  // reloads.
  await page.goBack();
  await openWith(page, names.hr);
  // The server accepts messages again, so the retry after the reload can succeed.
  phones.server.faults.clear();
  await page.reload();
  await page.waitForSelector("#idListIMsgItem");
  await expect.poll(() => page.locator(".loading-w.shown").count()).toBe(0);
  await openWith(page, names.manager);
  await page.click(".message-retry");
  await page.waitForSelector(".message.failed", { state: "detached" });
  const sent = messageStoreOf(phones.server.company).listMessages(1, "2");
  // One copy on the server shows that neither the failed attempts nor the reload has sent the
  // message a second time.
  expect(sent.filter(({ stBody }) => stBody === "never sent").length).toBe(1);
});
