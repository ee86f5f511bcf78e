/** Several users and hosts on one phone: nobody sees files or notifications of another user. */
import { existsSync } from "node:fs";
import { readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { writePhoneAppFileList } from "../scripts/manifests.ts";
import type { Person } from "../server/company.ts";
import { createPracticeServer, type PracticeServer } from "../server/practice.ts";
import { messageStoreOf } from "../server/routes/messages.ts";
import { names, openWith, write } from "./conversations.ts";
import { closeBrowser } from "./harness.ts";
import {
  changeFile,
  chooseHost,
  hostOf,
  logIn,
  logInAs,
  PhoneApp,
  patience,
  smallClient,
  submitLogin,
  updateNow,
  updateTime,
} from "./phone-app.ts";

vi.setConfig({ testTimeout: 2 * updateTime });

/**
 * Id of the person whom `logIn` uses by default.
 */
const employee = 1;
let client: string;
let servers: PracticeServer[];
let app: PhoneApp;

beforeAll(async () => {
  client = await smallClient();
  const start = () => createPracticeServer({ webRoots: [client] });
  // Both hosts live as long as all tests of the file, so a test must undo what it changes on them.
  servers = [await start(), await start()];
  for (const [index, { company }] of servers.entries()) {
    // The same id has another content on each host. A copy that the phone keeps under the id alone
    // would show the wrong payslip.
    const content = Buffer.from(`Payslip of host ${index}`);
    const file = { id: "88", name: "payslip.pdf", type: "application/pdf", content };
    // Just the employee may read the file. If another user sees it, it must have come from a copy
    // on the phone.
    company.files.set("88", { ...file, mayRead: ({ id }) => id === employee });
  }
});
beforeEach(async () => {
  app = await PhoneApp.install(client);
});
afterEach(() => app.remove());
afterAll(async () => {
  await closeBrowser();
  await Promise.all(servers.map((server) => server.close()));
  await rm(client, { recursive: true });
});

const soon = <T>(read: () => T | Promise<T>) => expect.poll(read, { timeout: patience });
const countNotifications = () => app.state.notifications.length;
/** Texts of the alerts that have shown. */
const alerts: string[] = [];

async function start(): Promise<Page> {
  const page = await app.start();
  // Listeners belong to one page, so each start needs its own.
  page.on("dialog", (box) => {
    alerts.push(box.message());
    void box.accept();
  });
  return page;
}

/** Opens an attachment. Returns the content that another app gets, or null if the file wasn't opened. */
async function view(page: Page, file: object = {}): Promise<string | null> {
  const { handedOver } = app.state;
  const before = handedOver.length;
  // The function runs in the page and can't see variables of the test. `file` is therefore passed
  // as an argument, and its fields replace the defaults.
  await page.evaluate((given) => {
    const { appNative } = globalThis as unknown as { appNative: { ViewAtt(o: object): Promise<void> } };
    const url = "/KVB/GEN/ATT/Retrive?att_id=88";
    return appNative.ViewAtt({ attId: "88", fileName: "88.pdf", type: "application/pdf", url, ...given });
  }, file);
  // Looks just at what was added during this call. Older entries would hide that nothing was
  // opened.
  const opened = handedOver.slice(before).at(-1);
  return opened ? readFile(opened.slice(7), "utf8") : null;
}

async function logOut(page: Page): Promise<void> {
  await page.getByLabel("Logout").first().click();
  await page.getByRole("alertdialog").getByRole("button").last().click();
  await page.locator("#idLoginUserName").waitFor();
}

test("logging out removes files and notifications, and each host has its own files", async () => {
  const page = await start();
  await logIn(page, hostOf(servers[0]!));
  expect(await view(page)).toBe("Payslip of host 0");
  // Put directly into the state, as if it had been delivered to the phone.
  app.state.notifications.push({ id: 1, body: "Your salary" });
  await logOut(page);
  await soon(countNotifications).toBe(0);
  await logInAs(page, "manager");
  // The manager may not read this file on the server, and the copy of the employee must be gone.
  expect(await view(page)).toBeNull();
  await logOut(page);
  await page.click("#idResetHostBtn");
  await logIn(page, hostOf(servers[1]!));
  expect(await view(page)).toBe("Payslip of host 1");
  // the session ends, and there is no saved login
  app.state.notifications.push({ id: 1, body: "Your salary" });
  // Without the saved login the app can't start a new session by itself and has to show the login
  // form.
  app.state.secrets.clear();
  servers[1]!.sessions.endAllSessions();
  // fails if the page has already gone to the login form
  await page.click("#idMainNavWrap", { timeout: 2000 }).catch(() => {});
  await page.locator("#idLoginUserName").waitFor();
  await soon(countNotifications).toBe(0);
  // The session's end must remove the files too, although nobody has tapped "Logout".
  await soon(() => existsSync(join(app.state.disk, "CACHE/qxerp.tmp"))).toBe(false);
});

test("an unsent voice message stays when the session ends, and is deleted at logout", async () => {
  const [server] = servers as [PracticeServer];
  // Enough failures for repeated attempts, so the recording stays unsent.
  server.faults.add({ path: "/KVB/GEN/IM/SendAtt", status: 500, times: 20 });
  let page = await start();
  await logIn(page, hostOf(server));
  await openWith(page, names.manager);
  await page.getByRole("button", { name: "Voice message" }).click();
  await page.getByRole("timer").waitFor();
  await page.getByRole("dialog").getByText("OK").click();
  await page.getByRole("alertdialog").getByText("OK").click();
  await page.locator(".message-retry").waitFor();
  // The path at which the simulated recorder stores its clip.
  const clip = join(app.state.disk, "CACHE/AudioRecords/clip.m4a");
  app.state.secrets.clear();
  // With neither a session nor a saved login, the next start must end at the login form.
  server.sessions.endAllSessions();
  page = await start();
  await submitLogin(page, "employee");
  // the page restores the conversation
  await page.locator(".message-retry").waitFor();
  // The same user is back and can still retry, which needs the recording. So the end of a session
  // must not delete it, unlike a logout.
  expect(existsSync(clip)).toBe(true);
  server.faults.clear();
  // The restored conversation covers the main list, where the logout button is.
  while (!(await page.getByLabel("Logout").first().isVisible())) {
    await app.pressBack();
    await page.waitForTimeout(300);
  }
  await logOut(page);
  await soon(() => existsSync(clip)).toBe(false);
});

test("if the login belongs to another user by now, nothing is sent in that user's name, and the page starts again", async () => {
  const [{ company, sessions }] = servers as [PracticeServer];
  const [formerUser, newUser] = [company.findPerson(employee), company.findPerson(3)];
  // After this, the login name of one person leads to the other. A second call restores the first
  // state.
  const swapAccounts = () => {
    [formerUser.account, newUser.account] = [newUser.account!, formerUser.account!];
  };
  const page = await start();
  await logIn(page, hostOf(servers[0]!));
  await openWith(page, names.manager);
  swapAccounts();
  // The server is shared, so the accounts must be swapped back even if an expectation below fails.
  onTestFinished(swapAccounts);
  // Forces the app to log in again with the saved login, which now belongs to the other person.
  sessions.endAllSessions();
  await write(page, "only for you");
  const notice = page.locator(".message-box", { hasText: "has logged in on this device" });
  await notice.waitFor();
  // Searches the conversation with person 2 as the given person sees it.
  const hasMessage = ({ id }: Person) =>
    messageStoreOf(company)
      .listMessages(id, "2")
      .some((message) => JSON.stringify(message).includes("only for you"));
  // The message may appear neither under the former user nor under the new one.
  expect([formerUser, newUser].filter(hasMessage)).toEqual([]);
  await notice.getByRole("button").click();
  // The greeting has the new user's name, so the page has started again with the right person.
  await page.locator(".greeting", { hasText: newUser.name }).waitFor();
});

test("file names can't lead out of the folder of attachments", async () => {
  const page = await start();
  await logIn(page, hostOf(servers[0]!));
  // The file must exist. Otherwise the names below would fail just because there is nothing to
  // open.
  await changeFile(join(app.state.disk, "DATA/private.db"), () => "secret");
  // One name leads to that file, one is the parent folder itself, and one is empty. None of them
  // may open anything.
  for (const fileName of ["../../DATA/private.db", "..", ""]) expect(await view(page, { fileName })).toBeNull();
  const { handedOver } = app.state;
  const before = handedOver.length;
  // The second way to an attachment is a link, where the id carries the path. `void` keeps the new
  // window from becoming the result, which Playwright would try to return.
  await page.evaluate(() => void window.open("/KVB/GEN/ATT/Retrive?att_id=../../DATA/private.db"));
  await soon(() => alerts.at(-1)).toContain("No attachment");
  // The alert alone isn't enough: no file may have reached another app either.
  expect(handedOver.slice(before)).toEqual([]);
});

test("'Update now' repairs damaged files, and keeps the app's own settings", async () => {
  const [settings, sound] = ["mobile/settings.json", "sounds/beep.mp3"];
  const own = { serviceDomains: [".cloud.example"] };
  const read = (file: string) => readFile(join(app.state.pages, file), "utf8");
  const page = await start();
  await chooseHost(page, hostOf(servers[0]!));
  await changeFile(join(app.state.pages, settings), (text) => JSON.stringify({ ...JSON.parse(text), ...own }));
  // The list is written after the settings have changed, so they count as installed. The sound is
  // emptied after that, so it no longer matches the list.
  await writePhoneAppFileList(app.state.pages);
  await logInAs(page, "employee");
  await changeFile(join(app.state.pages, sound), () => "");
  expect(await updateNow(page)).toContain("has been updated");
  // The file was empty, so a size above 1000 shows that its content is back.
  expect((await read(sound)).length).toBeGreaterThan(1000);
  // Compares just the app's own entry, because the other settings may come from the server.
  expect(JSON.parse(await read(settings))).toMatchObject(own);
});
