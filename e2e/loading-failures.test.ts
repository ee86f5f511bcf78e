/** If scripts, styles or pages fail to load, the client retries, or shows an error and offers to reload. */
import { createServer, type ServerResponse } from "node:http";
import { type AddressInfo, connect, createServer as createTcpServer, type Server, type Socket } from "node:net";
import type { Page, Route } from "playwright-core";
import { expect, it, onTestFinished } from "vitest";
import { pressBack } from "./harness.ts";
import { withPhones } from "./phones.ts";
import { begin, field } from "./request-forms.ts";

const phones = withPhones();
const list = "#idListRequestAndApproval";

/**
 * Opens the phone at a JSON file instead of a page of the client, so that a test can install its
 * routes before the first script or style is requested.
 */
const start = { account: "employee", path: "/mobile/settings.json" } as const;
const openMain = (page: Page, options = {}) => page.goto(`${phones.server.url}/mobile/main.html`, options);

/**
 * Answers with status 200 and a page of HTML, so the request itself succeeds. Labelled as
 * JavaScript, the page is run and fails as a syntax error; labelled as HTML, it isn't applied as a
 * style.
 */
const captivePortal = (contentType: string) => (route: Route) =>
  route.fulfill({ contentType, body: "<html><body><h1>Welcome to our Wi-Fi</h1></body></html>" });

it.each<[string, (route: Route) => Promise<void>]>([
  ["js", (route) => route.abort()],
  ["js", captivePortal("text/javascript")],
  ["css", (route) => route.abort()],
  ["css", captivePortal("text/html")],
])("the page offers to reload if its own .%s doesn't load", async (kind, fail) => {
  const { page } = await phones.openPhone(start);
  const file = new RegExp(`assets/main-[^/]*\\.${kind}`);
  await page.route(file, fail);
  await openMain(page);
  await page.waitForSelector("text=Try again");
  await page.unroute(file);
  await page.click("text=Try again");
  await page.click(list);
});

it("the page offers to reload while there is no response for its script", async () => {
  const { page } = await phones.openPhone(start);
  let respond = () => {};
  await page.route(/assets\/main-[^/]*\.js/, async (route) => {
    // Holds the script back until the test calls `respond`, which does nothing before the script
    // has been requested. The test waits for the offer to reload first, so the request has arrived
    // by then.
    await new Promise<void>((resolve) => {
      respond = resolve;
    });
    await route.continue();
  });
  // By default `goto` waits for the load event, which the held script delays. With "commit" it
  // returns as soon as the page's own response begins.
  await openMain(page, { waitUntil: "commit" });
  await page.waitForSelector("text=Try again");
  respond();
  await page.click(list);
  // The late script still starts the client, and the offer to reload has to disappear without a
  // tap.
  expect(await page.locator("text=Try again").count()).toBe(0);
});

it("Try again works although all connections are dead", async () => {
  const { page } = await phones.openPhone(start);
  // Up to three requests for each path stay unanswered. Those that the first load leaves over also
  // hit the reload, so the client may have to retry after the tap too, which the longer wait below
  // allows for.
  for (const path of ["/mobile/assets/", "/KVB/"]) phones.server.faults.add({ path, staysUnanswered: true, times: 3 });
  await openMain(page, { waitUntil: "commit" });
  await page.click("text=Try again");
  await page.waitForSelector(list, { timeout: 15_000 });
});

/**
 * Starts a proxy on a free port and returns its address. `close` only stops new connections and
 * leaves open ones alone, so the sockets are collected and destroyed at the end of the test;
 * otherwise idle or hanging connections would keep the proxy open.
 */
async function listen(proxy: Server): Promise<string> {
  const sockets = new Set<Socket>();
  proxy.on("connection", (socket: Socket) => sockets.add(socket));
  onTestFinished(() => {
    proxy.close();
    for (const socket of sockets) socket.destroy();
  });
  await new Promise<void>((resolve) => proxy.listen(0, "127.0.0.1", resolve));
  // The port is known only once the proxy listens, because port 0 lets the system choose. Cookies
  // don't depend on the port, so a session cookie for localhost is sent to the proxy too.
  return `http://localhost:${(proxy.address() as AddressInfo).port}`;
}

