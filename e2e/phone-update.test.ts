/*
 * Checks how the phone app replaces its own client with the newer build of a server, and what
 * happens if that goes wrong. A small client is installed on a new phone for each test, while one
 * folder with the next build and an additional module is served to all of them. After the login
 * the app downloads what differs and then switches to another folder, which the tests see in
 * `app.state.pages`. Faults and blocked responses of the server fix the moment at which an update
 * fails or finishes. Tests that change the shared folder must restore it.
 */
import { existsSync } from "node:fs";
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { createPracticeServer, type PracticeServer } from "../server/practice.ts";
import { names, openWith } from "./conversations.ts";
import { closeBrowser } from "./harness.ts";
import { copyAsNextBuild } from "./next-build.ts";
import {
  chooseHost,
  damage,
  hostOf,
  laterVersion,
  logIn,
  logInAs,
  PhoneApp,
  smallClient,
  submitLogin,
  updateNow,
  updateTime,
} from "./phone-app.ts";

const notes = "DRes/Plugin/BMOD - E2E Notes";
let client: string;
let folder: string;
let server: PracticeServer;
let app: PhoneApp;

// the server has the next build, with one module more than the phone
beforeAll(async () => {
  client = await smallClient();
  folder = await mkdtemp(join(tmpdir(), "server-"));
  await copyAsNextBuild(client, folder);
  // This module exists just on the server, so its appearance on the phone proves that the new
  // build is running.
  await copyAsNextBuild(join("build/e2e", notes), folder, notes);
});
beforeEach(async () => {
  // A new server for each test, so faults and sessions don't carry over. The folder behind it is
  // shared.
  server = await createPracticeServer({ webRoots: [folder] });
  app = await PhoneApp.install(client);
});
afterEach(async () => {
  await app.remove();
  await server.close();
});
afterAll(async () => {
  await closeBrowser();
  for (const one of [client, folder]) await rm(one, { recursive: true });
});

vi.setConfig({ testTimeout: 2 * updateTime });

const soon = <T>(read: () => T | Promise<T>) => expect.poll(read, { timeout: updateTime });
/** Used to delay a response until the test calls `open`. */
function gate() {
  // The executor of the promise runs at once, so `open` is already the real function when `gate`
  // returns.
  let open = () => {};
  const passed = new Promise<void>((resolve) => {
    open = resolve;
  });
  return { passed, open };
}

/** Waits for the new module's manager, because the main list may show only for a moment. */
const waitForNewModule = (page: Page) =>
  page.waitForFunction(() => {
    // The update reloads the page, and until its scripts have run `mobileClient` or its models may
    // be missing. The exception then means "not yet".
    try {
      const { mobileClient } = globalThis as unknown as { mobileClient: { models(): { notes?: object } } };
      return Boolean(mobileClient.models().notes);
    } catch {
      return false; // the page is still loading
    }
  });

const isMissingFile = (text: string) => /404|Failed to load/.test(text);

test("an update in the background installs a new module, and keeps unsaved input", async () => {
  const typed = gate();
  // Holds back a file of the new module. The update can't finish before the text has been typed,
  // so the input surely exists when the page is replaced.
  server.faults.add({ path: `/${encodeURI(notes)}/fend/mobile/js/view`, responseBlocker: typed.passed });
  const page = await app.start();
  const before = app.state.pages;
  await logIn(page, hostOf(server));
  await openWith(page, names.manager);
  await page.locator(".message-field").fill("half a sentence");
  typed.open();
  // A changed folder shows that the app has switched to the new files.
  await soon(() => app.state.pages).not.toBe(before);
  await waitForNewModule(page);
  await page.locator(".message-field >> text=half a sentence").waitFor();
  const loaded = app.state.http.loaded.map((url) => new URL(url).pathname);
  // only changed files were downloaded, although others have new names
  expect(loaded.filter((path) => !/E2E%20Notes|files\.json/.test(path)).sort()).toEqual([
    "/mobile/login.html",
    "/mobile/main.html",
    "/mobile/settings.json",
  ]);
  // Messages about missing files are tolerated here, all others make the test fail.
  expect(app.complaints.filter((text) => !isMissingFile(text))).toEqual([]);
});

