/** The server gets a new build while people use the client. */
import { cp, mkdir, mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page, Request } from "playwright-core";
import { afterAll, beforeEach, expect, it } from "vitest";
import { createPracticeServer } from "../server/practice.ts";
import { copyAsNextBuild } from "./next-build.ts";
import { withPhones } from "./phones.ts";

/** The server's folder. */
let root: string;
/**
 * The server reads the client from a temporary copy, so a test can replace or delete files without
 * touching dist.
 */
const phones = withPhones(async () => {
  root = await mkdtemp(join(tmpdir(), "client-"));
  return createPracticeServer({ webRoots: [root] });
});
// Each test replaces files in the folder, so the current build is copied in again before the next
// one.
beforeEach(() => cp("dist", root, { recursive: true }));
const removeFiles = () => rm(root, { recursive: true });
afterAll(removeFiles);

const views = /\/js\/view\//;
const payslips = "#idListPayRollItem";

/** Opens the main list. The views of modules can't be loaded, so the page needs them later. */
async function openWithoutViews(page: Page): Promise<void> {
  await page.route(views, (route) => route.abort());
  await page.goto(`${phones.server.url}/mobile/main.html`);
  await page.waitForSelector(payslips);
}

it("a page gets only scripts and texts of its own build, also after an update of the server", async () => {
  // Starts at a file that isn't a page of the client, so no view can load before openWithoutViews
  // blocks them.
  const { page } = await phones.openPhone({ account: "employee", path: "/mobile/settings.json" });
  let requested: string[] = [];
  page.on("request", (request: Request) => {
    const { pathname, searchParams } = new URL(request.url());
    // A call for several files names them in file_list, so "/a.js|/b.js" counts as two files;
    // other calls count by their path.
    requested.push(...(searchParams.get("file_list")?.split("|") ?? [pathname]));
  });
  const useClient = async () => {
    await page.click(payslips);
    await page.waitForSelector(".payslip");
    const { id } = JSON.parse(await page.innerText("#buildInfo"));
    const files = requested.filter((file) => /^\/(lpk|DRes)\/.*\.js(on)?$/.test(file));
    expect(files.length).toBeGreaterThan(20);
    // With the ID "x1", each name must contain "-x1.". Only the index of the texts has a name
    // without it.
    expect(files.filter((file) => !file.includes(`-${id}.`))).toEqual(["/lpk/index.json"]);
    return id;
  };
  await openWithoutViews(page);
  await copyAsNextBuild("dist", root);
  // The new build is in place when the views become available, so the old page now has to load
  // views of its own build.
  await page.unroute(views);
  const before = await useClient();
  // Drops the old build's files, because the next check accepts only those of the new one.
  requested = [];
  await page.goto(`${phones.server.url}/mobile/login.html`);
  await page.waitForSelector(payslips);
  expect(await useClient()).not.toBe(before);
});

it("a page whose files were deleted after an update offers to reload", async () => {
  const { page } = await phones.openPhone({ account: "employee", path: "/mobile/settings.json" });
  await openWithoutViews(page);
  // Unlike in the test above, the old build doesn't remain beside the new one, so the page's next
  // view can't be found.
  await removeFiles();
  await mkdir(root);
  await copyAsNextBuild("dist", root);
  await page.unroute(views);
  await page.click(payslips);
  await Promise.all([page.waitForEvent("load"), page.click(".message-box button >> text=Refresh")]);
  await page.click(payslips);
  await page.waitForSelector(".payslip");
});