/**
 * Starts a proxy between the browser and the server. `intercept` gets each request, and how often its path has been
 * requested. If it returns true, the proxy does nothing more with it.
 */
function startProxy(intercept: (path: string, count: number, response: ServerResponse) => boolean): Promise<string> {
  const counts = new Map<string, number>();
  const proxy = createServer(async (request, response) => {
    const path = request.url!;
    // Counts from 1 for each address including its query, so the first request for a file gets 1
    // and a repeat gets 2. Files are counted independently of each other.
    const count = (counts.get(path) ?? 0) + 1;
    counts.set(path, count);
    // From here the response belongs to `intercept`. It may have answered already, or it leaves
    // the response open, and then the browser waits without an answer.
    if (intercept(path, count, response)) return;
    // Only the method and these three headers reach the server. The cookie carries the session; a
    // request's body isn't passed on.
    const headers = Object.fromEntries(
      ["accept", "cookie", "x-locale"].map((name) => [name, `${request.headers[name]}`]),
    );
    const { method } = request;
    const reply = await fetch(phones.server.url + path, { method, headers }).catch(() => null);
    // If the server can't be reached, closing the connection gives the browser a network error at
    // once instead of a request that hangs.
    if (!reply) return response.destroy();
    // `fetch` has already unpacked the body, so the server's encoding and length would no longer
    // fit it. Of the headers, only the type and the caching rule are kept.
    const kept = ["Content-Type", "Cache-Control"].map((name) => [name, reply.headers.get(name) ?? ""]);
    response.writeHead(reply.status, Object.fromEntries(kept)).end(Buffer.from(await reply.arrayBuffer()));
  });
  return listen(proxy);
}

it("after a reload, the browser doesn't use a proxy's page that it has cached in place of a script", async () => {
  const { page } = await phones.openPhone(start);
  const url = await startProxy((path, count, response) => {
    // Replaces the first response for each main or settings file. The false page may be cached for
    // 31536000 seconds, which is 365 days, so an ordinary request after the reload could get it
    // from the cache again. The test passes only if the client gets past that copy and reaches the
    // proxy, where the count is then 2.
    const isReplaced = count === 1 && /assets\/(main|settings)-/.test(path);
    const headers = { "Content-Type": "text/html", "Cache-Control": "max-age=31536000" };
    if (isReplaced) response.writeHead(200, headers).end("<h1>Busy</h1>");
    return isReplaced;
  });
  await page.goto(`${url}/mobile/main.html`);
  await page.click("text=Try again");
  await page.click(".icon-gear");
  await page.waitForSelector("text=Change Language");
});

it("a view opens although its files get no response to the first and third request", async () => {
  const { page } = await phones.openPhone(start);
  // Returning true without touching the response leaves the request hanging. The count is kept for
  // each file, so a settings script and a settings style each lose their own first and third
  // request, while the second and the fourth are answered.
  const url = await startProxy((path, count) => /assets\/settings-/.test(path) && [1, 3].includes(count));
  await page.goto(`${url}/mobile/main.html`);
  await page.click(".icon-gear");
  await page.waitForSelector("text=Change Language");
});

/** Starts a proxy whose connections die without a sign at the first request that matches. Later connections work. */
async function startDyingProxy(): Promise<{ url: string; dieAt(request: RegExp): void }> {
  // The pattern set by `dieAt`, or undefined while no connection is due to die. It is used up by
  // the first match.
  let lastRequest: RegExp | undefined;
  let connections: { isDead: boolean }[] = [];
  const port = Number(new URL(phones.server.url).port);
  const proxy = createTcpServer((browser) => {
    const connection = { isDead: false };
    connections.push(connection);
    const server = connect(port, "127.0.0.1");
    browser.on("data", (data) => {
      // The connection is plain HTTP, so the request's path can be found in the raw data. Clearing
      // the pattern first lets a repeated request through on a new connection.
      if (lastRequest?.test(data.toString())) {
        lastRequest = undefined;
        // Marks every connection opened since the last death, including idle ones and the one that
        // carries this request. The handlers below keep their own reference to the object, so
        // emptying the list doesn't revive them; it only separates them from connections that come
        // later.
        for (const one of connections) one.isDead = true;
        connections = [];
      }
      // The flag is already set when a request matches, so that request itself is dropped and
      // doesn't reach the server.
      if (!connection.isDead) server.write(data);
    });
    server.on("data", (data) => connection.isDead || browser.write(data));
    // For a dead connection, the closing is hidden from the browser as well. It sees neither data
    // nor an end, so only a time limit in the client can notice the loss.
    server.on("close", () => connection.isDead || browser.destroy());
    browser.on("close", () => server.destroy());
    // Node throws if a socket's error event has no listener, and that would break the test run
    // when one side resets its connection.
    for (const socket of [browser, server]) socket.on("error", () => {});
  });
  return {
    url: await listen(proxy),
    dieAt(request) {
      lastRequest = request;
    },
  };
}

