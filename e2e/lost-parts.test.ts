/*
 * Takes chunks, scripts, texts or connections away from the mobile pages and checks that the user
 * can still get on. Most tests follow one path: a Playwright route breaks matching requests, the
 * page is opened or tapped, the route is lifted, and the same page has to recover. Where a test
 * opens the phone at settings.json, it does so to have its route in place before main.html or
 * login.html starts. The tests share one set of phones, but each opens its own.
 */
import { expect, it } from "vitest";
import { withPhones } from "./phones.ts";

const phones = withPhones();
const list = "#idListRequestAndApproval";

it.each(["js", "css"])("a page whose own .%s got lost offers to try again", async (kind) => {
  const { page } = await phones.openPhone({ account: "employee", path: "/mobile/settings.json" });
  // For "js" this becomes the pattern assets/main-[^/]*\.js. The class [^/]* keeps the match
  // inside one file name.
  const part = new RegExp(`assets/main-[^/]*\\.${kind}`);
  await page.route(part, (route) => route.abort());
  await page.goto(`${phones.server.url}/mobile/main.html`);
  await page.waitForSelector("text=Try again");
  // The route has to go before the tap, because the tap requests the lost file again.
  await page.unroute(part);
  await page.click("text=Try again");
  await page.click(list);
});

it("modules that don't come are named in one box, and come when their user asks again", async () => {
  const { page } = await phones.openPhone({ account: "employee", path: "/mobile/settings.json" });
  const scripts = /\/(GatherFiles|DRes\/Plugin)/;
  await page.route(scripts, (route) => route.abort());
  await page.goto(`${phones.server.url}/mobile/main.html`);
  await page.waitForSelector(list);
  await page.waitForSelector(".message-box");
  // Comparing the whole array requires exactly one box. The dot in the pattern matches no line
  // break, so both names must stand on one line of it, in this order.
  expect(await page.locator(".message-box").allInnerTexts()).toEqual([expect.stringMatching(/GEN DMGR.*HR AM/)]);
  await page.unroute(scripts);
  await page.click(".message-box >> text=Refresh");
  await page.waitForSelector("#idListAmItem");
});

it("news that nobody taps for show although the scripts behind them got lost at the start", async () => {
  const { page } = await phones.openPhone({ account: "employee", path: "/mobile/settings.json" });
  const scripts = /\/(js\/view|mobile\/assets\/(messages|shared)-)/;
  let lost = 0;
  await page.route(scripts, (route) => {
    lost += 1;
    return route.abort();
  });
  await page.goto(`${phones.server.url}/mobile/main.html`);
  // The network must not return too early: at least two scripts have to be lost before the route
  // is lifted, or the test would prove nothing.
  await expect.poll(() => lost).toBeGreaterThan(1);
  await page.unroute(scripts);
  // The badges have to appear without a tap, so the page itself must ask again for what it lost.
  for (const row of ["IMsg", "InfoPub"]) await page.waitForSelector(`#idList${row}Item .nav-hasnewmsg`);
  expect(await page.locator(".message-box").count()).toBe(0);
});

it.each(["a hotel's page", ""])(
  "a view and a style that come as “%s” are asked for again by the next tap",
  async (body) => {
    const { page } = await phones.openPhone({ account: "employee", path: "/mobile/settings.json" });
    const parts = /\/(js\/view\/.*\.js|assets\/settings-.*\.css)/;
    // These answers arrive with Playwright's default status 200, so the request itself succeeds
    // and only the content is wrong. The && leaves the empty body empty instead of wrapping it in
    // a heading.
    await page.route(parts, (route) => route.fulfill({ contentType: "text/html", body: body && `<h1>${body}</h1>` }));
    await page.goto(`${phones.server.url}/mobile/main.html`);
    for (const row of ["#idListPayRollItem", ".icon-gear"]) {
      await page.click(row);
      expect(await page.locator(".message-box").innerText()).toMatch(/Network/);
      // The box must be closed before the next round, or it would still be there when the second
      // row is tapped and its text is read.
      await page.click(".message-box button");
    }
    await page.unroute(parts);
    // There is no reload in between, so a failed load that the page kept as its result would make
    // these taps fail.
    await page.click("#idListPayRollItem");
    await page.waitForSelector(".payslip");
    await page.goBack();
    await page.click(".icon-gear");
    await page.waitForSelector("text=Change Language");
  },
);

