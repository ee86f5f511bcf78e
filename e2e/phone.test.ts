/*
 * Drives the phone app from end to end against a practice server that runs in the same process.
 * The server and the installed app are shared by the tests in their given order: the first test
 * logs in, the following ones start the app with the saved login, and the last one logs out. A
 * test acts through the page or the phone's own controls, arranges failures and data directly on
 * the server, and reads the outcome from `app.state`, which records what reached the phone's side.
 * Since this state outlives a test, changes such as being offline or a pending fault must be
 * undone before the next one.
 */
import { randomBytes } from "node:crypto";
import { existsSync } from "node:fs";
import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import type { PracticeServer } from "../server/practice.ts";
import { RequestState, requestStoreOf } from "../server/requests.ts";
import { names, openWith } from "./conversations.ts";
import { closeBrowser, startServer } from "./harness.ts";
import { hostOf, logIn, PhoneApp, patience } from "./phone-app.ts";

let server: PracticeServer;
let app: PhoneApp;
beforeAll(async () => {
  server = await startServer();
  app = await PhoneApp.install();
});
afterAll(async () => {
  await app.remove();
  await closeBrowser();
  await server.close();
});
afterEach(() => {
  // `splice(0)` empties the list while handing over its content, so a complaint fails only the
  // test that caused it and not the following ones too.
  expect(app.complaints.splice(0)).toEqual([]);
  // server and phone have the same files, so there must be no update
  expect(existsSync(join(app.state.disk, "DATA/client"))).toBe(false);
});

/**
 * Reads the value again until the matcher accepts it or the time runs out. The result has to be
 * awaited, or the test would go on without the check.
 */
const eventually = <T>(read: () => T | Promise<T>) => expect.poll(read, { timeout: patience });
const employee = () => [...server.company.people.values()].find(({ account }) => account?.login === "employee")!;
const mainList = (page: Page) => page.locator("#idListRequestAndApproval").waitFor();

/** Sends a message from the manager, and waits for the notification on the phone. */
async function notifiedOf(text: string) {
  // Gets a session for the manager without a second browser. Only the part before the first
  // semicolon goes back as the cookie: "name=value; Path=/" becomes "name=value".
  const login = await fetch(`${server.url}/practice/as/manager`);
  const headers = { Cookie: login.headers.get("set-cookie")!.split(";")[0]!, "Content-Type": "text/ini" };
  // The text goes into the body as it is, one field per line, so it must not contain a line break.
  const body = `To:QWORD=${employee().id}\r\nBody:STRING=${text}\r\n`;
  const lastText = () => app.state.notifications.at(-1)?.body ?? "";
  // messages before the first long poll raise no notification, so send again
  const write = async () => {
    // Sends only while the last notification lacks the text, at most once per poll of 2 seconds.
    // The same message can therefore arrive several times, which is why the callers look for the
    // `.last()` match.
    if (!lastText().includes(text)) await fetch(`${server.url}/KVB/GEN/IM/SendTxt`, { method: "POST", headers, body });
    return lastText();
  };
  await expect.poll(write, { timeout: patience, interval: 2000 }).toContain(text);
  return app.state.notifications.at(-1)!;
}

test("only the first start asks for the host and the login", async () => {
  let page = await app.start();
  await page.locator("#idResetHostName").fill("127.0.0.1:1");
  // The wait begins before the click, so that a dialog that opens at once isn't missed.
  const refused = page.waitForEvent("dialog");
  await page.locator("#idResetHostOkBtn").click();
  const box = await refused;
  expect(box.message()).toBe("Specified host does not providing RA VIV service");
  await box.accept();
  // The spaces around the host must not be kept: after the next start, the field has to show
  // exactly `hostOf(server)`.
  await logIn(page, ` ${hostOf(server)} `);
  // Compares only the part after the last underscore, so a key such as "x_login" counts as
  // "login". The sort makes the order in which the keys were stored irrelevant.
  expect([...app.state.secrets.keys()].sort().map((key) => key.split("_").at(-1))).toEqual(["bsha1", "login", "uname"]);
  expect([...app.state.values.keys()]).not.toContain("bsha1");
  // without a network the host is rejected, but stays in the field
  app.state.http.isOffline = true;
  page = await app.start();
  await (await page.waitForEvent("dialog")).accept();
  await eventually(() => page.locator("#idResetHostName").inputValue()).toBe(hostOf(server));
  // This third start gets no login from the test. It reaches the main list only if the failed
  // start has kept both the host and the saved login.
  app.state.http.isOffline = false;
  page = await app.start();
  await mainList(page);
});