it("the main list loads soon although all connections die, those that are in use and those that are idle", async () => {
  const { page } = await phones.openPhone(start);
  const { url, dieAt } = await startDyingProxy();
  // the first visit sends this request alone, and the second visit sends many at once
  for (const request of [/GatherFiles/, /BatchRetriveList/]) {
    // Arms the proxy before each visit, since the pattern from the visit before has been used up.
    dieAt(request);
    await page.goto(`${url}/mobile/main.html`, { waitUntil: "commit" });
    await page.waitForSelector(list, { timeout: 20_000 });
  }
});

/** Lets the first navigation to a page get no response. */
async function loseFirst(page: Page, address: RegExp): Promise<void> {
  let isFirst = true;
  await page.route(address, (route) => {
    // Only a navigation uses up the loss. If a script fetches the same page, the request goes on,
    // and the next navigation is still lost.
    const isLost = isFirst && route.request().isNavigationRequest();
    if (!isLost) return route.continue();
    // Returning without an answer to the route keeps the request pending, as on a dead connection.
    isFirst = false;
  });
}

it("a main page or login page that gets no response is requested again", async () => {
  const { page } = await phones.openPhone();
  // The phone already shows the login page, so the first loss hits the way to the main page after
  // login, and the second the way back after logout.
  await loseFirst(page, /main\.html/);
  await loseFirst(page, /login\.html/);
  await page.fill("#idLoginUserName", "employee");
  await page.fill("#idLoginPs", "practice");
  await page.click("#idLoginBtn");
  await page.click("[aria-label=Logout]");
  await page.click(".message-box button.main");
  await page.waitForSelector("#idLoginUserName");
});

it("a slow page isn't requested again", async () => {
  const { page } = await phones.openPhone();
  let navigations = 0;
  await page.route(/main\.html/, async (route) => {
    // Counts navigations only, because a script may request the page as well without loading it
    // anew.
    if (route.request().isNavigationRequest()) navigations += 1;
    await new Promise((resolve) => setTimeout(resolve, 12_000));
    // If the page has moved on or closed during the 12 seconds, continuing the request fails. That
    // must not end the test with an unrelated error.
    await route.continue().catch(() => {});
  });
  await page.fill("#idLoginUserName", "employee");
  await page.fill("#idLoginPs", "practice");
  await page.click("#idLoginBtn");
  await page.waitForSelector(list);
  expect(navigations).toBe(1);
});

it("a style whose <link> has failed loads with the next tap", async () => {
  const page = await phones.open("employee");
  const style = /assets\/settings-.*\.css/;
  // Only the request of the <link> fails. Any other kind of request for the same file goes
  // through, so the file counts as reachable while the element has failed.
  await page.route(style, (route) =>
    route.request().resourceType() === "stylesheet" ? route.abort() : route.continue(),
  );
  await page.click(".icon-gear");
  await page.click(".message-box button");
  await page.unroute(style);
  await page.click(".icon-gear");
  await page.waitForSelector("text=Change Language");
});

/** Simulates a new build on the server: `scripts` of the old build are missing, and main.html loads another script. */
async function deploy(page: Page, scripts: RegExp): Promise<void> {
  await page.route(scripts, (route) => route.fulfill({ status: 404 }));
  await page.route(/main\.html/, async (route) => {
    // A script that asks for main.html gets a page that names a script of another build. A
    // navigation gets the real page, and the scripts are made available again before it continues,
    // so the reloaded page can't meet the 404 responses.
    if (!route.request().isNavigationRequest()) return route.fulfill({ body: '<script src="assets/main-new.js">' });
    await page.unroute(scripts);
    await route.continue();
  });
}

