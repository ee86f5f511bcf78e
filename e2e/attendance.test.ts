/*
 * Tests the attendance journal and punching by GPS, partly in a browser page and partly in
 * PhoneApp, which is installed once and removed after the last test. The journal test makes list
 * requests fail on purpose while it scrolls and refreshes, and collects the days it sees to prove
 * that none is missing or doubled. Another test reads globals of the module in a desktop page. The
 * punch test moves the simulated position in and out of the range, and carries the time of its one
 * punch through to the journal.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { samplePlaces } from "../server/routes/map.ts";
import { hostOf, logIn, PhoneApp } from "./phone-app.ts";
import { withPhones } from "./phones.ts";

const phones = withPhones();
let app: PhoneApp;
beforeAll(async () => {
  app = await PhoneApp.install();
});
afterAll(() => app.remove());

const days = ".journal .record-title strong";

it("the journal shows each day once, also after errors while scrolling and refreshing", async () => {
  const page = await phones.open("employee");
  await page.click("#idListAmItem");
  const seen: string[] = [];
  const collectDays = async () => {
    // Adds only new days, so seen keeps the order of first appearance, on which the distances
    // below rely. Doubled days on the screen are caught by showMore instead.
    for (const day of await page.locator(days).allInnerTexts()) if (!seen.includes(day)) seen.push(day);
  };
  const scrollToEnd = async () => {
    await page.locator(days).last().scrollIntoViewIfNeeded();
    // Gives the page time to react to the scrolling before the caller counts again.
    await page.waitForTimeout(150);
  };
  // all requests fail until an error shows, because one may already be in flight
  const list = { path: "/KVB/DAPI/HR/AM/SVO/Attend/RetriveList", status: 500, times: 99 };
  // Clears the faults before the box is closed, so that requests sent afterwards succeed.
  const closeError = async () => {
    await page.waitForSelector(".message-box");
    phones.server.faults.clear();
    await page.click(".message-box >> text=OK");
    await page.waitForSelector(".message-box", { state: "detached" });
  };
  await page.waitForSelector(days);
  await collectDays();
  phones.server.faults.add(list);
  // an error while scrolling shows a link at the end of the list, not a message box
  while ((await page.locator(".link-button").count()) === 0) await scrollToEnd();
  phones.server.faults.clear();
  // Goes to the first day before the last one, because scrolling to an element that is already
  // visible does nothing and would not make the list load more.
  while ((await page.locator(days).count()) < 40) {
    await page.locator(days).first().scrollIntoViewIfNeeded();
    await scrollToEnd();
  }
  await collectDays();
  phones.server.faults.add(list);
  await page.click("#idAmIFramePanelRightRefreshMenu");
  await closeError();
  // A failed refresh has to leave the loaded days in place.
  expect(await page.locator(days).count()).toBeGreaterThanOrEqual(40);
  // Scrolls one step further, checks that no day is shown twice, and returns the number of
  // different days so far, which makes it usable for polling.
  const showMore = async () => {
    await scrollToEnd();
    await collectDays();
    const shown = await page.locator(days).allInnerTexts();
    expect(new Set(shown).size).toBe(shown.length);
    return seen.length;
  };
  await expect.poll(showMore).toBe(130);
  // One more step at the end of the list shows that neither new nor doubled days follow the 130.
  await showMore();
  // The days run from newest to oldest, so each is subtracted from the one before it. One day is
  // 24 × 60 × 60 × 1000 = 86,400,000 ms, and a set with just this value means that the 130 days
  // have no gaps.
  const distances = seen.slice(1).map((day, index) => Date.parse(seen[index]!) - Date.parse(day));
  expect([seen.length, new Set(distances)]).toEqual([130, new Set([86_400_000])]);
  const scrollTop = () => page.locator("#idAmIFramePanel").evaluate(({ scrollTop }) => scrollTop);
  const before = await scrollTop();
  await page.goBack();
  await page.click("#idListAmItem");
  // Reopening the journal has to restore the scroll position, not start at the top.
  await expect.poll(scrollTop).toBe(before);
  await page.click("#idAmIFramePanelRightRefreshMenu");
  // A successful refresh drops the pages loaded by scrolling and begins again with 20 days.
  await expect.poll(() => page.locator(days).count()).toBe(20);
  // punching by GPS is only possible in the phone app
  expect(await page.locator("#idAmListPnlPunchGpsBottomToolbar").count()).toBe(0);
  // The provoked errors leave complaints containing 500, so those are expected and filtered out.
  expect(phones.complaints().filter((text) => !text.includes("500"))).toEqual([]);
});

it("desktop pages can use the module's globals, and a schedule rule's holidays end with the workday", async () => {
  const page = await phones.open("employee");
  // Passed as text because these globals exist only in the page. It yields false until the
  // container is ready, which doesn't equal the expected list, so polling goes on.
  const found = `(() => {
    const { ctlAm, nLeaveWftId, DisplayDayByMinutes } = app.IMPL.BMOD.HRAM;
    const { CSchdRule } = QXMS.MODEL.HRAM;
    const isReady = ctlAm.GetContainerStatus().IsCompleted();
    return isReady && [nLeaveWftId, DisplayDayByMinutes(600, 8), typeof ctlAm.BatchCreateLeaveWft, new CSchdRule().gHolidays];
  })()`;
  const workday = [0, "Workday", 1, true, "", 1, true];
  // 600 minutes are 10 hours; with 8 hours to a day, that is 1 day and 2 hours.
  const expected = [66579, "1 Days and 2 hours (10 hours total)", "function", [workday]];
  await expect.poll(() => page.evaluate(found)).toEqual(expected);
});

it("entering the range shows a notification; a double tap sends one punch, and the journal shows it", async () => {
  const page = await app.start();
  const plant = samplePlaces[1]!;
  // Offsets are degrees of latitude, about 111 km each: 0.01 is roughly 1.1 km away and out of
  // range, 0.0005 roughly 55 m and within it.
  const goTo = (north: number) => app.moveTo({ longitude: plant.longitude, latitude: plant.latitude + north });
  await goTo(0.01);
  await logIn(page, hostOf(phones.server));
  let punches = 0;
  const { http } = app.state;
  // bind keeps the original object as this, which would be lost when the method is called through
  // a variable.
  const send = http.send.bind(http);
  http.send = (method, url, headers, body) => {
    // Requests whose body contains OnlyCalcAttDay pass through uncounted.
    if (url.includes("GpsPunch") && !String(body).includes("OnlyCalcAttDay")) punches += 1;
    return send(method, url, headers, body);
  };
  await page.click("#idListAmItem");
  await page.click("#idAmListPnlPunchGpsBottomToolbar button");
  const button = page.locator(".punch-page .bottom-bar button");
  await expect.poll(() => button.innerText()).toMatch(/^\d\d:\d\d:\d\d Out of Range$/);
  await expect.poll(() => page.locator(".punch-times").innerText()).toMatch(/^Today: From \d\d:\d\d To -$/);
  await page.waitForSelector(".punch-map .map-pin");
  await goTo(0.0005);
  await expect.poll(() => button.innerText()).toMatch(/Punch$/);
  await expect
    .poll(() => app.state.notifications.map(({ body }) => body))
    .toEqual(["You have entered the valid range, please do the attendance punch"]);
  // Both clicks happen in one call inside the page, so no answer can arrive between them. Two
  // clicks by Playwright would leave time for the button to change.
  await button.evaluate((element: HTMLElement) => {
    element.click();
    element.click();
  });
  const time = await page.locator(".punched b").innerText();
  expect([punches, time]).toEqual([1, expect.stringMatching(/^\d\d:\d\d$/)]);
  await expect.poll(() => page.locator(".punch-times").innerText()).toContain(`To ${time}`);
  await app.pressBack();
  await page.waitForSelector(".punched", { state: "detached" });
  // simulate 6 minutes without a signal
  await app.moveTo(null);
  // Moves the page's clock forward by 360,000 ms, which is 6 minutes, without waiting. The change
  // lasts until the page is loaded again.
  await page.evaluate(() => {
    const { now } = Date;
    Date.now = () => now() + 360_000;
  });
  await expect.poll(() => button.innerText()).toMatch(/Out of Range$/);
  await goTo(0.0005);
  await expect.poll(() => button.innerText()).toMatch(/Punch$/);
  // leaving the range removes the notification
  await goTo(0.01);
  await expect.poll(() => app.state.notifications.length).toBe(0);
  await app.pressBack();
  await page.waitForSelector(".punch-page", { state: "detached" });
  await page.click("#idAmIFramePanelRightRefreshMenu");
  // Compares with the time read right after the punch, so the later change of the clock has no
  // effect on it.
  await expect.poll(() => page.locator(".journal .record").first().innerText()).toContain(`Stop Work: ${time}`);
  expect(app.complaints).toEqual([]);
});