test("a failed update changes nothing, and the next start completes it", async () => {
  // Without `times` the fault is used up by the first update, so the second start gets the file.
  server.faults.add({ path: `/${encodeURI(notes)}/fend/mobile/js/view`, status: 500 });
  const page = await app.start();
  const before = app.state.pages;
  // Awaited from before the login, because the update begins after it and could fail before a
  // later line listens.
  const dialog = page.waitForEvent("dialog", { timeout: updateTime });
  await logIn(page, hostOf(server));
  const box = await dialog;
  expect(box.message()).toMatch(/NotesPanel-\w+\.js/);
  await box.accept();
  // The app still runs from the old folder: a download that is incomplete must not be activated.
  expect(app.state.pages).toBe(before);
  expect(await page.locator("#idListNotes").count()).toBe(0);
  const again = await app.start();
  await again.locator("#idListNotes").waitFor();
});

test("a wrong hash, or a path that leads out of the folder, stops the update", async () => {
  const list = join(folder, notes, "fend/files.json");
  const good = await readFile(list, "utf8");
  // Each case changes the first match in the list: one replaces the start of a hash, the other
  // puts "../../../../" before a file name. The third value is a part of the expected message.
  for (const [from, to, reason] of [
    [/"hash": "\w{4}/, '"hash": "0000', "damaged"],
    [/"file": "/, '"file": "../../../../', "No path"],
  ] as const) {
    // Starts from the good text each time, so the list has one defect and not two.
    await writeFile(list, good.replace(from, to));
    const page = await app.start();
    const dialog = page.waitForEvent("dialog", { timeout: updateTime });
    // Just the first round logs in. The second start finds the saved login and updates without it.
    if (reason === "damaged") await logIn(page, hostOf(server));
    const box = await dialog;
    expect(box.message()).toContain(reason);
    await box.accept();
    expect(app.state.pages).toContain("/app");
  }
  // The folder serves the later tests too, so the list must be valid again.
  await writeFile(list, good);
});

test("on a full phone the update fails with a message and frees its space; with enough space 'Update now' succeeds", async () => {
  const page = await app.start();
  const alerts: string[] = [];
  // Accepts any number of dialogs, because an open one would block the page.
  page.on("dialog", (box) => {
    alerts.push(box.message());
    void box.accept();
  });
  await chooseHost(page, hostOf(server));
  // `SecureStorage` isn't affected and short writes pass, so the login works. Writes of 300
  // characters or more fail.
  app.state.trouble = { plugins: ["CapacitorSQLite", "Filesystem"], how: "nearly full" };
  await logInAs(page, "employee");
  await soon(() => alerts.join()).toContain("No space left");
  // Removing files is possible on a full phone, so the unfinished folder has to disappear.
  await soon(() => existsSync(join(app.state.disk, "DATA/client/next"))).toBe(false);
  await page.click("#idListRequestAndApproval");
  await page.waitForSelector(".request-lists");
  await app.pressBack();
  app.state.trouble = null;
  // Works on the same page without a restart, so the failed attempt must not have left anything
  // that blocks a new one.
  expect(await updateNow(page)).toContain("has been updated");
  await page.locator("#idListNotes").waitFor();
});

test("a conversation that a tapped notification has opened is open again after the update", async () => {
  const opened = gate();
  // Keeps the update waiting until the conversation is open. Otherwise the update could be over
  // first, and the test would prove nothing.
  server.faults.add({ path: `/${encodeURI(notes)}/fend/mobile/js/view`, responseBlocker: opened.passed });
  const before = app.state.pages;
  const manager = [...server.company.people.values()].find(({ account }) => account?.login === "manager")!;
  // The tap comes before the start, so the app is launched by the notification and has to remember
  // it during the choice of the host and the login.
  await app.tapNotification({ id: 1, extra: { data: String(manager.id) } }, false);
  const page = await app.start();
  await chooseHost(page, hostOf(server));
  await submitLogin(page, "employee");
  const title = page.locator(".talk-page .title-bar", { hasText: names.manager });
  await title.waitFor();
  expect(app.state.pages).toBe(before);
  opened.open();
  await soon(() => app.state.pages).not.toBe(before);
  // Without this wait, the title of the old page could satisfy the next line.
  await waitForNewModule(page);
  await title.waitFor();
});

test("if the script of the first page is damaged, the app returns to the files that it was installed with", async () => {
  const installed = app.state.pages;
  const later = await laterVersion(app);
  const page = await app.start();
  // The clock is installed for the whole context, so that the page of the next start has it too.
  await page.context().clock.install();
  // An empty script loads without an error and does nothing. Just the time limit of the page can
  // reveal it.
  await damage(later, /local_select_host.*js$/, () => "");
  // the page waits 15 seconds for its script
  await (await app.start()).clock.fastForward("00:15");
  await soon(() => app.state.pages).toBe(installed);
  // The form for the host appears, so the installed files not only are selected but also run.
  await app.page.locator("#idResetHostName").waitFor();
});