it("a field whose script is gone since a new build offers to reload the page, and unsaved input stays", async () => {
  const page = await phones.open("employee");
  await begin(page, "请假");
  await page.fill(`${field("Leave Info_Reason")} textarea`, "typed");
  // The form is open before the deployment, but the script for the day field is requested only
  // when that field is tapped, so the tap is what fails.
  await deploy(page, /assets\/DateSheet-/);
  await page.click(field("Leave Info_Begin Day"));
  // Starts to listen before the tap. Were the tap awaited first, the load event could pass
  // unnoticed.
  await Promise.all([page.waitForEvent("load"), page.click(".message-box button >> text=Refresh")]);
  expect(await page.inputValue(`${field("Leave Info_Reason")} textarea`)).toBe("typed");
  await page.click(field("Leave Info_Begin Day"));
  await page.waitForSelector(".van-picker");
});

async function openDiscussion(page: Page): Promise<void> {
  await page.click('.record:has-text("Submitted") >> nth=0');
  await page.click(".request-view .title-bar >> text=Diz");
}

it("a discussion whose script is gone since a new build has a button that reloads the page", async () => {
  const page = await phones.open("employee");
  await deploy(page, /assets\/DiscussThread-/);
  await page.click(list);
  await openDiscussion(page);
  await Promise.all([page.waitForEvent("load"), page.click(".request-view .link-button")]);
  // The request is still open after the reload, so one tap on the title bar is enough and the list
  // isn't needed.
  await page.click(".request-view .title-bar >> text=Diz");
  await page.waitForSelector(".thread textarea");
});

it("modules that fail to load are named in one box, which offers to reload the page", async () => {
  const { page } = await phones.openPhone(start);
  const scripts = /\/(GatherFiles|DRes\/Plugin)/;
  await page.route(scripts, (route) => route.abort());
  await openMain(page);
  await page.waitForSelector(list);
  await page.waitForSelector(".message-box");
  // The array has one element, so a second box would fail the test. The pattern requires both
  // modules in that one box, in this order.
  expect(await page.locator(".message-box").allInnerTexts()).toEqual([expect.stringMatching(/GEN DMGR.*HR AM/)]);
  await page.unroute(scripts);
  await page.click(".message-box >> text=Refresh");
  await page.waitForSelector("#idListAmItem");
});

it("rows show that there is news, although the scripts for it have failed to load at first", async () => {
  const { page } = await phones.openPhone(start);
  const scripts = /\/(js\/view|mobile\/assets\/(messages|shared)-)/;
  let lost = 0;
  await page.route(scripts, (route) => {
    lost += 1;
    return route.abort();
  });
  await openMain(page);
  // Waits until at least two requests have been refused, so that the failure has really happened
  // before the scripts become available.
  await expect.poll(() => lost).toBeGreaterThan(1);
  await page.unroute(scripts);
  for (const row of ["IMsg", "InfoPub"]) await page.waitForSelector(`#idList${row}Item .nav-hasnewmsg`);
  // These scripts load without a tap by the user, so their failure mustn't open a box.
  expect(await page.locator(".message-box").count()).toBe(0);
});

it.each(["a captive portal's page", ""])(
  "a view and a style for which the response is “%s” are requested again at the next tap",
  async (body) => {
    const { page } = await phones.openPhone(start);
    const parts = /\/(js\/view\/.*\.js|assets\/settings-.*\.css)/;
    await page.route(parts, (route) => route.fulfill({ contentType: "text/html", body: body && `<h1>${body}</h1>` }));
    await openMain(page);
    // The first row needs a script and the second a style. Each box is closed before the next tap,
    // because it would lie over the list.
    for (const row of ["#idListPayRollItem", ".icon-gear"]) {
      await page.click(row);
      expect(await page.locator(".message-box").innerText()).toMatch(/Network/);
      await page.click(".message-box button");
    }
    await page.unroute(parts);
    // The same rows are tapped again without a reload in between, so the page itself must have
    // discarded the bad responses.
    await page.click("#idListPayRollItem");
    await page.waitForSelector(".payslip");
    await page.goBack();
    await page.click(".icon-gear");
    await page.waitForSelector("text=Change Language");
  },
);

