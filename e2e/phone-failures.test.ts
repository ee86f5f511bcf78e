/** Even if plugins fail, don't respond or have no space, users can log in, and never get into another user's account. */
import { existsSync } from "node:fs";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, type ExpectStatic, test, vi } from "vitest";
import { createPracticeServer, type PracticeServer } from "../server/practice.ts";
import { names } from "./conversations.ts";
import { closeBrowser } from "./harness.ts";
import { damage, hostOf, laterVersion, logInAs, PhoneApp, patience, smallClient, typeHost } from "./phone-app.ts";
import type { Trouble } from "./phone-plugins.ts";

/**
 * The concurrent tests share this folder and the server, so they must leave both unchanged. What
 * they damage is a copy on the disk of their own `PhoneApp`.
 */
let client: string;
let server: PracticeServer;
beforeAll(async () => {
  client = await smallClient();
  server = await createPracticeServer({ webRoots: [client] });
  const content = Buffer.from("A plan");
  // `useServices` asks for this id. Every account may read the file, so the check works for
  // whoever is logged in.
  server.company.files.set("88", { id: "88", name: "plan.pdf", type: "application/pdf", content, mayRead: () => true });
  // sessions never end, as if all logout requests got lost
  vi.spyOn(server.sessions, "endSession").mockReturnValue();
});
afterAll(async () => {
  await closeBrowser();
  await server.close();
  await rm(client, { recursive: true });
});

/** Plugins that store parts of the login. */
const stores = ["CapacitorSQLite", "SecureStorage", "Filesystem"];
const others = ["CapacitorCookies", "FileTransfer", "LocalNotifications", "PushKit", "WebView"];
others.push("App", "AppLauncher", "Keyboard", "ScreenOrientation");
const parts = {
  everything: [...stores, ...others],
  "everything that stores no login": others,
  ...Object.fromEntries(stores.map((name) => [name, [name]])),
};
// the slowest cases first
const troubles: Trouble[] = ["never answers", "opens late", "full", "fails"];
/**
 * Four troubles times five parts give 20 cases. "full" drops the plugins that store no login, and
 * "opens late" keeps just the database, so 15 remain. The first filter compares array identity, so
 * `parts` must hold `others` itself, not a copy.
 */
const cases = troubles
  .flatMap((how) => Object.entries(parts).map(([name, plugins]) => ({ name, plugins, how })))
  .filter(({ plugins, how }) => how !== "full" || plugins !== others)
  .filter(({ name, how }) => how !== "opens late" || name === "CapacitorSQLite");

const loginForm = "#idLoginUserName";
const mainList = "#idMainNavWrap";

/** Logs in if there is a login form. Afterwards the main list must show the right user. */
async function enter(page: Page, account: "employee" | "manager"): Promise<void> {
  // Which of the two appears depends on whether the login was kept. `isVisible` doesn't wait, so
  // one of them must be there before it is asked.
  await page.locator(`${loginForm}, ${mainList}`).first().waitFor();
  if (await page.locator(loginForm).isVisible()) await logInAs(page, account);
  // The name matters: the list of another user must not pass.
  await page.locator(mainList, { hasText: names[account] }).waitFor();
}

async function logOut(page: Page): Promise<void> {
  await page.getByLabel("Logout").first().click();
  await page.getByRole("alertdialog").getByRole("button").last().click();
  await page.locator(loginForm).waitFor();
}

/** Notifications and attachments must work if only other plugins fail. */
async function useServices({ page, state }: PhoneApp, expect: ExpectStatic): Promise<void> {
  // True if none of the named plugins is in trouble, and also if there is no trouble at all.
  const works = (...names: string[]) => !names.some((name) => state.trouble?.plugins.includes(name));
  if (works("LocalNotifications")) await expect.poll(() => state.mayNotify, { timeout: patience }).toBe(true);
  if (!works("Filesystem", "FileTransfer")) return;
  await page.evaluate(() => {
    const { appNative } = globalThis as unknown as { appNative: { ViewAtt(o: object): void } };
    const url = "/KVB/GEN/ATT/Retrive?att_id=88";
    appNative.ViewAtt({ attId: "88", fileName: "88.pdf", type: "application/pdf", url });
  });
  // The path ends with the name given to `ViewAtt`, not with the server's "plan.pdf".
  await expect.poll(() => state.handedOver.at(-1), { timeout: patience }).toMatch(/88\.pdf$/);
}