it("a discussion that got lost can be asked for again in its place", async () => {
  const page = await phones.open("employee");
  const part = /assets\/DiscussThread-/;
  await page.route(part, (route) => route.abort());
  await page.click(list);
  await page.click('.record:has-text("Submitted") >> nth=0');
  await page.click(".request-view .title-bar >> text=Diz");
  // The route is still active here, so this tap fails as well. The offer must survive a second
  // failure, not just the first.
  await page.click(".request-view .ask-again");
  // nor was it there this time
  await page.waitForSelector(".request-view .ask-again");
  await page.unroute(part);
  await page.click(".request-view .ask-again");
  await page.waitForSelector(".thread textarea");
  expect(await page.locator(".message-box, .request-view .ask-again").count()).toBe(0);
});

it("a login page whose texts got lost speaks its reader's language as soon as they can be had", async () => {
  const { page } = await phones.openPhone({ locale: "zh-CN", path: "/mobile/settings.json" });
  const texts = /login\.json/;
  await page.route(texts, (route) => route.fulfill({ status: 404, body: "404 page not found" }));
  await page.goto(`${phones.server.url}/mobile/login.html`);
  // The name is typed while the texts are missing. The last check then shows that changing the
  // labels later doesn't empty the field.
  await page.fill("#idLoginUserName", "kim");
  expect(await page.locator("#idLoginBtn").innerText()).toBe("Login");
  await page.unroute(texts);
  // Nothing is tapped or reloaded after the route is lifted, so the page has to ask for the texts
  // on its own.
  await expect.poll(() => page.locator("#idLoginBtn").innerText()).toContain("登录");
  expect(await page.inputValue("#idLoginUserName")).toBe("kim");
});

it.each([
  ["requests", list, ".request-lists .record"],
  ["message-boxes", "[aria-label=Logout]", ".message-box"],
])("a browser that remembers lost modules still gets the script %s by the second tap", async (name, tap, shown) => {
  const { page } = await phones.openPhone({ account: "employee", path: "/mobile/settings.json" });
  // Imitates a browser that caches a failed module import by its address. While isLost holds,
  // everything that matches is aborted. Afterwards a script request for a remembered address still
  // fails, but the same file gets through under another address, such as one with a query, or as
  // another resource type, such as a fetch.
  const remembered = new Set<string>();
  let isLost = true;
  await page.route(new RegExp(`assets/${name}-.*\\.js`), (route) => {
    const isModule = route.request().resourceType() === "script";
    if (isModule && isLost) remembered.add(route.request().url());
    return isLost || (isModule && remembered.has(route.request().url())) ? route.abort() : route.continue();
  });
  // The listener is set before the page opens so that a native dialog can't be missed. An open
  // dialog blocks the page, so the promise resolves only once it is dismissed.
  const told = new Promise<void>((resolve) => page.once("dialog", (box) => box.dismiss().then(resolve)));
  await page.goto(`${phones.server.url}/mobile/main.html`);
  await page.click(tap);
  // The failure may be told in a native dialog or in a message box, and whichever comes first will
  // do. Only the case "requests" then has a box to close.
  await Promise.race([told, page.waitForSelector(".message-box >> text=Network failure")]);
  isLost = false;
  if (name === "requests") await page.click(".message-box button");
  await page.click(tap);
  await page.waitForSelector(shown);
});

it("connections that have died keep nobody waiting for the main list", async () => {
  const { page } = await phones.openPhone({ account: "employee", path: "/mobile/settings.json" });
  const dead = new Set<string>();
  // The first request for each path is neither continued nor aborted, so it hangs like one on a
  // dead connection. A second request for that path goes through. Paths are compared without their
  // query, so a repeat with another query counts as the same.
  await page.route(/Self\/Get|GatherFiles|main\.json/, (route) => {
    const { pathname } = new URL(route.request().url());
    if (dead.has(pathname)) return route.continue();
    dead.add(pathname);
  });
  // With "commit", goto returns as soon as the response starts. The default waits for the load
  // event, which hanging requests can hold up.
  await page.goto(`${phones.server.url}/mobile/main.html`, { waitUntil: "commit" });
  await page.waitForSelector("#idListPayRollItem", { timeout: 30_000 });
  // The 3 proves that three different paths really hung, so the list didn't appear merely because
  // nothing was blocked.
  expect([dead.size, await page.locator(".message-box").count()]).toEqual([3, 0]);
});
