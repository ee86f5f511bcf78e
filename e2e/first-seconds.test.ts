import type { BrowserContext, Page, Request } from "playwright-core";
import { expect, it } from "vitest";
import { letViewsMove } from "./harness.ts";
import { withPhones } from "./phones.ts";

letViewsMove();
const phones = withPhones();

/** Delays the responses for `files` until the returned function is called. */
async function holdBack(context: BrowserContext, files: RegExp): Promise<() => void> {
  let letGo = () => {};
  const wait = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  await context.route(files, async (route) => {
    await wait;
    await route.continue().catch(() => {});
  });
  return letGo;
}

it.each(["login", "main"])("the %s page shows a spinner before its styles and scripts have loaded", async (name) => {
  const { page, context } = await phones.openPhone({ path: "/mobile/settings.json" });
  const letGo = await holdBack(context, /assets\/.*\.(css|js)$/);
  const opened = page.goto(`${phones.server.url}/mobile/${name}.html`).catch(() => null);
  const spinner = page.locator(".splash i");
  await expect.poll(() => spinner.evaluate((element) => getComputedStyle(element).opacity)).toBe("1");
  letGo();
  await opened;
  // without a session both pages lead there
  await page.waitForSelector("#idLoginUserName");
  expect(await page.locator(".splash").count()).toBe(0);
});

/** The computed styles of all elements in the view. */
const lookOf = (page: Page, view: string) =>
  page.locator(`${view} *`).evaluateAll((elements) =>
    elements.map((element) => {
      const { display, padding, margin, borderRadius, border, backgroundColor, color, fontSize } =
        getComputedStyle(element);
      return [element.className, display, padding, margin, borderRadius, border, backgroundColor, color, fontSize].join(
        " ",
      );
    }),
  );

it("a view that is opened at once has its final styles before Vant's other styles have loaded", async () => {
  const { page, context } = await phones.openPhone({ account: "employee", path: "/mobile/settings.json" });
  const letGo = await holdBack(context, /assets\/lib-.*\.css$/);
  await page.goto(`${phones.server.url}/mobile/main.html`, { waitUntil: "commit" });
  await page.click("#idListRequestAndApproval");
  await page.click('.bottom-bar >> text="New Request"');
  await page.waitForSelector(".request-view .van-field");
  await page.waitForSelector(".slide-forward-enter-active", { state: "detached" });
  const before = await lookOf(page, ".request-view");
  const topOf = async (part: string) =>
    (await page.locator(`.request-view .van-field__${part}`).first().boundingBox())!.y;
  // this needs the right order of the style sheets
  expect((await topOf("value")) - (await topOf("label"))).toBeGreaterThan(10);
  letGo();
  // this global is set when these styles have loaded
  await expect.poll(() => page.evaluate(() => "vant" in globalThis)).toBe(true);
  expect(await lookOf(page, ".request-view")).toEqual(before);
});

it("the prefetch and the scripts request texts and modules by the same address, which contains the build's id", async () => {
  const { page } = await phones.openPhone({ account: "employee", path: "/mobile/settings.json" });
  const versions: string[] = [];
  const requested: string[] = [];
  page.on("request", (request) => {
    const { pathname, searchParams } = new URL(request.url());
    if (!searchParams.has("ver") || request.resourceType() === "script") return;
    requested.push(pathname);
    versions.push(searchParams.get("ver")!);
  });
  await page.goto(`${phones.server.url}/mobile/main.html`);
  await page.waitForSelector("#idListRequestAndApproval");
  const id = await page.evaluate("buildId");
  expect(versions.filter((version) => !version.endsWith(`-${id}`))).toEqual([]);
  expect(requested.sort()).toEqual(["/GatherFiles", "/lpk/en/main.json"]);
});

it("the requests of modules are prefetched before the account is known; a changed language or user does no harm", async () => {
  const { page, context, complaints } = await phones.openPhone({ account: "employee" });
  const list = page.locator("#idListRequestAndApproval");
  await list.waitFor();
  /** Number of requests for modules before the page knows its user. */
  const startAnew = async () => {
    const asked: string[] = [];
    const note = (request: Request) => void asked.push(new URL(request.url()).pathname);
    page.on("request", note);
    const letGo = await holdBack(context, /Self\/Get/);
    const isKnown = page.waitForResponse(/Self\/Get/).then(() => page.off("request", note));
    await page.reload({ waitUntil: "commit" });
    await expect.poll(() => asked).toContain("/KVB/CLI/GetTitle");
    letGo();
    await isKnown;
    await list.waitFor();
    return asked.filter((path) => path.startsWith("/KVB/DAPI/")).length;
  };
  await page.evaluate(() => localStorage.setItem("locale", "chs"));
  expect(await startAnew()).toBeGreaterThan(5);
  expect(await page.title()).toBe(phones.server.company.title.en);
  await context.request.get(`${phones.server.url}/practice/as/manager`);
  await startAnew();
  expect(complaints).toEqual([]);
});
