/** The server gets a new build while people use the client. */
import { cp, mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Request } from "playwright-core";
import { afterAll, expect, it } from "vitest";
import { createPracticeServer } from "../server/practice.ts";
import { copyAsNextBuild } from "./next-build.ts";
import { withPhones } from "./phones.ts";

let root: string;
const phones = withPhones(async () => {
  root = await mkdtemp(join(tmpdir(), "client-"));
  await cp("dist", root, { recursive: true });
  return createPracticeServer({ webRoots: [root] });
});
afterAll(() => rm(root, { recursive: true }));

it("a page gets only scripts and texts of its own build, also after an update of the server", async () => {
  const { page } = await phones.openPhone({ account: "employee", path: "/mobile/settings.json" });
  let requested: string[] = [];
  page.on("request", (request: Request) => {
    const { pathname, searchParams } = new URL(request.url());
    requested.push(...(searchParams.get("file_list")?.split("|") ?? [pathname]));
  });
  const views = /\/js\/view\//;
  const useClient = async () => {
    await page.click("#idListPayRollItem");
    await page.waitForSelector(".payslip");
    const { id } = JSON.parse(await page.innerText("#buildInfo"));
    const files = requested.filter((file) => /^\/(lpk|DRes)\/.*\.js(on)?$/.test(file));
    expect(files.length).toBeGreaterThan(20);
    expect(files.filter((file) => !file.includes(`-${id}.`))).toEqual(["/lpk/index.json"]);
    return id;
  };
  await page.route(views, (route) => route.abort());
  await page.goto(`${phones.server.url}/mobile/main.html`);
  await page.waitForSelector("#idListPayRollItem");
  await copyAsNextBuild("dist", root);
  await page.unroute(views);
  const before = await useClient();
  requested = [];
  await page.goto(`${phones.server.url}/mobile/login.html`);
  await page.waitForSelector("#idListPayRollItem");
  expect(await useClient()).not.toBe(before);
});
