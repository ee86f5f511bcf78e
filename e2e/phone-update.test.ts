import { existsSync } from "node:fs";
import { cp, mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { createPracticeServer, type PracticeServer } from "../server/practice.ts";
import { names, openWith } from "./conversations.ts";
import { closeBrowser } from "./harness.ts";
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

// the server has a module that the phone has never seen
beforeAll(async () => {
  client = await smallClient();
  folder = await mkdtemp(join(tmpdir(), "server-"));
  await cp(join("build/e2e", notes), join(folder, notes), { recursive: true });
});
beforeEach(async () => {
  server = await createPracticeServer({ webRoots: [folder, client] });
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
/** Holds an answer back until the test has done what must come first. */
function gate() {
  let open = () => {};
  const passed = new Promise<void>((resolve) => {
    open = resolve;
  });
  return { passed, open };
}

/** The main list shows for a moment only, but the page has the new module's manager. */
const arrival = (page: Page) =>
  page.waitForFunction(() => {
    try {
      const { mobileClient } = globalThis as unknown as { mobileClient: { models(): { notes?: object } } };
      return Boolean(mobileClient.models().notes);
    } catch {
      return false; // the page is still on its way
    }
  });

const missing = (text: string) => /404|Failed to load/.test(text);

test("a new module arrives beside the running client, and takes nothing along that is being typed", async () => {
  const typed = gate();
  server.faults.add({ path: `/${encodeURI(notes)}/fend/mobile/js/view`, until: typed.passed });
  const page = await app.start();
  const before = app.state.pages;
  await logIn(page, hostOf(server));
  await openWith(page, names.manager);
  await page.locator(".message-field").fill("half a sentence");
  typed.open();
  await soon(() => app.state.pages).not.toBe(before);
  await arrival(page);
  await page.locator(".message-field >> text=half a sentence").waitFor();
  // only what differs was loaded
  expect(app.state.http.loaded.filter((url) => url.includes("/mobile/assets/"))).toEqual([]);
  expect(app.complaints.filter((text) => !missing(text))).toEqual([]);
});

test("an update that breaks off changes nothing, and the next start completes it", async () => {
  server.faults.add({ path: `/${encodeURI(notes)}/fend/mobile/js/view`, status: 500 });
  const page = await app.start();
  const before = app.state.pages;
  const told = page.waitForEvent("dialog", { timeout: updateTime });
  await logIn(page, hostOf(server));
  const box = await told;
  expect(box.message()).toContain("NotesPanel.js");
  await box.accept();
  expect(app.state.pages).toBe(before);
  expect(await page.locator("#idListNotes").count()).toBe(0);
  const again = await app.start();
  await again.locator("#idListNotes").waitFor();
});

test("a file that differs from its hash, or leads out of its folder, stops the update", async () => {
  const list = join(folder, notes, "fend/files.json");
  const good = await readFile(list, "utf8");
  for (const [from, to, reason] of [
    [/"hash": "\w{4}/, '"hash": "0000', "damaged"],
    [/"file": "/, '"file": "../../../../', "No path"],
  ] as const) {
    await writeFile(list, good.replace(from, to));
    const page = await app.start();
    const told = page.waitForEvent("dialog", { timeout: updateTime });
    if (reason === "damaged") await logIn(page, hostOf(server));
    const box = await told;
    expect(box.message()).toContain(reason);
    await box.accept();
    expect(app.state.pages).toContain("/app");
  }
  await writeFile(list, good);
});

test("a phone without room for it says so, goes on as it is, and gets its room back; asked again with room, it updates", async () => {
  const page = await app.start();
  const told: string[] = [];
  page.on("dialog", (box) => {
    told.push(box.message());
    void box.accept();
  });
  await chooseHost(page, hostOf(server));
  app.state.trouble = { plugins: ["CapacitorSQLite", "Filesystem"], how: "nearly full" };
  await logInAs(page, "employee");
  await soon(() => told.join()).toContain("No space left");
  await soon(() => existsSync(join(app.state.disk, "DATA/client/next"))).toBe(false);
  await page.click("#idListRequestAndApproval");
  await page.waitForSelector(".request-lists");
  await app.pressBack();
  app.state.trouble = null;
  expect(await updateNow(page)).toContain("has been updated");
  await page.locator("#idListNotes").waitFor();
});

test("a conversation that the tap at the start has opened is open again after the update", async () => {
  const opened = gate();
  server.faults.add({ path: `/${encodeURI(notes)}/fend/mobile/js/view`, until: opened.passed });
  const before = app.state.pages;
  const manager = [...server.company.people.values()].find(({ account }) => account?.login === "manager")!;
  await app.tapNotification({ id: 1, extra: { data: String(manager.id) } }, false);
  const page = await app.start();
  await chooseHost(page, hostOf(server));
  await submitLogin(page, "employee");
  const title = page.locator(".talk-page .title-bar", { hasText: names.manager });
  await title.waitFor();
  expect(app.state.pages).toBe(before);
  opened.open();
  await soon(() => app.state.pages).not.toBe(before);
  await arrival(page);
  await title.waitFor();
});

test("without its first page's script the app returns to the files that it was installed with", async () => {
  const installed = app.state.pages;
  const later = await laterVersion(app);
  const page = await app.start();
  await page.context().clock.install();
  await damage(later, /local_select_host.*js$/, () => "");
  // the page gives its script some time
  await (await app.start()).clock.fastForward("00:15");
  await soon(() => app.state.pages).toBe(installed);
  await app.page.locator("#idResetHostName").waitFor();
});
