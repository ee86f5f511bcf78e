import type { BrowserContext, Page, Request } from "playwright-core";
import { expect, it } from "vitest";
import { letViewsMove } from "./harness.ts";
import { withPhones } from "./phones.ts";

letViewsMove();
const phones = withPhones();

/** Files that stay on their way until they are let go. */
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

it.each(["login", "main"])(
  "something moves on the %s page while styles and scripts are still on their way",
  async (name) => {
    const { page, context } = await phones.openPhone({ path: "/mobile/settings.json" });
    const letGo = await holdBack(context, /assets\/.*\.(css|js)$/);
    const opened = page.goto(`${phones.server.url}/mobile/${name}.html`).catch(() => null);
    const spinner = page.locator(".splash i");
    await expect.poll(() => spinner.evaluate((element) => getComputedStyle(element).opacity)).toBe("1");
    letGo();
    await opened;
    // nobody is logged in, so that both end there
    await page.waitForSelector("#idLoginUserName");
    expect(await page.locator(".splash").count()).toBe(0);
  },
);

/** How everything in the view looks. */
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

it("a view that is tapped at once is styled before the other styles come", async () => {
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
  // all depends on the order of the styles
  expect((await topOf("value")) - (await topOf("label"))).toBeGreaterThan(10);
  letGo();
  // its script comes with these styles
  await expect.poll(() => page.evaluate(() => "vant" in globalThis)).toBe(true);
  expect(await lookOf(page, ".request-view")).toEqual(before);
});

it("modules are asked for before the account is known, as at the last visit: a language that has changed since, or somebody else, costs nothing", async () => {
  const { page, context, complaints } = await phones.openPhone({ account: "employee" });
  const list = page.locator("#idListRequestAndApproval");
  await list.waitFor();
  /** What has been asked for modules when the page learns whose it is. */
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