test("pictures load with the session, and an expired session is renewed silently", async () => {
  const logo = await (await fetch(`${server.url}/images/app/logo.png`)).arrayBuffer();
  // `mayRead` allows every user, so the picture depends on a valid session and not on the rights
  // to this file.
  const file = { id: "77", name: "me.png", type: "image/png", content: Buffer.from(logo), mayRead: () => true };
  server.company.files.set("77", file);
  employee().portraitFileId = "77";
  const page = await app.start();
  const portrait = page.locator("#idMainNavLoginUserPortraitImg");
  // The width is 0 until the browser has decoded the picture. Asking for more than 1 also rules
  // out a placeholder of a single pixel.
  await eventually(() => portrait.evaluate((one: HTMLImageElement) => one.naturalWidth)).toBeGreaterThan(1);
  // The phone still holds its old cookie, which the server no longer accepts. The tap that follows
  // makes the page work with this expired session.
  server.sessions.endAllSessions();
  await page.click("#idMainNavWrap");
  // Looks up the phone's current cookie on the server. This becomes true only when the phone has
  // stored the id of a new session of the same user.
  const isLive = () => server.sessions.userOf(app.state.http.cookies.get("QXFE_SID") ?? "") === employee();
  await eventually(isLive).toBe(true);
  expect(page.url()).toContain("/mobile/main.html");
});

test("the back button closes the keyboard, then goes back, then leaves the app", async () => {
  const page = await app.start();
  await page.click("#idListRequestAndApproval");
  await page.waitForSelector("#idListRequestAndApproval", { state: "hidden" });
  await app.showKeyboard();
  await app.pressBack();
  // Nothing should happen here, so there is no event to wait for. The pause gives a wrong step
  // back the time to show the main list before the check.
  await page.waitForTimeout(400);
  expect(await page.locator("#idListRequestAndApproval").isVisible()).toBe(false);
  await app.pressBack();
  await mainList(page);
  expect(app.state.handedOver).not.toContain("background");
  await app.pressBack();
  await eventually(() => app.state.handedOver).toContain("background");
});

test("a tapped notification opens its conversation, also when the tap starts the app", async () => {
  let page = await app.start();
  await mainList(page);
  await app.tapNotification(await notifiedOf("While it runs"));
  await page.locator(".message >> text=While it runs").last().waitFor();
  // Two steps lead back: the first removes the conversation, the second brings the main list.
  await app.pressBack();
  await page.waitForSelector(".talk-page", { state: "detached" });
  await app.pressBack();
  await mainList(page);
  const later = await notifiedOf("While it does not");
  // With `false`, the tap comes before the start below. The new page then has to open the
  // conversation without a click from the test.
  await app.tapNotification(later, false);
  page = await app.start();
  await page.locator(".message >> text=While it does not").last().waitFor();
  // third-party modules add their listeners when their views have loaded
  const heard = await page.evaluate(() => {
    const heard: unknown[] = [];
    const { appNative } = globalThis as unknown as { appNative: { RegistNotificationCb(fn: unknown): void } };
    // The list is returned right after this call. It contains the id only if the callback runs
    // during the registration, so a late listener must get the earlier tap at once, and only once.
    appNative.RegistNotificationCb(({ id }: { id: string }) => heard.push(id));
    return heard;
  });
  expect(heard).toEqual(["1"]);
});

test("a tapped notification opens its request; back leads to the lists", async () => {
  const page = await app.start();
  await mainList(page);
  const [own] = requestStoreOf(server.company).listRequests(employee(), {
    nExportFor: 0,
    nState: RequestState.rejected,
  });
  // Built by hand, because only the request's id in `extra.data` matters here. The lists were
  // never opened, yet the first step back must lead to them.
  await app.tapNotification({ id: 4, extra: { data: own!.id } });
  await page.waitForSelector("#idEditWorkFlowPnl");
  await app.pressBack();
  await page.waitForSelector(".request-lists");
  await app.pressBack();
  await mainList(page);
});