it("a discussion that failed to load is retried automatically, and by a button", async () => {
  const page = await phones.open("employee");
  const script = /assets\/DiscussThread-/;
  await page.route(script, (route) => route.abort());
  await page.click(list);
  await openDiscussion(page);
  const refresh = page.locator(".request-view .link-button");
  await refresh.click();
  // the second attempt also fails; the button stays, even after the view was closed and opened again
  await refresh.waitFor();
  await pressBack(page);
  await openDiscussion(page);
  await refresh.waitFor();
  // Nothing is tapped after this, so the thread can only appear through the automatic retry.
  await page.unroute(script);
  await page.waitForSelector(".thread textarea");
  expect(await page.locator(".message-box, .request-view .link-button").count()).toBe(0);
});

it("the login page retries loading its texts, and shows them in the user's language", async () => {
  const { page } = await phones.openPhone({ locale: "zh-CN", path: "/mobile/settings.json" });
  const texts = /\/login-\w+\.json/;
  await page.route(texts, (route) => route.fulfill({ status: 404, body: "404 page not found" }));
  await page.goto(`${phones.server.url}/mobile/login.html`);
  await page.fill("#idLoginUserName", "kim");
  // While the texts are missing, the page is usable with its built-in English ones. The name typed
  // meanwhile must survive the change to Chinese, as the last check shows.
  expect(await page.locator("#idLoginBtn").innerText()).toBe("Login");
  await page.unroute(texts);
  await expect.poll(() => page.locator("#idLoginBtn").innerText()).toContain("登录");
  expect(await page.inputValue("#idLoginUserName")).toBe("kim");
});

it.each([
  ["requests", list, ".request-lists .record"],
  ["message-boxes", "[aria-label=Logout]", ".message-box"],
])(
  "in a browser that remembers failed modules, the script %s loads at the latest with the second tap",
  async (name, tap, shown) => {
    const { page } = await phones.openPhone(start);
    const remembered = new Set<string>();
    let isLost = true;
    await page.route(new RegExp(`assets/${name}-.*\\.js`), (route) => {
      const isModule = route.request().resourceType() === "script";
      // Imitates a browser that keeps a module's failure for the life of the page. If a script
      // fails while `isLost` is set, its address is remembered, and loading that address as a
      // module fails even after the network is back. Fetching it as data, or loading it from a
      // different address, works then.
      if (isModule && isLost) remembered.add(route.request().url());
      return isLost || (isModule && remembered.has(route.request().url())) ? route.abort() : route.continue();
    });
    // Listens before the tap, since the browser's own dialog blocks the page until it is
    // dismissed.
    const dialogClosed = new Promise<void>((resolve) => page.once("dialog", (box) => box.dismiss().then(resolve)));
    await openMain(page);
    await page.click(tap);
    // The failure is reported either in the browser's dialog or in a message box. The box can't be
    // drawn while its own script is the missing one, so only the other case has a box to close.
    await Promise.race([dialogClosed, page.waitForSelector(".message-box >> text=Network failure")]);
    isLost = false;
    if (name === "requests") await page.click(".message-box button");
    await page.click(tap);
    await page.waitForSelector(shown);
  },
);

it("the main list loads soon, although some connections are dead", async () => {
  const { page } = await phones.openPhone(start);
  const dead = new Set<string>();
  await page.route(/Self\/Get|GatherFiles|lpk\/en\/main-/, (route) => {
    const { pathname } = new URL(route.request().url());
    // The first request for each path gets no answer, and a repeat goes on. Only the path is
    // compared, so a repeat with another query still counts as one.
    if (dead.has(pathname)) return route.continue();
    dead.add(pathname);
  });
  await openMain(page, { waitUntil: "commit" });
  await page.waitForSelector("#idListPayRollItem", { timeout: 30_000 });
  // Three paths prove that each pattern has lost a request, and the client must have recovered
  // from all of them without showing an error.
  expect([dead.size, await page.locator(".message-box").count()]).toEqual([3, 0]);
});