test.concurrent.for(cases)(
  "users can log in and out although plugins fail: $name $how",
  { timeout: 10 * patience },
  async ({ plugins, how }, { expect }) => {
    const app = await PhoneApp.install(client);
    const alerts: string[] = [];
    /** Opens the app, and types the host if the phone couldn't store it. */
    const begin = async (open = app.start()) => {
      const page = await open;
      page.on("dialog", (box) => {
        alerts.push(box.message());
        void box.accept();
      });
      // A full disk can still be read, but the host may never have been written to it, hence the
      // look at the file too.
      const canRead = how === "full" || !app.state.trouble?.plugins.includes("Filesystem");
      if (!canRead || !existsSync(join(app.state.disk, "LIBRARY/notes/host"))) {
        await typeHost(page, hostOf(server));
      }
      return page;
    };
    try {
      app.state.trouble = { plugins, how };
      await enter(await begin(), "employee");
      await useServices(app, expect);

      // now all plugins work
      app.state.trouble = null;
      // The login may or may not have survived the first round; `enter` accepts both.
      const page = await begin();
      await enter(page, "employee");

      // The plugins fail again just when the stored login has to be removed.
      app.state.trouble = { plugins, how };
      await logOut(page);
      // opens the first page again, as after an update
      const next = await begin(app.open());
      // The server's session is still valid and the cookies are kept, so the login form shows that
      // the app itself remembers the logout.
      await next.locator(loginForm).waitFor();
      await enter(next, "manager");
      // After a restart the manager must still be the user, even if remains of the employee's
      // login couldn't be deleted.
      await enter(await begin(), "manager");
      // The one message allowed is that new data can't be saved, and it may come at most once in
      // the whole test.
      expect(alerts.filter((text) => !text.includes("can't save new data"))).toEqual([]);
      expect(alerts.length).toBeLessThan(2);
    } finally {
      await app.remove();
    }
  },
);

/** Runs in the page. Fills its localStorage completely. */
function fillStore(): void {
  // Starts with entries of 4,194,304 characters and adds them under random keys until `setItem`
  // throws, then halves the size. After size 1 not even the smallest entry fits.
  for (let size = 2 ** 22; size >= 1; size /= 2) {
    try {
      for (;;) localStorage.setItem(String(Math.random()), "x".repeat(size));
    } catch {}
  }
}

test.concurrent("with a full localStorage users can log in, and the app keeps its updated files", async ({
  expect,
}) => {
  const app = await PhoneApp.install(client);
  const shortName = hostOf(server).replace("127.0.0.1", "127.1");
  try {
    let page = await app.start();
    await typeHost(page, shortName);
    await enter(page, "employee");
    const folder = await laterVersion(app);
    await page.evaluate(fillStore);
    // the files are checked only once, also if the clock was wrong during the update
    await page.context().clock.setFixedTime("2026-01-01");
    // The browser context outlives the restart, so the new page has the same full storage and the
    // fixed clock.
    page = await app.start();
    await enter(page, "employee");
    // Going back to the installed files would change this path.
    expect(app.state.pages).toBe(folder);
    // Runs in the page. With a full localStorage the mark may be in sessionStorage instead. The
    // fallback text isn't part of the folder's path, so a missing mark fails the test.
    const whole = () => localStorage.getItem("wholeClient") ?? sessionStorage.getItem("wholeClient") ?? "not looked at";
    expect(folder).toContain(await page.evaluate(whole));
    await page.evaluate(fillStore);
    await logOut(page);
    await page.click("#idResetHostBtn");
    await typeHost(page, hostOf(server));
    await enter(page, "manager");
  } finally {
    await app.remove();
  }
});

test.concurrent("the next start repairs only damaged files; a file that is damaged later is repaired when it is needed", async ({
  expect,
}) => {
  const app = await PhoneApp.install(client);
  try {
    let page = await app.start();
    await typeHost(page, hostOf(server));
    await enter(page, "employee");
    const folder = await laterVersion(app);
    const half = (text: string) => text.slice(0, text.length / 2);
    const damaged = [
      await damage(folder, /mobile.main\.html$/, half),
      await damage(folder, /^lpk.en.main\.json$/, half),
      await damage(folder, /assets.requests-.*\.js$/, () => ""),
    ];
    // `splice(0)` empties the log while reading it, so each call returns just the requests since
    // the last one. The leading slash is cut off to match the names that `damage` returns.
    const loaded = () => app.state.http.loaded.splice(0).map((url) => new URL(url).pathname.slice(1));
    // Discards the requests of the first start.
    loaded();
    page = await app.start();
    await enter(page, "employee");
    const client = loaded().filter((file) => /\.(html|js|css)$|^lpk/.test(file));
    // Equality in both directions: each damaged file is loaded again, and no intact one. Sorted,
    // because the order of the requests doesn't matter.
    expect(client.sort()).toEqual(damaged.sort());
    // Needs the script that was emptied above, so it shows that the repaired file works.
    await page.click("#idListRequestAndApproval");
    await page.waitForSelector(".request-lists");

    const settings = await damage(folder, /assets.settings-.*\.js$/, () => "");
    page = await app.start();
    await enter(page, "employee");
    // Listens before the tap, because the page could otherwise reload before anyone waits for it.
    const isNew = page.waitForEvent("load");
    await page.getByLabel("System Settings").click();
    await isNew;
    expect(loaded()).toContain(settings);
    await enter(page, "employee");
    // The first tap led to the reload; this one must open the settings.
    await page.getByLabel("System Settings").click();
    await page.getByText("Update now").waitFor();
  } finally {
    await app.remove();
  }
});