test("a new request stays open while the user answers a message", async () => {
  const page = await app.start();
  await page.click("#idListRequestAndApproval");
  await page.click('.bottom-bar >> visible=true >> text="New Request"');
  await page.click("#idEditWorkFlowScheme");
  await page.click(".pick-page >> text=用印申请");
  await page.fill("textarea[name=Remarks]", "half a request");
  // The conversation opens on top of the unfinished form. Going back from it ends at the main
  // list, and the tap on the requests entry must then return to the form instead of the lists.
  await app.tapNotification(await notifiedOf("A question"));
  await page.locator(".message >> text=A question").last().waitFor();
  await app.pressBack();
  await page.waitForSelector(".talk-page", { state: "detached" });
  await app.pressBack();
  await mainList(page);
  await page.click("#idListRequestAndApproval");
  await eventually(() => page.inputValue("textarea[name=Remarks]")).toBe("half a request");
  // back asks whether to save, then leads to the lists and to the main list
  await app.pressBack();
  await page.click(".message-box >> text=Don't save");
  await page.waitForSelector(".request-lists");
  await app.pressBack();
  await mainList(page);
});

test("the login sends the push token, and a tapped push opens its view", async () => {
  const page = await app.start();
  await mainList(page);
  await eventually(() => app.state.http.sent.some((body) => body.includes("token-of-this-phone"))).toBe(true);
  // A push carries its text in the same form of typed lines as the server's messages, and `Type`
  // decides which view opens. The second push is tapped while the first one's view is still open.
  await app.tapPush("Type:STRING=todo.add\r\n");
  await page.locator("#idListRequestAndApproval").waitFor({ state: "hidden" });
  await page.getByText("Todo").first().waitFor();
  await app.tapPush("Type:STRING=im.msg\r\n");
  await page.locator(".conversation-row").first().waitFor();
});

test("links open in the phone's browser; a voice message is recorded and sent", async () => {
  const page = await app.start();
  await mainList(page);
  await openWith(page, names.manager);
  await page.locator(".message a[href*=gauges]").click();
  await eventually(() => app.state.handedOver.at(-1)).toMatch(/^https?:\/\/www\.example\.com\/gauges/);
  await page.getByRole("button", { name: "Voice message" }).click();
  await page.getByRole("timer").waitFor();
  // Going back during a recording doesn't discard it but raises a dialog, and its OK leads to the
  // sent message.
  await app.pressBack();
  await page.getByRole("dialog").getByText("OK").click();
  const sent = page.locator(".message.own .message-voice").last();
  await sent.waitFor();
  expect(await sent.innerText()).toContain("7");
  const [file] = [...server.company.files.values()].slice(-1);
  // The name consists of 14 digits and the extension, and the type is "audio/mpeg" although the
  // extension is m4a.
  expect(file).toMatchObject({ type: "audio/mpeg", name: expect.stringMatching(/^\d{14}\.m4a$/) });
});

test("a recording that can't start, for example during a phone call, shows an error", async () => {
  const page = await app.start();
  await mainList(page);
  await openWith(page, names.manager);
  // Set only now, so that the start and the conversation work normally. It is taken back below,
  // because the next tests use the same phone.
  app.state.trouble = { plugins: ["VoiceRecorder.startRecording"], how: "fails" };
  await page.getByRole("button", { name: "Voice message" }).click();
  await page.getByText("The recording failed").waitFor();
  app.state.trouble = null;
  await page.getByRole("alertdialog").getByRole("button").click();
});

test("a film is uploaded from the phone's disk, also after the server has refused it once", async () => {
  const page = await app.start();
  await mainList(page);
  await openWith(page, names.manager);
  // Random bytes make the final comparison strict: a missing, repeated or swapped part of the
  // upload would change the content.
  app.state.photo = randomBytes(8_000_000);
  server.faults.add({ path: "/KVB/GEN/IM/SendAtt", status: 413 });
  await page.locator(".talk-bar .file-pick").click();
  await page.getByText("Select a file").click();
  await page.getByRole("alertdialog").getByText("too large").waitFor();
  await page.getByRole("alertdialog").getByRole("button").click();
  await page.click(".message-retry");
  await page.waitForSelector(".message.failed", { state: "detached" });
  expect([...server.company.files.values()].at(-1)!.content.equals(app.state.photo)).toBe(true);
  // Polled, because the temporary copy may be removed a little later than the message loses its
  // failed state.
  await eventually(() => readdir(join(app.state.disk, "CACHE/uploads"))).toEqual([]);
});

