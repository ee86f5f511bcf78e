/*
 * Checks the start of the app while some of its files or answers are held back. A phone first
 * opens a JSON file instead of the app, so that delays and listeners are in place before the first
 * request of the real page. delayResponses then stops the chosen responses, the test looks at the
 * half-loaded page, and the returned function lets them go.
 */
import type { BrowserContext, Page, Request } from "playwright-core";
import { expect, it } from "vitest";
import { letViewsMove } from "./harness.ts";
import { withPhones } from "./phones.ts";

letViewsMove();
const phones = withPhones();

/** Delays the responses for `files` until the returned function is called. */
async function delayResponses(context: BrowserContext, files: RegExp): Promise<() => void> {
  let respond = () => {};
  const wait = new Promise<void>((resolve) => {
    respond = resolve;
  });
  // All matching requests wait for the same promise. Once it is resolved, later ones pass without
  // delay.
  await context.route(files, async (route) => {
    await wait;
    // Continuing fails if the page has left or dropped the request meanwhile, which doesn't matter
    // here.
    await route.continue().catch(() => {});
  });
  return respond;
}

it.each(["login", "main"])("the %s page shows a spinner before its styles and scripts have loaded", async (name) => {
  const { page, context } = await phones.openPhone({ path: "/mobile/settings.json" });
  const respond = await delayResponses(context, /assets\/.*\.(css|js)$/);
  // Not awaited yet: `goto` waits for the load event, which can't come while the styles are held
  // back. The catch is there because a redirect to the login page may interrupt this navigation.
  const opened = page.goto(`${phones.server.url}/mobile/${name}.html`).catch(() => null);
  const spinner = page.locator(".splash i");
  await expect.poll(() => spinner.evaluate((element) => getComputedStyle(element).opacity)).toBe("1");
  respond();
  await opened;
  // without a session, both pages lead to the login page
  await page.waitForSelector("#idLoginUserName");
  expect(await page.locator(".splash").count()).toBe(0);
});

/** Returns the computed styles of all elements in the view. */
const stylesOf = (page: Page, view: string) =>
  page.locator(`${view} *`).evaluateAll((elements) =>
    elements.map((element) => {
      const { display, padding, margin, borderRadius, border, backgroundColor, color, fontSize } =
        getComputedStyle(element);
      // One line of text per element, so a comparison of two lists also notices added, missing or
      // reordered elements.
      return [element.className, display, padding, margin, borderRadius, border, backgroundColor, color, fontSize].join(
        " ",
      );
    }),
  );

it("a view that is opened at once has its final styles before Vant's other styles have loaded", async () => {
  const { page, context } = await phones.openPhone({ account: "employee", path: "/mobile/settings.json" });
  const respond = await delayResponses(context, /assets\/lib-.*\.css$/);
  // "commit" returns as soon as the page begins to arrive. The default would wait for the style
  // sheet that is held back.
  await page.goto(`${phones.server.url}/mobile/main.html`, { waitUntil: "commit" });
  await page.click("#idListRequestAndApproval");
  await page.click('.bottom-bar >> text="New Request"');
  await page.waitForSelector(".request-view .van-field");
  // Styles that are read during the slide could differ from the final ones for that reason alone.
  await page.waitForSelector(".slide-forward-enter-active", { state: "detached" });
  const before = await stylesOf(page, ".request-view");
  const topOf = async (part: string) =>
    (await page.locator(`.request-view .van-field__${part}`).first().boundingBox())!.y;
  // this fails if the style sheets are in a wrong order
  expect((await topOf("value")) - (await topOf("label"))).toBeGreaterThan(10);
  respond();
  // this global exists after Vant's other styles have loaded
  await expect.poll(() => page.evaluate(() => "vant" in globalThis)).toBe(true);
  // The late style sheet must not change anything in the open view.
  expect(await stylesOf(page, ".request-view")).toEqual(before);
});

it("texts and modules are requested once, although both the prefetch and the scripts need them", async () => {
  const { page } = await phones.openPhone({ account: "employee", path: "/mobile/settings.json" });
  const requested: string[] = [];
  page.on("request", (request) => {
    const { pathname, searchParams } = new URL(request.url());
    // Scripts are left out; what remains of the versioned requests are the texts and the gathered
    // modules.
    if (searchParams.has("ver") && request.resourceType() !== "script") requested.push(pathname);
  });
  await page.goto(`${phones.server.url}/mobile/main.html`);
  await page.waitForSelector("#idListRequestAndApproval");
  const { id } = JSON.parse(await page.innerText("#buildInfo"));
  // A file that is requested twice would appear twice in this list. Sorting removes the influence
  // of the order in which the requests were sent.
  expect(requested.sort()).toEqual(["/GatherFiles", `/lpk/en/main-${id}.json`]);
});

it("the requests of modules are prefetched before the account is known; a changed language or user does no harm", async () => {
  const { page, context, complaints } = await phones.openPhone({ account: "employee" });
  const list = page.locator("#idListRequestAndApproval");
  await list.waitFor();
  /** Reloads the page. Returns the number of requests for modules that it sends before it knows its user. */
  const countPrefetched = async () => {
    const paths: string[] = [];
    // Kept in a variable, because `off` needs the same function that was given to `on`.
    const collect = (request: Request) => void paths.push(new URL(request.url()).pathname);
    page.on("request", collect);
    const respond = await delayResponses(context, /Self\/Get/);
    // Stops collecting when the answer about the user arrives, so `paths` contains what was sent
    // without knowing it.
    const isKnown = page.waitForResponse(/Self\/Get/).then(() => page.off("request", collect));
    await page.reload({ waitUntil: "commit" });
    // The answer is held back until this request has been seen, which gives the prefetch time to
    // start.
    await expect.poll(() => paths).toContain("/KVB/CLI/GetTitle");
    respond();
    await isKnown;
    await list.waitFor();
    return paths.filter((path) => path.startsWith("/KVB/DAPI/")).length;
  };
  // The browser now remembers another language than the account has. The prefetch can only go by
  // the remembered one, yet the title below must be in the language of the account.
  await page.evaluate(() => localStorage.setItem("locale", "chs"));
  expect(await countPrefetched()).toBeGreaterThan(5);
  expect(await page.title()).toBe(phones.server.company.titleByLocale.en);
  // Requests of the context share its cookies with the page, so the next reload happens as the
  // manager, although the page was last used by the employee.
  await context.request.get(`${phones.server.url}/practice/as/manager`);
  await countPrefetched();
  expect(complaints).toEqual([]);
});