test("an attachment is downloaded once and opened in another app", async () => {
  const page = await app.start();
  await mainList(page);
  const content = Buffer.from("A plan");
  server.company.files.set("88", { id: "88", name: "plan.pdf", type: "application/pdf", content, mayRead: () => true });
  const view = () =>
    page.evaluate(() => {
      const { appNative } = globalThis as unknown as { appNative: { ViewAtt(o: object): Promise<void> } };
      const url = "/KVB/GEN/ATT/Retrive?att_id=88";
      return appNative.ViewAtt({ attId: "88", fileName: "88.pdf", type: "application/pdf", url });
    });
  const opened = () => app.state.handedOver.filter((one) => one.endsWith("/88.pdf"));
  server.faults.add({ path: "/KVB/GEN/ATT/Retrive", status: 500 });
  // Registered before the call, because the failed download reports its error in a dialog while
  // `view` is still running.
  page.once("dialog", (box) => void box.accept());
  await view();
  expect(opened()).toEqual([]);
  await view();
  expect(await readFile(opened()[0]!.slice(7), "utf8")).toBe("A plan");
  // A new download would now fail. The second opened file therefore proves that the stored copy
  // was used.
  server.faults.add({ path: "/KVB/GEN/ATT/Retrive", status: 500 });
  await view();
  expect(opened()).toHaveLength(2);
  // The last fault was never met, so it is still waiting. Without this line it would hit the next
  // test, which downloads from the same path.
  server.faults.clear();
});

test("a link to an attachment opens the file", async () => {
  const page = await app.start();
  await page.click("#idListRequestAndApproval");
  await page.click(".request-lists >> text=My Requests");
  await page.click('.record:has-text("Submitted") >> nth=0');
  await page.click(".request-view .title-bar >> text=Diz");
  const content = Buffer.from("A list");
  server.company.files.set("89", { id: "89", name: "list.txt", type: "text/plain", content, mayRead: () => true });
  await page.fill(".thread textarea", "[list.txt](/KVB/GEN/ATT/Retrive?att_id=89)");
  await page.click(".thread >> text=Post");
  await page.click(".post >> text=list.txt");
  // The local file is named after the attachment's id, so it is 89.txt and not list.txt.
  await eventually(() => app.state.handedOver.at(-1)).toMatch(/^file:.*\/89\.txt$/);
});

test("logging out removes the saved login, and the user can choose another host", async () => {
  // The spies are in place before the start, so the start too has to reuse the running session
  // instead of logging in.
  const [begin, end] = [vi.spyOn(server.sessions, "beginLogin"), vi.spyOn(server.sessions, "endSession")];
  const asksForNews = () => app.state.http.sent.filter((body) => body.startsWith("Last:")).length;
  const before = asksForNews();
  // the long poll gets a 401 before the logout request gets its response
  server.faults.add({ path: "/KVB/Auth/Logout", isExecutedFirst: true, staysUnanswered: true });
  // Not awaited here: the promise goes to the fault below, which holds back the 401 until the
  // server has ended the session.
  const responseBlocker = vi.waitFor(() => expect(end).toHaveBeenCalled(), patience);
  server.faults.add({ path: "/KVB/LCore/Wait", status: 401, responseBlocker });
  const page = await app.start();
  await mainList(page);
  // Makes sure that a long poll has been sent since the start before the logout begins. Only the
  // growth counts, because `sent` can hold older requests.
  await eventually(asksForNews).toBeGreaterThan(before);
  await page.getByLabel("Logout").first().click();
  await page.getByRole("alertdialog").getByRole("button").last().click();
  await page.locator("#idLoginUserName").waitFor();
  expect(begin).not.toHaveBeenCalled();
  expect(app.state.http.cookies.get("QXFE_SID")).toBeUndefined();
  expect([...app.state.secrets.keys()].filter((key) => !key.endsWith("login"))).toEqual([]);
  await page.click("#idResetHostBtn");
  await page.locator("#idResetHostName").waitFor();
  await eventually(() => app.state.values.get("qx_domain")).toBe("");
});
